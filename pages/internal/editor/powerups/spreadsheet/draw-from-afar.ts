import { html, type TemplateResult } from 'lit';
import { isFromRight } from '#common/utils/from-right.ts';
import { getCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { isFormula } from '#contract/powerups/spreadsheet/formats.ts';
import { isNumeric, type SheetCellStyle, type Worksheet } from '#contract/powerups/spreadsheet.ts';
import { Strokes, widthOfWords } from '../base/strokes.ts';
import { colorsOf, emptyBeside } from './draw-grid.ts';
import type { QZ_Spreadsheet_ID } from './QZ_Spreadsheet_ID.ts';
import type { ShownLine } from './SheetView.ts';
import { headWidth, rowHeight } from './sizes.ts';

/** The room beside the words of a cell, in pixels, and the height of a line in heights of the letters. */
const [padding, lineHeight] = [10, 1.35];

/** What stands for the result of a formula. */
const anyResult = '100.00';

/** How far from the edge of its cell the strokes of a text begin, how long they are, and how many. */
interface Words {
  readonly from: number;
  readonly length: number;
  readonly lines: number;
}

/**
 * A sheet as it looks where nobody can read it: the lines and fills of its cells, and strokes for their words. To lay out and paint the cells
 * themselves takes the browser fifty times as long.
 */
export function drawFromAfar(spreadsheet: QZ_Spreadsheet_ID, sheet: Worksheet): TemplateResult {
  const { fontSize, spreadsheetTheme, view, isFitted } = spreadsheet;
  const { rows, cols } = view.layOut(sheet);
  const [words, fills] = [new Strokes(), new Strokes()];
  const width = cols.reduce((sum, { size }) => sum + size, headWidth);
  const head = rowHeight + 1;
  let [y, lines] = [head, ''];
  for (const row of rows) {
    const cells = row.isGap ? [] : cellsOf(sheet, row, cols, fontSize);
    const height = Math.max(row.size, ...cells.map(({ words }) => (words?.lines ?? 0) * lineHeight * fontSize + 5));
    for (const { x, size, style, words: text } of cells) {
      const [ink, fill] = style ? colorsOf(style) : ['', ''];
      if (fill) fills.add(fill, `M${x} ${y}h${size}v${height}h${-size}z`);
      for (let line = 0; text && line < text.lines; line++)
        words.add(ink, `M${x + text.from} ${y + ((line + 0.5) * height) / text.lines}h${text.length}`);
    }
    words.add('', `M${headWidth / 2 - 5} ${y + height / 2}h10`);
    y += height;
    lines += `M0 ${y}h${width}`;
  }
  return html`<div class="spreadsheet ${isFitted ? 'is-fitted' : ''}" data-theme=${spreadsheetTheme === 'dark' ? 'dark' : 'light'}>
    <svg class="look-afar sheet-afar" width=${width} height=${y} role="img"
      aria-label="Spreadsheet, ${sheet.rows} rows, ${sheet.cols} columns">
      <path class="sheet-heads" d="M0 0h${width}v${head}h${headWidth - width}V${y}H0z" />
      ${fills.fills()}
      <path class="sheet-lines" d=${lines} />
      ${words.words()}
    </svg>
  </div>`;
}

function cellsOf(sheet: Worksheet, { from: row }: ShownLine, cols: readonly ShownLine[], fontSize: number) {
  let end = headWidth;
  return cols.flatMap(({ from: col, size, isGap }, index) => {
    const [id, x] = [getCellId(row, col), end];
    end += size;
    const [value, style] = [sheet.data[id] ?? '', sheet.formatting[id]];
    if (isGap || (value === '' && !style)) return [];
    const text = isFormula(value) ? anyResult : String(value);
    const length = widthOfWords(text, fontSize);
    const isLong = length > size - 2 * padding && !style?.textWrap;
    // It runs over the room that is free beside it.
    const room = isLong ? size + emptyBeside(sheet, { row, col }, cols.slice(index + 1)) : size;
    return { x, size, style, words: text === '' ? undefined : wordsOf(text, length, room - 2 * padding, style) };
  });
}

function wordsOf(text: string, length: number, room: number, { textWrap, textAlign }: SheetCellStyle = {}): Words {
  if (length > room) return { from: padding, length: room, lines: textWrap ? Math.round(length / room) : 1 };
  const share = textAlign === 'right' || (!textAlign && (isNumeric(text) || isFromRight(text))) ? 1 : textAlign === 'center' ? 0.5 : 0;
  return { from: padding + share * (room - length), length, lines: 1 };
}
