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
  const isText = ofLetters.test(name);
  const moments: Moments = new Map();
  const height = Math.max(0, ...given.map(({ range }) => (range?.cells.at(-1)?.row ?? -1) - (range?.from.row ?? 0) + 1));
  const tables = given.map((argument) => {
    if (!argument.range || isSingle(argument.range)) return undefined;
    return looksIn.test(name) ? keptTable(argument, height) : tableOf(argument, height, isText);
  });
  const values = given.map((argument, index) => {
    const table = tables[index];
    return table ? table.rows : givenOf(argument.values[0] ?? '', argument.range !== undefined, isText, moments);
  });
  if (name.startsWith('WORKDAY') && !(Math.abs(Number(values[1])) < mostDays)) return new CellError('#NUM!', 'These are too many days.');
  if (name === 'REPT' && !(String(values[0]).length * Number(values[1]) <= mostLetters))
    return new CellError('#VALUE!', 'This text would be too long.');
  const [value, pattern] = values;
  if (name === 'TEXT' && typeof value === 'number' && typeof pattern === 'string' && isMomentPattern(pattern))
    return writeMoment(value, pattern);
  try {
    return resultOf(name, calculate(...values), [moments, ...tables.flatMap((table) => table?.moments ?? [])]);
  } catch {
    return new CellError('#VALUE!', `${name} cannot work with these values.`);
  }
}

function functionOf(name: string): Calculate | undefined {
  if (name === 'XLOOKUP') return lookUp as Calculate;
  if (name === 'MATCH') return match as Calculate;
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

function isLike(wanted: Given): (other: Given) => boolean {
  const words = typeof wanted === 'string' ? wanted.toLowerCase() : undefined;
  return (other) => other === wanted || (words !== undefined && typeof other === 'string' && other.toLowerCase() === words);
}

/** The library takes long to find a word, as it looks for patterns. */
function match(wanted: Given, keys: Matrix, order = 1): unknown {
  if (order !== 0 || /[*?~]/.test(String(wanted))) return library.MATCH(wanted, keys, order);
  return keys.flat().findIndex(isLike(wanted)) + 1 || library.utils.errors.na;
}

/** XLOOKUP, which the library lacks. A `mode` of -1 or 1 takes the next smaller or larger number where there is no equal one. */
function lookUp(wanted: Given, keys: Matrix, results: Matrix, otherwise: Given = library.utils.errors.na, mode = 0, order = 1): Given {
  const all = keys.flat();
  const isWanted = isLike(wanted);
  const at = order < 0 ? all.findLastIndex(isWanted) : all.findIndex(isWanted);
  const isNext = (key: Given): key is number => typeof key === 'number' && mode * (key - Number(wanted)) > 0;
  const next = at < 0 && Math.abs(mode) === 1 ? all.filter(isNext).toSorted((one, other) => mode * (one - other))[0] : undefined;
  const place = next === undefined ? at : all.indexOf(next);
  const values = results.length === keys.length ? results.map(([first]) => first) : results.flat();
  return place < 0 ? otherwise : (values[place] ?? 0);
}

const isSingle = ({ from, to }: NonNullable<FormulaArgument['range']>) => from.row === to.row && from.col === to.col;

/** Days and times as they were written, by the numbers that the library gets for them. */
type Moments = Map<number, string>;

interface Table {
  readonly rows: Given[][];
  readonly moments: Moments;
}

/** Those that look for something in their cells and leave these as they are. In a price list each row has one. */
const looksIn = /(?:LOOKUP|MATCH|IFS?|^INDEX)$/;
const kept = new WeakMap<FormulaArgument, Table & { readonly filled: number }>();

function keptTable(argument: FormulaArgument, filled: number): Table {
  const known = kept.get(argument);
  if (known?.filled === filled) return known;
  const table = { ...tableOf(argument, filled, false), filled };
  kept.set(argument, table);
  return table;
}

/** Rows of values. Of whole columns only as much as is filled. */
function tableOf({ values, range }: FormulaArgument, filled: number, isText: boolean): Table {
  const moments: Moments = new Map();
  if (!range) return { rows: [], moments };
  const { from, to, cells } = range;
  const height = to.row - from.row + 1;
  const width = to.col - from.col + 1;
  const rows = Array.from({ length: height > 1000 ? Math.min(height, Math.max(1, filled)) : height }, () =>
    new Array<Given>(width).fill(null),
  );
  for (const [index, { row, col }] of cells.entries()) {
    const line = rows[row - from.row];
    if (line) line[col - from.col] = givenOf(values[index] ?? '', true, isText, moments);
  }
  return { rows, moments };
}

/** Numbers, days and times are numbers to the library; what stands between quotes in a formula stays a text. */
function givenOf(value: Value, isCell: boolean, isText: boolean, moments: Moments): Given {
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

function resultOf(name: string, result: unknown, moments: readonly Moments[]): Value {
  const [first] = Array.isArray(result) ? result.flat() : [result];
  if (first instanceof Error) return new CellError(first.message, `${name} has no result here.`);
  if (first instanceof Date) return Number.isNaN(first.getTime()) ? new CellError('#VALUE!', 'There is no such date.') : isoDay(first);
  if (typeof first === 'number') {
    if (!Number.isFinite(first)) return new CellError('#NUM!', 'This has no result.');
    if (name === 'TIME' || name === 'TIMEVALUE') return momentText({ days: first, hasDay: false, hasTime: true } satisfies Serial);
    return (answersGiven.test(name) && moments.find((each) => each.has(first))?.get(first)) || first;
  }
  return typeof first === 'string' || typeof first === 'boolean' ? first : sheetValueText(String(first ?? ''));
}
