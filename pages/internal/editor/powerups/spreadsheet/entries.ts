import { encodedJSON } from '#contract/powerups/document.ts';

/** A part of an encoded text. */
export type Span = readonly [from: number, to: number];

type Entries = Readonly<Record<string, unknown>>;

const [comma, quote, backslash] = [',', '"', '\\'].map(encodeURIComponent) as [string, string, string];
/** The next cell of a section. Within a cell a quote has a backslash before it. */
const entry = /%2C%22[A-Z]+[1-9]\d*%22%3A/y;
/** What begins or ends something. */
const mark = /%(?:22|5B|7B|5D|7D)/g;

/** A longer part is as quickly read with all the others. */
const longestPart = 100_000;

/** Where a value of an encoded JSON text ends that begins here; `last` where the text around it does. */
export function endOfValue(text: string, from: number, last: number): number {
  if (text.startsWith(quote, from)) return endOfText(text, from, last);
  if (!text.startsWith('%', from)) {
    const end = text.indexOf(comma, from);
    return end < 0 ? last : Math.min(end, last);
  }
  let depth = 0;
  mark.lastIndex = from;
  for (let found = mark.exec(text); found; found = mark.exec(text)) {
    const [sign] = found;
    if (sign === quote) mark.lastIndex = endOfText(text, found.index, last);
    else depth += sign.endsWith('B') ? 1 : -1;
    if (depth === 0) return mark.lastIndex;
  }
  return last;
}

function endOfText(text: string, from: number, last: number): number {
  for (let end = text.indexOf(quote, from + quote.length); end >= 0; end = text.indexOf(quote, end + quote.length)) {
    let slashes = 0;
    while (text.startsWith(backslash, end - (slashes + 1) * backslash.length)) slashes++;
    if (slashes % 2 === 0) return end + quote.length;
  }
  return last;
}

/** The entries around the place where two encoded lists of cells differ, and whether none come after them; nothing where these are very many. */
export function differingEntries(one: string, other: string): readonly [Entries, Entries, isAtEnd: boolean] | undefined {
  if (one === other) return [{}, {}, true];
  const shorter = Math.min(one.length, other.length);
  const same = sameLength(shorter, (from, to) => one.slice(from, to) === other.slice(from, to));
  const fromEnd = (text: string, from: number, to: number) => text.slice(text.length - to, text.length - from);
  const sameEnd = sameLength(shorter - same, (from, to) => fromEnd(one, from, to) === fromEnd(other, from, to));
  const start = entryBefore(one, same);
  const behind = one.length - entryAfter(one, one.length - sameEnd);
  const parts = [one, other].map((text) => text.slice(start, text.length - behind));
  if (parts.some(({ length }) => length > longestPart)) return undefined;
  const [before, after] = parts.map((part) => encodedJSON.read(`%7B${part.replace(/^%2C/, '')}%7D`)) as [Entries, Entries];
  return [before, after, behind === 0];
}

/** How far all is the same, at most up to here. */
function sameLength(most: number, isSame: (from: number, to: number) => boolean): number {
  let [low, high] = [0, most];
  while (low < high) {
    const middle = Math.ceil((low + high) / 2);
    if (isSame(low, middle)) low = middle;
    else high = middle - 1;
  }
  return low;
}

/** Where the last cell begins whose name ends before this place. */
function entryBefore(text: string, place: number): number {
  for (let at = text.lastIndexOf(comma + quote, place); at > 0; at = text.lastIndexOf(comma + quote, at - 1))
    if (isEntryAt(text, at) && entry.lastIndex <= place) return at;
  return 0;
}

function entryAfter(text: string, place: number): number {
  for (let at = text.indexOf(comma + quote, place); at >= 0; at = text.indexOf(comma + quote, at + 1)) if (isEntryAt(text, at)) return at;
  return text.length;
}

function isEntryAt(text: string, at: number): boolean {
  entry.lastIndex = at;
  return entry.test(text);
}
