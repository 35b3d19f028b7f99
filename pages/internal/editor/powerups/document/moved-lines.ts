import { linesOf } from '#common/utils/merge-ops.ts';
import type { Op } from '#contract/powerups/rich-text.ts';

/**
 * Two forms of a document, line by line, with their lines in the order in which those of `answer` stand: what was moved there is then no new
 * text. A line is known by its words, of which some may be others now.
 */
export function inOrderOf(answer: readonly Op[], one: readonly Op[], other: readonly Op[]): readonly [readonly Op[], readonly Op[]] {
  const [lines, others, now] = [one, other, answer].map((ops) => linesOf(ops).map(read)) as [Op[][], Op[][], Op[][]];
  if (lines.length !== others.length) return [one, other];
  const words = lines.map(wordsIn);
  const places = new Map<number, number>();
  const left = new Map<string, number[]>();
  for (const [index, text] of words.entries()) left.set(text.join(' '), [...(left.get(text.join(' ')) ?? []), index]);
  const changed = now.map(wordsIn).flatMap((text, place) => {
    const same = left.get(text.join(' '))?.shift();
    if (same !== undefined) places.set(same, place);
    return same === undefined ? [{ text, place }] : [];
  });
  for (const { text, place } of changed) {
    const like = words.findIndex((each, index) => !places.has(index) && isAlike(each, text));
    if (like >= 0) places.set(like, place);
  }
  let last = -1;
  const order = lines.map((_, index) => {
    last = places.get(index) ?? last;
    return { index, last };
  });
  order.sort((first, second) => first.last - second.last || first.index - second.index);
  return [order.flatMap(({ index }) => lines[index] ?? []), order.flatMap(({ index }) => others[index] ?? [])];
}

const read = (line: string): Op[] => JSON.parse(line);
const wordsIn = (line: readonly Op[]): string[] =>
  line
    .map(({ insert }) => (typeof insert === 'string' ? insert : JSON.stringify(insert)))
    .join('')
    .trim()
    .split(/\s+/);

/** Most words of the longer one stand in the other, too. */
function isAlike(one: readonly string[], other: readonly string[]): boolean {
  const [longer, shorter] = one.length > other.length ? [one, new Set(other)] : [other, new Set(one)];
  return longer.filter((word) => shorter.has(word)).length > longer.length / 2;
}
