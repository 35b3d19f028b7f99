import { type CopiedCells, copyOfCells, customsOfMarkup } from '#common/utils/copied-cells.ts';
import { customsBeside, readRows } from '#common/utils/csv.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { notice } from '#common/widgets/notice.ts';
import type { TableField } from '#contract/powerups/boardtable/document.ts';
import { formatOf, gridOfTable, inferType } from '#contract/powerups/boardtable/grids.ts';
import type { OfCell, TextGrid } from '#contract/powerups/boardtable.ts';
import { localCell, settleCells } from '#contract/settle-cells.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { delimiterOfBlock } from '../spreadsheet/delimited.ts';
import type { QZ_BoardTable_ID } from './QZ_BoardTable_ID.ts';
import { settleFor } from './settling.ts';

/** The rows of a text. Empty lines stay, as they are empty cells of a column; only what follows the last line end is none. */
export function readPastedRows(text: string, delimiter: string): string[][] {
  const rows = readRows(text, delimiter);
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
      const [[settled = text] = []] = settleFor([table.fieldOf(selected)], [[text]], customsOfMarkup(markup, [[text.trim()]]));
      if (table.change('settext', { ...selected, text: settled, people: table.people }) === false) tellLost(1);
    }
    return true;
  }
  const { text, markup } = copySelected(table);
  clipboardData?.setData('text/plain', text);
  clipboardData?.setData('text/html', markup);
  if (type === 'cut' && selected.type === 'cell') table.clearCell(selected);
  return true;
}

/** The selected cell, row or field. */
function copySelected({ selected, document: read, people }: QZ_BoardTable_ID): CopiedCells {
  if (!selected || !read) return { text: '', markup: '' };
  const cols = selected.type === 'row' ? read.cols : read.cols.filter(({ id }) => id === selected.fieldId);
  const rows = selected.type === 'field' ? read.rows : read.rows.filter(({ id }) => id === selected.rowId);
  return copyOfRows(cols, gridOfTable({ ...read, cols, rows }, people).slice(1));
}

/** Rows of these fields for other programs. Words are what they are in the user's country. */
export function copyOfRows(fields: readonly TableField[], grid: TextGrid): CopiedCells {
  const words = fields.map((_, column) => settleCells(grid.map((row) => [row[column] ?? ''])).flat());
  const isText = (column: number) => fields[column]?.type === 'text';
  return copyOfCells(
    grid.map((row) => row.map((text, column) => (isText(column) ? text : localCell(text)))),
    grid.map((row, index) => row.map((text, column) => (isText(column) ? (words[column]?.[index] ?? text) : text))),
  );
}

/** Several cells: tabs between them, or a line and another one after it. */
const isBlock = (text: string) => /\t|\n[^\n]/.test(text.replaceAll('\r', ''));

function paste(table: QZ_BoardTable_ID, { rowId, fieldId }: OfCell, text: string, markup?: string): void {
  const delimiter = delimiterOfBlock(text);
  const { cols = [] } = table.document ?? {};
  const fields = cols.slice(cols.findIndex(({ id }) => id === fieldId));
  const rows = readPastedRows(text, delimiter);
  const grid = settleFor(fields, rows, { ...customsBeside(delimiter, rows), ...customsOfMarkup(markup, rows) });
  if (grid.length === 0) return;
  const lost = table.change('paste', { rowId, fieldId, grid, people: table.people });
  const others = grid.map((row) => row.slice(fields.length));
  const isBeyond = lost && others.some((row) => row.some((text) => text.trim()));
  const { rows: all = [] } = table.document ?? {};
  const first = all.findIndex(({ id }) => id === rowId);
  const byRow = new Map(others.map((texts, index) => [all[first + index]?.id, texts]));
  const run = () => addFieldsFor(table, byRow);
  tellLost(lost, isBeyond ? { action: 'Add fields for them', run, time: 20_000 } : undefined);
}

/** Texts that lay beyond the last field come into fields of their own, in the same rows. Others may have moved or deleted some since. */
function addFieldsFor(table: QZ_BoardTable_ID, byRow: ReadonlyMap<string | undefined, readonly string[]>): void {
  const { rows = [] } = table.document ?? {};
  const isMeant = ({ id }: { readonly id: string }) => byRow.has(id);
  const [first, last] = [rows.find(isMeant), rows.findLastIndex(isMeant)];
  if (!first) return;
  const grid = rows.slice(rows.indexOf(first), last + 1).map(({ id }) => byRow.get(id) ?? []);
  QZ_ChangeManager.edit([table], () => {
    const ids = Array.from({ length: Math.max(...grid.map(({ length }) => length)) }, (_, column) => {
      const texts = grid.map((row) => row[column] ?? '');
      const type = inferType(settleCells(texts.map((text) => [text])).flat());
      const id = table.change('addfield', { type }) ?? '';
      if (type === 'number') table.change('updatefield', { fieldId: id, field: formatOf(texts) });
      return id;
    });
    const [fieldId = ''] = ids;
    const fields = ids.map((id) => table.fieldOf({ fieldId: id }));
    table.change('paste', { rowId: first.id, fieldId, grid: settleFor(fields, grid), people: table.people });
  });
}

function tellLost(count = 0, help?: Parameters<typeof notice>[1]): void {
  const words = count === 1 ? "1 value didn't fit." : `${count} values didn't fit.`;
  if (count > 0 && help) notice(words, help);
  else if (count > 0) display_ActionIndicator(words, 6000);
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
