import type { Hunk } from './word-hunks.ts';

/** The origins of a merged text: for each letter its places in the three texts that it was made of, or -1 in one that lacks it. */
export interface LetterOrigins {
  readonly base: number[];
  readonly mine: number[];
  readonly theirs: number[];
}

/**
 * What has become of a base in a text that was made of it: the new position of each letter, -1 for one that is gone, and the positions of
 * new words.
 */
interface Places {
  readonly text: string;
  readonly kept: Int32Array;
  readonly added: ReadonlyMap<number, number>;
}

export function placesIn(base: string, text: string, hunks: readonly Hunk[]): Places {
  const kept = new Int32Array(base.length).fill(-1);
  const added = new Map<number, number>();
  let [from, to] = [0, 0];
  const keepUntil = (end: number) => {
    for (; from < end; from++, to++) kept[from] = to;
  };
  /** What is written before a word that has changed as well stands at the place where that begins, too. */
  const add = (place: number) => {
    keepUntil(place);
    if (!added.has(place)) added.set(place, to);
  };
  for (const { start, end, words, whole } of hunks) {
    add(whole.start);
    add(start);
    to += words.length;
    from = end;
  }
  keepUntil(base.length);
  return { text, kept, added };
}

/** Writes down where each letter of a merged text comes from. */
export class Trace {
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
    const [nextOwn, nextOther] = [lettersFrom(own, place), lettersFrom(others, place)];
    for (const [index, letter] of added.split('').entries()) {
      const isOwn = ownWords !== '' && index >= start && index < start + ownWords.length;
      const isOther = otherWords !== '' && (!isOwn || ownWords === otherWords);
      origins.base.push(-1);
      origins.mine.push(isOwn ? nextOwn(letter) : -1);
      origins.theirs.push(isOther ? nextOther(letter) : -1);
    }
  }
}

/** Finds the letters of new words one after the other; -1 for one that the text lacks, as another has gone further in the same word. */
function lettersFrom({ text, added }: Places, place: number): (letter: string) => number {
  let next = added.get(place) ?? -1;
  return (letter) => (next >= 0 && text[next] === letter ? next++ : -1);
}
