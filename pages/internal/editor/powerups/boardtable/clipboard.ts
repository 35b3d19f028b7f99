import { cellMarkup, customsOfMarkup } from '#common/utils/cell-markup.ts';
import { customsBeside, parseDelimited } from '#common/utils/csv.ts';
import { gridOfTable } from '#contract/powerups/boardtable/grids.ts';
import type { OfCell } from '#contract/powerups/boardtable.ts';
import type { QZ_BoardTable_ID } from './QZ_BoardTable_ID.ts';
import { delimiterOfPaste, settleFor } from './settling.ts';

/** The rows of a text. Empty lines stay, as they are empty cells of a column; only what follows the last line end is none. */
export function readPastedRows(text: string, delimiter: string): string[][] {
  const rows = parseDelimited(text, delimiter);
  return rows.at(-1)?.join('') === '' ? rows.slice(0, -1) : rows;
}

/** Copies, cuts or pastes in the table. True where something is selected: only then is the event for this table. */
export function takeTableClipboard(table: QZ_BoardTable_ID, { type, clipboardData }: ClipboardEvent): boolean {
  const { selected } = table;
  if (!selected) return false;
  if (type === 'paste') {
    const text = clipboardData?.getData('text/plain') ?? '';
    const markup = clipboardData?.getData('text/html');
    if (isBlock(text)) paste(table, selected, text, markup);
    else {
      const [[settled = text] = []] = settleFor([table.fieldOf(selected)], [[text]], customsOfMarkup(markup));
      table.change('settext', { ...selected, text: settled, people: table.people });
    }
    return true;
  }
  const grid = cellsOf(table);
  clipboardData?.setData('text/plain', tabbed(grid));
  clipboardData?.setData('text/html', cellMarkup(grid));
  if (type === 'cut' && selected.type === 'cell') table.clearCell(selected);
  return true;
}

/** The texts of the selected cell, row or field. */
function cellsOf(table: QZ_BoardTable_ID): string[][] {
  const { selected, document: read } = table;
  if (!selected || !read) return [];
  const cols = selected.type === 'row' ? read.cols : read.cols.filter(({ id }) => id === selected.fieldId);
  const rows = selected.type === 'field' ? read.rows : read.rows.filter(({ id }) => id === selected.rowId);
  return gridOfTable({ ...read, cols, rows }, table.people).slice(1);
}

/** Writes cells as text with tabs between them, as spreadsheets take it. */
export const tabbed = (grid: readonly (readonly string[])[]): string =>
  grid.map((row) => row.map((text) => (/["\t\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text)).join('\t')).join('\n');

/** Several cells: tabs between them, or a line and another one after it. */
const isBlock = (text: string) => /\t|\n[^\n]/.test(text.replaceAll('\r', ''));

function paste(table: QZ_BoardTable_ID, { rowId, fieldId }: OfCell, text: string, markup?: string): void {
  const delimiter = delimiterOfPaste(text);
  const { cols = [] } = table.document ?? {};
  const fields = cols.slice(cols.findIndex(({ id }) => id === fieldId));
  const grid = settleFor(fields, readPastedRows(text, delimiter), { ...customsBeside(delimiter), ...customsOfMarkup(markup) });
  if (grid.length > 0) table.change('paste', { rowId, fieldId, grid, people: table.people });
}

/** What is pasted while somebody writes: several cells go into the table, anything else is a part of the text. */
export function pasteAt(table: QZ_BoardTable_ID, cell: OfCell, event: ClipboardEvent): void {
  const text = event.clipboardData?.getData('text/plain') ?? '';
  const line = text.replace(/[\r\n]+$/, '');
  if (!isBlock(text) && line === text) return;
  event.preventDefault();
  event.stopPropagation();
  if (isBlock(text)) {
    table.endWriting();
    paste(table, cell, text, event.clipboardData?.getData('text/html'));
  } else document.execCommand('insertText', false, line);
}
