import type { Line } from './writer.ts';

export const wordsIn = (text: string): string[] => text.toLowerCase().match(/[\p{L}\p{N}]{2,}/gu) ?? [];

/** How many words of a wish a text has, also where they only begin alike: "bears" names the bear. */
export function likeness(text: string, words: string): number {
  const wanted = wordsIn(words).filter((word) => word.length > 2);
  const isAlike = (one: string, other: string) =>
    one === other || (one.length > 3 && other.length > 3 && one.slice(0, 4) === other.slice(0, 4));
  return wordsIn(text).filter((word) => wanted.some((each) => isAlike(word, each))).length;
}

/** Such a wish is also about lines that it does not name. */
const beyondNames =
  /\b(?:all|every\w*|each|both|others?|rest|except|but|only|first|second|third|last|next|columns?|fields?|alle[ns]?|jede[mnrs]?|andere[nrs]?|außer|nur|erste[nrs]?|letzte[nrs]?|spalten?|felde?r?)\b/i;

/** The lines that a wish calls by their names. Nothing where it names none of them in full, or may mean more. */
export function namedIn(lines: readonly Line[], words: string): ReadonlySet<Line> {
  if (beyondNames.test(words)) return new Set();
  const joined = (text: string) => ` ${wordsIn(text).join(' ')} `;
  const isWhole = (name: string) => name.trim() !== '' && joined(words).includes(name);
  const names = lines.map((line) => ({ line, own: namesOf(line).map(joined) }));
  const whole = names.flatMap(({ own }) => own.filter(isWhole));
  if (whole.length === 0) return new Set();
  // "Ada Byron goes, and Kim follows her" names two.
  const left = whole.reduce((text, name) => text.replace(name, ' '), joined(words));
  return new Set(names.flatMap(({ line, own }) => (own.some((name) => isWhole(name) || likeness(name, left) > 0) ? line : [])));
}

/** Of "> Tom Sand | Sales", "Character: Ida" and "Feeling: Happy". */
function namesOf({ text }: Line): string[] {
  const [name = ''] = text.replace(/^(?:[>#\s]|\[.\] )+/, '').split(' | ');
  const [kind = '', ...more] = name.split(': ');
  return more.length > 0 ? [kind, more.join(': ')] : [name];
}
