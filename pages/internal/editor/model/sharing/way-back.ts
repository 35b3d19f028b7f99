import { isSame } from '../values.ts';

/** The way back to a former text or list: `before` stood where now `length` letters or items begin at `start`. */
export type Back = readonly [start: number, length: number, before: string | readonly unknown[]];

/** Keys of a document under which people write, and not a colour, an id or the name of a choice. */
const ofWords =
  /^(?:text|title|subtitle|label|name|item|items|cells?|rows|tags|options|content|description|notes?|caption|question|answer|topic|message)$/i;

export const isKeyOfWords = (key: string): boolean => ofWords.test(key);

/** Finds the way back from a new text or list to the old one; undefined for other values, which cannot be merged. */
export function wayBack(before: unknown, after: unknown, key: string): Back | undefined {
  const areWords = typeof before === 'string' && typeof after === 'string' && isKeyOfWords(key);
  return areWords || (Array.isArray(before) && Array.isArray(after)) ? backBetween(before, after) : undefined;
}

export function backBetween(before: string | readonly unknown[], after: string | readonly unknown[]): Back {
  const [start, end] = sameAround(before, after);
  return [start, after.length - end - start, before.slice(start, before.length - end)];
}

/** How many letters or items are the same at the start, and how many of the others at the end. */
export function sameAround(before: string | readonly unknown[], after: string | readonly unknown[]): readonly [start: number, end: number] {
  const most = Math.min(before.length, after.length);
  let [start, end] = [0, 0];
  while (start < most && isSame(before[start], after[start])) start++;
  while (end < most - start && isSame(before.at(-1 - end), after.at(-1 - end))) end++;
  return [start, end];
}

export function goBack<Value extends string | readonly unknown[]>(after: Value, [start, length, before]: Back): Value {
  const parts = [after.slice(0, start), before, after.slice(start + length)];
  return (typeof after === 'string' ? parts.join('') : (parts as unknown[][]).flat()) as Value;
}
