import { differences } from '#common/utils/differences.ts';
import { isBlock, type Letter } from './letters.ts';

/** New letters, each with the elements of the one that it was, or of all those in whose place it stands. */
export function inPlaceOf(before: readonly Letter[], now: readonly string[]): Letter[] {
  const [old, changed] = [wordsIn(before.map(({ sign }) => sign)), wordsIn(now)];
  const starts = startsOf(old);
  const letters: Letter[] = [];
  let from = 0;
  const keepUntil = (word: number) => {
    letters.push(...before.slice(starts[from], starts[word]));
    from = word;
  };
  for (const { start, end, from: first, to } of differences(old, changed)) {
    keepUntil(start);
    from = end;
    let around = groundOf(before, starts[start] ?? 0, starts[end] ?? 0);
    for (const sign of changed.slice(first, to).join('')) {
      letters.push({ sign, around });
      // What follows a new line break is a line of its own.
      if (sign === '\n') around = around.filter((element) => !isBlock(element));
    }
  }
  keepUntil(old.length);
  return letters;
}

const wordsIn = (letters: readonly string[]): string[] => letters.join('').match(/[\p{L}\p{M}\p{N}]+|./gsu) ?? [];

/** The place of the first letter of each word, and of the end. */
function startsOf(words: readonly string[]): readonly number[] {
  const starts = [0];
  for (const word of words) starts.push((starts.at(-1) ?? 0) + Array.from(word).length);
  return starts;
}

/** What all letters between two places have around them; where there are none, those beside, or all of the line. */
function groundOf(letters: readonly Letter[], start: number, end: number): readonly Element[] {
  const gone = letters.slice(start, end).filter(({ sign }) => sign.trim());
  if (gone.length > 0) return common(gone);
  const beside = [letters[start - 1], letters[end]].flatMap((letter) => (letter && letter.sign !== '\n' ? letter : []));
  if (beside.length > 1) return common(beside);
  const first = letters.slice(0, start).findLastIndex(({ sign }) => sign === '\n') + 1;
  const last = letters.findIndex(({ sign }, place) => place >= end && sign === '\n');
  return common(letters.slice(first, last < 0 ? letters.length : last));
}

function common([first, ...others]: readonly Letter[]): readonly Element[] {
  const { around = [] } = first ?? {};
  const end = around.findIndex((element, index) => others.some((other) => other.around[index] !== element));
  return end < 0 ? around : around.slice(0, end);
}
