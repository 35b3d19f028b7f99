/*
 * Window listeners answer copy, cut and paste for the open table. Copying turns the selected cells
 * into lines with tabs between them. Pasting reads such text into a block, lays it from the
 * selected place on, adds the lines the table lacks and writes the texts. Growth and text share
 * one grid.edit, so a paste is undone in one step.
 */
import { htmlEncode } from '#common/utils/escaping.ts';
import { gridCellText } from '../../components/tables/draw-table.ts';
import { addLine, growRows, sizesOf } from '../../components/tables/lines.ts';
import type { QZ_AdvancedDataGrid as Table } from '../../components/tables/QZ_AdvancedDataGrid.ts';
import { readBlock } from '../../powerups/spreadsheet/delimited.ts';
import type { QZ_AdvancedGridEditor as GridEditor } from './QZ_AdvancedGridEditor.ts';

/** Copies and pastes the selected cells, rows or columns as spreadsheets do. Nothing while the whole table is selected or a cell is written. */
export function followClipboard(grid: GridEditor, table: Table, options: AddEventListenerOptions): void {
  const take = (event: ClipboardEvent) => {
    if (table.selection.type === 'table' || grid.writing || !grid.editor.hasKeys || !event.clipboardData) return;
    event.preventDefault();
    // The canvas would copy the whole table, or paste one over it.
    event.stopImmediatePropagation();
    if (event.type === 'paste') paste(grid, event.clipboardData.getData('text/plain'));
    else event.clipboardData.setData('text/plain', copiedFrom(table));
    if (event.type === 'cut') grid.edit(() => table.updateSettings('text', ''));
  };
  for (const type of ['copy', 'cut', 'paste'] as const) addEventListener(type, take, options);
}

function copiedFrom(table: Table): string {
  const rows = table.cells.map((cells, row) => cells.filter((_, column) => table.selected({ row, column })).map(gridCellText));
  const quote = (text: string) => (/[\t\n"]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text);
  // A row without a selected cell gives no line, but a selected empty cell still gives an empty
  // one.
  return rows.flatMap((cells) => (cells.length > 0 ? cells.map(quote).join('\t') : [])).join('\n');
}

/** The table grows as far as the pasted cells reach. */
function paste(grid: GridEditor, text: string): void {
  const { place, table } = grid;
  if (!place || !table || !text) return;
  const { selection } = table;
  const block = readBlock(text);
  const from = { row: selection.type === 'column' ? 0 : place.row, column: selection.type === 'row' ? 0 : place.column };
  // The longest pasted row counts. A block of 3 by 3 put at row 2, column 1 wants 5 rows and 4
  // columns.
  const wanted = { row: from.row + block.length, column: from.column + Math.max(...block.map(({ length }) => length)) };
  grid.edit((edited) => {
    for (const axis of ['row', 'column'] as const)
      for (let count = sizesOf(edited, axis).length; count < wanted[axis]; count++) addLine(edited, axis, count - 1);
    edited.cells = edited.cells.map((cells, row) =>
      cells.map((cell, column) => {
        // Undefined means outside the block or past the end of a short pasted row, and the cell
        // stays. An empty pasted text does replace it.
        const pasted = block[row - from.row]?.[column - from.column];
        return pasted === undefined ? cell : { ...cell, text: htmlEncode(pasted) };
      }),
    );
    growRows(edited, (row) => row >= from.row && row < wanted.row);
  });
}
