const money = String.raw`(?:€|\$|£|EUR|USD|CHF|zł|kr)`;
const amount = String.raw`\d(?:[\d.,]*\d)?`;
const word = String.raw`\p{L}[\p{L}'’-]*`;
const priced = new RegExp(
  String.raw`(?:^|[,;:.(\n]|\s(?:and|und|et|y|e|en)(?=\s))\s*(${word}(?: ${word}){0,2}):?\s+(${money}\s?${amount}|${amount}\s?${money})(?!\p{L})`,
  'giu',
);

/** The prices that the user has named, as lines such as "Coffee: 3 €". A single one is no list. */
export function pricesIn(words: string): string[] {
  const found = Array.from(words.matchAll(priced), ([, name = '', price]) => `${name.charAt(0).toUpperCase()}${name.slice(1)}: ${price}`);
  return found.length > 1 ? found.slice(0, 8) : [];
}
