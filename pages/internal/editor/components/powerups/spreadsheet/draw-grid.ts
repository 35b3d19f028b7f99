/*
 * Draws a sheet as an HTML table with lit and finds the cell under the pointer again. Each cell
 * carries its id in data-cell, which cellAt reads back into a row and a column, and the heads
 * carry their index for pressGrid. The drawing takes its marks from the selection and its open
 * field from the spreadsheet, and changes neither.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { getCellId, getColumnName, type Place, parseCellId } from '../../../../../../contract/powerups/spreadsheet/cells.ts';
import { displayValue, extractNumericValue } from '../../../../../../contract/powerups/spreadsheet/formats.ts';
import { lineNames } from '../../../../../../contract/powerups/spreadsheet/lines.ts';
import { type CellStyle, isBold, isUnderlined, type Sheet } from '../../../../../../contract/powerups/spreadsheet.ts';
import { colorOr } from '../../../../common/utils/colours.ts';
import { pressGrid } from './pointer.ts';
import type { QZ_Spreadsheet_ID } from './QZ_Spreadsheet_ID.ts';

/**
 * Used for each column or row that has no size of its own in the sheet.
 */
const [columnWidth, rowHeight] = [100, 25];

/** What one writes in a cell. */
export const shownText = ({ data }: Sheet, id: string): string => String(data[id] ?? '');

export function drawGrid(spreadsheet: QZ_Spreadsheet_ID, sheet: Sheet): TemplateResult {
  // The row names serve as keys for repeat below, so an inserted row leaves the elements of the
  // others in place instead of rewriting each one after it.
  const { rows, cols } = lineNames(sheet);
  // The table adds 40 pixels for the column of row numbers, so two columns of default width make
  // 40 + 100 + 100 = 240.
  const widths = cols.map((_, col) => sheet.columnWidths[col] ?? columnWidth);
  const { selectedCell } = spreadsheet.selection;
  const heads = cols.map(
    (_, col) =>
      html`<th scope="col" data-col=${col} class=${selectedCell?.col === col ? 'is-chosen' : ''}>${getColumnName(col)}<i class="sheet-edge is-control"></i></th>`,
  );
  // Any stored value other than "dark" is drawn as light.
  const theme = spreadsheet.spreadsheetTheme === 'dark' ? 'dark' : 'light';
  return html`<div class="sheet ${spreadsheet.isFitted ? 'is-fitted' : ''}" data-theme=${theme}>
    <div class="sheet-scroll qz-scroll">
      <table class="sheet-table" role="grid" aria-label="Spreadsheet" aria-multiselectable="true" style="width: ${widths.reduce((sum, width) => sum + width, 40)}px"
        @pointerdown=${(press: PointerEvent) => pressGrid(spreadsheet, press)}>
        <colgroup><col style="width: 40px" />${widths.map((width) => html`<col style="width: ${width}px" />`)}</colgroup>
        <thead><tr><th class="sheet-corner" aria-label="All cells"></th>${heads}</tr></thead>
        <tbody>${repeat(
          rows,
          (name) => name,
          (_, row) => drawRow(spreadsheet, sheet, row),
        )}</tbody>
      </table>
    </div>
  </div>`;
}

function drawRow(spreadsheet: QZ_Spreadsheet_ID, sheet: Sheet, row: number): TemplateResult {
  const height = sheet.rowHeights[row] ?? rowHeight;
  const { selectedCell } = spreadsheet.selection;
  const cells = Array.from({ length: sheet.cols }, (_, col) => drawCell(spreadsheet, sheet, row, col));
  // The label counts from 1 while data-row counts from 0, as the selection does.
  return html`<tr style="height: ${height}px"><th scope="row" data-row=${row} class=${selectedCell?.row === row ? 'is-chosen' : ''}>${row + 1}<i class="sheet-edge is-control"></i></th>${cells}</tr>`;
}

function drawCell(spreadsheet: QZ_Spreadsheet_ID, sheet: Sheet, row: number, col: number): TemplateResult {
  const id = getCellId(row, col);
  const { selection, field } = spreadsheet;
  const at = selection.selectedCell;
  // Without a selected cell the first comparison is already false, so at.col is not reached.
  const isChosen = at?.row === row && at.col === col;
  const isSelected = isChosen || selection.has(id);
  const { formatting, cellFormats, cellFormatOptions, data } = sheet;
  const [value = '', format = 'text'] = [data[id], cellFormats[id]];
  const style = formatting[id];
  // A cell holding 0 is a number too, hence the test for undefined.
  const isNumber = value !== '' && extractNumericValue(value, format) !== undefined;
  const marks = `${isChosen ? 'is-chosen' : isSelected ? 'is-selected' : ''} ${style?.textWrap ? 'is-wrapped' : ''} ${isNumber ? 'is-number' : ''}`;
  // Lit accepts an element as content, so the textarea itself stands in the chosen cell in place
  // of the formatted text.
  const text = isChosen && field ? field.element : displayValue(value, format, cellFormatOptions[id] ?? {});
  return html`<td data-cell=${id} class=${marks} aria-selected=${isSelected} style=${style ? lookOf(style) : nothing}>${text}</td>`;
}

function lookOf(style: CellStyle): string {
  const { color, backgroundColor, textAlign = '', fontStyle } = style;
  const look = [
    isBold(style) && 'font-weight: 700',
    fontStyle === 'italic' && 'font-style: italic',
    isUnderlined(style) && 'text-decoration: underline',
    color && `color: ${colorOr(color, 'inherit')}`,
    backgroundColor && `background-color: ${colorOr(backgroundColor, 'transparent')}`,
    /^(left|center|right)$/.test(textAlign) && `text-align: ${textAlign}`,
  ];
  return look.filter(Boolean).join('; ');
}

/** The cell in the window at the place of the pointer. */
export function cellAt({ ground }: QZ_Spreadsheet_ID, { clientX, clientY }: { clientX: number; clientY: number }): Place | undefined {
  // The elements come from the topmost down, so a cell is found even with something lying over it.
  // Cells of another spreadsheet are passed over, as this ground does not contain them.
  for (const element of document.elementsFromPoint(clientX, clientY)) {
    const { cell } = (element as HTMLElement).dataset ?? {};
    if (cell && ground.contains(element)) return parseCellId(cell);
  }
  return undefined;
}
