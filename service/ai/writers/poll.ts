import { isRecord } from '#contract/plain-data.ts';
import { listWriter } from '../list-writer.ts';

/** An option keeps its picture. */
export default listWriter({
  asked: 'QZ_Poll_ID',
  field: 'generatedpoll',
  items: 'options',
  textOf: (option) => String(isRecord(option) ? option.text : option),
  itemFor: (text, before) => (isRecord(before) ? { ...before, text } : text),
});
