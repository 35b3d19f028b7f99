/*
 * Holds what the formula functions calculate, apart from IF. Each takes its arguments as lists of
 * values, whether a single value or a range, and returns one value. Small helpers turn these into
 * numbers, texts, dates or conditions, and a failure is returned as a CellError instead of being
 * thrown. These functions do not look for errors among their arguments themselves; errorIn finds
 * the first one for a caller.
 */
import { ABS, CEILING, FLOOR, INT, MOD, POWER, ROUND, SQRT } from '@formulajs/formulajs';
import { readDate } from '../../../../../../../contract/powerups/spreadsheet/formats.ts';
import type { formulaFunctions } from '../../../../../../../contract/powerups/spreadsheet/functions.ts';
import { CellError, isError, matchesCriteria, numberIn, textOf, type Value } from './values.ts';

/** One argument: a single value, or all that a range holds. */
export type Argument = { readonly values: readonly Value[]; readonly isRange: boolean };

type Calculated = (...given: readonly Argument[]) => Value;

/**
 * A missing argument and an empty range both give an empty text.
 */
const first = ({ values: [value = ''] }: Argument = { values: [], isRange: false }): Value => value;
const numberOf = (argument: Argument | undefined, otherwise = 0) => numberIn(first(argument)) ?? otherwise;
const textsOf = (argument: Argument | undefined) => textOf(first(argument));

/** Cells without a number do not count. */
const numbersIn = (given: readonly Argument[]) => given.flatMap(({ values }) => values.flatMap((value) => numberIn(value) ?? []));

/** A function of single numbers, as the library has it. */
const ofNumbers =
  (calculate: (...numbers: number[]) => unknown, ...otherwise: number[]): Calculated =>
  (...given) => {
    // The longer list decides, so that omitted arguments get their defaults: ROUND with 2.4 alone
    // becomes ROUND(2.4, 0).
    const count = Math.max(given.length, otherwise.length);
    const result = calculate(...Array.from({ length: count }, (_, index) => numberOf(given[index], otherwise[index])));
    // The library returns its errors as objects, and their message becomes the error of the cell.
    return typeof result === 'number' ? result : new CellError(result instanceof Error ? result.message : '#VALUE!');
  };

const outermost = (given: readonly Argument[], choose: (one: number, other: number) => number) => {
  const [first = 0, ...others] = numbersIn(given);
  // The wrapper passes on just two numbers. Given straight to reduce, Math.max would also get the
  // index and the array. Without any numbers the result is 0.
  return others.reduce((most, number) => choose(most, number), first);
};

const pad = (number: number) => String(number).padStart(2, '0');
/**
 * The date is the local one, and getMonth counts from 0, so March is 2 + 1, padded to "03".
 */
const dayText = (date: Date) => `${date.getFullYear()}-${pad(date.getMonth() + 1)}-${pad(date.getDate())}`;

const ofDate =
  (read: (date: Date) => number): Calculated =>
  (given) => {
    const date = readDate(textsOf(given));
    return date ? read(date) : new CellError('#VALUE!', 'This is no date.');
  };

/**
 * "TRUE" counts in any case of letters, and so does a value whose number is not 0. Empty text and
 * text without a number are false.
 */
const isTrue = (value: Value) => (typeof value === 'string' && /^true$/i.test(value)) || (value !== '' && Boolean(numberIn(value)));
const conditions = (given: readonly Argument[]) => given.flatMap(({ values }) => values.filter((value) => value !== '')).map(isTrue);

/** `IF` is not here: only one of its two values is worked out. */
export const functions: Readonly<Record<Exclude<(typeof formulaFunctions)[number], 'IF'>, Calculated>> = {
  SUM: (...given) => numbersIn(given).reduce((sum, number) => sum + number, 0),
  AVERAGE(...given) {
    const numbers = numbersIn(given);
    // Cells without a number are left out of the divisor too, so 2, "x" and 4 average 3.
    return numbers.length > 0
      ? numbers.reduce((sum, number) => sum + number, 0) / numbers.length
      : new CellError('#DIV/0!', 'There are no numbers.');
  },
  MAX: (...given) => outermost(given, Math.max),
  MIN: (...given) => outermost(given, Math.min),
  COUNT: (...given) => numbersIn(given).length,
  // Unlike COUNT, this counts texts as well, and leaves out only empty values.
  COUNTA: (...given) => given.flatMap(({ values }) => values.filter((value) => value !== '')).length,
  SUMIF(range, criterion, sums = range) {
    // Values are paired by their index: if the second and third match, sums of 10, 20 and 30 give
    // 50. Where sums is shorter, the missing value adds nothing.
    const matching = (range?.values ?? []).flatMap((value, index) =>
      matchesCriteria(value, first(criterion)) ? (sums?.values[index] ?? '') : [],
    );
    return numbersIn([{ values: matching, isRange: true }]).reduce((sum, number) => sum + number, 0);
  },
  COUNTIF: (range, criterion) => (range?.values ?? []).filter((value) => matchesCriteria(value, first(criterion))).length,
  AND: (...given) => conditions(given).every(Boolean),
  OR: (...given) => conditions(given).some(Boolean),
  NOT: (given) => !isTrue(first(given)),
  ABS: ofNumbers(ABS, 0),
  ROUND: ofNumbers(ROUND, 0, 0),
  CEILING: ofNumbers(CEILING, 0, 1),
  FLOOR: ofNumbers(FLOOR, 0, 1),
  SQRT: ofNumbers(SQRT, 0),
  POWER: ofNumbers(POWER, 0, 1),
  MOD: ofNumbers(MOD, 0, 0),
  INT: ofNumbers(INT, 0),
  TODAY: () => dayText(new Date()),
  NOW() {
    const now = new Date();
    return `${dayText(now)} ${pad(now.getHours())}:${pad(now.getMinutes())}`;
  },
  YEAR: ofDate((date) => date.getFullYear()),
  MONTH: ofDate((date) => date.getMonth() + 1),
  DAY: ofDate((date) => date.getDate()),
  // A negative count becomes 0, since slice would take it from the end of the text.
  LEFT: (text, count) => textsOf(text).slice(0, Math.max(0, numberOf(count, 1))),
  RIGHT(text, count) {
    const [letters, wanted] = [textsOf(text), Math.max(0, numberOf(count, 1))];
    // For 2 letters of "sheet" the slice starts at 5 - 2 = 3 and gives "et". For 0 it starts at 5
    // and gives nothing, where slice(-0) would give the whole text.
    return letters.slice(Math.max(0, letters.length - wanted));
  },
  MID(text, start, count) {
    // Formulas count letters from 1 and slice from 0: MID("sheet", 2, 3) takes slice(1, 4), which
    // is "hee".
    const from = Math.max(1, numberOf(start, 1)) - 1;
    return textsOf(text).slice(from, from + Math.max(0, numberOf(count, 1)));
  },
  LEN: (text) => textsOf(text).length,
  UPPER: (text) => textsOf(text).toUpperCase(),
  LOWER: (text) => textsOf(text).toLowerCase(),
  CONCATENATE: (...given) => given.flatMap(({ values }) => values.map(textOf)).join(''),
  TRIM: (text) => textsOf(text).trim(),
};

/** Whatever is worked out of an error is that error. */
export const errorIn = (given: readonly Argument[]): CellError | undefined => given.flatMap(({ values }) => values).find(isError);
/**
 * The same rule that AND, OR and NOT go by.
 */
export const isCondition = isTrue;
