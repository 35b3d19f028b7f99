import { swimlane } from '#contract/ai/planning.ts';
import { newLane } from '#contract/powerups/swimlane.ts';
import { colourPart, titlePart } from '../lines/planned-parts.ts';
import { planningWriter } from '../lines/planning-writer.ts';

export default planningWriter({
  asked: 'QZ_Swimlane_ID',
  answers: swimlane,
  hasTitle: false,
  given: ({ lanes, look }) => ({ entries: lanes, look }),
  list: 'rows',
  parts: () => [titlePart, colourPart('colour', 'color')],
  first: newLane,
  look: [colourPart('lines', 'borderColor'), colourPart('text', 'fontColor')],
});
