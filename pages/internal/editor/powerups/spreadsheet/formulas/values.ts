import { readDate } from '#contract/powerups/spreadsheet/formats.ts';

/** What a formula comes to, and what a cell counts as. */
export type Value = number | string | boolean | CellError;

/** An error that shows in the place of a result. What refers to it shows it too. */
export class CellError {
  constructor(
    readonly code: string,
    /** Why, in words. */
    readonly reason = '',
  ) {}
}

export const isError = (value: unknown): value is CellError => value instanceof CellError;

const signs = /[$£€¥₹,\s%]/g;
const leading = /^\s*[+-]?(?:(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?|Infinity)/i;
const grouped = /^\s*[+-]?\d{1,3}(?:,\d{3})+(?:\.\d+)?(?![\d,])/;

/** The number that a text begins with, thousands and the sign of a currency included; nothing when it begins with none. */
export function leadingNumber(value: Value): number | undefined {
  if (typeof value === 'number') return value;
  if (typeof value !== 'string') return typeof value === 'boolean' ? Number(value) : undefined;
  const [whole] = grouped.exec(value) ?? [];
  if (whole) return Number(whole.replaceAll(',', ''));
  const [text] = leading.exec(value) ?? leading.exec(value.replace(signs, '')) ?? [];
  return text === undefined ? undefined : Number(text);
}

/** The days from 1970 to a date, whatever its hour; nothing for what is none. */
export function dayIn(value: Value): number | undefined {
  const date = typeof value === 'string' && value.length > 7 ? readDate(value) : undefined;
  return date && Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()) / 86_400_000;
}

export const sheetValueText = (value: Value): string =>
  isError(value) ? value.code : typeof value === 'boolean' ? String(value).toUpperCase() : String(value);

const compared: Readonly<Record<string, (order: number) => boolean>> = {
  '=': (order) => order === 0,
  '<>': (order) => order !== 0,
  '!=': (order) => order !== 0,
  '<': (order) => order < 0,
  '>': (order) => order > 0,
  '<=': (order) => order <= 0,
  '>=': (order) => order >= 0,
};

/**
 * Compares two values: dates by their days, numbers by their size, also those that texts begin with; other texts by the alphabet, whatever
 * their case.
 */
export function compare(one: Value, operator: string, other: Value): boolean {
  const days = [dayIn(one), dayIn(other)];
  const [first, second] = days.includes(undefined) ? [leadingNumber(one), leadingNumber(other)] : days;
  const areNumbers = first !== undefined && second !== undefined;
  const [before, after] = areNumbers ? [first, second] : [sheetValueText(one).toLowerCase(), sheetValueText(other).toLowerCase()];
  return isOrdered(before, operator, after);
}

const isOrdered = <Compared extends string | number>(before: Compared, operator: string, after: Compared): boolean =>
  compared[operator]?.(before < after ? -1 : before > after ? 1 : 0) ?? false;

/** Compares within formulas, where of "3 rooms" and "3 beds", or 10:30 and 10:45, the rest counts too. */
export function compareWhole(one: Value, operator: string, other: Value): boolean {
  const beginAlike = [one, other].every(saysMore) && compare(one, '=', other);
  return beginAlike
    ? isOrdered(sheetValueText(one).toLowerCase(), operator, sheetValueText(other).toLowerCase())
    : compare(one, operator, other);
}

const saysMore = (value: Value) =>
  typeof value === 'string' && dayIn(value) === undefined && value.replace(signs, '').replace(leading, '') !== '';

/** A criterion such as ">5", "<>apple" or "apple". Texts are only equal or not. */
export function matchesCriteria(value: Value, criterion: Value): boolean {
  const [, operator = '=', rest = ''] = /^(>=|<=|<>|!=|>|<|=)(.+)$/s.exec(sheetValueText(criterion).trim()) ?? [];
  const target = rest || sheetValueText(criterion).trim();
  const areNumbers = leadingNumber(value) !== undefined && leadingNumber(target) !== undefined;
  return (areNumbers || /^(=|<>|!=)$/.test(operator)) && compare(value, operator, target);
}
