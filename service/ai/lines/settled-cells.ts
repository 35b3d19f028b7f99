import { parseDay } from '#contract/moments.ts';
import { firstNumber } from '#contract/numbers.ts';
import type { TableFieldType } from '#contract/powerups/boardtable/document.ts';
import { customsIn, type Surroundings, settleCells } from '#contract/settle-cells.ts';
import { WrongForm } from './lines.ts';

type Rows = readonly (readonly (string | undefined)[])[];

/**
 * Cells that a model has written, with their numbers and days as it means them. `before` is what stands in the columns already. Where one
 * reads in two ways, and nothing beside it tells which is meant, the model is asked.
 */
export function settledCells(rows: readonly (readonly string[])[], before: Rows = []): string[][] {
  // A number is kept with a point, whoever has written it: only a comma tells how people write theirs here.
  const tells = (cell = '') => customsIn([cell]).hasDecimalComma !== false;
  const beside: Surroundings['beside'] = (column) => before.map((row) => row[column]).filter(tells);
  const read = (isOther: boolean) => settleCells(rows, { beside, customs: { hasDecimalComma: isOther, isDayFirst: isOther } });
  const [cells, others] = [read(false), read(true)];
  for (const [index, row] of cells.entries())
    for (const [column, cell] of row.entries()) {
      const { [column]: other = '' } = others[index] ?? [];
      const plain = (text: string) => parseDay(text) ?? firstNumber(text) ?? text;
      if (cell !== other) throw new WrongForm(`“${cell}” can be read in two ways: write ${plain(cell)} or ${plain(other)}.`);
    }
  return cells;
}

/** The same for columns with types, of which only some are read. */
export function settledColumns(rows: readonly (readonly string[])[], types: readonly (TableFieldType | undefined)[]): string[][] {
  const isRead = (column: number) => types[column] === 'number' || types[column] === 'date';
  const settled = settledCells(rows.map((row) => row.map((text, column) => (isRead(column) ? text : ''))));
  return rows.map((row, index) => row.map((text, column) => (isRead(column) ? (settled[index]?.[column] ?? text) : text)));
}
