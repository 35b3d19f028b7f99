import { customsBeside } from '#common/utils/csv.ts';
import type { TableField } from '#contract/powerups/boardtable/document.ts';
import { inferType } from '#contract/powerups/boardtable/grids.ts';
import { type Surroundings, settleCells } from '#contract/settle-cells.ts';

/** Of 3/4/2027 alone the month comes first in a table. */
const usual: Surroundings = { customs: { isDayFirst: false } };

/** A number with its unit. */
const quantity = /^([+\-−]?[\d.,'’\s]*\d)\s*\p{L}[\p{L}./]{0,11}[23²³]?$/u;

/** Cells for these fields, with numbers and days as they are meant: 5 kg is 5, as it is by the keys. Words stay as they were written. */
export function settleFor(fields: readonly (TableField | undefined)[], grid: readonly (readonly string[])[], source = {}): string[][] {
  const settled = settleCells(grid, { ...usual, source });
  return grid.map((row, index) =>
    row.map((text, column) => {
      const { type } = fields[column] ?? {};
      const meant = settled[index]?.[column] ?? text;
      return type === 'number' ? meant.trim().replace(quantity, '$1') : type === 'date' ? meant : text;
    }),
  );
}

/** The same for a table of its own, whose fields are yet to be made: a column of words stays as it is. */
export function settleTable([head = [], ...records]: readonly (readonly string[])[], delimiter: string): string[][] {
  const settled = settleCells(records, { ...usual, source: customsBeside(delimiter) });
  const isRead = head.map((_, column) => /^(?:number|date)$/.test(inferType(settled.map((row) => row[column] ?? ''))));
  return [
    [...head],
    ...records.map((row, index) => row.map((text, column) => (isRead[column] ? (settled[index]?.[column] ?? text) : text))),
  ];
}
