import { differences } from '#common/utils/differences.ts';
import { isWithinSign, longestSign, spacedLetter } from '#common/utils/word-hunks.ts';

const endsInLetter = new RegExp(`${spacedLetter}$`, 'u');
const beginsWithLetter = new RegExp(`^${spacedLetter}`, 'u');

const isWithinWord = (text: string, place: number) =>
  isWithinSign(text, place) ||
  (endsInLetter.test(text.slice(Math.max(place - longestSign, 0), place)) && beginsWithLetter.test(text.slice(place, place + 2)));

/**
 * What makes one text of another: line by line, and within what has changed from the first word to the last. Letters that two words have in
 * common by chance are replaced as well: an undo in an editor would bring parts of words back among them.
 */
export function changesBetween(before: string, after: string): { from: number; to: number; insert: string }[] {
  const linesOf = (text: string): string[] => text.match(/[^\n]*\n|[^\n]+$/g) ?? [];
  const [old, now] = [linesOf(before), linesOf(after)];
  const starts = [0];
  for (const line of old) starts.push((starts.at(-1) ?? 0) + line.length);
  return differences(old, now).map(({ start, end, from, to }) => {
    const [gone, insert] = [old.slice(start, end).join(''), now.slice(from, to).join('')];
    const most = Math.min(gone.length, insert.length);
    let [first, last] = [0, 0];
    while (first < most && gone[first] === insert[first]) first++;
    while (last < most - first && gone.at(-1 - last) === insert.at(-1 - last)) last++;
    while (isWithinWord(gone, first) || isWithinWord(insert, first)) first--;
    while (isWithinWord(gone, gone.length - last) || isWithinWord(insert, insert.length - last)) last--;
    const place = starts[start] ?? before.length;
    return { from: place + first, to: place + gone.length - last, insert: insert.slice(first, insert.length - last) };
  });
}
