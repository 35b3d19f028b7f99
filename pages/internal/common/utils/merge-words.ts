import { type LetterOrigins, placesIn, Trace } from './letter-origins.ts';
import { withFixedSpaces, withPlainSpaces } from './typed-spaces.ts';
import {
  caretSigns,
  type Hunk,
  hunksBetween,
  isCaret,
  letter,
  longestSign,
  type Splice,
  spacedLetter,
  withoutCaret,
} from './word-hunks.ts';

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
  const plain = mergePlain(first, second, third, yields);
  const merged = / [\uE000\uE001]* |^ /m.test(plain) ? mergeTraced(first, second, third, yields).text : plain;
  return sign ? withFixedSpaces(merged, sign) : merged;
}

/** Merges texts whose spaces are all meant as they stand, such as code. */
export function mergePlainWords(base: string, mine: string, theirs: string, yields = false): string {
  if (mine === theirs || theirs === base) return mine;
  return mine === base ? theirs : mergePlain(base, mine, theirs, yields);
}

/** Merges texts and says where each letter comes from: letters may carry more than themselves, such as formats. */
export function mergeTraced(
  base: string,
  mine: string,
  theirs: string,
  yields = false,
): { readonly text: string; readonly origins: LetterOrigins } {
  const origins: LetterOrigins = { base: [], mine: [], theirs: [] };
  return { text: withoutSpare(mergePlain(base, mine, theirs, yields, origins), origins, { base, mine, theirs }), origins };
}

/**
 * Takes the space of a word away that is gone, where it is left beside another one or at the beginning of a line. Two spaces that somebody has
 * typed stay until one of the two puts a word between them.
 */
function withoutSpare(text: string, origins: LetterOrigins, texts: Record<keyof LetterOrigins, string>): string {
  let result = text;
  // Whoever has just typed a space before another one is about to write a word there.
  const isBeginning = / [\uE000\uE001]+ /.test(texts.mine);
  for (const { 0: found, index } of [...text.matchAll(spareSpace)].toReversed()) {
    if (isBeginning && found.length > 1) continue;
    const isFirst = index === 0 || text[index - 1] === '\n';
    const last = index + found.length - 1;
    const standsSo = (side: keyof LetterOrigins) => {
      const [place = -1, next = -1] = [origins[side][index], origins[side][isFirst ? index : last + 1]];
      const before = isFirst ? texts[side].slice(0, place).at(-1) : '';
      return place >= 0 && next >= place && (isFirst ? !before || before === '\n' : isCaret.test(texts[side].slice(place + 1, next)));
    };
    const [inBase, inMine, inTheirs] = [standsSo('base'), standsSo('mine'), standsSo('theirs')];
    if (inMine === inTheirs ? inMine : inMine !== inBase ? inMine : inTheirs) continue;
    // The caret stays behind a space.
    const place = isFirst || found.length === 1 ? index : last + 1;
    result = result.slice(0, place) + result.slice(place + 1);
    for (const places of Object.values(origins)) places.splice(place, 1);
  }
  return result;
}

/** A space before another one, with the caret between them or not, or before the first word of a line. */
const spareSpace = /(?<=[^\s\uE000\uE001][\uE000\uE001]*) [\uE000\uE001]*(?= )|^ (?=[^\s\uE000\uE001])/gm;

function mergePlain(base: string, mine: string, theirs: string, yields: boolean, origins?: LetterOrigins): string {
  const otherHunks = hunksBetween(base, theirs);
  const meets = (hunk: Hunk, others: readonly Hunk[]) =>
    hunk.words !== '' && beside(hunk, others).some((other) => overlap(base, hunk, other));
  const allOwn = hunksBetween(base, mine);
  const ownHunks = allOwn.filter((hunk) => !yields || hunk.start === hunk.end || !meets(hunk, otherHunks));
  // A word that both have replaced stays in both versions, as does one that one changes and the other deletes: single letters would be left
  // over.
  const choose = (hunks: readonly Hunk[], others: readonly Hunk[]) =>
    hunks.map((hunk) => (meets(hunk, others) ? beside(hunk, others).reduce(furthestIn(base), hunk.whole) : hunk));
  const [own, others] = [choose(ownHunks, otherHunks), choose(otherHunks, ownHunks)];
  const trace = origins && new Trace(origins, placesIn(base, mine, allOwn), placesIn(base, theirs, otherHunks));
  return joined(base, own, others, trace);
}

/** Those of `others` whose words touch those of a hunk. All lie one behind the other: of thousands, none looks at all. */
function beside({ whole }: Hunk, others: readonly Hunk[]): readonly Hunk[] {
  let [first, end] = [0, others.length];
  while (first < end) {
    const middle = (first + end) >> 1;
    if ((others[middle] as Hunk).whole.end < whole.start) first = middle + 1;
    else end = middle;
  }
  while (others[end] && (others[end] as Hunk).whole.start <= whole.end) end++;
  return others.slice(first, end);
}

/** Whoever adds letters to a word has changed what the other one replaces, also at its edge. */
const overlap = (base: string, one: Hunk, other: Hunk) =>
  (one.start < other.end && other.start < one.end) || addsToWord(one, other) || addsToWord(other, one) || bothWriteIn(base, one, other);

const addsToWord = ({ start, end, whole }: Hunk, replaced: Splice) =>
  start === end &&
  replaced.start < replaced.end &&
  ((start === replaced.end && whole.start < start) || (start === replaced.start && end < whole.end));

/**
 * Letters of two in one word would make a third one, or another number. Only what one adds at its edge goes with what the other changes: a new
 * ending, or the beginning of a word that is still to be written there.
 */
function bothWriteIn(base: string, one: Hunk, other: Hunk): boolean {
  const isSameWord = one.whole.start < other.whole.end && other.whole.start < one.whole.end;
  if (!isSameWord || isCaret.test(one.words + other.words) || isCaretAlone(one) || isCaretAlone(other)) return false;
  const isNumber = [one, other].every(({ whole }) => /^\p{N}/u.test(withoutCaret(whole.words)));
  const addsBehind = ({ start, whole }: Hunk) => start === whole.end;
  const goesOn = ({ start, words, whole }: Hunk) => startsWithWord.test(words) && base.slice(start, whole.end).trim() === '';
  const addsBefore = ({ end, whole }: Hunk) => end === whole.start;
  const both = (does: (hunk: Hunk) => boolean) => does(one) && does(other);
  // What both have begun with the same letters may go on to different places, as where one writes over the next word, too.
  const isSameStart = one.start === other.start && endsInWord.test(base.slice(0, one.start).slice(-longestSign));
  return (
    isNumber ||
    (isSameStart && both(({ words }) => startsWithWord.test(words))) ||
    both(addsBehind) ||
    both(goesOn) ||
    both((hunk) => !addsBehind(hunk) && !addsBefore(hunk))
  );
}

const isCaretAlone = ({ start, end, words }: Splice) => start === end && isCaret.test(words);

/**
 * Of two versions of a word, that to which the other is on its way: the same correction of two stands once, however far each is with it. What
 * two begin in the place of a whole sentence may have letters in common by chance.
 */
const furthestIn =
  (base: string) =>
  (version: Splice, hunk: Hunk): Splice => {
    const { start, end, words } = hunk.whole;
    if (start !== version.start || end !== version.end) return version;
    const [one, other] = [withoutCaret(version.words), withoutCaret(words)];
    const [part, all] = one.length < other.length ? [one, other] : [other, one];
    if (part !== all && /\S\s+\S/.test(base.slice(start, end))) return version;
    let [before, after] = [0, 0];
    while (before < part.length && part[before] === all[before]) before++;
    while (after < part.length - before && part.at(-1 - after) === all.at(-1 - after)) after++;
    if (before + after < part.length) return version;
    return { start, end, words: withCaretOf(one === version.words ? words : version.words, all, before) };
  };

/** The caret stands in `all` where it stood in a part of it, or behind what is written on there. */
function withCaretOf(part: string, all: string, before: number): string {
  const length = withoutCaret(part).length;
  return [...caretSigns].reduceRight((text, sign) => {
    const place = part.indexOf(sign);
    if (place < 0) return text;
    const letters = withoutCaret(part.slice(0, place)).length;
    const at = letters < before ? letters : withoutCaret(all).length - length + letters;
    return text.slice(0, at) + sign + text.slice(at);
  }, all);
}

const hasRestOfWord = (base: string, { end, words }: Splice) =>
  endsInWord.test(withoutCaret(words)) && startsWithWord.test(base.slice(end, end + 2));

function joined(base: string, own: readonly Splice[], others: readonly Splice[], trace?: Trace): string {
  const all = [...own, ...others];
  const ends = new Set([0, base.length, ...all.flatMap(({ start, end }) => [start, end])]);
  const places = [...ends].sort((one, other) => one - other);
  const [mine, theirs] = [new Side(base, own), new Side(base, others)];
  const parts: string[] = [];
  /** The last letter. To look for it in the whole result would write that anew for each word. */
  let end = '';
  /** Who has written the end of the result, or deleted the space behind it. */
  let last: Side | undefined;
  /** Who has written the end of the result; nobody where it stood there before. */
  let writer: Side | undefined;
  const add = (words: string, needsSpace: boolean) => {
    const isGlued = needsSpace && endsInWord.test(end) && startsWithWord.test(words);
    if (isGlued) trace?.add(0, ' ', '', '');
    parts.push(isGlued ? ` ${words}` : words);
    end = (end + words).slice(-longestSign);
  };
  for (const [index, place] of places.entries()) {
    const [ownWords, otherWords] = [mine.goTo(place), theirs.goTo(place)];
    // What comes before a word whose rest stays does not part the two.
    const added =
      mine.goesOn || isBefore(theirs, otherWords, mine)
        ? apart(otherWords, ownWords)
        : theirs.goesOn || isBefore(mine, ownWords, theirs)
          ? apart(ownWords, otherWords)
          : inOrder(end, ownWords, otherWords);
    // The space that stood between the words of both may be gone.
    const beginner = ownWords && added.startsWith(ownWords) ? mine : theirs;
    add(added, last !== undefined && ((writer && last !== writer && writer !== beginner) || (last === mine ? !ownWords : !otherWords)));
    trace?.add(place, added, ownWords, otherWords);
    if (added) last = writer = ownWords && added.endsWith(ownWords) ? mine : theirs;
    const goneBy = [mine, theirs].find((side) => side.isGone);
    const part = base.slice(place, places[index + 1] ?? place);
    if (!goneBy) {
      add(part, writer !== undefined && last !== writer);
      trace?.keep(place, place + part.length);
    }
    // Where one has deleted the space behind what the other has written, it does not matter who deletes on from there.
    const isParted = goneBy && writer && last && last !== writer;
    if (goneBy ? (!added || (withoutCaret(added) && writer !== goneBy)) && !isParted && /\s/.test(part) : part)
      last = goneBy && writer?.isGone ? writer : goneBy;
    if (!goneBy && part) writer = undefined;
  }
  return parts.join('');
}

/** Whether words, with the space behind them, were put before a word that the other has replaced or deleted: they stand before what it has become, too. */
const isBefore = (side: Side, words: string, other: Side) => !side.isGone && other.isGone && /\s$/.test(withoutCaret(words));

/** What one of two has changed, from place to place. */
class Side {
  /** The words go on with what stands behind them. */
  goesOn = false;
  /** What stands at this place has gone. */
  isGone = false;
  private end = 0;
  private readonly splices = new Map<number, Splice[]>();

  constructor(
    private readonly base: string,
    splices: readonly Splice[],
  ) {
    for (const splice of splices) this.splices.set(splice.start, [...(this.splices.get(splice.start) ?? []), splice]);
  }

  /** The words that it puts there. */
  goTo(place: number): string {
    const here = this.splices.get(place) ?? [];
    this.goesOn = here.some((splice) => hasRestOfWord(this.base, splice));
    this.end = Math.max(this.end, ...here.map(({ end }) => end));
    this.isGone = place < this.end;
    return here.map(({ words }) => words).join('');
  }
}

/** The end of a word. The caret counts as one, as its user may begin a word there. */
const endsInWord = new RegExp(`(?:${letter}|[${caretSigns}])$`, 'u');
const startsWithWord = new RegExp(`^[${caretSigns}]*${letter}`, 'u');
const restOfWord = new RegExp(`^(?:${letter})+`, 'u');

/** Two users write at the same place: the one who continues the word before it comes first, and no two words become one. */
function inOrder(before: string, own: string, other: string): string {
  // A space that both have typed is where both are about to write.
  if (!own || !other || (own === other && own.trim())) return own || other;
  if (isCaret.test(own)) {
    // The caret of someone about to write goes behind the word that the other person continues.
    const [rest = ''] = (endsInWord.test(before) && restOfWord.exec(other)) || [];
    return rest + own + other.slice(rest.length);
  }
  const isOtherFirst = endsInWord.test(before) && startsWithWord.test(other) && !startsWithWord.test(own);
  const [first, second] = isOtherFirst ? [other, own] : [own, other];
  return endsInWord.test(first) && startsWithWord.test(second) ? `${first} ${second}` : first + second;
}

/** Two users write before the same word, and neither goes on in what the other has begun there. */
const apart = (first: string, second: string) =>
  endsInSpaced.test(first) && startsSpaced.test(second) ? `${first} ${second}` : first + second;

const endsInSpaced = new RegExp(`${spacedLetter}[${caretSigns}]*$`, 'u');
const startsSpaced = new RegExp(`^[${caretSigns}]*${spacedLetter}`, 'u');
