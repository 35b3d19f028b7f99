import { guidGenerator } from '#common/utils/ids.ts';
import { clamp } from '#contract/clamp.ts';
import { keepingCorner } from '../../model/fit.ts';
import { allActions } from '../../model/interactions.ts';
import { readMergedJSON } from '../../model/sharing/merge.ts';
import type { Cell, CellRow, Cells } from './cells.ts';
import type { QZ_AdvancedDataGrid as Table } from './QZ_AdvancedDataGrid.ts';

/** Rows and columns are both lines of cells, and all that is done to the one is done to the other. Call these inside an edit. */
export type TableAxis = 'row' | 'column';

const extent = { row: 'height', column: 'width' } as const;

/** The smallest width of a column and height of a row, in page units. */
export const thinnestLine = 16;
const [narrowestColumn, widestColumn] = [60, 320];

/** The heights of the rows or the widths of the columns, as they are shown: together they are the size of the table. */
export function sizesOf(table: Table, axis: TableAxis): number[] {
  const { cells } = table;
  const firsts = axis === 'row' ? cells.map(([first]) => first as Cell) : (cells[0] ?? []);
  const stored = firsts.map((cell) => Math.max(1, cell[extent[axis]]));
  const scale = table[extent[axis]] / sum(stored);
  return stored.map((size) => Math.round(size * scale * 100) / 100);
}

export const sum = (sizes: readonly number[]): number => sizes.reduce((sum, size) => sum + size, 0);

/** An empty line with the look of the one that it follows. */
export function addLine(table: Table, axis: TableAxis, after: number): void {
  const emptied = (cell: Cell) => ({ ...cell, id: guidGenerator(), text: '', icon: '' });
  rearrange(table, axis, (lines) => lines.flatMap((line, index) => (index === after ? [line, line.map(emptied)] : [line])));
}

/** The last one stays. */
export function deleteLine(table: Table, axis: TableAxis, index: number): void {
  rearrange(table, axis, (lines) => (lines.length > 1 ? lines.toSpliced(index, 1) : lines));
}

/** The header row stays first. */
export function canMoveLine(table: Table, axis: TableAxis, from: number, to: number): boolean {
  const first = axis === 'row' && table.showHeader ? 1 : 0;
  return from !== to && Math.min(from, to) >= first && Math.max(from, to) < sizesOf(table, axis).length;
}

export function moveLine(table: Table, axis: TableAxis, from: number, to: number): void {
  if (canMoveLine(table, axis, from, to))
    rearrange(table, axis, (lines) => lines.toSpliced(from, 1).toSpliced(to, 0, lines[from] as CellRow));
}

/** Moves the boundary before a line: the one grows as much as the other shrinks. */
export function moveBoundary(table: Table, axis: TableAxis, index: number, by: number): void {
  const sizes = sizesOf(table, axis);
  const [before, after] = [sizes[index - 1], sizes[index]];
  if (before === undefined || after === undefined) return;
  const moved = Math.round(clamp(by, Math.min(0, thinnestLine - before), Math.max(0, after - thinnestLine)));
  if (moved !== 0) setSizes(table, axis, sizes.toSpliced(index - 1, 2, before + moved, after - moved));
}

/** Fits each column to its words, and the table to its columns, if there is `room`. Only a table on the canvas can be measured. */
export function fitColumns(table: Table, room: number): void {
  const { element, cells } = table;
  table.renderNow();
  const texts = [...element.querySelectorAll<HTMLElement>('.kind-table-row')].map((row) => [...row.querySelectorAll('span')]);
  const needed = (cells[0] ?? []).map((_, column) => {
    const widths = texts.map((row, index) => widthOf(row[column]) + 2 * (cells[index]?.[column]?.textPadding ?? 0));
    return clamp(Math.ceil(Math.max(...widths)) + 4, narrowestColumn, widestColumn);
  });
  const sizes = squeezed(needed, room);
  setSizes(table, 'column', sizes);
  table.width = Math.round(sum(sizes));
}

/** The widest give way, down to the same width. */
function squeezed(sizes: readonly number[], room: number): readonly number[] {
  let left = room;
  for (const [index, size] of sizes.toSorted((one, other) => one - other).entries()) {
    const share = left / (sizes.length - index);
    if (size > share) return sizes.map((each) => Math.min(each, share));
    left -= size;
  }
  return sizes;
}

/** The width that words take in one line. */
function widthOf(words: HTMLElement | undefined): number {
  if (!words) return 0;
  const probe = words.cloneNode(true) as HTMLElement;
  probe.style.cssText = 'position: absolute; white-space: nowrap; visibility: hidden';
  words.after(probe);
  const { offsetWidth } = probe;
  probe.remove();
  return offsetWidth;
}

/** Rows that are too low for what their cells show grow, and the table with them. Only a table on the canvas can be measured. */
export function growRows(table: Table, isChosen: (row: number) => boolean): void {
  table.renderNow();
  const rows = table.element.querySelectorAll('.kind-table-row');
  const before = sizesOf(table, 'row');
  const after = before.map((size, row) => {
    const contents = isChosen(row) ? (rows[row]?.querySelectorAll('.qzDataGridCell > *') ?? []) : [];
    const needed = Math.max(0, ...Array.from(contents, ({ clientHeight }) => clientHeight));
    return needed > 0 && needed + 4 > size ? needed + 12 : size;
  });
  if (sum(after) === sum(before)) return;
  setSizes(table, 'row', after);
  lengthen(table, 'row', sum(after) - sum(before));
}

function lengthen(table: Table, axis: TableAxis, by: number): void {
  keepingCorner(table, () => {
    table[extent[axis]] = Math.round(table[extent[axis]] + by);
  });
}

const linesOf = (cells: Cells, axis: TableAxis): Cells =>
  axis === 'row' ? cells : (cells[0] ?? []).map((_, column) => cells.map((row) => row[column] as Cell));

function sized(lines: Cells, axis: TableAxis, sizes: readonly number[]): Cells {
  const key = extent[axis];
  return lines.map((line, index) =>
    line.every((cell) => cell[key] === sizes[index]) ? line : line.map((cell) => ({ ...cell, [key]: sizes[index] })),
  );
}

function setSizes(table: Table, axis: TableAxis, sizes: readonly number[]): void {
  table.cells = linesOf(sized(linesOf(table.cells, axis), axis, sizes), axis);
}

/** The size of the table and its interactions follow the lines. */
function rearrange(table: Table, axis: TableAxis, change: (lines: Cells) => Cells): void {
  const lines = sized(linesOf(table.cells, axis), axis, sizesOf(table, axis));
  const next = change(lines);
  if (next === lines) return;
  const lengthOf = (lines: Cells) => sum(lines.map(([first]) => first?.[extent[axis]] ?? 0));
  table.cells = linesOf(next, axis);
  if (next.length !== lines.length) lengthen(table, axis, lengthOf(next) - lengthOf(lines));
  updateInteractions(table, axis, (index) => next.indexOf(lines[index] as CellRow));
}

/** Keys such as "column_2" and "cell_1_2" take the new index of their line; with -1 they go. */
function updateInteractions(table: Table, axis: TableAxis, newIndexOf: (index: number) => number): void {
  const stored = readMergedJSON(table.interactJson);
  if (!stored) return;
  const position = axis === 'row' ? /(?<=^(?:row|cell)_)\d+/ : /(?<=^column_|^cell_\d+_)\d+/;
  const entries = Object.entries(stored).map(([key, value]) => [
    key.replace(position, (index) => String(newIndexOf(Number(index)))),
    value,
  ]);
  const kept = Object.fromEntries(entries.filter(([key]) => !key.includes('_-1')));
  table.interactJson = JSON.stringify(kept);
  if (!Array.isArray(kept.allactions)) return;
  const left = new Set(allActions(table).map(({ id }) => id));
  table.interactJson = JSON.stringify({ ...kept, allactions: kept.allactions.filter((id: string) => left.has(id)) });
}
