import type { Line } from '../writer.ts';
import { WrongForm } from './lines.ts';
import { cellsIn, inLines, inOneLine, marked, unmarked } from './parts.ts';

// A table as numbered lines: first its columns, each in a line of its own, "Column: Price", then its rows, "Tent | 2 | Ada".

/** Rows of cells, of which the first has the names of the columns. */
export type Texts = readonly (readonly string[])[];

/** Where a row or a column of a changed table has stood; nothing for a new one. */
type From = number | undefined;

export interface ChangedGrid {
  readonly rows: readonly From[];
  readonly columns: readonly From[];
  /** Nothing for a cell that stays as it was. */
  readonly texts: readonly (readonly (string | undefined)[])[];
}

const columnMark = 'Column: ';
const rowLine = (cells: readonly string[]) => cells.map(marked).join(' | ');

/** `columns` are told in their own words. */
export const linesOfTable = (columns: readonly string[], rows: Texts): Line[] => [
  ...columns.map((text, column) => ({ text: columnMark + text, of: { column } })),
  ...rows.map((cells, row) => ({ text: rowLine(cells), of: { row } })),
];

/** A column is known by its line, whatever that says now. Every row that is new or says something else has a cell for each column. */
export function tableOfLines(lines: readonly Line[], before: Texts): ChangedGrid & { readonly heads: readonly string[] } {
  const placeOf = ({ of }: Line) => Object(of) as { readonly column?: number; readonly row?: number };
  const isColumn = (line: Line) => (line.of ? placeOf(line).column !== undefined : line.text.startsWith(columnMark));
  const [heads, rows] = [lines.filter(isColumn), lines.filter((line) => !isColumn(line))];
  if (heads.length === 0) throw new WrongForm('A table needs a column.');
  const columns = heads.map((line) => placeOf(line).column);
  const texts = rows.map((line) => {
    const known = before[placeOf(line).row ?? -1];
    if (known && rowLine(known) === line.text) return columns.map((from) => (from === undefined ? '' : undefined));
    const cells = cellsIn(line.text);
    if (cells.length !== columns.length)
      throw new WrongForm(`“${line.text}” has ${cells.length} cells; the table then has ${columns.length} columns.`);
    return cells.map((cell, index) => {
      const told = known?.[columns[index] ?? -1];
      return told !== undefined && marked(told) === cell ? undefined : unmarked(cell);
    });
  });
  return { rows: rows.map((line) => placeOf(line).row), columns, texts, heads: heads.map(({ text }) => text.replace(columnMark, '')) };
}

const lineOf = (row: readonly string[]) => row.map(inOneLine).join(' | ');

export const linesOfGrid = (rows: Texts): Line[] => rows.map((row, index) => ({ text: lineOf(row), of: index }));

/** A model need not write a row anew where a column comes or goes: whatever has as many cells as before is meant as before. */
export function gridOfLines(lines: readonly Line[], before: Texts): ChangedGrid {
  const width = Math.max(0, ...before.map(({ length }) => length));
  const cellsOf = ({ text }: Line) => text.split('|').map((cell) => cell.trim());
  const isSame = ({ text, of }: Line) => typeof of === 'number' && lineOf(before[of] ?? []) === text;
  const head = lines.find(({ of }) => of === 0);
  const names = head && !isSame(head) ? cellsOf(head) : undefined;
  const old = Array.from({ length: width }, (_, index) => index);
  const columns = names ? follow((before[0] ?? []).map(inOneLine), names) : old;
  const texts = lines.map((line): (string | undefined)[] => {
    const known = typeof line.of === 'number' ? before[line.of] : undefined;
    if (isSame(line)) return columns.map((from) => (from === undefined ? '' : undefined));
    const cells = cellsOf(line);
    // In the old order, unless the line fits only the new one.
    const isNew = names !== undefined && (line === head || cells.length === names.length);
    return columns.map((from, index) => {
      const cell = isNew ? cells[index] : from === undefined ? '' : cells[from];
      const told = from === undefined ? undefined : known?.[from];
      if (cell === undefined) return known ? undefined : '';
      return told !== undefined && inOneLine(told) === cell ? undefined : inLines(cell, told);
    });
  });
  return { rows: lines.map(({ of }) => (typeof of === 'number' ? of : undefined)), columns, texts };
}

/** The cells of the changed table, with what `keep` makes of those that stay. */
export const cellsOfGrid = <Cell>(
  { rows, columns, texts }: ChangedGrid,
  keep: (row: number, column: number) => Cell,
): (Cell | string)[][] =>
  texts.map((row, index) => row.map((text, column) => text ?? keep(rows[index] as number, columns[column] as number)));

/** Where each name has stood. As many new ones between two that stay are the old ones with other names. */
function follow(before: readonly string[], names: readonly string[]): From[] {
  const found: From[] = names.map(() => undefined);
  const taken = new Set<number>();
  const take = (index: number, from: number) => {
    if (from < 0 || found[index] !== undefined) return;
    taken.add(from);
    found[index] = from;
  };
  // Several may have one name: what stands where it stood is the same.
  if (before.length === names.length) for (const [index, name] of names.entries()) take(index, before[index] === name ? index : -1);
  for (const [index, name] of names.entries())
    take(
      index,
      before.findIndex((each, at) => each === name && !taken.has(at)),
    );
  const gone = before.flatMap((_, index) => (taken.has(index) ? [] : index));
  if (before.length === names.length) for (const [index, from] of found.entries()) found[index] = from ?? gone.shift();
  return found;
}
