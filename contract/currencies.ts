import { userLocale } from './locale.ts';
import { currencyCodes, currencyIn } from './numbers.ts';

const ofEuro = /^(?:AD|AT|BE|BG|CY|DE|EE|ES|FI|FR|GR|HR|IE|IT|LT|LU|LV|MC|MT|NL|PT|SI|SK|SM|VA|XK)$/;

/** The currency in which people of a country calculate. Codes begin with that of their country. */
export function currencyOf(locale: string = userLocale()): string {
  const { region = 'US' } = new Intl.Locale(locale).maximize();
  return ofEuro.test(region) ? 'EUR' : (currencyCodes.find((code) => code.startsWith(region)) ?? 'USD');
}

/**
 * The currency in which all these amounts are written; nothing where one has none. Of a sign such as $, which several countries have, it is
 * `own`, or else the one that the whole world writes so.
 */
export function currencyOfAll(texts: readonly string[], own: string = currencyOf()): string | undefined {
  const name = plain(currencyIn(texts[0]) ?? '');
  if (!name || texts.some((text) => plain(currencyIn(text) ?? '') !== name)) return undefined;
  if (currencyCodes.includes(name)) return name;
  const codes = currencyCodes.filter((each) => signOf(each, 'en', 'narrowSymbol') === name || signOf(each, 'ar', 'symbol') === name);
  if (codes.length < 2) return codes[0];
  return codes.includes(own) ? own : codes.find((each) => signOf(each, 'en', 'symbol') === name);
}

/** Some end with a point, or with a mark of the direction. */
const plain = (sign: string) => sign.replace(/[.\u200e\u200f]+$/, '');

const signOf = (currency: string, language: string, currencyDisplay: 'narrowSymbol' | 'symbol') =>
  plain(
    new Intl.NumberFormat(language, { style: 'currency', currency, currencyDisplay })
      .formatToParts(1)
      .find(({ type }) => type === 'currency')?.value ?? currency,
  );
