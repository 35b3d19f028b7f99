import type { ContentLine } from '../writer.ts';
import { WrongForm } from './lines.ts';
import { cellsIn, colourOf, marked, unmarked } from './parts.ts';

// A table as numbered lines: first its columns, each in a line of its own, "Column: Price", then its rows, "Tent | 2 | Ada".

/** Rows of cells, of which the first has the names of the columns. */
export type TextRows = readonly (readonly string[])[];

/** The index that a row or a column of a changed table had before; nothing for a new one. */
type From = number | undefined;

export interface ChangedGrid {
  readonly rows: readonly From[];
  readonly columns: readonly From[];
  /** Nothing for a cell that stays as it was. */
  readonly texts: readonly (readonly (string | undefined)[])[];
}

/** Rows that have colours end in them, as in "Tent | 2 | colour: #e5484d". */
const [colourMark, colourEnd] = [' | colour: ', /^colou?r:\s*/i];

const columnMark = 'Column: ';
const rowLine = (cells: readonly string[]) => cells.map(marked).join(' | ');

/** `columns` are told in their own words, `fills` are the colours of rows. */
export const linesOfTable = (columns: readonly string[], rows: TextRows, fills: readonly string[] = []): ContentLine[] => [
  ...columns.map((text, column) => ({ text: columnMark + text, of: { column } })),
  ...rows.map((cells, row) => ({ text: toldRow(cells, fills[row]), of: { row } })),
];

const toldRow = (cells: readonly string[], fill?: string) => rowLine(cells) + (fill ? colourMark + fill : '');

/**
 * A column is known by its line, whatever that says now. Every row that is new or says something else has a cell for each column. Without
 * `fills`, those from before, rows have no colours.
 */
export function tableOfLines(
  lines: readonly ContentLine[],
  before: TextRows,
  fills?: readonly string[],
): ChangedGrid & { readonly heads: readonly string[]; readonly fills: readonly string[] } {
  const placeOf = ({ of }: ContentLine) => Object(of) as { readonly column?: number; readonly row?: number };
  const isColumn = (line: ContentLine) => (line.of ? placeOf(line).column !== undefined : line.text.startsWith(columnMark));
  const [heads, rows] = [lines.filter(isColumn), lines.filter((line) => !isColumn(line))];
  if (heads.length === 0) throw new WrongForm('A table needs a column.');
  const columns = heads.map((line) => placeOf(line).column);
  const colours: string[] = [];
  const texts = rows.map((line, index) => {
    const { row = -1 } = placeOf(line);
    const known = before[row];
    colours[index] = fills?.[row] ?? '';
    if (known && toldRow(known, fills?.[row]) === line.text) return columns.map((from) => (from === undefined ? '' : undefined));
    const cells = cellsIn(line.text);
    if (fills) {
      const hasColour = cells.length === columns.length + 1 && colourEnd.test(cells.at(-1) ?? '');
      colours[index] = hasColour ? colourOf((cells.pop() ?? '').replace(colourEnd, '')) : '';
    }
    if (cells.length !== columns.length)
      throw new WrongForm(`“${line.text}” has ${cells.length} cells; the table then has ${columns.length} columns.`);
    return cells.map((cell, index) => {
      const told = known?.[columns[index] ?? -1];
      return told !== undefined && marked(told) === cell ? undefined : unmarked(cell);
    });
  });
  return {
    rows: rows.map((line) => placeOf(line).row),
    columns,
    texts,
    heads: heads.map(({ text }) => text.replace(columnMark, '')),
    fills: colours,
  };
}

/** The cells of the changed table, with what `keep` makes of those that stay. */
export const cellsOfGrid = <Cell>(
  { rows, columns, texts }: ChangedGrid,
  keep: (row: number, column: number) => Cell,
): (Cell | string)[][] =>
  texts.map((row, index) => row.map((text, column) => text ?? keep(rows[index] as number, columns[column] as number)));
