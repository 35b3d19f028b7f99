import { parseDelimited } from '#common/utils/csv.ts';
import { gridOfTable } from '#contract/powerups/boardtable/grids.ts';
import type { OfCell } from '#contract/powerups/boardtable.ts';
import type { QZ_BoardTable_ID } from './QZ_BoardTable_ID.ts';

/** The rows of a text. Empty lines stay, as they are empty cells of a column; only what follows the last line end is none. */
export function readPastedRows(text: string, delimiter = text.includes('\t') ? '\t' : ','): string[][] {
  const rows = parseDelimited(text, delimiter);
  return rows.at(-1)?.join('') === '' ? rows.slice(0, -1) : rows;
}

/** Copies, cuts or pastes in the table. True where something is selected: only then is the event for this table. */
export function takeTableClipboard(table: QZ_BoardTable_ID, { type, clipboardData }: ClipboardEvent): boolean {
  const { selected } = table;
  if (!selected) return false;
  if (type === 'paste') {
    const text = clipboardData?.getData('text/plain') ?? '';
    if (isBlock(text)) paste(table, selected, text);
    else table.change('settext', { ...selected, text, people: table.people });
    return true;
  }
  clipboardData?.setData('text/plain', textOf(table));
  if (type === 'cut' && selected.type === 'cell') table.clearCell(selected);
  return true;
}

/** The text of the selected cell, row or field. */
function textOf(table: QZ_BoardTable_ID): string {
  const { selected, document: read } = table;
  if (!selected || !read) return '';
  const cols = selected.type === 'row' ? read.cols : read.cols.filter(({ id }) => id === selected.fieldId);
  const rows = selected.type === 'field' ? read.rows : read.rows.filter(({ id }) => id === selected.rowId);
  const grid = gridOfTable({ ...read, cols, rows }, table.people).slice(1);
  return tabbed(grid);
}

/** Writes cells as text with tabs between them, as spreadsheets take it. */
export const tabbed = (grid: readonly (readonly string[])[]): string =>
  grid.map((row) => row.map((text) => (/["\t\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text)).join('\t')).join('\n');

/** Several cells: tabs between them, or a line and another one after it. */
const isBlock = (text: string) => /\t|\n[^\n]/.test(text.replaceAll('\r', ''));

function paste(table: QZ_BoardTable_ID, cell: OfCell, text: string): void {
  const grid = readPastedRows(text);
  if (grid.length > 0) table.change('paste', { rowId: cell.rowId, fieldId: cell.fieldId, grid, people: table.people });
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
    paste(table, cell, text);
  } else document.execCommand('insertText', false, line);
}
