import type { Worksheet } from '../spreadsheet.ts';
import { getCellId, parseCellId } from './cells.ts';
import { isFormula } from './formats.ts';
import { carryReferences, nameReferences, placeReferences, withMoved, withoutEnds } from './references.ts';

export type SheetAxis = 'rows' | 'cols';

export interface Line {
  readonly id: string;
  readonly size?: number;
}

/** What a sheet keeps by the ids of its cells. */
export const ofCells = ['data', 'formatting', 'cellFormats', 'cellFormatOptions', 'cellFormatContext'] as const;

/**
 * A sheet whose rows and columns have lasting names, and whose cells and references go by these: where somebody inserts a row, what
 * others write at that moment stays in its own. In this form the changes of several people are merged.
 */
export interface NamedSheet {
  readonly rows: readonly Line[];
  readonly cols: readonly Line[];
  /** The values by what they are and the names of their row and column, such as "data 3 1". */
  readonly cells: Readonly<Record<string, unknown>>;
  /** What this version does not know. */
  readonly rest: object;
}

export function nameLines(sheet: Worksheet): NamedSheet {
  const { rows, cols, columnWidths, rowHeights, data, formulas, formatting, lines, ...others } = sheet;
  const { cellFormats, cellFormatOptions, cellFormatContext, ...rest } = others;
  const names = lineNames(sheet);
  const cells: Record<string, unknown> = {};
  for (const kind of ofCells) {
    for (const [id, value] of Object.entries(sheet[kind])) {
      const place = parseCellId(id);
      const [row, col] = place ? [names.rows[place.row], names.cols[place.col]] : [];
      if (row && col) cells[`${kind} ${row} ${col}`] = isFormula(value) ? nameReferences(value, names) : value;
    }
  }
  return { ...linesOf(sheet), cells, rest };
}

export function linesOf(
  sheet: Pick<Worksheet, 'rows' | 'cols' | 'lines' | 'rowHeights' | 'columnWidths'>,
): Pick<NamedSheet, 'rows' | 'cols'> {
  const { rows, cols } = lineNames(sheet);
  return { rows: withSizes(rows, sheet.rowHeights), cols: withSizes(cols, sheet.columnWidths) };
}

/** What stands in a row or column that is gone goes with it. */
export function placeLines({ rows, cols, cells, rest }: NamedSheet): Worksheet {
  const places = { rows: placesOf(rows), cols: placesOf(cols) };
  const placed = Object.fromEntries(ofCells.map((kind) => [kind, {}])) as Record<(typeof ofCells)[number], Record<string, never>>;
  const formulas: Record<string, string> = {};
  for (const [key, value] of Object.entries(cells)) {
    const [kind, row = '', col = ''] = key.split(' ');
    const [down, across] = [places.rows.get(row), places.cols.get(col)];
    if (down === undefined || across === undefined) continue;
    const id = getCellId(down, across);
    const now = isFormula(value) ? placeReferences(value, places) : value;
    placed[kind as (typeof ofCells)[number]][id] = now as never;
    if (isFormula(now)) formulas[id] = now;
  }
  const { data, ...formats } = placed;
  const lines = { rows: namesToKeep(rows.map(({ id }) => id)), cols: namesToKeep(cols.map(({ id }) => id)) };
  return {
    data,
    formulas,
    rows: Math.max(1, rows.length),
    cols: Math.max(1, cols.length),
    columnWidths: sizesOf(cols),
    rowHeights: sizesOf(rows),
    ...formats,
    ...rest,
    ...((lines.rows || lines.cols) && { lines }),
  };
}

/** Where each line lies after a change, by where it lay; nothing for one that is gone. */
export type LinePlaces = Readonly<Record<SheetAxis, readonly (number | undefined)[]>>;

export function placesAfter(before: Worksheet, after: Worksheet): LinePlaces {
  const [names, others] = [lineNames(before), lineNames(after)];
  const placed = (axis: SheetAxis) => {
    if (names[axis] === others[axis]) return names[axis].map((_, index) => index);
    const places = new Map(others[axis].map((name, index) => [name, index]));
    return names[axis].map((name) => places.get(name));
  };
  return { rows: placed('rows'), cols: placed('cols') };
}

type Cells = Readonly<Record<string, unknown>>;

/** Cells side by side with what they hold. A large record takes as long to be gone through as to be made, so this is asked for once. */
export interface ListedCells<Value = unknown> {
  readonly ids: readonly string[];
  readonly values: readonly (Value | undefined)[];
}

export function listCells<Value>(cells: Readonly<Record<string, Value>>): ListedCells<Value> {
  const ids = Object.keys(cells);
  return { ids, values: ids.map((id) => cells[id]) };
}

/** Takes the cells of a sheet along to where their lines lie `after` a change. Those that are `named` stand there already. */
export function carryCells(
  before: Worksheet,
  data: ListedCells,
  named: Worksheet,
  after: Worksheet,
): Pick<Worksheet, (typeof ofCells)[number] | 'formulas'> {
  const lines = placesAfter(before, after);
  const formulas: Record<string, string> = {};
  const carried = (kind: (typeof ofCells)[number]) => {
    const { [kind]: known } = named;
    const there: Cells = after[kind];
    const cells: Record<string, unknown> = {};
    const { ids, values } = kind === 'data' ? data : listCells<unknown>(before[kind]);
    for (const [index, id] of ids.entries()) {
      const { row = -1, col = -1 } = parseCellId(id) ?? {};
      const [down, across] = [lines.rows[row], lines.cols[col]];
      if (down === undefined || across === undefined) continue;
      const next = down === row && across === col ? id : getCellId(down, across);
      const { [index]: value } = values;
      const now = id in known ? there[next] : isFormula(value) ? carryReferences(value, lines) : value;
      if (now !== undefined) cells[next] = now;
      if (isFormula(now)) formulas[next] = now;
    }
    for (const [id, value] of Object.entries(there)) {
      if (id in cells) continue;
      cells[id] = value;
      if (isFormula(value)) formulas[id] = value;
    }
    return [kind, cells];
  };
  return { ...Object.fromEntries(ofCells.map(carried)), formulas };
}

/** What a key such as "data 3 1" names, and its cell; nothing for lines that are gone. */
export function placeKeys(
  sheet: Pick<Worksheet, 'rows' | 'cols' | 'lines'>,
  keys: readonly string[],
): (readonly [kind: (typeof ofCells)[number], id: string, key: string])[] {
  if (keys.length === 0) return [];
  const { rows, cols } = lineNames(sheet);
  const [down, across] = [rows, cols].map((names) => new Map(names.map((name, index) => [name, index])));
  return keys.flatMap((key) => {
    const [kind, row = '', col = ''] = key.split(' ');
    const place = { row: down?.get(row), col: across?.get(col) };
    if (place.row === undefined || place.col === undefined) return [];
    return [[kind as (typeof ofCells)[number], getCellId(place.row, place.col), key] as const];
  });
}

export function insertLines(sheet: NamedSheet, axis: SheetAxis, at: number, count: number): NamedSheet {
  const { [axis]: lines } = sheet;
  const added = Array.from({ length: Math.max(0, count) }, () => ({ id: `n${crypto.randomUUID().slice(0, 8)}` }));
  return { ...sheet, [axis]: [...lines.slice(0, at), ...added, ...lines.slice(at)] };
}

/**
 * Gives a sheet further lines at the end, for what is written there. Their names follow from their places, so that several people who write in
 * the same new row at once write in one row.
 */
export function growLines(sheet: Worksheet, axis: SheetAxis, count: number): void {
  const names = [...lineNames(sheet)[axis]];
  const known = new Set(names);
  while (names.length < count) {
    let id = String(names.length + 1);
    while (known.has(id)) id = `+${id}`;
    known.add(id);
    names.push(id);
  }
  sheet[axis] = names.length;
  const kept = namesToKeep(names);
  if (kept) sheet.lines = { rows: '', cols: '', ...sheet.lines, [axis]: kept };
}

export const removeLines = (sheet: NamedSheet, axis: SheetAxis, at: number, count: number): NamedSheet =>
  withoutLines(sheet, axis, new Set(sheet[axis].slice(at, at + count).map(({ id }) => id)));

/** A range loses what is gone of it. A reference to a cell that is gone says so. */
export function withoutLines(sheet: NamedSheet, axis: SheetAxis, gone: ReadonlySet<string>): NamedSheet {
  const { [axis]: lines, cells } = sheet;
  const order = lines.map(({ id }) => id);
  const entries = Object.entries(cells).filter(([key]) => !gone.has(key.split(' ')[axis === 'rows' ? 1 : 2] ?? ''));
  const shortened = entries.map(([key, value]) => [key, isFormula(value) ? withoutEnds(value, axis, order, gone) : value]);
  return { ...sheet, [axis]: lines.filter(({ id }) => !gone.has(id)), cells: Object.fromEntries(shortened) };
}

/** `to` is the place that the first of them has afterwards. A sum keeps what has only changed places in it, and loses what leaves it. */
export function moveLines(sheet: NamedSheet, axis: SheetAxis, at: number, count: number, to: number): NamedSheet {
  const others = [...sheet[axis]];
  const moved = others.splice(at, count);
  const lines = [...others.slice(0, to), ...moved, ...others.slice(to)];
  const order = sheet[axis].map(({ id }) => id);
  const move = { moved: new Set(moved.map(({ id }) => id)), places: placesOf(lines) };
  const cells = Object.entries(sheet.cells).map(([key, value]) => [key, isFormula(value) ? withMoved(value, axis, order, move) : value]);
  return { ...sheet, [axis]: lines, cells: Object.fromEntries(cells) };
}

/** What the rows and columns are called as long as they are there. */
export const lineNames = ({
  rows,
  cols,
  lines,
}: Pick<Worksheet, 'rows' | 'cols' | 'lines'>): Readonly<Record<SheetAxis, readonly string[]>> => ({
  rows: namesOf(rows, lines?.rows),
  cols: namesOf(cols, lines?.cols),
});

/** The last ones: a sheet is asked for them many times between two changes of its lines. */
const known: { readonly count: number; readonly kept: string; readonly names: readonly string[] }[] = [];

function namesOf(count: number, kept = ''): readonly string[] {
  const found = known.find((each) => each.count === count && each.kept === kept);
  if (found) return found.names;
  const names = namesIn(count, kept);
  known.unshift({ count, kept, names });
  known.splice(8);
  return names;
}

/** The names of lines, which are their numbers until lines are inserted or moved. */
function namesIn(count: number, kept: string): string[] {
  if (!kept) return Array.from({ length: count }, (_, index) => String(index + 1));
  const names = [...new Set(kept.split(' '))].slice(0, count);
  while (names.length < count) names.push(`+${names.length}`);
  return names;
}

/** What `lines` of a sheet has of them. */
export const namesToKeep = (names: readonly string[]): string =>
  names.every((id, index) => id === String(index + 1)) ? '' : names.join(' ');

const withSizes = (names: readonly string[], sizes: Readonly<Record<string, number>>): Line[] =>
  names.map((id, index) => {
    const { [index]: size } = sizes;
    return size === undefined ? { id } : { id, size };
  });

/** By the places of lines. */
export const sizesOf = (lines: readonly Line[]): Record<string, number> =>
  Object.fromEntries(lines.flatMap(({ size }, index): [string, number][] => (size === undefined ? [] : [[String(index), size]])));

const placesOf = (lines: readonly Line[]) => new Map(lines.map(({ id }, index) => [id, index]));
