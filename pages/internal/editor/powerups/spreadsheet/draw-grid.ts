/*
 * Turns a worksheet and the state of its spreadsheet into a lit template of an HTML table. The
 * view decides which rows and columns are laid out; a gap among them takes up its size but gets no
 * content. Each row hands its cells the same column list, from which the room for overflowing text
 * is summed, so a text can run no further than the columns laid out. The code keeps no state
 * between calls: selection, open field, results and styles are read anew at each drawing.
 */
import { colord } from 'colord';
import { html, nothing, type TemplateResult } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { getContrastColor } from '#common/utils/colours.ts';
import { isFromRight } from '#common/utils/from-right.ts';
import { type CellPlace, getCellId, getColumnName } from '#contract/powerups/spreadsheet/cells.ts';
import { displayValue, extractNumericValue } from '#contract/powerups/spreadsheet/formats.ts';
import { lineNames } from '#contract/powerups/spreadsheet/lines.ts';
import { isBold, isNumeric, isUnderlined, type SheetAxis, type SheetCellStyle, type Worksheet } from '#contract/powerups/spreadsheet.ts';
import { referenceColorAt } from './formulas/references.ts';
import { openGridMenu, pressGrid } from './pointer.ts';
import type { QZ_Spreadsheet_ID } from './QZ_Spreadsheet_ID.ts';
import type { ShownLine } from './SheetView.ts';
import { headWidth, rowHeight } from './sizes.ts';

/** The width of a letter in words of narrow ones, in pixels. */
const narrowLetter = 6;

/** What a cell shows. */
export const shownValue = (
  { results }: QZ_Spreadsheet_ID,
  { cellFormats, cellFormatOptions }: Worksheet,
  id: string,
  result = results.resultOf(id),
): string => displayValue(result, cellFormats[id] ?? 'text', cellFormatOptions[id] ?? {});

export function drawGrid(spreadsheet: QZ_Spreadsheet_ID, sheet: Worksheet): TemplateResult {
  const names = lineNames(sheet).rows;
  const { feedback, view } = spreadsheet;
  const { rows, cols } = view.layOut(sheet);
  // Starts from the column of row heads and counts gaps too, so that the table is as wide as all
  // its `col` elements together.
  const width = cols.reduce((sum, { size }) => sum + size, headWidth);
  const theme = spreadsheet.spreadsheetTheme === 'dark' ? 'dark' : 'light';
  const states = `${spreadsheet.isFitted ? 'is-fitted' : ''} ${spreadsheet.field?.entry.canPoint ? 'is-pointing' : ''}`;
  return html`<div class="spreadsheet ${states}" data-theme=${theme}>
    <div class="sheet-scroll qz-scroll" @scroll=${view.follow}>
      <table class="sheet-table" role="grid" aria-label="Spreadsheet" aria-multiselectable="true" aria-rowcount=${sheet.rows} aria-colcount=${sheet.cols}
        style="width: ${width}px" @pointerdown=${(press: PointerEvent) => pressGrid(spreadsheet, press)}
        @contextmenu=${(event: MouseEvent) => openGridMenu(spreadsheet, event)}>
        <colgroup><col style="width: ${headWidth}px" />${cols.map(({ size }) => html`<col style="width: ${size}px" />`)}</colgroup>
        <thead><tr><th class="sheet-corner" aria-label="All cells"></th>${cols.map((col) => drawHead(spreadsheet, 'cols', col))}</tr></thead>
        <tbody>${repeat(
          rows,
          ({ from, isGap }) => (isGap ? `gap ${from === 0}` : names[from]),
          (row) => drawRow(spreadsheet, sheet, row, cols),
        )}</tbody>
      </table>
    </div>
    ${feedback ? html`<div class="sheet-feedback qz-float" role="status">${feedback.text}</div>` : nothing}
  </div>`;
}

function drawHead({ selection, isReadonly }: QZ_Spreadsheet_ID, axis: SheetAxis, { from: line, isGap }: ShownLine): TemplateResult {
  if (isGap) return html`<th></th>`;
  const { row, col } = selection.selectedCell ?? {};
  const edge = isReadonly ? nothing : html`<i class="sheet-edge"></i>`;
  return axis === 'rows'
    ? html`<th scope="row" data-row=${line} class=${row === line ? 'is-chosen' : ''}>${line + 1}${edge}</th>`
    : html`<th scope="col" data-col=${line} class=${col === line ? 'is-chosen' : ''}>${getColumnName(line)}${edge}</th>`;
}

function drawRow(spreadsheet: QZ_Spreadsheet_ID, sheet: Worksheet, row: ShownLine, cols: readonly ShownLine[]): TemplateResult {
  if (row.isGap) return html`<tr style="height: ${row.size}px"></tr>`;
  const cells = cols.map(({ from: col, isGap, size }, index) => {
    if (isGap) return html`<td></td>`;
    const at = { row: row.from, col };
    // The room is handed over as a function because only cells with plain text need it; numbers,
    // empty cells and the one being written never pay for the search.
    return drawCell(spreadsheet, sheet, at, size, () => emptyBeside(sheet, at, cols.slice(index + 1)));
  });
  const height = sheet.rowHeights[row.from] ?? rowHeight;
  return html`<tr data-row=${row.from} style="height: ${height}px">${drawHead(spreadsheet, 'rows', row)}${cells}</tr>`;
}

/** The width of the empty cells until the next one that holds something, or has another fill, on which the text may not show. */
export function emptyBeside({ data, formatting }: Worksheet, { row, col }: CellPlace, cols: readonly ShownLine[]): number {
  const fillOf = (id: string) => formatting[id]?.backgroundColor ?? '';
  const fill = fillOf(getCellId(row, col));
  // Stops at the first gap, filled cell or other fill. With widths 80, 80, 100 and something in
  // the third, `end` is 2 and the room 160. If the very next cell is filled, `end` is 0 and so is
  // the room; if nothing stops the text, -1 becomes undefined and all columns count.
  const end = cols.findIndex(({ from, isGap }) => {
    const id = getCellId(row, from);
    return isGap || (data[id] ?? '') !== '' || fillOf(id) !== fill;
  });
  return cols.slice(0, end < 0 ? undefined : end).reduce((sum, { size }) => sum + size, 0);
}

/** A long text runs over the room that is free beside it. */
function drawCell(
  spreadsheet: QZ_Spreadsheet_ID,
  sheet: Worksheet,
  { row, col }: CellPlace,
  width: number,
  findRoom: () => number,
): TemplateResult {
  const id = getCellId(row, col);
  const { selection, field, feedback, results } = spreadsheet;
  const at = selection.selectedCell;
  const isChosen = at?.row === row && at.col === col;
  const isSelected = isChosen || selection.has(id);
  const { formatting } = sheet;
  const isWritten = isChosen && field !== undefined;
  // A formula stays at the left while it is written, whatever it comes to by now.
  const isLast = spreadsheet.view.isOnPaper || spreadsheet.isPrinted || spreadsheet.isPicture;
  const result = isLast ? results.resultOf(id) : results.shownResultOf(id);
  // While the cell is written, the marks below go by what stands in the field, not by the last
  // result.
  const value = isWritten ? field.element.value : result;
  const style = formatting[id];
  const named = field && referenceColorAt(field.entry.references, { row, col });
  const isText = !isWritten && value !== '' && !style?.textWrap && !isNumeric(value);
  const room = isText ? findRoom() : 0;
  // Each addition brings its own semicolon in front, since `lookOf` ends without one. Where there
  // is no style the text begins with a semicolon, which CSS reads as an empty declaration.
  const look = `${style ? lookOf(style) : ''}${room > 0 ? `; --free: ${room}px` : ''}${named ? `; --reference: ${named.border}; --reference-fill: ${named.fill}` : ''}`;
  // The chosen cell does not get `is-selected` as well, though `aria-selected` is true for both.
  const marks = `${isChosen ? 'is-chosen' : isSelected ? 'is-selected' : ''} ${feedback?.cells.has(id) ? 'is-taken' : ''} ${style?.textWrap ? 'is-wrapped' : ''} ${isNumeric(value) ? 'is-number' : ''} ${named ? 'is-named' : ''} ${room > 0 ? 'is-free' : ''}`;
  const { [id]: format = 'text' } = sheet.cellFormats;
  const isNumberFormat = /^(?:number|currency|percentage)$/.test(format);
  // A text counts too if the format is one of numbers and a number can be taken from it. The test
  // is against undefined, so that 0 counts.
  const isCounted = typeof value === 'number' || (isNumberFormat && extractNumericValue(value, format) !== undefined);
  // Passes on the result found above; the default of `shownValue` would be `resultOf`, which may
  // differ from what the marks were judged by.
  const read = isWritten ? '' : shownValue(spreadsheet, sheet, id, result);
  // The field is a DOM element, not a text. It can stand in one place only, and lit puts it into
  // the chosen cell.
  const shown = isWritten ? field.element : isCounted ? results.written(read) : read;
  const text = room > 0 ? html`<span>${shown}</span>` : shown;
  // Most that are too long are so by far. Marked from the start, they are laid out once; `SheetView.ts` measures and corrects it.
  const isFull = isText && room === 0 && String(read).length * narrowLetter > width;
  // Without it, nobody could tell that words have no room at the left.
  const direction = isFromRight(String(read)) ? 'auto' : nothing;
  return html`<td dir=${direction} data-row=${row} data-col=${col} title=${results.problemOf(id) || nothing} ?data-full=${isFull} class=${marks} aria-selected=${isSelected} style=${look || nothing}>${text}</td>`;
}

/** The colour of a cell's words and its fill; empty where it has those of the sheet. */
export function colorsOf({ color: ink, backgroundColor }: SheetCellStyle): readonly [ink: string, fill: string] {
  // What CSS does not take as a colour becomes empty, as if it had not been set. An ink dropped
  // this way gives way to the contrast colour if there is a fill.
  const [color = '', fill = ''] = [ink, backgroundColor].map((color) => (color && CSS.supports('color', color) ? color : ''));
  // In a dark sheet too, words on a light fill can be read.
  return [color || (fill && getContrastColor(colord(fill).toHex())), fill];
}

/**
 * Gives declarations joined by "; ", leaving out the false and empty ones. A style with only a
 * fill still yields two, as `colorsOf` adds an ink to it.
 */
function lookOf(style: SheetCellStyle): string {
  const { textAlign = '', fontStyle } = style;
  const [color, fill] = colorsOf(style);
  const look = [
    isBold(style) && 'font-weight: 700',
    fontStyle === 'italic' && 'font-style: italic',
    isUnderlined(style) && 'text-decoration: underline',
    color && `color: ${color}`,
    fill && `background-color: ${fill}`,
    /^(left|center|right)$/.test(textAlign) && `text-align: ${textAlign}`,
  ];
  return look.filter(Boolean).join('; ');
}
