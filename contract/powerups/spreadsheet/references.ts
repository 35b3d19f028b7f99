import { type CellPlace, getColumnIndex, getColumnName } from './cells.ts';
import type { LinePlaces, SheetAxis } from './lines.ts';

/** Texts stay as they are, and so does the name of a function such as LOG10. */
const reference = /"[^"]*"|“[^”]*”|'[^']*'|(?<![\w$.])(\$?)([a-z]{1,3})(\$?)([1-9]\d*)(?![\w(])/gi;
const cell = /([a-z]{1,3})\$?(\d+)/gi;
/** A reference by the lasting names of its column and row. These signs are typed by nobody. */
const named = /\uE010(\$?)([^\uE010-\uE012]+)\uE011(\$?)([^\uE010-\uE012]+)\uE012/g;
const namedRange = new RegExp(`(${named.source}):(${named.source})`, 'g');

/** Adapts a formula that is copied so many rows down and columns to the right. References behind a "$" stay. */
export function shiftReferences(formula: string, { row, col }: CellPlace): string {
  return formula.replace(reference, (text, ofCol: string, letters?: string, ofRow?: string, digits?: string) => {
    if (!letters) return text;
    const [across, down] = [getColumnIndex(letters) + (ofCol ? 0 : col), Number(digits) - 1 + (ofRow ? 0 : row)];
    return across < 0 || down < 0 ? '#REF!' : `${ofCol}${getColumnName(across)}${ofRow}${down + 1}`;
  });
}

/** What lies beyond the sheet keeps its place. */
export function nameReferences(formula: string, { rows, cols }: Readonly<Record<SheetAxis, readonly string[]>>): string {
  return formula.replace(reference, (text, ofCol: string, letters?: string, ofRow?: string, digits?: string) => {
    const [col, row] = letters ? [cols[getColumnIndex(letters)], rows[Number(digits) - 1]] : [];
    return col && row ? `\uE010${ofCol}${col}\uE011${ofRow}${row}\uE012` : text;
  });
}

export function placeReferences(formula: string, { rows, cols }: Readonly<Record<SheetAxis, ReadonlyMap<string, number>>>): string {
  return formula.replace(named, (_, ofCol: string, col: string, ofRow: string, row: string) => {
    const [across, down] = [cols.get(col), rows.get(row)];
    return across === undefined || down === undefined ? '#REF!' : `${ofCol}${getColumnName(across)}${ofRow}${down + 1}`;
  });
}

/** Whether a formula names a cell beyond so many lines: where more come, that becomes one of the sheet. */
export function reachesBeyond(formula: string, { rows, cols }: Readonly<Record<SheetAxis, number>>): boolean {
  cell.lastIndex = 0;
  for (let found = cell.exec(formula); found; found = cell.exec(formula)) {
    const [, letters = '', digits] = found;
    if (Number(digits) > rows || getColumnIndex(letters) >= cols) return true;
  }
  return false;
}

/** The same formula where lines lie elsewhere: `rows` and `cols` tell where, by where they lay. What lies beyond the sheet keeps its place. */
export function carryReferences(formula: string, { rows, cols }: LinePlaces): string {
  return formula.replace(reference, (text, ofCol: string, letters?: string, ofRow?: string, digits?: string) => {
    const [col, row] = letters ? [getColumnIndex(letters), Number(digits) - 1] : [cols.length, rows.length];
    if (col >= cols.length || row >= rows.length) return text;
    const [across, down] = [cols[col], rows[row]];
    return across === undefined || down === undefined ? '#REF!' : `${ofCol}${getColumnName(across)}${ofRow}${down + 1}`;
  });
}

/** Shortens the ranges of a formula whose ends were deleted: the next line within a range becomes its end. */
export const withoutEnds = (formula: string, axis: SheetAxis, order: readonly string[], gone: ReadonlySet<string>): string =>
  withRanges(formula, axis, order, (within) => within.filter((id) => !gone.has(id)));

/**
 * Keeps the ranges of a formula when lines are `moved`. Those that have changed places among each other are still in theirs; an end that has
 * gone elsewhere leaves its range, which would else reach after it.
 */
export const withMoved = (
  formula: string,
  axis: SheetAxis,
  order: readonly string[],
  { moved, places }: { readonly moved: ReadonlySet<string>; readonly places: ReadonlyMap<string, number> },
): string =>
  withRanges(formula, axis, order, (within) => {
    const sorted = within.toSorted((one, other) => (places.get(one) ?? 0) - (places.get(other) ?? 0));
    const [first = '', last = ''] = [sorted[0], sorted.at(-1)];
    const isWhole = (places.get(last) ?? 0) - (places.get(first) ?? 0) === within.length - 1;
    return isWhole ? sorted : within.filter((id) => !moved.has(id));
  });

/** Gives each range the ends of what `change` makes of its lines. Of none it stays as it is. */
function withRanges(
  formula: string,
  axis: SheetAxis,
  order: readonly string[],
  change: (within: readonly string[]) => readonly string[],
): string {
  return formula.replace(namedRange, (range, ...groups: string[]) => {
    const [first, , firstCol = '', , firstRow = '', last, , lastCol = '', , lastRow = ''] = groups;
    const [start, end] = axis === 'rows' ? [firstRow, lastRow] : [firstCol, lastCol];
    const [from, to] = [order.indexOf(start), order.indexOf(end)];
    const within = change(order.slice(Math.min(from, to), Math.max(from, to) + 1));
    const [low, high] = from <= to ? [within[0], within.at(-1)] : [within.at(-1), within[0]];
    if (!first || !last || !low || !high) return range;
    const withEnd = (text: string, before: string, after: string) => {
      const sign = axis === 'rows' ? ['\uE011', '\uE012'] : ['\uE010', '\uE011'];
      const at = text.lastIndexOf(before + sign[1]);
      return text.slice(0, at) + after + text.slice(at + before.length);
    };
    return `${withEnd(first, start, low)}:${withEnd(last, end, high)}`;
  });
}
