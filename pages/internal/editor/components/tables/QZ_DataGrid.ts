/*
 * Draws a simple table from one plain text and offers the panel that styles it. The text is split
 * anew into rows and cells at each drawing, so nothing but the text holds the content, and a cell
 * has no id or style of its own. The drawing pads short rows to the longest one, takes the look of
 * a row from its index alone, and shares its line rules with the newer table through `rulesOf`.
 * The panel edits the same properties that the drawing reads.
 */
import type { StyleInfo } from 'lit/directives/style-map.js';
import { markup } from '#common/templates.ts';
import { hexToRGB } from '#common/utils/colours.ts';
import { splitItems } from '../base/items.ts';
import {
  alignedText,
  border,
  colorRow,
  corners,
  fillStyle,
  font,
  html,
  inkOnPaper,
  inlineStyle,
  namedFill,
  PropertiesPanel,
  placeInRow,
  QZ_Component,
  shadow,
  slider,
  switchBox,
  textPadding,
  tones,
  withProperties,
} from '../base/kind.ts';
import { rulesOf } from './draw-table.ts';

/** The older table: each line of its text is a row, and commas part the cells. */
export class QZ_DataGrid extends withProperties(
  QZ_Component,
  alignedText({ text: 'Name, Role, Status\nAda Moreno, Designer, Active\nNoor Haddad, Engineer, Invited', fontColor: tones.ink }),
  textPadding(),
  { showHeaders: true, horizontalGridLines: true, verticalGridLines: true },
  namedFill('headerFill', tones.wash, tones.track),
  { headerFontColor: tones.ink, fillColor: tones.paper, fillColor2: tones.paper, rowFillAlpha: 1, rowFillAlpha2: 1 },
  border({ borderColor: tones.track }),
  corners({ borderRadius: 0 }),
  shadow(),
  { esize: { width: 360, height: 108 } },
) {
  override readonly hasThemes = true;
  override readonly kindTitle = 'Data grid';
  override readonly plainText = 'text';

  override inkColor(): string | undefined {
    return inkOnPaper(this);
  }

  /** The cells, and how many the longest row has. */
  protected get cells(): { rows: string[][]; width: number } {
    // Blank lines give no row, so they neither leave a gap nor shift the row colours. There is no
    // quoting: a comma always parts two cells.
    const rows = splitItems(this.text.replace(/<br\s*\/?>/gi, '\n')).flatMap((line) => (line.trim() ? [line.split(',')] : []));
    // Starting at 1 keeps the column count valid for CSS `repeat` even when the text is empty.
    // Rows of 3, 1 and 2 cells give 3.
    const width = rows.reduce((width, { length }) => Math.max(width, length), 1);
    return { rows, width };
  }

  protected override draw() {
    const { rows, width } = this.cells;
    const { textAlign, keepsLeft } = this;
    const lookOf = (text: string) => inlineStyle(textPadding.css(this), { justifyContent: placeInRow({ text, textAlign, keepsLeft }) });
    const cell = (text = '') =>
      html`<div class="qzDataGridCell" style=${lookOf(text)}><span dir="auto">${markup(text.trim())}</span></div>`;
    // Runs over the full width, not over the cells of the row: a missing cell arrives as undefined
    // and is drawn empty, so the columns stay aligned.
    const row = (cells: string[], index: number) =>
      html`<div class="kind-table-row" style=${inlineStyle(this.lookOfRow(index))}>${Array.from({ length: width }, (_, column) => cell(cells[column]))}</div>`;
    const style = inlineStyle(font.css(this), rulesOf(this, this.borderShow), corners.css(this), shadow.css(this), {
      '--columns': `repeat(${width}, minmax(0, 1fr))`,
    });
    return html`<div class="kind-table" style=${style}>${rows.map(row)}<div class="kind-table-source" data-words>${this.text}</div></div>`;
  }

  protected lookOfRow(index: number): StyleInfo {
    // With a header, row 0 gives -1 and row 1 gives 0; without one, row 0 gives 0. The first body
    // row thus has `fillColor` either way.
    const inBody = index - Number(this.showHeaders);
    if (inBody < 0) return { ...fillStyle(this, 'headerFill'), color: this.headerFontColor, fontWeight: 'bold' };
    return { background: inBody % 2 ? hexToRGB(this.fillColor2, this.rowFillAlpha2) : hexToRGB(this.fillColor, this.rowFillAlpha) };
  }
}

export class QZ_DataGridSettings extends PropertiesPanel<QZ_DataGrid & { readonly defaults: { headerFillColor?: string } }> {
  override controls() {
    return [
      switchBox('Header', this.property('showHeaders')),
      switchBox('Row lines', this.property('horizontalGridLines')),
      switchBox('Column lines', this.property('verticalGridLines'), { width: 'wide' }),
    ];
  }

  protected headerFill(): unknown[] {
    return this.fillControls('Header', 'headerFill');
  }

  /**
   * Odd and even count from 1 below the header, so "Odd rows" edits `fillColor`, which `lookOfRow`
   * uses where its own count from 0 is even.
   */
  override sections() {
    return [
      this.section('Header', [...this.headerFill(), colorRow('Text', this.property('headerFontColor'))]),
      this.section('Row colours', [
        colorRow('Odd rows', this.property('fillColor')),
        slider('Odd rows opacity', this.property('rowFillAlpha')),
        colorRow('Even rows', this.property('fillColor2')),
        slider('Even rows opacity', this.property('rowFillAlpha2')),
      ]),
    ];
  }
}
