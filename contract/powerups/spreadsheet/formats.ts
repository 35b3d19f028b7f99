import { parseDay } from '../../moments.ts';
import { currencyIn, digitsOf, isCode, parseNumber } from '../../numbers.ts';

/** What a cell holds: the text as it was typed, or a number that a change of its format has made of one. */
export type CellValue = string | number;

export const isFormula = (value: unknown): value is string => typeof value === 'string' && value[0] === '=';

export const cellFormats = ['text', 'number', 'currency', 'percentage', 'date'] as const;
export type CellFormat = (typeof cellFormats)[number];

export interface FormatOptions {
  decimals?: number;
  /** Groups thousands. */
  separator?: boolean;
  currency?: string;
  /** The format of a date. */
  format?: string;
}

export const currencies = { USD: '$', EUR: '€', GBP: '£', JPY: '¥', INR: '₹' } as const;
export const datePatterns = ['MM/DD/YYYY', 'DD/MM/YYYY', 'YYYY-MM-DD', 'MMM DD, YYYY', 'DD MMM YYYY'] as const;

/** The number that a value is; nothing when there is more to it. Of a cell without a number format, only bare digits are a number to others. */
export function extractNumericValue(value: CellValue, format: CellFormat): number | undefined {
  if (typeof value === 'number') return value;
  const isBare = format === 'currency' || format === 'percentage' || format === 'number' || /^[+-]?[\d.]+(?:e[+-]?\d+)?$/i.test(value);
  const number = isBare ? parseNumber(value) : undefined;
  return number === undefined || isCode(value) ? undefined : number;
}

/** Whether a text is a number as people write it and as other programs copy it. */
export const isAmount = (text: string): boolean => parseNumber(text) !== undefined && !isCode(text);

/** The number is never scaled: 50 is 50 % as a percentage. */
export const convertValueBetweenFormats = (value: CellValue, fromFormat: CellFormat, _toFormat: CellFormat): CellValue =>
  extractNumericValue(value, fromFormat) ?? value;

/** What a cell shows when nobody writes in it. It is the same in all countries, since all see the same sheet. */
export function displayValue(
  value: CellValue,
  format: CellFormat,
  { decimals, separator, currency = 'USD', format: pattern }: FormatOptions,
): string {
  if (format === 'date') {
    const date = readDate(value, pattern);
    return date ? formatSheetDate(date, pattern) : String(value);
  }
  const number = format === 'text' ? undefined : extractNumericValue(value, format);
  if (number === undefined || !Number.isFinite(number)) return String(value);
  const options = {
    ...decimalsOf(decimals, format === 'number' ? undefined : 2),
    useGrouping: format === 'currency' || separator === true,
  };
  const text = new Intl.NumberFormat('en-US', options).format(digitsOf(Math.abs(number)));
  const sign = number < 0 && /[1-9]/.test(text) ? '-' : '';
  if (format === 'percentage') return `${sign}${text}%`;
  // A price in euros is none in dollars.
  return format === 'currency' ? `${sign}${signOf(currencyIn(value) ?? currency)}${text}` : sign + text;
}

function decimalsOf(decimals: unknown, otherwise: number | undefined) {
  const count = typeof decimals === 'number' && decimals >= 0 ? Math.min(Math.floor(decimals), 20) : otherwise;
  return count === undefined ? { maximumFractionDigits: 15 } : { minimumFractionDigits: count, maximumFractionDigits: count };
}

/** What stands before a price. Some sheets name the sign itself; one of letters stands apart. */
export function signOf(currency: string): string {
  const sign = (currencies as Readonly<Record<string, string>>)[currency.toUpperCase()] ?? currency;
  return /[\p{L}.]$/u.test(sign) ? `${sign}\u00a0` : sign;
}

const months = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];

export function formatSheetDate(date: Date, pattern?: string): string {
  const [year, month, day] = [date.getFullYear(), date.getMonth(), date.getDate()];
  const [MM, DD, MMM] = [String(month + 1).padStart(2, '0'), String(day).padStart(2, '0'), months[month]];
  const written: Readonly<Record<string, string>> = {
    'MM/DD/YYYY': `${MM}/${DD}/${year}`,
    'DD/MM/YYYY': `${DD}/${MM}/${year}`,
    'YYYY-MM-DD': `${year}-${MM}-${DD}`,
    'MMM DD, YYYY': `${MMM} ${DD}, ${year}`,
    'DD MMM YYYY': `${DD} ${MMM} ${year}`,
  };
  return (pattern && written[pattern]) || `${month + 1}/${day}/${year}`;
}

/** The local day that a text names, alone or before a time. Of 1/2/2024 the pattern says which of the two is the month. */
export function readDate(value: CellValue, pattern = ''): Date | undefined {
  const day = typeof value === 'string' ? parseDay(value, pattern.startsWith('DD')) : undefined;
  return day ? new Date(`${day}T00:00`) : undefined;
}
