/*
 * Plans events whose dates stay plain text in both directions, and puts the title into the
 * settings of the board.
 */
import { timeline } from '#contract/ai/planning.ts';
import { planningKind } from '../planning-kind.ts';

export default planningKind({
  asked: 'QZ_Timeline_ID',
  answers: timeline,
  list: 'events',
  write: ({ title, events }) => ({ events, settings: { boardTitle: title } }),
  timeOf: ({ date }) => String(date ?? ''),
  readTime: (date) => ({ date }),
});
