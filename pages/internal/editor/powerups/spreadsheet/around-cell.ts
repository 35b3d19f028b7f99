import { type CellPlace, getCellId } from '#contract/powerups/spreadsheet/cells.ts';
import type { Worksheet } from '#contract/powerups/spreadsheet.ts';
import type { Surroundings } from '#contract/settle-cells.ts';

/** How far up and down a column is read: what lies further away tells nothing new. */
const reach = 200;

/** What tells how numbers and days are meant that come to a place of the sheet: those in the same columns, and the format of a day. */
export function aroundCell({ data, cellFormats, cellFormatOptions, rows }: Worksheet, { row, col }: CellPlace, height = 1): Surroundings {
  const { format = '' } = cellFormatOptions[getCellId(row, col)] ?? {};
  const isOfDays = cellFormats[getCellId(row, col)] === 'date' && /^(?:DD|MM)\//.test(format);
  const beside = (across: number) => {
    const texts: unknown[] = [];
    for (let line = Math.max(0, row - reach); line < Math.min(rows, row + height + reach); line++) {
      const id = getCellId(line, col + across);
      // Of a day in a cell for days its format tells.
      if ((line < row || line >= row + height) && cellFormats[id] !== 'date') texts.push(data[id]);
    }
    return texts;
  };
  return { beside, ...(isOfDays && { customs: { isDayFirst: format.startsWith('DD') } }) };
}
