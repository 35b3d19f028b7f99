/** Rows and columns are counted from 0. */
export interface CellPlace {
  readonly row: number;
  readonly col: number;
}

/** A, B, …, Z, AA, AB, … */
export function getColumnName(col: number): string {
  let name = '';
  for (let rest = col + 1; rest > 0; rest = Math.floor((rest - 1) / 26)) name = String.fromCharCode(65 + ((rest - 1) % 26)) + name;
  return name;
}

/** -1 for what names no column. */
export function getColumnIndex(name: string): number {
  let col = 0;
  for (let at = 0; at < name.length; at++) {
    // Small letters differ from capitals by this alone.
    const letter = name.charCodeAt(at) & ~32;
    if (letter < 65 || letter > 90) return -1;
    col = col * 26 + letter - 64;
  }
  return col - 1;
}

const columnNames: string[] = [];

/** The names of cells that were asked for, row by row. To make them anew for a large sheet would take as long as all else. */
const known = new Array<string[] | undefined>(50_000);

export function getCellId(row: number, col: number): string {
  columnNames[col] ??= getColumnName(col);
  if (!(row < known.length)) return columnNames[col] + (row + 1);
  const { [row]: ofRow = [] } = known;
  known[row] = ofRow;
  ofRow[col] ??= columnNames[col] + (row + 1);
  return ofRow[col];
}

/** Reads the name of a cell, as "B12". Undefined for a text that names none. A large sheet asks for all of its cells, so no pattern is used. */
export function parseCellId(id: string): CellPlace | undefined {
  let [at, col, row] = [0, 0, 0];
  for (let letter = id.charCodeAt(at) - 64; letter >= 1 && letter <= 26; letter = id.charCodeAt(++at) - 64) col = col * 26 + letter;
  const digits = at;
  for (let digit = id.charCodeAt(at) - 48; digit >= 0 && digit <= 9; digit = id.charCodeAt(++at) - 48) row = row * 10 + digit;
  const isName = digits > 0 && at > digits && at === id.length && id[digits] !== '0';
  return isName ? { row: row - 1, col: col - 1 } : undefined;
}

/** Every cell between two that lie in opposite corners, row by row. */
export function getCellRange(start: CellPlace, end: CellPlace): string[] {
  const [top, bottom] = [Math.min(start.row, end.row), Math.max(start.row, end.row)];
  const [left, right] = [Math.min(start.col, end.col), Math.max(start.col, end.col)];
  const ids: string[] = [];
  for (let row = top; row <= bottom; row++) for (let col = left; col <= right; col++) ids.push(getCellId(row, col));
  return ids;
}
