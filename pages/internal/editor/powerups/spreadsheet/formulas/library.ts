import * as library from '@formulajs/formulajs';
import { isoDay } from '#contract/moments.ts';
import { parseNumber } from '#contract/numbers.ts';
import { momentText } from './dates.ts';
import type { FormulaArgument } from './functions.ts';
import { CellError, isError, type Serial, serialIn, sheetValueText, type Value } from './values.ts';
import { isMomentPattern, writeMoment } from './write-moment.ts';

type Given = string | number | boolean | null | Error;
type Calculate = (...given: readonly (Given | readonly (readonly Given[])[])[]) => unknown;

/** Those that would need more than the values of their cells, or take for ever with some numbers. */
const unfit = /^(?:ROW|COLUMN|EXPAND|MUNIT|DATEVALUE|BESSEL.|CRITBINOM|BINOM\.?INV|GAMMA\.?INV|POISSON.*)$/;
/** Those that look at errors themselves. */
const takesErrors = /^(?:IFERROR|IFNA|IFS|SWITCH|CHOOSE|IS\w+|ERROR\.TYPE|AGGREGATE)$/;
/** Those that read their cells letter by letter. */
const ofLetters = /^(?:SUBSTITUTE|REPLACE|FIND|SEARCH|PROPER|EXACT|TEXTJOIN|CONCAT|CLEAN|REPT|CODE|UNICODE|NUMBERVALUE)$/;
/** Those that answer one of the values that they were given. */
const answersGiven =
  /^(?:[VHX]?LOOKUP|INDEX|CHOOSE|IFERROR|IFNA|IFS|SWITCH|MAXIFS|MINIFS|LARGE|SMALL|MODE|MEDIAN|MODE\.SNGL|SORT|UNIQUE|TAKE|DROP)$/;

const [mostDays, mostLetters] = [1e6, 32_767];

/** Whether a function wants the errors among its values. */
export const mayTakeErrors = (name: string): boolean => takesErrors.test(name);

/** Works out a function that workbooks use and that is offered to nobody here; undefined for one that there is not. */
export function callLibrary(name: string, given: readonly FormulaArgument[]): Value | undefined {
  const calculate = functionOf(name);
  if (!calculate) return undefined;
  const moments = new Map<number, string>();
  const read = (value: Value, isCell: boolean) => givenOf(value, isCell, ofLetters.test(name), moments);
  const height = Math.max(0, ...given.flatMap(({ range }) => range?.cells.map(({ row }) => row - range.from.row + 1) ?? []));
  const values = given.map((argument) =>
    argument.range && !isSingle(argument.range)
      ? matrixOf(argument, height, read)
      : read(argument.values[0] ?? '', argument.range !== undefined),
  );
  if (name.startsWith('WORKDAY') && !(Math.abs(Number(values[1])) < mostDays)) return new CellError('#NUM!', 'These are too many days.');
  if (name === 'REPT' && !(String(values[0]).length * Number(values[1]) <= mostLetters))
    return new CellError('#VALUE!', 'This text would be too long.');
  const [value, pattern] = values;
  if (name === 'TEXT' && typeof value === 'number' && typeof pattern === 'string' && isMomentPattern(pattern))
    return writeMoment(value, pattern);
  try {
    return resultOf(name, calculate(...values), moments);
  } catch {
    return new CellError('#VALUE!', `${name} cannot work with these values.`);
  }
}

function functionOf(name: string): Calculate | undefined {
  if (name === 'XLOOKUP') return lookUp as Calculate;
  // STDEV.S is STDEVS there.
  const key = name.replaceAll('.', '');
  if (unfit.test(name) || !/^[A-Z][A-Z0-9]*$/.test(key) || !Object.hasOwn(library, key)) return undefined;
  const { [key as keyof typeof library]: found } = library;
  // Of functions that have several forms by now, the plain name means the first.
  const { S, EQ, INC, SNGL } = Object(found);
  const meant = typeof found === 'function' ? found : (S ?? EQ ?? INC ?? SNGL);
  return typeof meant === 'function' ? (meant as Calculate) : undefined;
}

type Matrix = readonly (readonly Given[])[];

/** XLOOKUP, which the library lacks. A `mode` of -1 or 1 takes the next smaller or larger number where there is no equal one. */
function lookUp(wanted: Given, keys: Matrix, results: Matrix, otherwise: Given = library.utils.errors.na, mode = 0, order = 1): Given {
  const plain = (value: Given | undefined) => (typeof value === 'string' ? value.toLowerCase() : value);
  const all = keys.flat();
  const isWanted = (key: Given) => plain(key) === plain(wanted);
  const at = order < 0 ? all.findLastIndex(isWanted) : all.findIndex(isWanted);
  const isNext = (key: Given): key is number => typeof key === 'number' && mode * (key - Number(wanted)) > 0;
  const next = at < 0 && Math.abs(mode) === 1 ? all.filter(isNext).toSorted((one, other) => mode * (one - other))[0] : undefined;
  const place = next === undefined ? at : all.indexOf(next);
  const values = results.length === keys.length ? results.map(([first]) => first) : results.flat();
  return place < 0 ? otherwise : (values[place] ?? 0);
}

const isSingle = ({ from, to }: NonNullable<FormulaArgument['range']>) => from.row === to.row && from.col === to.col;

/** Rows of values. Of whole columns only as much as is filled. */
function matrixOf({ values, range }: FormulaArgument, filled: number, read: (value: Value, isCell: boolean) => Given): Given[][] {
  if (!range) return [];
  const { from, to, cells } = range;
  const height = to.row - from.row + 1;
  const width = to.col - from.col + 1;
  const rows = Array.from({ length: height > 1000 ? Math.min(height, Math.max(1, filled)) : height }, () =>
    new Array<Given>(width).fill(null),
  );
  for (const [index, { row, col }] of cells.entries()) {
    const line = rows[row - from.row];
    if (line) line[col - from.col] = read(values[index] ?? '', true);
  }
  return rows;
}

/** Numbers, days and times are numbers to the library; what stands between quotes in a formula stays a text. */
function givenOf(value: Value, isCell: boolean, isText: boolean, moments: Map<number, string>): Given {
  if (isError(value))
    return Object.values(library.utils.errors).find(({ message }) => message === value.code) ?? library.utils.errors.value;
  if (typeof value !== 'string' || isText) return value;
  if (value === '') return isCell ? null : '';
  const [, operator = '', rest = ''] = /^([<>]=?|<>|=)?(.*)$/s.exec(value) ?? [];
  const serial = serialIn(rest);
  if (serial) {
    moments.set(serial.days, rest);
    return operator ? operator + serial.days : serial.days;
  }
  const isName = /^[+-]?0\d/.test(value) || value.replaceAll(/\D/g, '').length > 15;
  return isCell && !isName ? (parseNumber(value) ?? value) : value;
}

function resultOf(name: string, result: unknown, moments: ReadonlyMap<number, string>): Value {
  const [first] = Array.isArray(result) ? result.flat() : [result];
  if (first instanceof Error) return new CellError(first.message, `${name} has no result here.`);
  if (first instanceof Date) return Number.isNaN(first.getTime()) ? new CellError('#VALUE!', 'There is no such date.') : isoDay(first);
  if (typeof first === 'number') {
    if (!Number.isFinite(first)) return new CellError('#NUM!', 'This has no result.');
    if (name === 'TIME' || name === 'TIMEVALUE') return momentText({ days: first, hasDay: false, hasTime: true } satisfies Serial);
    return (answersGiven.test(name) && moments.get(first)) || first;
  }
  return typeof first === 'string' || typeof first === 'boolean' ? first : sheetValueText(String(first ?? ''));
}
