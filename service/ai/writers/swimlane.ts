import { swimlane } from '#contract/ai/planning.ts';
import { newLane } from '#contract/powerups/swimlane.ts';
import { colourPart } from '../lines/parts.ts';
import { titlePart } from '../lines/planned-parts.ts';
import { planningWriter } from '../lines/planning-writer.ts';

export default planningWriter({
  asked: 'QZ_Swimlane_ID',
  answers: swimlane,
  hasTitle: false,
  given: ({ lanes, look }) => ({ entries: lanes, look }),
  list: 'rows',
  parts: () => [titlePart, colourPart('color')],
  first: newLane,
  look: [colourPart('borderColor', 'lines'), colourPart('fontColor', 'text')],
});
