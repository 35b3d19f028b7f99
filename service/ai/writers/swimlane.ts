import { swimlane } from '#contract/ai/planning.ts';
import { newLane } from '#contract/powerups/swimlane.ts';
import { planningWriter } from '../planning-writer.ts';

export default planningWriter({
  asked: 'QZ_Swimlane_ID',
  answers: swimlane,
  list: 'rows',
  write: ({ lanes }) => ({ rows: lanes.map((title) => ({ ...newLane, title })) }),
});
