import { type Difference, differences } from './differences.ts';

/** A part of a text that something else takes the place of. */
export interface Splice {
  readonly start: number;
  readonly end: number;
  readonly words: string;
}

/** A splice, and the same with the whole words that it touches. */
export interface Hunk extends Splice {
  readonly whole: Splice;
}

/** Placeholders for the two ends of a selection in `mine`, which move along with the words around them. */
export const caretSigns = '\uE000\uE001';

export const isCaret = /^[\uE000\uE001]*$/;
export const withoutCaret = (text: string): string => text.replace(/[\uE000\uE001]/g, '');

/** What has changed, found word by word, so that letters which both texts have by chance are not taken for the same. */
export function hunksBetween(base: string, changed: string): Hunk[] {
  const [old = [], now = []] = [base, changed].map((text) => text.match(words) ?? []);
  const [oldWords = [], newWords = []] = [old, now].map((list) => list.map((word) => withoutCaret(word).trimEnd() || word));
  const hunks: Splice[] = [];
  let [place, from, to] = [0, 0, 0];
  let open: Splice | undefined;
  const close = () => {
    if (open) hunks.push(open);
    open = undefined;
  };
  const change = (end: number, words: string, start = place) => {
    if (open && open.end < start) close();
    open = { start: open?.start ?? start, end, words: (open?.words ?? '') + words };
  };
  /** The same word may have the caret in it, and another space behind it. Neither makes it a new one. */
  const keep = (before: string, after: string) => {
    const most = Math.min(before.length, withoutCaret(after).length);
    let [same, rest] = [0, ''];
    for (const letter of after) {
      if (isCaret.test(letter)) change(place + same, letter, place + same);
      else if (same === most) rest += letter;
      else {
        if (same === 0) close();
        same += letter.length;
      }
    }
    if (rest || before.length > most) change(place + before.length, rest, place + most);
  };
  const whole = { start: old.length, end: old.length, from: now.length, to: now.length };
  for (const { start, end, from: next, to: last } of [...differencesOfWords(oldWords, newWords), whole]) {
    for (; from < start; from++, to++) {
      const [before = '', after = ''] = [old[from], now[to]];
      if (before === after) close();
      else keep(before, after);
      place += before.length;
    }
    const gone = old.slice(start, end).join('');
    if (end > start || last > next) change(place + gone.length, now.slice(next, last).join(''));
    place += gone.length;
    [from, to] = [end, last];
  }
  close();
  const found: Hunk[] = [];
  for (const whole of hunks.flatMap(aroundWords)) {
    const hunk = trimmed(whole);
    const word = isCaret.test(hunk.words) ? wordBefore(hunk, found.at(-1)) : undefined;
    if (word) found[found.length - 1] = word;
    else found.push(hunk);
  }
  return found;

  function trimmed(whole: Splice): Hunk {
    const gone = base.slice(whole.start, whole.end);
    const most = Math.min(gone.length, whole.words.length);
    let [before, after] = [0, 0];
    while (before < most && gone[before] === whole.words[before]) before++;
    while (after < most - before && gone.at(-1 - after) === whole.words.at(-1 - after)) after++;
    // What shows as one sign, such as a flag, may be several letters long.
    while (isWithinSign(gone, before) || isWithinSign(whole.words, before)) before--;
    while (isWithinSign(gone, gone.length - after) || isWithinSign(whole.words, whole.words.length - after)) after--;
    const words = whole.words.slice(before, whole.words.length - after);
    return { start: whole.start + before, end: whole.end - after, words, whole };
  }

  /** A word came with the signs beside it, such as a full stop. It may still be the same where new words have come between them. */
  function aroundWords(whole: Splice): Splice[] {
    const gone = base.slice(whole.start, whole.end);
    if (/[<&]/.test(gone + whole.words)) return [whole];
    const [old = [], now = []] = [gone, whole.words].map((text) => text.split(word));
    // What lies between two words says nothing about them.
    const [oldWords = [], newWords = []] = [old, now].map((list) => list.map((part, index) => (index % 2 === 1 ? part : Symbol())));
    let [place, passed] = [whole.start, 0];
    const placeOf = (part: number) => {
      while (passed < part) place += old[passed++]?.length ?? 0;
      return place;
    };
    return differences(oldWords, newWords)
      .flatMap((stretch) => (areSameWords(old, now, stretch) ? partByPart(stretch) : stretch))
      .map(({ start, end, from, to }) => ({ start: placeOf(start), end: placeOf(end), words: now.slice(from, to).join('') }))
      .filter(({ start, end, words }) => words !== base.slice(start, end));
  }
}

/** The word right before a caret, with that: wherever the word comes to stand, its writer goes on there. */
function wordBefore(caret: Hunk, last?: Hunk): Hunk | undefined {
  if (!last || last.whole.end !== caret.start || caret.start < caret.end || !endsInLetter.test(last.whole.words)) return undefined;
  const { start, end, words } = last.whole;
  const whole = { start, end, words: words + caret.words };
  return last.end === end ? { ...last, words: last.words + caret.words, whole } : { ...whole, whole };
}

/** Words are found again first, and only between them what parts them: one space or line is like any other, and says nothing about the words around it. */
function differencesOfWords(old: readonly string[], now: readonly string[]): Difference[] {
  const [first, second] = [old, now].map((list) => list.flatMap((part, place) => (/\S/.test(part) ? place : []))) as [number[], number[]];
  const found: Difference[] = [];
  let [start, from] = [0, 0];
  const compareUntil = (end = old.length, to = now.length) => {
    for (const each of differences(old.slice(start, end), now.slice(from, to)))
      found.push({ start: start + each.start, end: start + each.end, from: from + each.from, to: from + each.to });
    [start, from] = [end + 1, to + 1];
  };
  const changed = differences(
    first.map((place) => old[place]),
    second.map((place) => now[place]),
  );
  let [word, next] = [0, 0];
  for (const stretch of [...changed, { start: first.length, end: first.length, to: second.length }]) {
    for (; word < stretch.start; word++, next++) compareUntil(first[word], second[next]);
    [word, next] = [stretch.end, stretch.to];
  }
  compareUntil();
  return found;
}

/** A tag as browsers write it, a sign written as an entity, or a word with the space behind it. */
const words = /<\/?[a-z][\w:-]*(?:\s+[\w:.-]+(?:="[^"]*")?)*\s*\/?>|&#?\w+;|[^\s<>&]+[^\S\n]*|\s|./gisu;

/** A letter or digit with its accents, vowel signs and joiners. */
export const letter = String.raw`[\p{L}\p{N}][\p{M}\u200C\u200D]*`;

const endsInLetter = new RegExp(`${letter}$`, 'u');

/** A letter of a script that parts its words by spaces. */
export const spacedLetter = String.raw`(?![\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Thai}\p{sc=Lao}\p{sc=Khmer}\p{sc=Myanmar}])${letter}`;

/** Letters with the caret between them, or the signs within a number. */
const wordLetters = String.raw`(?:${spacedLetter}(?:[${caretSigns}]*(?=${spacedLetter})|(?<=\p{N})[.,:/-](?=\p{N}))?)+`;

/** An emoji, which may be a row of them or a flag. */
const picture = String.raw`\p{RI}\p{RI}|\p{ExtPict}[\p{M}\p{EMod}\u{E0020}-\u{E007F}]*(?:\u200D\p{ExtPict}[\p{M}\p{EMod}]*)*`;

/** A word, a number, an emoji, or a letter of a script without spaces. */
const word = new RegExp(`(${wordLetters}|${letter}|${picture})`, 'u');

/** How many code units a letter with its accents has at the most. */
export const longestSign = 16;

const signs = new Intl.Segmenter();

/** Whether a place lies within what shows as one sign. */
export const isWithinSign = (text: string, place: number): boolean => {
  const isPlain = place <= 0 || place >= text.length || /^[\0-\u02FF]{2}$/.test(text.slice(place - 1, place + 1));
  return !isPlain && signs.segment(text).containing(place)?.index !== place;
};

/** Whether as many words stand in a stretch as before, each of which may be the old one with a correction. Every second part is a word. */
function areSameWords(old: readonly string[], now: readonly string[], { start, end, from, to }: Difference): boolean {
  if (end - start !== to - from || start % 2 !== from % 2) return false;
  const pairs = old
    .slice(start, end)
    .flatMap((part, index) => ((start + index) % 2 ? [[part, withoutCaret(now[from + index] ?? '')]] : []));
  return pairs.length === 1 || pairs.every(([one = '', other = '']) => one[0] === other[0] || one.at(-1) === other.at(-1));
}

const partByPart = ({ start, end, from }: Difference): Difference[] =>
  Array.from({ length: end - start }, (_, part) => ({
    start: start + part,
    end: start + part + 1,
    from: from + part,
    to: from + part + 1,
  }));
