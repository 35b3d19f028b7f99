/*
 * Puts the selection of a spreadsheet, and the cell somebody writes in, into short words. Whole
 * rows or columns come first, then several cells, then a single one with its value and the heading
 * of its column. The heading is what the first row shows, and parts that are missing drop out of
 * the list.
 */
import type { Told } from '#common/widgets/tell-selected.ts';
import { type CellPlace, getCellId, getColumnName } from '#contract/powerups/spreadsheet/cells.ts';
import { isNumeric, type Worksheet } from '#contract/powerups/spreadsheet.ts';
import { shownValue } from './draw-grid.ts';
import type { QZ_Spreadsheet_ID } from './QZ_Spreadsheet_ID.ts';

/** The selected cells for those who hear them: "B4, 12, Amount", or "B4 to C7, 8 cells". */
export function toldCells(spreadsheet: QZ_Spreadsheet_ID): Told | undefined {
  const { selection, document: sheet } = spreadsheet;
  const cell = selection.selectedCell;
  if (!cell || !sheet) return undefined;
  const id = getCellId(cell.row, cell.col);
  const [row, col] = [selection.wholeLines('rows'), selection.wholeLines('cols')];
  const { cells, range } = selection;
  if (row || col) {
    // Lines count from zero: rows 1 to 3 are told as "Rows 2 to 4", columns by their letters. Rows
    // win where both are whole.
    const [from, to] = (row ?? col ?? [0, 0]).map((line) => (row ? String(line + 1) : getColumnName(line)));
    const [name, names] = row ? ['Row', 'Rows'] : ['Column', 'Columns'];
    return { id, words: from === to ? `${name} ${from}` : `${names} ${from} to ${to}`, kind: 'selection' };
  }
  if (cells.length > 1) {
    // Without a range there are no corners to name, which leaves "3 cells, at B4".
    const [start, end] = range?.map((corner) => getCellId(corner.row, corner.col)) ?? [];
    return {
      id,
      words: [start && `${start} to ${end}`, `${cells.length} cells`, `at ${id}`].filter(Boolean).join(', '),
      kind: 'selection',
    };
  }
  const heading = headingOf(spreadsheet, sheet, cell);
  return { id, words: [id, shownValue(spreadsheet, sheet, id) || 'empty', heading].filter(Boolean).join(', '), kind: 'cell' };
}

/** What the field is called in which somebody writes a cell: "Cell B4, Amount". */
export const nameOfField = (spreadsheet: QZ_Spreadsheet_ID, sheet: Worksheet, cell: CellPlace): string =>
  [`Cell ${getCellId(cell.row, cell.col)}`, headingOf(spreadsheet, sheet, cell)].filter(Boolean).join(', ');

/**
 * A cell in the first row would be its own heading, and a number there is taken for data.
 */
function headingOf(spreadsheet: QZ_Spreadsheet_ID, sheet: Worksheet, { row, col }: CellPlace): string | false {
  const head = shownValue(spreadsheet, sheet, getCellId(0, col));
  return row > 0 && !isNumeric(head) && head;
}
