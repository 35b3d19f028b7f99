/*
 * Lets the options of a poll be plain texts or records with a `text`, and gives each back in the
 * form it had.
 */
import { isRecord } from '#contract/plain-data.ts';
import { listKind } from '../list-kind.ts';

/** An option keeps its picture. */
export default listKind({
  asked: 'QZ_Poll_ID',
  field: 'generatedpoll',
  items: 'options',
  textOf: (option) => String(isRecord(option) ? option.text : option),
  itemFor: (text, before) => (isRecord(before) ? { ...before, text } : text),
});
