import { ABS, CEILING, FLOOR, INT, MOD, POWER, ROUND, SQRT } from '@formulajs/formulajs';
import { decimalOf } from '#contract/numbers.ts';
import type { CellPlace } from '#contract/powerups/spreadsheet/cells.ts';
import { readDate } from '#contract/powerups/spreadsheet/formats.ts';
import type { formulaFunctions } from '#contract/powerups/spreadsheet/functions.ts';
import { momentText, now, today } from './dates.ts';
import { CellError, countIn, criterionOf, isError, leadingNumber, serialIn, sheetValueText, type Value } from './values.ts';

/** One argument: a single value, or all that a range holds, with the places of these. */
export interface FormulaArgument {
  readonly values: readonly Value[];
  readonly range?: { readonly from: CellPlace; readonly to: CellPlace; readonly cells: readonly CellPlace[] };
}

type Calculated = (...given: readonly FormulaArgument[]) => Value;

/** The places of the values within their range, row by row. */
function placesOf({ values, range }: FormulaArgument): number[] {
  if (!range) return values.map((_, index) => index);
  const { from, to, cells } = range;
  return cells.map(({ row, col }) => (row - from.row) * (to.col - from.col + 1) + col - from.col);
}

/** Values by their places: lists of prices have a formula in each row that asks for the same ones. */
const byPlace = new WeakMap<FormulaArgument, ReadonlyMap<number, Value>>();

function valuesOf(argument: FormulaArgument): ReadonlyMap<number, Value> {
  const known = byPlace.get(argument);
  if (known) return known;
  const places = placesOf(argument);
  const values = new Map(argument.values.map((value, index) => [places[index] ?? 0, value]));
  byPlace.set(argument, values);
  return values;
}

/** Whether all cells at one place of these ranges meet the criterion that follows each. */
function meeting(given: readonly FormulaArgument[]): (place: number) => boolean {
  const tests = given.flatMap((argument, index) =>
    index % 2 === 0 ? { values: valuesOf(argument), isMet: criterionOf(first(given[index + 1])) } : [],
  );
  return (place) => tests.every(({ values, isMet }) => isMet(values.get(place) ?? ''));
}

/** What stands where the other ranges meet their criteria. */
function chosen(from: FormulaArgument, ...given: readonly FormulaArgument[]): FormulaArgument {
  const [places, isMet] = [placesOf(from), meeting(given)];
  return { values: from.values.filter((_, index) => isMet(places[index] ?? 0)) };
}

/** In how many places the criteria are met, also by empty cells. */
function countMeeting(...given: readonly FormulaArgument[]): number {
  const isMet = meeting(given);
  const filled = new Set(given.flatMap((argument, index) => (index % 2 === 0 ? [...valuesOf(argument).keys()] : [])));
  const empty = isMet(-1) ? sizeOf(given[0] ?? { values: [] }) - filled.size : 0;
  return [...filled].filter(isMet).length + empty;
}

const sizeOf = ({ values, range }: FormulaArgument) =>
  range ? (range.to.row - range.from.row + 1) * (range.to.col - range.from.col + 1) : values.length;

/** A range stands for its first cell where one value is wanted. */
function first(argument: FormulaArgument = { values: [] }): Value {
  const { values, range } = argument;
  const [cell] = range?.cells ?? [];
  const isEmpty = range && (cell?.row !== range.from.row || cell.col !== range.from.col);
  return isEmpty ? '' : (values[0] ?? '');
}

/** A cell without a number is 0; what is left out is `otherwise`. */
const numberOf = (argument: FormulaArgument | undefined, otherwise = 0) => countIn(first(argument)) ?? (argument?.range ? 0 : otherwise);
const textsOf = (argument: FormulaArgument | undefined) => sheetValueText(first(argument));

interface Amounts {
  readonly numbers: readonly number[];
  /** Writes a result as what these are. */
  readonly write: (result: number) => Value;
}

/** What several cells come to together. Days and times don't add to numbers; where there are only such, they count as what they are. */
function amountsIn(given: readonly FormulaArgument[]): Amounts {
  const values = given.flatMap((argument) => argument.values);
  const numbers = values.flatMap((value) => leadingNumber(value) ?? []);
  // A row that waits for its times comes to 0.
  const moments = numbers.some(Boolean) ? [] : values.flatMap((value) => serialIn(value) ?? []);
  const times = moments.filter(({ hasDay }) => !hasDay);
  const [kind] = times.length > 0 ? times : moments;
  if (!kind) return { numbers, write: Number };
  const serials = (kind.hasDay ? moments : times).map(({ days }) => days);
  const hasTime = moments.some((moment) => moment.hasDay === kind.hasDay && moment.hasTime);
  return { numbers: kind.hasDay ? serials : [...numbers, ...serials], write: (days) => momentText({ days, hasDay: kind.hasDay, hasTime }) };
}

/** Days have an order, and no sum. */
function sumOf(given: readonly FormulaArgument[]): Value {
  const { numbers, write } = amountsIn(given);
  const isOfDays = numbers.length > 0 && serialIn(write(0))?.hasDay;
  return isOfDays ? 0 : write(total(numbers));
}

function total(numbers: readonly number[]): number {
  let [sum, largest] = [0, 0];
  for (const number of numbers) {
    sum += number;
    largest = Math.max(largest, Math.abs(number), Math.abs(sum));
  }
  return decimalOf(sum, largest);
}

/** A function of single numbers, as the library has it. */
const ofNumbers =
  (calculate: (...numbers: number[]) => unknown, ...otherwise: number[]): Calculated =>
  (...given) => {
    const count = Math.max(given.length, otherwise.length);
    const result = calculate(...Array.from({ length: count }, (_, index) => numberOf(given[index], otherwise[index])));
    return typeof result === 'number' ? result : new CellError(result instanceof Error ? result.message : '#VALUE!');
  };

/** The same for what a time may be given to: the result is one, too. */
const ofTimes =
  (calculate: Calculated): Calculated =>
  (...given) => {
    const [result, serial] = [calculate(...given), serialIn(first(given[0]))];
    return serial?.hasTime && typeof result === 'number' ? momentText({ days: result, hasDay: false, hasTime: true }) : result;
  };

const outermost = (given: readonly FormulaArgument[], choose: (one: number, other: number) => number) => {
  const { numbers, write } = amountsIn(given);
  const [first = 0, ...others] = numbers;
  return write(others.reduce((most, number) => choose(most, number), first));
};

const ofDate =
  (read: (date: Date) => number): Calculated =>
  (given) => {
    const date = readDate(textsOf(given));
    return date ? read(date) : new CellError('#VALUE!', 'This is no date.');
  };

const isTrue = (value: Value) => (typeof value === 'string' && /^true$/i.test(value)) || (value !== '' && Boolean(countIn(value)));
const conditions = (given: readonly FormulaArgument[]) => given.flatMap(({ values }) => values.filter((value) => value !== '')).map(isTrue);

/** The functions of formulas. `IF` is not here: only one of its two values is worked out. */
export const functions: Readonly<Record<Exclude<(typeof formulaFunctions)[number], 'IF'>, Calculated>> = {
  SUM: (...given) => sumOf(given),
  AVERAGE(...given) {
    const { numbers, write } = amountsIn(given);
    return numbers.length > 0 ? write(decimalOf(total(numbers) / numbers.length)) : new CellError('#DIV/0!', 'There are no numbers.');
  },
  MAX: (...given) => outermost(given, Math.max),
  MIN: (...given) => outermost(given, Math.min),
  COUNT: (...given) => given.flatMap(({ values }) => values.flatMap((value) => countIn(value) ?? [])).length,
  COUNTA: (...given) => given.flatMap(({ values }) => values.filter((value) => value !== '')).length,
  SUMIF: (range = { values: [] }, criterion = { values: [] }, sums = range) => sumOf([chosen(sums, range, criterion)]),
  COUNTIF: (range = { values: [] }, criterion = { values: [] }) => countMeeting(range, criterion),
  AND: (...given) => conditions(given).every(Boolean),
  OR: (...given) => conditions(given).some(Boolean),
  NOT: (given) => !isTrue(first(given)),
  ABS: ofTimes(ofNumbers(ABS, 0)),
  ROUND: ofNumbers(ROUND, 0, 0),
  CEILING: ofTimes(ofNumbers(CEILING, 0, 1)),
  FLOOR: ofTimes(ofNumbers(FLOOR, 0, 1)),
  SQRT: ofNumbers(SQRT, 0),
  POWER: ofNumbers(POWER, 0, 1),
  MOD: ofTimes(ofNumbers(MOD, 0, 0)),
  INT: ofNumbers(INT, 0),
  TODAY: today,
  NOW: now,
  YEAR: ofDate((date) => date.getFullYear()),
  MONTH: ofDate((date) => date.getMonth() + 1),
  DAY: ofDate((date) => date.getDate()),
  LEFT: (text, count) => textsOf(text).slice(0, Math.max(0, numberOf(count, 1))),
  RIGHT(text, count) {
    const [letters, wanted] = [textsOf(text), Math.max(0, numberOf(count, 1))];
    return letters.slice(Math.max(0, letters.length - wanted));
  },
  MID(text, start, count) {
    const from = Math.max(1, numberOf(start, 1)) - 1;
    return textsOf(text).slice(from, from + Math.max(0, numberOf(count, 1)));
  },
  LEN: (text) => textsOf(text).length,
  UPPER: (text) => textsOf(text).toUpperCase(),
  LOWER: (text) => textsOf(text).toLowerCase(),
  CONCATENATE: (...given) => given.flatMap(({ values }) => values.map(sheetValueText)).join(''),
  TRIM: (text) => textsOf(text).trim(),
};

/** Those that files bring, and that nobody is offered here. */
export const filters: Readonly<Record<string, Calculated>> = {
  SUMIFS: (sums = { values: [] }, ...given) => sumOf([chosen(sums, ...given)]),
  COUNTIFS: countMeeting,
  AVERAGEIFS: (from = { values: [] }, ...given) => functions.AVERAGE(chosen(from, ...given)),
  MAXIFS: (from = { values: [] }, ...given) => functions.MAX(chosen(from, ...given)),
  MINIFS: (from = { values: [] }, ...given) => functions.MIN(chosen(from, ...given)),
};

/** The first error among values, if there is one: whatever is worked out of an error is that error. */
export function errorIn(given: readonly FormulaArgument[]): CellError | undefined {
  for (const { values } of given) {
    const error = values.find(isError);
    if (error) return error;
  }
  return undefined;
}
export const isCondition = isTrue;
