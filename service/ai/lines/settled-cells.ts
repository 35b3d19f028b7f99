import type { TableFieldType } from '#contract/powerups/boardtable/document.ts';
import { type Surroundings, settleCells } from '#contract/settle-cells.ts';

/** Models write a point before the decimals, unless the cells beside show otherwise. */
const customs = { hasDecimalComma: false, isDayFirst: false };

/** Cells that a model has written, with their numbers and days as it means them. `before` is what stands in the columns already. */
export function settledCells(rows: readonly (readonly string[])[], before: readonly (readonly (string | undefined)[])[] = []): string[][] {
  const beside: Surroundings['beside'] = (column) => before.map((row) => row[column]);
  return settleCells(rows, { beside, customs });
}

/** The same for columns with types, of which only some are read. */
export function settledColumns(rows: readonly (readonly string[])[], types: readonly (TableFieldType | undefined)[]): string[][] {
  const settled = settledCells(rows);
  const isRead = (column: number) => types[column] === 'number' || types[column] === 'date';
  return rows.map((row, index) => row.map((text, column) => (isRead(column) ? (settled[index]?.[column] ?? text) : text)));
}
