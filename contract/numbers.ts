const grouped = /^\d{1,3}(?:([ ,.'’\u00a0\u202f])\d{3})(?:\1\d{3})*(?:(?!\1)[.,]\d+)?$/;

/**
 * A number as people write it: with marks between the thousands, a comma or a point before the decimals, a sign of a currency or of
 * percents. Nothing for any other text.
 */
export function parseNumber(text: string): number | undefined {
  const bare = text
    .trim()
    .replace(/^([+\-−]?)\s*\p{Sc}\s*/u, '$1')
    .replace(/\s*(?:%|\p{Sc})$/u, '');
  const [, sign = '', digits = ''] = /^([+\-−]?)(.*)$/su.exec(bare) ?? [];
  const plain = plainDigits(digits);
  const number = plain === undefined ? Number.NaN : Number(plain);
  if (!Number.isFinite(number)) return undefined;
  return sign && sign !== '+' && number !== 0 ? -number : number;
}

function plainDigits(digits: string): string | undefined {
  if (/^(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?$/i.test(digits)) return digits;
  if (/^\d*,\d+$/.test(digits) && !/^[1-9]\d{0,2},\d{3}$/.test(digits)) return digits.replace(',', '.');
  const [, mark] = grouped.exec(digits) ?? [];
  if (mark === undefined) return undefined;
  const whole = digits.replaceAll(mark, '');
  return whole.replace(',', '.');
}

/** The number that somebody types into a cell of numbers, perhaps with a unit: "12 m2" is 12. */
export const typedNumber = (text: string): number | undefined =>
  parseNumber(text) ?? parseNumber(/[+\-−]?[\d.,'’]*\d/u.exec(text)?.[0] ?? '');

const shares: Readonly<Record<string, number>> = { k: 1e3, m: 1e6, mn: 1e6, b: 1e9, bn: 1e9, t: 1e12 };

/** The number of a text that may say thousands or millions: "1.2M" is more than "900". */
export function parseAmount(text: string): number | undefined {
  const [, digits = '', short = ''] = /^(.*?\d)\s?(k|mn?|bn?|t)?$/i.exec(text.trim().replace(/\s*\p{Sc}$/u, '')) ?? [];
  const number = parseNumber(digits || text);
  return number === undefined ? undefined : number * (shares[short.toLowerCase()] ?? 1);
}
