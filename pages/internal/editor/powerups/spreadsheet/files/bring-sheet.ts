import { getCellId, parseCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { nameLines, placeLines, type SheetAxis, withoutLines } from '#contract/powerups/spreadsheet/lines.ts';
import { extentOfCells, firstRows, readSheet, type SheetSeed } from '#contract/powerups/spreadsheet.ts';
import { Calculation } from '../formulas/Calculation.ts';
import { referencesIn } from '../formulas/references.ts';
import { isError, serialIn, sheetValueText, type Value } from '../formulas/values.ts';
import { fewestColumns } from '../sizes.ts';
import { bringShares } from './bring-shares.ts';
import type { Look } from './read-looks.ts';

/** A sheet as its file has it, by the ids of its cells. */
export interface BookSheet {
  /** What each cell shows or comes to. */
  readonly values: Record<string, string>;
  readonly looks: Record<string, Look>;
  /** As they are written here; undefined for one that reads other sheets. */
  readonly formulas: Map<string, string | undefined>;
  readonly hidden: Readonly<Record<SheetAxis, ReadonlySet<number>>>;
}

/** What a formula would have needed that has given way to its result. */
export type Reason = 'other sheets' | 'hidden cells' | 'what formulas here cannot do';

export interface BroughtSheet {
  readonly seed: SheetSeed;
  readonly fixed: ReadonlyMap<string, Reason>;
  /** Something stood in a row or column that does not show. */
  readonly hasHidden: boolean;
}

/** The sheet as a board has it, without what is hidden. Each formula comes to what it came to in the file, or its result stands there. */
export function bringSheet(whole: BookSheet): BroughtSheet {
  bringShares(whole);
  const reasons = reasonsIn(whole);
  const sheet = withoutHidden(whole);
  const { values, looks, formulas } = sheet;
  const fixed = new Map<string, Reason>();
  const data = { ...values };
  const isSame = compareWith(sheet);
  for (const [id, formula] of formulas) {
    if (formula !== undefined && isSame(id, formula)) data[id] = formula;
    else fixed.set(id, reasons.get(sheet.before(id)) ?? 'what formulas here cannot do');
  }
  const countIn = (all: BookSheet['values']) => Object.values(all).filter(Boolean).length;
  const hasHidden = countIn(values) < countIn(whole.values);
  return { seed: seedOf(data, looks), fixed, hasHidden };
}

function reasonsIn({ formulas, hidden }: BookSheet): Map<string, Reason> {
  const isHidden = (axis: SheetAxis, from: number, to: number) => [...hidden[axis]].some((line) => line >= from && line <= to);
  const reasons = new Map<string, Reason>();
  for (const [id, formula] of formulas) {
    if (formula === undefined) reasons.set(id, 'other sheets');
    else if (hidden.rows.size + hidden.cols.size > 0) {
      const readsHidden = referencesIn(formula).some(
        ([from, to]) => isHidden('rows', from.row, to.row) || isHidden('cols', from.col, to.col),
      );
      if (readsHidden) reasons.set(id, 'hidden cells');
    }
  }
  return reasons;
}

interface ShownSheet extends Omit<BookSheet, 'hidden'> {
  /** The name that a cell had in the file. */
  readonly before: (id: string) => string;
}

function withoutHidden(whole: BookSheet): ShownSheet {
  const { values, looks, formulas, hidden } = whole;
  const end = extentOfCells(values);
  const isAmong = (lines: ReadonlySet<number>, last: number) => [...lines].some((line) => line <= last);
  if (!isAmong(hidden.rows, end.row) && !isAmong(hidden.cols, end.col)) return { ...whole, before: (id) => id };
  const shown = (axis: SheetAxis, last: number) =>
    Array.from({ length: last + 1 }, (_, line) => line).filter((line) => !hidden[axis].has(line));
  const [rows, cols] = [shown('rows', end.row), shown('cols', end.col)];
  const places = { rows: new Map(rows.map((line, index) => [line, index])), cols: new Map(cols.map((line, index) => [line, index])) };
  const now = (id: string) => {
    const { row, col } = parseCellId(id) ?? { row: -1, col: -1 };
    const [down, across] = [places.rows.get(row), places.cols.get(col)];
    return down === undefined || across === undefined ? undefined : getCellId(down, across);
  };
  const moved = <Value>(entries: Iterable<readonly [string, Value]>) =>
    [...entries].flatMap(([id, value]): [string, Value][] => {
      const place = now(id);
      return place ? [[place, value]] : [];
    });
  const named = nameLines(
    readSheet({ data: Object.fromEntries([...formulas].filter(([, formula]) => formula)), rows: end.row + 1, cols: end.col + 1 }),
  );
  const gone = (axis: SheetAxis) => new Set([...hidden[axis]].map((line) => String(line + 1)));
  const { data } = placeLines(withoutLines(withoutLines(named, 'rows', gone('rows')), 'cols', gone('cols')));
  return {
    values: Object.fromEntries(moved(Object.entries(values))),
    looks: Object.fromEntries(moved(Object.entries(looks))),
    formulas: new Map(moved(formulas).map(([id, formula]) => [id, formula && String(data[id] ?? formula)])),
    before(id) {
      const { row, col } = parseCellId(id) ?? { row: 0, col: 0 };
      return getCellId(rows[row] ?? row, cols[col] ?? col);
    },
  };
}

/** Those that come to something else each time. */
const changing = /\b(?:TODAY|NOW|RAND|RANDBETWEEN|RANDARRAY|OFFSET|INDIRECT|CELL|INFO)\(/i;

/**
 * Holds a formula against its result in the file. It is given the results that the file has for all others, so that each answers for itself.
 */
function compareWith({ values, looks, formulas }: ShownSheet): (id: string, formula: string) => boolean {
  const dates = Object.entries(looks).filter(([, { format }]) => format.kind === 'date');
  const formats = { cellFormats: Object.fromEntries(dates.map(([id]) => [id, 'date' as const])), cellFormatOptions: {} };
  // Further to the right than any formula reads.
  const aside = (id: string) => {
    const { row, col } = parseCellId(id) ?? { row: 0, col: 0 };
    return getCellId(row, col + 17_000);
  };
  const trials = [...formulas].flatMap(([id, formula]) => (formula ? [[aside(id), formula]] : []));
  const calculation = new Calculation({ ...values, ...Object.fromEntries(trials) }, formats);
  const hasTimes = dates.some(([, { format }]) => format.hasTime);
  return (id, formula) => {
    const [result, expected = ''] = [calculation.resultOf(aside(id)), values[id]];
    // Without a result there is nothing to hold it against.
    if (expected === '' || /^(?:#[A-Z]|Err:\d)/.test(expected)) return true;
    return changing.test(formula) ? !isError(result) : isAlike(result, expected, hasTimes ? 1e-5 : 1e-10);
  };
}

function isAlike(result: Value, expected: string, slack: number): boolean {
  if (isError(result)) return false;
  if (sheetValueText(result).toLowerCase() === expected.toLowerCase()) return true;
  // A bare number is no day to whoever reads it.
  if (serialIn(expected) && !serialIn(result) && result !== 0) return false;
  const [one, other] = [numberOf(result), numberOf(expected)];
  return Math.abs(one - other) <= Math.max(1e-7, slack * Math.max(Math.abs(one), Math.abs(other)));
}

const numberOf = (value: Value) => serialIn(value)?.days ?? (value === '' ? Number.NaN : Number(value));

function seedOf(all: Readonly<Record<string, string>>, looks: Readonly<Record<string, Look>>): SheetSeed {
  const data = Object.fromEntries(Object.entries(all).filter(([, value]) => value !== ''));
  const end = extentOfCells(data);
  // Columns without a word would only take room from what stands there.
  const [rows, cols] = [Math.max(firstRows, end.row + 1), Math.max(fewestColumns, end.col + 1)];
  const seed = { data, formatting: {}, cellFormats: {}, cellFormatOptions: {}, rows, cols } as Required<Omit<SheetSeed, 'formulas'>>;
  for (const [id, { format, style }] of Object.entries(looks)) {
    const { row, col } = parseCellId(id) ?? { row: rows, col: cols };
    if (!(id in data)) {
      // A title over several cells is filled in all of them.
      if (style?.backgroundColor && row < rows && col < cols) seed.formatting[id] = { backgroundColor: style.backgroundColor };
      continue;
    }
    if (style) seed.formatting[id] = style;
    if (format.kind === 'text' || format.hasTime) continue;
    seed.cellFormats[id] = format.kind;
    if (format.options) seed.cellFormatOptions[id] = format.options;
  }
  return seed;
}
