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
export const beyondNames =
  /\b(?:all|every\w*|each|both|others?|rest|except|but|only|first|second|third|last|next|columns?|fields?|alle[ns]?|jede[mnrs]?|andere[nrs]?|außer|nur|erste[nrs]?|letzte[nrs]?|spalten?|felde?r?)\b/i;

/** The lines that a wish calls by their names. Nothing where it names none of them in full, or may mean more. */
export function namedIn(lines: readonly Line[], words: string): ReadonlySet<Line> {
  if (beyondNames.test(words)) return new Set();
  const joined = (text: string) => ` ${wordsIn(text).join(' ')} `;
  const isWhole = (name: string) => name.trim() !== '' && joined(words).includes(name);
  const told = lines.map(namesOf);
  const ownNames = new Set(told.map(({ name }) => name));
  // "Row" in "Row: Feeling" is no name, "Feeling" in "Feeling: Happy" and "Kitchen" in "Kitchen: 12 m²" are.
  const isName = (mark: string) => ownNames.has(mark) || told.filter((each) => each.mark === mark).length < 2;
  const names = lines.map((line, index) => {
    const { mark = '', name = '' } = told[index] ?? {};
    return { line, own: [name, ...(isName(mark) ? [mark] : [])].map(joined) };
  });
  const whole = names.flatMap(({ own }) => own.filter(isWhole));
  if (whole.length === 0) return new Set();
  // "Ada Byron goes, and Kim follows her" names two.
  const left = whole.reduce((text, name) => text.replace(name, ' '), joined(words));
  return new Set(names.flatMap(({ line, own }) => (own.some((name) => isWhole(name) || likeness(name, left) > 0) ? line : [])));
}

/** "Row" and "Feeling" of "Row: Feeling", and "Tom Sand" of "> Tom Sand | Sales". */
function namesOf({ text }: Line): { readonly mark: string; readonly name: string } {
  const [first = ''] = text.replace(/^(?:[>#\s]|\[.\] )+/, '').split(' | ');
  const [mark = '', ...more] = first.split(': ');
  return more.length > 0 ? { mark, name: more.join(': ') } : { mark: '', name: first };
}
