import { customsBeside } from '#common/utils/csv.ts';
import { figureIn } from '#contract/numbers.ts';
import type { TableField, TableFieldType } from '#contract/powerups/boardtable/document.ts';
import { inferType } from '#contract/powerups/boardtable/grids.ts';
import { type Surroundings, settleCells } from '#contract/settle-cells.ts';

/** Of 3/4/2027 alone the month comes first in a table. */
const usual: Surroundings = { customs: { isDayFirst: false } };

/** Cells for these fields, with numbers and days as they are meant. Words stay as they were written. */
export function settleFor(fields: readonly (TableField | undefined)[], grid: readonly (readonly string[])[], source = {}): string[][] {
  const isOf = (column: number, type: TableFieldType) => fields[column]?.type === type;
  const read = grid.map((row) => row.map((text, column) => (isOf(column, 'number') ? (figureIn(text) ?? text) : text)));
  const settled = settleCells(read, { ...usual, source });
  const isRead = (column: number) => isOf(column, 'number') || isOf(column, 'date');
  return grid.map((row, index) => row.map((text, column) => (isRead(column) ? (settled[index]?.[column] ?? text) : text)));
}

/** The same for a table of its own, whose fields are yet to be made: a column of words stays as it is. */
export function settleTable([head = [], ...records]: readonly (readonly string[])[], delimiter: string): string[][] {
  const settled = settleCells(records, { ...usual, source: customsBeside(delimiter, [head]) });
  const isRead = head.map((_, column) => /^(?:number|date)$/.test(inferType(settled.map((row) => row[column] ?? ''))));
  return [
    [...head],
    ...records.map((row, index) => row.map((text, column) => (isRead[column] ? (settled[index]?.[column] ?? text) : text))),
  ];
}
