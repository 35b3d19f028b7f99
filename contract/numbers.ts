/**
 * Numbers as people write them. All that holds, adds up or draws numbers reads them here, so that a text is the same number wherever it
 * stands and whoever looks at it. `moments.ts` does so for days and times.
 *
 * Most texts can only be read in one way: 7,50 and 1.234,56 and 1,23,456.50. Of 1.200 and 1,200 the comma parts thousands, here as
 * everywhere. Where somebody means it the other way, `settleCells` writes the text anew as it comes in: what comes with it tells, then what
 * stands there, then the country of the machine.
 */

export const currencyCodes: readonly string[] =
  'EUR|USD|GBP|CHF|JPY|CNY|INR|PLN|SEK|NOK|DKK|ISK|CZK|HUF|RON|BGN|RSD|TRY|RUB|UAH|BRL|MXN|ARS|CLP|COP|AUD|NZD|CAD|SGD|HKD|TWD|KRW|THB|IDR|MYR|VND|ZAR|NGN|KES|EGP|ILS|AED|SAR'.split(
    '|',
  );
const names = String.raw`zł|kr\.?|Kč|Ft|lei|лв\.?|руб\.?|Rs\.?|Rp|RM|円|元|원|บาท|ريال|درهم|دينار|جنيه|(?:ج\.م|د\.إ|ر\.س|د\.ك|د\.م)\.?`;
const currency = String.raw`(?:[A-Z]{0,3}\p{Sc}|${names}|${currencyCodes.join('|')})`;
const anyCurrency = new RegExp(currency, 'u');
const space = String.raw`[\s\u00a0\u202f]*`;
const sign = String.raw`[+\-−]?`;
const decorated = new RegExp(`^(${sign})${space}(?:${currency}${space})?(${sign})(.*?)(?:${space}(?:%|${currency}))?$`, 'su');
/** Debts, as bookkeepers write them: (1,250.00). */
const owed = new RegExp(String.raw`^\((${currency}?${space}[\d.,'’\s]*[.,]\d+${space}${currency}?)\)$`, 'u');

/** Shops write 1.200,- and books of accounts 12,50- for a debt. */
const [even, behind] = [/(\d[.,])[-–—]{1,2}(?!\d)/, new RegExp(String.raw`^([^-−]*\d)\s?[-−](${space}${currency})?$`, 'u')];

/** A longer text is no number, and would only take time. */
const longest = 80;

/** Marks of the direction, letters and signs as wide as Japanese ones, the marks of Arabic numbers, and the digits of all other scripts. */
const foreign = /[\u061c\u200e\u200f\uff01-\uff5e\u066a-\u066c]|(?=[^\d\u{10000}-\u{10ffff}])\p{Nd}/gu;

/** A text with the digits and marks of Latin script: "１，２００" as an input method writes it, and "١٬٢٠٠", are "1,200". */
export function latinDigits(text: string): string {
  // Most texts have none, and a sheet asks for each of its cells.
  if (!/[\u061c-\uffff]/.test(text)) return text;
  return text.replace(foreign, (sign) => {
    const code = sign.charCodeAt(0);
    if (code === 0x61c || (code & ~1) === 0x200e) return '';
    if (code > 0xff00) return String.fromCharCode(code - 0xfee0);
    if (!/\p{Nd}/u.test(sign)) return '%.,'[code - 0x66a] ?? sign;
    // The ten digits of a script begin at a code that ends with 0 or with 6.
    const last = code % 16;
    return String(/\p{Nd}/u.test(String.fromCharCode(code - last)) ? last : last - 6);
  });
}

/**
 * A number as people write it: with marks between the thousands, a comma or a point before the decimals, a sign of a currency or of
 * percents. Nothing for any other text.
 */
export function parseNumber(text: string): number | undefined {
  const bare = text.length > longest ? '' : latinDigits(text.trim());
  if (!/\d/.test(bare)) return undefined;
  if (/^-?(?:0|[1-9]\d*)$/.test(bare)) return Number(bare) || 0;
  const [, debt] = owed.exec(bare) ?? [];
  const plainly = (debt ?? bare).replace(even, (_, digits: string) => `${digits}00`).replace(behind, '-$1$2');
  const [, first = '', second = '', digits = ''] = decorated.exec(plainly) ?? [];
  const plain = first && second ? undefined : readDigits(digits)?.plain;
  const number = plain === undefined ? Number.NaN : Number(plain);
  if (!Number.isFinite(number)) return undefined;
  const isNegative = debt !== undefined || /[-−]/.test(first + second);
  return isNegative && number !== 0 ? -number : number;
}

/** The sign or the name of the currency that stands beside a number. */
export function currencyIn(value: unknown): string | undefined {
  const [name] = typeof value === 'string' ? (anyCurrency.exec(value) ?? []) : [];
  return name && parseNumber(value as string) !== undefined ? name : undefined;
}

/** What a number could not give back as it was written: the zeros before a postcode, the last digits of an account. */
export function isCode(text: string): boolean {
  const plain = latinDigits(text);
  return /^\s*[+-]?0\d/.test(plain) || plain.replace(/e.*$|\D/gi, '').replace(/^0+/, '').length > 15;
}

/** What digits with their marks say, and what they tell about others beside them. */
export interface Digits {
  /** The same with a point for the decimals and without marks between the thousands. */
  readonly plain: string;
  /** The sign before the decimals, where the text leaves no doubt. */
  readonly decimal?: '.' | ',';
  /** One point or comma before three digits parts thousands, or begins the decimals. */
  readonly isOpen?: boolean;
}

const grouped = /^[1-9]\d{0,2}(?:([ ,.'’\u00a0\u202f])\d{3})(?:\1\d{3})*(?:(?!\1)([.,])\d+)?$/;
const ofIndia = /^[1-9]\d?(?:,\d\d)+,\d{3}(?:\.\d+)?$/;

export function readDigits(digits: string): Digits | undefined {
  if (digits.length > longest) return undefined;
  if (/^[1-9]\d{0,2}[.,]\d{3}$/.test(digits)) return { plain: digits.replace(',', ''), isOpen: true };
  if (/^(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?$/i.test(digits)) return { plain: digits, ...(digits.includes('.') && { decimal: '.' }) };
  if (/^\d*,\d+$/.test(digits)) return { plain: digits.replace(',', '.'), decimal: ',' };
  if (ofIndia.test(digits)) return { plain: digits.replaceAll(',', ''), decimal: '.' };
  const [, mark, before] = grouped.exec(digits) ?? [];
  if (mark === undefined) return undefined;
  const decimal = before ?? (mark === ',' ? '.' : mark === '.' ? ',' : undefined);
  return { plain: digits.replaceAll(mark, '').replace(',', '.'), ...(decimal && { decimal: decimal as '.' | ',' }) };
}

const quantity = new RegExp(
  String.raw`^${space}${sign}${space}(?:${currency}${space})?${sign}(?:[1-9]\d{0,2}(?:[ \u00a0\u202f]\d{3})+,\d+|[.,]?\d(?:[\d.,'’\u00a0\u202f]*\d)?)`,
  'u',
);

/** The number that a text begins with, perhaps with a unit behind it: "7,50 kg" is 7.5. Nothing when it begins with none. */
export function beginningNumber(text: string): number | undefined {
  const whole = parseNumber(text);
  const [beginning] = whole === undefined ? (quantity.exec(latinDigits(text)) ?? []) : [];
  if (!beginning) return whole;
  // Of 1.2.3 the first two figures are a number.
  return parseNumber(beginning) ?? parseNumber(/^.*?\d+(?:[.,]\d+)?/su.exec(beginning)?.[0] ?? '');
}

/** Whether a text is one number, perhaps with its unit: "12 kg". */
export const isQuantity = (text: string): boolean => beginningNumber(text) !== undefined && text.trim().split(/\s+/).length <= 2;

/** The first number within a text: "about 12 of 15" is 12. */
export const firstNumber = (text: string): number | undefined =>
  parseNumber(text) ?? parseNumber(/[+\-−]?[\d.,'’]*\d/u.exec(latinDigits(text.slice(0, 200)))?.[0] ?? '');

/** Digits with their marks, and with the spaces between them. Those of a unit or a name stand right behind a letter. */
const figures = /(?<=\p{L})\d+(?:[.,]\d+)*|[+\-−]?(?:(?<!\p{L})[.,])?\d(?:[\d.,'’\p{Zs}]*\d)?/gu;

/** Behind digits these are a part of the number: of 12.5 lakh nobody means 12.5. */
const manifold =
  /^\s*(?:k|(?:tsd|tys|tis|тыс|mio|mrd|mln|mld|mlrd|млн|млрд|mn|bn|cr|thousand|mille|mil|milh(?:ão|ões)|mil(?:l?i?[oó]n|jo|jar|yon|yar|l?iar)\p{L}*|billion\p{L}*|lakhs?|lacs?|crores?|ألف|مليون|مليار|लाख|करोड़)|[千万萬億亿])(?![\p{L}\p{M}])/iu;

/**
 * The part of a text that is the one number in it: of "about 1.200 m2" that is 1.200. Digits that only spaces part are one, as of a phone.
 * Nothing where there are several numbers, of which one alone would be kept.
 */
export function figureIn(text: string): string | undefined {
  if (parseNumber(text) !== undefined) return text;
  const plain = latinDigits(text.slice(0, 200));
  const [first, ...others] = plain.matchAll(figures);
  // As in m² and m³. Of 8h30 both are numbers.
  const isOfUnit = ({ 0: figure, index }: RegExpExecArray) => /^[23]$/.test(figure) && /\p{L}/u.test(plain[index - 1] ?? '');
  if (!first || !others.every(isOfUnit)) return undefined;
  const [figure] = first;
  const behind = plain.slice(first.index + figure.length);
  if (manifold.test(behind) || /^\s?M(?!\p{L})/u.test(behind)) return undefined;
  if (parseNumber(figure) !== undefined) return figure;
  const joined = /^[+\-−]?[\d\p{Zs}]+$/u.test(figure) ? figure.replaceAll(/\p{Zs}/gu, '') : '';
  return Number.isSafeInteger(parseNumber(joined)) ? joined : undefined;
}

/** The number that somebody writes into a cell of numbers, perhaps with words around it: "12 m2" is 12. */
export const typedNumber = (text: string): number | undefined => parseNumber(text) ?? parseNumber(figureIn(text) ?? '');

/**
 * Binary numbers make 0.30000000000000004 of 0.1 + 0.2, and 298.09499999999997 of 250.5 * 1.19, which would lose its cent. This is the decimal
 * that was meant; `largest` is what was added up or taken away.
 */
export function decimalOf(result: number, largest: number = Math.abs(result)): number {
  const places = 12 - Math.floor(Math.log10(largest));
  if (Number.isInteger(result) || !(places >= 0 && places <= 100)) return result;
  const near = Number(result.toFixed(places)) || 0;
  return Math.abs(near - result) <= largest * 2 ** -50 ? near : result;
}

/** The digits that a number was written with, so that `Intl` rounds 1.005 up as people do. */
export const digitsOf = (number: number): `${number}` => number.toPrecision(15) as `${number}`;

const shares: Readonly<Record<string, number>> = { k: 1e3, m: 1e6, mn: 1e6, b: 1e9, bn: 1e9, t: 1e12 };

/** The number of a text that may say thousands or millions: "1.2M" is more than "900". */
export function parseAmount(text: string): number | undefined {
  const [, digits = '', short = ''] = /^(.*?\d)\s?(k|mn?|bn?|t)?$/i.exec(text.trim().replace(/\s*\p{Sc}$/u, '')) ?? [];
  const number = parseNumber(digits || text);
  return number === undefined ? undefined : number * (shares[short.toLowerCase()] ?? 1);
}
