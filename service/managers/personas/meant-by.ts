import { thingNamedIn } from '#contract/ai/named-thing.ts';

/** Something that a persona has made, and in which turn. */
export interface Made {
  readonly cid: string;
  readonly label: string;
  readonly turn: number;
  /** It can still be changed. */
  readonly isThere: boolean;
}

const ordinals = ['first', 'second', 'third', 'fourth', 'fifth', 'sixth', 'seventh', 'eighth', 'ninth', 'tenth'];

/**
 * Which of the things that a persona has made the user speaks of: by its name, by its place among those that came last, or as "it". A small
 * model counts badly.
 */
export const meantBy = (words: string, made: readonly Made[]): readonly Made[] => namedBy(words, made).filter(({ isThere }) => isThere);

function namedBy(words: string, made: readonly Made[]): readonly Made[] {
  const text = words.toLowerCase();
  const latest = Math.max(...made.map(({ turn }) => turn));
  const last = made.filter(({ turn }) => turn === latest);
  const named = made.filter(({ label }) => label.length > 2 && text.includes(label.toLowerCase()));
  if (named.length > 0) return named;
  const index = ordinals.findIndex((ordinal, place) => new RegExp(`\\b(?:${ordinal}|${place + 1}(?:st|nd|rd|th))\\b`).test(text));
  if (index >= 0) return last.slice(index, index + 1);
  if (/\b(?:all of them|them all|them|these|those|both)\b/.test(text)) return last;
  return /\b(?:it|that one|this one|the last one|last one)\b/.test(text) || goesOn(words) ? last.slice(-1) : [];
}

/** "Make the sky green", "add a branch about honey": not what begins something new, as "make the poster for our party". */
function goesOn(words: string): boolean {
  const [wish] =
    /^\s*(?:please\s+)?(?:(?:make|turn|paint|colou?r|change|replace|remove|rename)\s+(?:the|its|every|each|all)|add|insert)\s/i.exec(
      words,
    ) ?? [];
  return wish !== undefined && !thingNamedIn(words.slice(wish.length));
}
