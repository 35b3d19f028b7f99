import { timeline } from '#contract/ai/planning.ts';
import { planningWriter } from '../planning-writer.ts';

export default planningWriter({
  asked: 'QZ_Timeline_ID',
  answers: timeline,
  list: 'events',
  write: ({ title, events }) => ({ events, settings: { boardTitle: title } }),
  timeOf: ({ date }) => String(date ?? ''),
  readTime: (date) => ({ date }),
});
