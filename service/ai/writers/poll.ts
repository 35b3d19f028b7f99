import { titledList } from '#contract/ai/list.ts';
import { isRecord } from '#contract/plain-data.ts';
import { listWriter } from '../lines/list-writer.ts';

/** An option keeps its picture. */
export default listWriter({
  asked: 'QZ_Poll_ID',
  answers: titledList,
  textsIn: ({ items }) => items,
  field: 'generatedpoll',
  items: 'options',
  textOf: (option) => String(isRecord(option) ? option.text : option),
  itemFor: (text, before) => (isRecord(before) ? { ...before, text } : text),
});
