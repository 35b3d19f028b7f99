import { copyToClipBoard4 } from '#common/utils/clipboard.ts';
import { type CopiedCells, copyOfCells, customsOfMarkup } from '#common/utils/copied-cells.ts';
import { customsBeside } from '#common/utils/csv.ts';
import { isoDay } from '#contract/moments.ts';
import { type CellPlace, getCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { type CellValue, readDate } from '#contract/powerups/spreadsheet/formats.ts';
import type { CopiedCell, Worksheet } from '#contract/powerups/spreadsheet.ts';
import { localCell } from '#contract/settle-cells.ts';
import { aroundCell } from './around-cell.ts';
import { changeSoon } from './change-soon.ts';
import { cellsFrom, delimiterOfBlock, readBlock } from './delimited.ts';
import { shownValue } from './draw-grid.ts';
import type { QZ_Spreadsheet_ID } from './QZ_Spreadsheet_ID.ts';

/** What was copied here last. It is known by its text, which is all that other programs get. */
let copied:
  | { readonly text: string; readonly from: CellPlace; readonly rows: readonly (readonly CopiedCell[])[]; readonly isCut: boolean }
  | undefined;

/** Copies, cuts or pastes in the spreadsheet. True where cells are selected: only then is the event for this spreadsheet. */
export function takeSheetClipboard(spreadsheet: QZ_Spreadsheet_ID, { type, clipboardData }: ClipboardEvent): boolean {
  if (spreadsheet.selection.isEmpty) return false;
  if (type === 'paste') paste(spreadsheet, clipboardData?.getData('text/plain') || copied?.text || '', clipboardData?.getData('text/html'));
  else if (type === 'copy' || !spreadsheet.isReadonly) {
    const { text, markup } = take(spreadsheet, type === 'cut');
    clipboardData?.setData('text/plain', text);
    clipboardData?.setData('text/html', markup);
  }
  return true;
}

/** Several cells go into the sheet also where somebody has opened an empty one to write in. */
export function pasteWhileWriting(spreadsheet: QZ_Spreadsheet_ID, field: HTMLTextAreaElement, event: ClipboardEvent): void {
  const text = event.clipboardData?.getData('text/plain') ?? '';
  if (field.value || !text.includes('\t')) return;
  event.preventDefault();
  event.stopPropagation();
  spreadsheet.endWriting();
  paste(spreadsheet, text, event.clipboardData?.getData('text/html'));
}

/**
 * Copies or cuts the selected cells for a menu, which has no clipboard event. In this window the copy can be pasted also where the system
 * refuses it.
 */
export function copyCells(spreadsheet: QZ_Spreadsheet_ID, isCut = false): void {
  const { text, markup } = take(spreadsheet, isCut);
  copyToClipBoard4(text, markup).catch(() => {});
}

export async function pasteIntoSheet(spreadsheet: QZ_Spreadsheet_ID): Promise<void> {
  paste(spreadsheet, await navigator.clipboard.readText().catch(() => copied?.text ?? ''));
}

/** Answers what other programs get. */
function take(spreadsheet: QZ_Spreadsheet_ID, isCut: boolean): CopiedCells {
  const { document: sheet, selection } = spreadsheet;
  const [rows, cols] = [selection.linesOf('rows'), selection.linesOf('cols')];
  if (!sheet || !rows || !cols) return { text: '', markup: '' };
  const block = blockOf(selection);
  const given = copyOfCells(
    shownCells(spreadsheet).map((row) => row.map((text) => localCell(text))),
    block.map((row) => row.map((id) => (id ? valueIn(spreadsheet, sheet, id) : ''))),
  );
  copied = {
    text: given.text,
    from: { row: rows[0], col: cols[0] },
    rows: block.map((row) => row.map((id) => copyOf(sheet, id))),
    isCut,
  };
  if (isCut) spreadsheet.change('clearcells', { cells: selection.cells });
  spreadsheet.showClipboardFeedback(copied.isCut ? 'cut' : 'copy', selection.cells);
  return given;
}

/** The selected cells as they read. */
export function shownCells(spreadsheet: QZ_Spreadsheet_ID): string[][] {
  const { document: sheet, selection } = spreadsheet;
  return sheet ? blockOf(selection).map((row) => row.map((id) => (id ? shownValue(spreadsheet, sheet, id) : ''))) : [];
}

/** What a cell comes to: a price that shows rounded keeps its last digits. */
function valueIn({ results }: QZ_Spreadsheet_ID, { cellFormats, cellFormatOptions }: Worksheet, id: string): CellValue {
  const result = results.resultOf(id);
  const date = cellFormats[id] === 'date' ? readDate(result, cellFormatOptions[id]?.format) : undefined;
  return date ? isoDay(date) : result;
}

/** The selected cells as a block. If they were picked one by one, those between them are empty. */
function blockOf(selection: QZ_Spreadsheet_ID['selection']): string[][] {
  const [rows, cols] = [selection.linesOf('rows'), selection.linesOf('cols')];
  if (!rows || !cols) return [];
  const lines = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, index) => from + index);
  return lines(...rows).map((row) => lines(...cols).map((col) => (selection.includes({ row, col }) ? getCellId(row, col) : '')));
}

const copyOf = ({ data, formatting, cellFormats, cellFormatOptions }: Worksheet, id: string): CopiedCell => ({
  data: data[id] ?? '',
  formatting: formatting[id],
  cellFormats: cellFormats[id],
  cellFormatOptions: cellFormatOptions[id],
});

function paste(spreadsheet: QZ_Spreadsheet_ID, text: string, markup = ''): void {
  const { selection } = spreadsheet;
  const [rows, cols] = [selection.linesOf('rows'), selection.linesOf('cols')];
  if (!text || !rows || !cols || spreadsheet.isReadonly) return;
  const own = copied && sameText(copied.text, text) ? copied : undefined;
  const block = own?.rows ?? readCells(spreadsheet.document, { row: rows[0], col: cols[0] }, text, markup);
  const [height, width] = [block.length, block.reduce((most, { length }) => Math.max(most, length), 0)];
  // A selection that the block fits into several times is filled with it.
  const times = ([from, to]: readonly [number, number], size: number) => ((to - from + 1) % size === 0 ? (to - from + 1) / size : 1);
  const [down, across] = selection.range ? [times(rows, height), times(cols, width)] : [1, 1];
  const at = { row: rows[0], col: cols[0] };
  const pasted = { at, rows: block, down, across, ...(own && !own.isCut && { from: own.from }) };
  changeSoon(spreadsheet, 'pastecells', [pasted], () => {
    selection.selectCell(at);
    selection.selectRange({ row: at.row + height * down - 1, col: at.col + width * across - 1 });
    spreadsheet.showClipboardFeedback('paste');
  });
}

function readCells(sheet: Worksheet | undefined, place: CellPlace, text: string, markup: string): CopiedCell[][] {
  const block = readBlock(text);
  const source = { ...customsBeside(delimiterOfBlock(text), block), ...customsOfMarkup(markup, block) };
  return cellsFrom(block, { ...(sheet && aroundCell(sheet, place, block.length)), source });
}

/** The system may give lines other ends. */
const sameText = (one: string, other: string) => one.replaceAll('\r\n', '\n') === other.replaceAll('\r\n', '\n');
