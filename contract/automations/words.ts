import { cutText } from '../cut-text.ts';

/** A word that begins with two capitals keeps them: "PDF". */
export const withSmallFirst = (text: string): string => (/^\p{Lu}{2}/u.test(text) ? text : text.charAt(0).toLowerCase() + text.slice(1));

export const withCapitalFirst = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);

/** The noun after "a" or "an", as it is spoken. */
export function withArticle(noun: string): string {
  const isVowel = /^(?:[aei]|o(?!ne\b)|u(?!ni|s[ae])|hour)/i.test(noun) && !/^(?:[Ee]u|U[A-Z])/.test(noun);
  return `${isVowel || /^[FHLMNRSX][B-DF-HJ-NP-TV-Z]+\b/.test(noun) ? 'an' : 'a'} ${noun}`;
}

/** "one, two and three" */
export const withAnd = (words: readonly string[]): string =>
  words.length > 1 ? `${words.slice(0, -1).join(', ')} and ${words.at(-1)}` : words.join();

/** Puts the values into their places, as in "messages in {name}". */
export function filledWording(wording: string, values: Readonly<Record<string, unknown>>): string {
  return wording.replace(/\{(\w+)\}/g, (_, name) => (Object.hasOwn(values, name) ? String(values[name] ?? '') : ''));
}

/** Shortens a text to at most this length, between two words. */
export function cutBetweenWords(text: string, length: number): string {
  if (text.length <= length) return text;
  const end = text.lastIndexOf(' ', length);
  return cutText(text, end > 0 ? end : length)
    .replace(/(?<![\s,;:])[\s,;:]+$/, '')
    .toWellFormed();
}
