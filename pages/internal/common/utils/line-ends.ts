import LineBreaker from 'linebreak';
import { graphemes } from './graphemes.ts';

/** Chinese, Japanese and Korean letters, and emoji. */
export const wideLetter =
  /[\u1100-\u115f\u2e80-\u303e\u3041-\ua4cf\uac00-\ud7a3\uf900-\ufaff\ufe30-\ufe4f\uff00-\uff60\uffe0-\uffe6]|\p{Emoji_Presentation}|[\u{20000}-\u{3fffd}]/u;

/** Thai, Lao, Burmese and Khmer have no blanks between their words. */
const joined = /[\u0e01-\u0eff\u1000-\u109f\u1780-\u17ff\uaa60-\uaa7f]+/g;
const isJoined = (text: string) => text.search(joined) >= 0;
const dictionary = new Intl.Segmenter(undefined, { granularity: 'word' });

/** Vowels, signs and closing letters of these scripts that no line begins with, and those that none ends with. */
const leaning =
  /^(?:[\p{M}\u0e2f\u0e30\u0e32\u0e33\u0e45\u0e46\u0eaf\u0eb0\u0eb2\u0eb3\u0ebd\u0ec6\u104a\u104b\u17d4-\u17da]|[\u1000-\u1021]\u103a)/u;
const leading = /[\u0e40-\u0e44\u0ec0-\u0ec4\u1039\u17d2]$/;

/** The places at which a line may end, as browsers have them; the last one is the end of the text. */
export function lineEnds(text: string): number[] {
  const ends: number[] = [];
  const breaker = new LineBreaker(text);
  for (let next = breaker.nextBreak(); next; next = breaker.nextBreak()) ends.push(next.position);
  const within = Array.from(text.matchAll(joined)).flatMap(({ 0: words, index }) =>
    Array.from(dictionary.segment(words)).flatMap((word) => (word.index === 0 || leaning.test(word.segment) ? [] : index + word.index)),
  );
  return within.length > 0 ? [...new Set([...ends, ...within])].sort((one, other) => one - other) : ends;
}

/** The letters of a word that has to be broken because it is wider than its box: a vowel stays with its consonant. */
export function breakableLetters(word: string): string[] {
  const letters: string[] = [];
  for (const letter of graphemes(word)) {
    const last = letters.at(-1);
    if (last !== undefined && isJoined(last) && (leaning.test(letter) || leading.test(last))) letters[letters.length - 1] = last + letter;
    else letters.push(letter);
  }
  return letters;
}

/** A no-break space joins two words. */
const unbroken = /[\S\u00a0\u202f]+/g;

/** The places of all that stays whole at the end of a line. Latin words and addresses do, whatever signs are in them. */
export function wordsIn(text: string): [start: number, end: number][] {
  return Array.from(text.matchAll(unbroken)).flatMap(({ 0: letters, index }) => {
    if (!wideLetter.test(letters) && !isJoined(letters)) return [[index, index + letters.length]];
    let start = index;
    return lineEnds(letters).flatMap((end): [number, number][] => {
      if (end < letters.length && !endsWord(letters, end)) return [];
      const word: [number, number] = [start, index + end];
      start = index + end;
      return [word];
    });
  });
}

function endsWord(letters: string, position: number): boolean {
  const before = [...letters.slice(Math.max(0, position - 2), position)].at(-1) ?? '';
  const after = String.fromCodePoint(letters.codePointAt(position) ?? 0);
  return wideLetter.test(before + after) || (isJoined(before) && isJoined(after));
}
