import { parseStructRef } from '@borgar/fx';
import { type CellPlace, getColumnName } from '#contract/powerups/spreadsheet/cells.ts';

/** A part of a sheet that formulas name, with its columns: `Orders[Price]`. */
export interface BookTable {
  readonly from: CellPlace;
  readonly to: CellPlace;
  /** The heads of its columns. */
  readonly columns: readonly string[];
  /** How many rows stand above its records, and below them. */
  readonly heads: number;
  readonly totals: number;
}

/** The cells that such a reference means in a formula of this row; nothing for a table that is not among these. */
export function cellsOfTable(reference: string, tables: ReadonlyMap<string, BookTable>, row: number): string | undefined {
  const { table: name = '', columns = [], sections = [] } = parseStructRef(reference) ?? {};
  const table = tables.get(name.toLowerCase());
  if (!table) return undefined;
  const placeOf = (column = '') => table.columns.findIndex((each) => each.toLowerCase() === column.toLowerCase());
  const [first, last] = columns.length > 0 ? [placeOf(columns[0]), placeOf(columns.at(-1))] : [0, table.columns.length - 1];
  if (first < 0 || last < 0) return '#REF!';
  const [left, right] = [first, last].map((place) => `$${getColumnName(table.from.col + place)}`);
  const [top, bottom] = sections.includes('this row') ? [row + 1, row + 1] : rowsOf(table, sections).map((each) => `$${each + 1}`);
  return left === right && top === bottom ? `${left}${top}` : `${left}${top}:${right}${bottom}`;
}

/** The first and the last row of the named sections; of the records, where none is named. */
function rowsOf({ from, to, heads, totals }: BookTable, sections: readonly string[]): [top: number, bottom: number] {
  const has = (section: string) => sections.includes(section) || sections.includes('all');
  const hasData = has('data') || sections.length === 0;
  const [first, last] = [from.row + heads, to.row - totals];
  return [has('headers') ? from.row : hasData ? first : last + 1, has('totals') ? to.row : hasData ? last : first - 1];
}
