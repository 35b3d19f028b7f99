import { differences } from './differences.ts';
import { withFixedSpaces, withPlainSpaces } from './typed-spaces.ts';

/** A part of a text that something else takes the place of. */
interface Splice {
  readonly start: number;
  readonly end: number;
  readonly words: string;
}

/** A splice, and the same with the whole words that it touches. */
interface Hunk extends Splice {
  readonly whole: Splice;
}

/**
 * `theirs` with what was changed from `base` to `mine`: the words of both stay, also where both have written at the same place.
 * A tag of markup is changed as a whole. All windows come to the same text. An undo `yields`: what was written since in the place of its
 * words stays without them.
 */
export function mergeWords(base: string, mine: string, theirs: string, yields = false): string {
  if (mine === theirs || theirs === base) return mine;
  if (mine === base) return theirs;
  const sign = /&nbsp;|\u00a0/.exec(base + mine + theirs)?.[0];
  const [first, second, third] = [base, mine, theirs].map(withPlainSpaces) as [string, string, string];
  const merged = mergePlain(first, second, third, yields);
  return sign ? withFixedSpaces(merged, sign) : merged;
}

/** Merges texts whose spaces are all meant as they stand, such as code. */
export function mergePlainWords(base: string, mine: string, theirs: string, yields = false): string {
  if (mine === theirs || theirs === base) return mine;
  return mine === base ? theirs : mergePlain(base, mine, theirs, yields);
}

/** The origins of a merged text: for each letter its places in the three texts that it was made of, or -1 in one that lacks it. */
export interface LetterOrigins {
  readonly base: number[];
  readonly mine: number[];
  readonly theirs: number[];
}

/** Merges texts and says where each letter comes from: letters may carry more than themselves, such as formats. */
export function mergeTraced(
  base: string,
  mine: string,
  theirs: string,
  yields = false,
): { readonly text: string; readonly origins: LetterOrigins } {
  const origins: LetterOrigins = { base: [], mine: [], theirs: [] };
  return { text: mergePlain(base, mine, theirs, yields, origins), origins };
}

function mergePlain(base: string, mine: string, theirs: string, yields: boolean, origins?: LetterOrigins): string {
  const otherHunks = hunksBetween(base, theirs);
  const meets = (hunk: Hunk, others: readonly Hunk[]) => hunk.words !== '' && others.some((other) => overlap(hunk, other));
  const allOwn = hunksBetween(base, mine);
  const ownHunks = allOwn.filter((hunk) => !yields || hunk.start === hunk.end || !meets(hunk, otherHunks));
  // A word that both have replaced stays in both versions, as does one that one changes and the other deletes: single letters would be left
  // over.
  const choose = (hunks: readonly Hunk[], others: readonly Hunk[]) => hunks.map((hunk) => (meets(hunk, others) ? hunk.whole : hunk));
  const [own, others] = [choose(ownHunks, otherHunks), choose(otherHunks, ownHunks)];
  const trace = origins && new Trace(origins, placesIn(base, allOwn), placesIn(base, otherHunks));
  return joined(base, own, others, trace);
}

/**
 * What has become of a base in a text that was made of it: the new position of each letter, -1 for one that is gone, and the positions of
 * new words.
 */
interface Places {
  readonly kept: Int32Array;
  readonly added: ReadonlyMap<number, number>;
}

function placesIn(base: string, hunks: readonly Hunk[]): Places {
  const kept = new Int32Array(base.length).fill(-1);
  const added = new Map<number, number>();
  let [from, to] = [0, 0];
  const keepUntil = (end: number) => {
    for (; from < end; from++, to++) kept[from] = to;
  };
  for (const { start, end, words, whole } of hunks) {
    keepUntil(whole.start);
    added.set(whole.start, to);
    keepUntil(start);
    added.set(start, to);
    to += words.length;
    from = end;
  }
  keepUntil(base.length);
  return { kept, added };
}

/** Writes down where each letter of a merged text comes from. */
class Trace {
  constructor(
    private readonly origins: LetterOrigins,
    private readonly own: Places,
    private readonly others: Places,
  ) {}

  keep(start: number, end: number): void {
    const { origins, own, others } = this;
    for (let place = start; place < end; place++) {
      origins.base.push(place);
      origins.mine.push(own.kept[place] ?? -1);
      origins.theirs.push(others.kept[place] ?? -1);
    }
  }

  /** Notes that `added` comes at this place of the base, made of the words of both. */
  add(place: number, added: string, ownWords: string, otherWords: string): void {
    const { origins, own, others } = this;
    const isEnd = !added.startsWith(ownWords) && added.endsWith(ownWords);
    const start = isEnd ? added.length - ownWords.length : added.indexOf(ownWords);
    const [ownFrom, otherFrom] = [own.added.get(place) ?? -1, others.added.get(place) ?? -1];
    let next = 0;
    for (let index = 0; index < added.length; index++) {
      const isOwn = ownWords !== '' && index >= start && index < start + ownWords.length;
      const isOther = (!isOwn || ownWords === otherWords) && added[index] === otherWords[next];
      origins.base.push(-1);
      origins.mine.push(isOwn && ownFrom >= 0 ? ownFrom + index - start : -1);
      origins.theirs.push(isOther && otherFrom >= 0 ? otherFrom + next : -1);
      if (isOther) next++;
    }
  }
}

/** Whoever adds letters to a word has changed what the other one replaces, also at its edge. */
const overlap = (one: Hunk, other: Hunk) =>
  (one.start < other.end && other.start < one.end) || addsToWord(one, other) || addsToWord(other, one);

const addsToWord = ({ start, end, whole }: Hunk, replaced: Splice) =>
  start === end &&
  replaced.start < replaced.end &&
  ((start === replaced.end && whole.start < start) || (start === replaced.start && end < whole.end));

const hasRestOfWord = (base: string, { end, words }: Splice) =>
  endsInWord.test(withoutCaret(words)) && /^[\p{L}\p{N}]/u.test(base.slice(end, end + 2));

function joined(base: string, own: readonly Splice[], others: readonly Splice[], trace?: Trace): string {
  const all = [...own, ...others];
  const ends = new Set([0, base.length, ...all.flatMap(({ start, end }) => [start, end])]);
  const places = [...ends].sort((one, other) => one - other);
  let result = '';
  /** The author of the end of the result, or of the deletion of the space behind it. */
  let last: readonly Splice[] | undefined;
  for (const [index, place] of places.entries()) {
    const wordsAt = (splices: readonly Splice[]) => splices.flatMap(({ start, words }) => (start === place ? words : [])).join('');
    const [ownWords, otherWords] = [wordsAt(own), wordsAt(others)];
    // What comes before a word whose rest stays does not part the two.
    const goesOn = (splices: readonly Splice[]) => splices.some((splice) => splice.start === place && hasRestOfWord(base, splice));
    const added = goesOn(own) ? otherWords + ownWords : goesOn(others) ? ownWords + otherWords : inOrder(result, ownWords, otherWords);
    // The space that stood between the words of both may be gone.
    const isOfAnother = last !== undefined && (last === own ? !ownWords : !otherWords);
    const isGlued = isOfAnother && endsInWord.test(result) && startsWithWord.test(added);
    if (isGlued) trace?.add(place, ' ', '', '');
    trace?.add(place, added, ownWords, otherWords);
    result += isGlued ? ` ${added}` : added;
    if (added) last = ownWords ? own : others;
    const goneBy = [own, others].find((splices) => splices.some(({ start, end }) => start <= place && place < end));
    const part = base.slice(place, places[index + 1] ?? place);
    if (!goneBy) {
      result += part;
      trace?.keep(place, place + part.length);
    }
    if (goneBy ? !added && /\s/.test(part) : part) last = goneBy;
  }
  return result;
}

/** Placeholders for the two ends of a selection in `mine`, which move along with the words around them. */
export const caretSigns = '\uE000\uE001';

/** The end of a word. The caret counts as one, as its user may begin a word there. */
const endsInWord = /[\p{L}\p{N}\uE000\uE001]$/u;
const startsWithWord = /^[\uE000\uE001]*[\p{L}\p{N}]/u;
const isCaret = /^[\uE000\uE001]*$/;
const withoutCaret = (text: string) => text.replace(/[\uE000\uE001]/g, '');

/** Two users write at the same place: the one who continues the word before it comes first, and no two words become one. */
function inOrder(before: string, own: string, other: string): string {
  // A space that both have typed is where both are about to write.
  if (!own || !other || (own === other && own.trim())) return own || other;
  if (isCaret.test(own)) {
    // The caret of someone about to write goes behind the word that the other person continues.
    const [rest = ''] = (endsInWord.test(before) && /^[\p{L}\p{N}]+/u.exec(other)) || [];
    return rest + own + other.slice(rest.length);
  }
  const isOtherFirst = endsInWord.test(before) && startsWithWord.test(other) && !startsWithWord.test(own);
  const [first, second] = isOtherFirst ? [other, own] : [own, other];
  return endsInWord.test(first) && startsWithWord.test(second) ? `${first} ${second}` : first + second;
}

/** What has changed, found word by word, so that letters which both texts have by chance are not taken for the same. */
function hunksBetween(base: string, changed: string): Hunk[] {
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
  for (const { start, end, from: next, to: last } of [...differences(oldWords, newWords), whole]) {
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
  return hunks.flatMap(aroundWords).map(trimmed);

  function trimmed(whole: Splice): Hunk {
    const gone = base.slice(whole.start, whole.end);
    const most = Math.min(gone.length, whole.words.length);
    let [before, after] = [0, 0];
    while (before < most && gone[before] === whole.words[before]) before++;
    while (after < most - before && gone.at(-1 - after) === whole.words.at(-1 - after)) after++;
    const words = whole.words.slice(before, whole.words.length - after);
    return { start: whole.start + before, end: whole.end - after, words, whole };
  }

  /** A word came with the signs beside it, such as a full stop. It may still be the same where new words have come between them. */
  function aroundWords(whole: Splice): Splice[] {
    const gone = base.slice(whole.start, whole.end);
    if (/[<&]/.test(gone + whole.words)) return [whole];
    const [old = [], now = []] = [gone, whole.words].map((text) => text.split(/([\p{L}\p{N}]+)/u));
    // What lies between two words says nothing about them.
    const [oldWords = [], newWords = []] = [old, now].map((list) => list.map((part, index) => (index % 2 === 1 ? part : Symbol())));
    let [place, passed] = [whole.start, 0];
    const placeOf = (part: number) => {
      while (passed < part) place += old[passed++]?.length ?? 0;
      return place;
    };
    return differences(oldWords, newWords)
      .map(({ start, end, from, to }) => ({ start: placeOf(start), end: placeOf(end), words: now.slice(from, to).join('') }))
      .filter(({ start, end, words }) => words !== base.slice(start, end));
  }
}

/** A tag as browsers write it, a sign written as an entity, or a word with the space behind it. */
const words = /<\/?[a-z][\w:-]*(?:\s+[\w:.-]+(?:="[^"]*")?)*\s*\/?>|&#?\w+;|[^\s<>&]+[^\S\n]*|\s|./gisu;
