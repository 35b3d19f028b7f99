import { plainName } from '#contract/maps.ts';

/** The first that knows a name says what it means. */
const languages = ['en', 'de', 'fr', 'es', 'it', 'pt', 'nl', 'pl'];
const letters = Array.from('ABCDEFGHIJKLMNOPQRSTUVWXYZ');
const further = { usa: 'US', america: 'US', uk: 'GB', england: 'GB', turkey: 'TR', holland: 'NL' };

/** To read the names takes a while, and the service starts without. */
let names: Intl.DisplayNames | undefined;
let codes: ReadonlyMap<string, string> | undefined;

/** Of a code of two letters. */
export function countryName(code: string): string {
  names ??= namesIn('en');
  return names.of(code) ?? code;
}

/** Of a name in one of the languages that most people write. */
export function countryCode(name: string): string | undefined {
  codes ??= new Map([...languages.toReversed().map(namesIn).flatMap(namedIn), ...Object.entries(further)]);
  return codes.get(plainName(name));
}

/** Those that a text names, in its order, each with the number that follows its name. */
export function countriesIn(text: string): { id: string; value?: number }[] {
  const words = text.match(/[\p{L}\p{M}.'’-]*\p{L}|\d+(?:[.,]\d+)*/gu) ?? [];
  const found = new Map<string, { id: string; value?: number }>();
  for (let at = 0; at < words.length; at++) {
    const longest = [4, 3, 2, 1].find((count) => countryCode(words.slice(at, at + count).join(' ')));
    const id = longest && countryCode(words.slice(at, at + longest).join(' '));
    if (!id) continue;
    at += longest - 1;
    const value = Number(words[at + 1]?.replace(',', '.'));
    if (!found.has(id)) found.set(id, { id, ...(Number.isFinite(value) && { value }) });
  }
  return [...found.values()];
}

const namesIn = (language: string) => new Intl.DisplayNames(language, { type: 'region', fallback: 'none' });

const namedIn = (names: Intl.DisplayNames): [name: string, code: string][] =>
  letters.flatMap((first) =>
    letters.flatMap((second): [string, string][] => {
      const code = first + second;
      // Codes that are no longer used have the name of what came after them.
      const name = new Intl.Locale(`und-${code}`).region === code && names.of(code);
      return name ? [[plainName(name), code]] : [];
    }),
  );
