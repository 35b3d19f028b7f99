import { type Moment, parseMoment, serialOf } from '#contract/moments.ts';
import { beginningNumber, parseNumber } from '#contract/numbers.ts';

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

/** The number that a text begins with, whatever unit follows; nothing when it begins with none, or is a day or a time. */
export function leadingNumber(value: Value): number | undefined {
  if (typeof value === 'number') return value;
  return typeof value === 'string' ? readText(value).number : typeof value === 'boolean' ? Number(value) : undefined;
}

/** A day, a time or both, as the days since 30 December 1899: workbooks count so. A time is a share of a day. */
export interface Serial {
  readonly days: number;
  readonly hasDay: boolean;
  readonly hasTime: boolean;
}

export function serialIn(value: Value, isDayFirst = false): Serial | undefined {
  if (typeof value !== 'string') return undefined;
  return isDayFirst ? withSerial(parseMoment(value, isDayFirst)) : readText(value).serial;
}

interface Read {
  readonly number?: number | undefined;
  readonly serial?: Serial | undefined;
}

/** The same texts are asked for with every key, and by every sum that they are in. */
const read = new Map<string, Read>();

function readText(text: string): Read {
  const known = read.get(text);
  if (known) return known;
  const serial = withSerial(parseMoment(text));
  const [, sign, infinity] = /^\s*([+-]?)(Infinity)/i.exec(text) ?? [];
  const number = infinity ? (sign === '-' ? -Infinity : Infinity) : serial ? undefined : beginningNumber(text);
  if (read.size > 100_000) read.clear();
  read.set(text, { number, serial });
  return { number, serial };
}

const withSerial = (moment: Moment | undefined): Serial | undefined =>
  moment && { days: serialOf(moment), hasDay: moment.day !== undefined, hasTime: moment.seconds !== undefined };

/** What a value counts as where it is multiplied or compared: there days and times are numbers, too. */
export const countIn = (value: Value): number | undefined => leadingNumber(value) ?? serialIn(value)?.days;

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
 * Compares two values: days and times by their order, numbers by their size, also those that texts begin with; other texts by the alphabet,
 * whatever their case.
 */
export function compare(one: Value, operator: string, other: Value): boolean {
  const [first, second] = [countIn(one), countIn(other)];
  const areNumbers = first !== undefined && second !== undefined;
  const [before, after] = areNumbers ? [first, second] : [sheetValueText(one).toLowerCase(), sheetValueText(other).toLowerCase()];
  return isOrdered(before, operator, after);
}

const isOrdered = <Compared extends string | number>(before: Compared, operator: string, after: Compared): boolean =>
  compared[operator]?.(before < after ? -1 : before > after ? 1 : 0) ?? false;

/** Compares within formulas, where of "3 rooms" and "3 beds" the rest counts too. */
export function compareWhole(one: Value, operator: string, other: Value): boolean {
  const beginAlike = [one, other].every(saysMore) && compare(one, '=', other);
  return beginAlike
    ? isOrdered(sheetValueText(one).toLowerCase(), operator, sheetValueText(other).toLowerCase())
    : compare(one, operator, other);
}

const saysMore = (value: Value) => typeof value === 'string' && parseMoment(value) === undefined && parseNumber(value) === undefined;

/** A criterion such as ">5", "<>apple" or "apple", read once for many values. Texts are only equal or not. */
export function criterionOf(criterion: Value): (value: Value) => boolean {
  const text = sheetValueText(criterion).trim();
  const [, operator = '=', target = text] = /^(>=|<=|<>|!=|>|<|=)(.+)$/s.exec(text) ?? [];
  const [number, words] = [countIn(target), target.toLowerCase()];
  const isOfWords = /^(=|<>|!=)$/.test(operator);
  return (value) => {
    const count = number === undefined ? undefined : countIn(value);
    if (count !== undefined && number !== undefined) return isOrdered(count, operator, number);
    return isOfWords && isOrdered(sheetValueText(value).toLowerCase(), operator, words);
  };
}
