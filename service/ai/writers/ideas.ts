import { titledList } from '#contract/ai/list.ts';
import { isRecord } from '#contract/plain-data.ts';
import { listWriter } from '../lines/list-writer.ts';

export default listWriter({
  asked: 'QZ_UpvoteIdeas_ID',
  answers: titledList,
  textsIn: ({ items }) => items,
  field: 'generatedideas',
  items: 'ideas',
  textOf: (idea) => String(isRecord(idea) ? idea.text : idea),
  itemFor: (text, before) => (isRecord(before) ? { ...before, text } : { text }),
});
