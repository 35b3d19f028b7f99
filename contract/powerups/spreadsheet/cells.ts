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
  if (!/^[a-z]+$/i.test(name)) return -1;
  return [...name.toUpperCase()].reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0) - 1;
}

export const getCellId = (row: number, col: number): string => getColumnName(col) + (row + 1);

/** Reads the name of a cell, as "B12". Undefined for a text that names none. */
export function parseCellId(id: string): CellPlace | undefined {
  const [, name, row] = /^([A-Z]+)([1-9]\d*)$/.exec(id) ?? [];
  return name && row ? { row: Number(row) - 1, col: getColumnIndex(name) } : undefined;
}

/** Every cell between two that lie in opposite corners, row by row. */
export function getCellRange(start: CellPlace, end: CellPlace): string[] {
  const [top, bottom] = [Math.min(start.row, end.row), Math.max(start.row, end.row)];
  const [left, right] = [Math.min(start.col, end.col), Math.max(start.col, end.col)];
  const ids: string[] = [];
  for (let row = top; row <= bottom; row++) for (let col = left; col <= right; col++) ids.push(getCellId(row, col));
  return ids;
}
