/*
 * Turns the cells of an advanced grid into a lit template, from table to row to cell, and supplies
 * the line rules that the older table uses too. Rows and cells are keyed by cell ids and guarded
 * by identity, so an edit must replace the row and cell objects it changes; one changed in place
 * would not be drawn again. Column widths and row heights act as shares of the table, not as
 * pixels.
 */
import './tables.css';
import { html, type TemplateResult } from 'lit';
import { guard } from 'lit/directives/guard.js';
import { repeat } from 'lit/directives/repeat.js';
import type { StyleInfo } from 'lit/directives/style-map.js';
import { hexToRGB } from '#common/utils/colours.ts';
import { htmlDecode } from '#common/utils/escaping.ts';
import { glyph } from '../base/glyph.ts';
import { font, inlineStyle, type LineStyle, placeInRow, placeOf, shadow } from '../base/properties.ts';
import type { Cell, CellRow } from './cells.ts';
import type { QZ_AdvancedDataGrid } from './QZ_AdvancedDataGrid.ts';

interface Ruled {
  readonly borderColor: string;
  readonly borderWidth: number;
  readonly borderType: LineStyle;
  readonly horizontalGridLines: boolean;
  readonly verticalGridLines: boolean;
}

/**
 * Whole pixels only: 1.8 gives 1, and the type 'none' gives 0 whatever the width.
 */
export const lineWidthOf = ({ borderType, borderWidth }: Ruled): number => (borderType === 'none' ? 0 : Math.trunc(borderWidth));

/** The lines between the rows and the cells of a `kind-table`, and around it. */
export function rulesOf(table: Ruled, hasOuterBorder: boolean): StyleInfo {
  const line = (isShown: boolean) => (isShown ? `${lineWidthOf(table)}px ${table.borderType} ${hexToRGB(table.borderColor)}` : 'none');
  return {
    border: line(hasOuterBorder),
    '--between-rows': line(table.horizontalGridLines),
    '--between-cells': line(table.verticalGridLines),
  };
}

/**
 * Decoding is skipped for a text without `&`, which can hold no character reference. `A &amp; B`
 * becomes `A & B`.
 */
export const gridCellText = ({ text }: Cell): string => (text.includes('&') ? htmlDecode(text) : text);

export function drawTable(table: QZ_AdvancedDataGrid): TemplateResult {
  const { cells, fontType, isGoogleFontUsed } = table;
  const { fontFamily } = font.css(font({ fontType, isGoogleFontUsed }));
  // Widths of 120, 120 and 240 share the table 1:1:2. The minimum of 0 lets a column be narrower
  // than its content, and a stored width below 1 counts as 1.
  const columns = cells[0]?.map(({ width }) => `minmax(0, ${Math.max(1, width)}fr)`).join(' ');
  const style = inlineStyle(rulesOf(table, table.outerBorder), shadow.css(table), {
    fontFamily,
    borderRadius: `${table.borderRadius}px`,
    '--columns': columns,
  });
  const target = table.viewed?.target;
  // A cell keeps its element when others add rows and columns: somebody may be writing in it.
  const rows = repeat(
    cells,
    ([first]) => first?.id,
    (row, index) => guard([row, index, target], () => drawRow(row, index, target)),
  );
  return html`<div id="${table.eid}_txt" class="kind-table" style=${style}>${rows}</div>`;
}

/**
 * The index is among the guarded values because each cell's item name contains it: a row that
 * moves must be drawn again though its cells are the same.
 */
function drawRow(row: CellRow, index: number, target?: string): TemplateResult {
  const cells = repeat(
    row,
    ({ id }) => id,
    (cell, column) => {
      const item = `cell_${index}_${column}`;
      // A target names one cell, as `cell_1_2`, or a whole column, as `column_2`; the latter
      // matches in every row.
      const isHighlighted = target === item || target === `column_${column}`;
      return guard([cell, item, isHighlighted], () => drawCell(cell, item, isHighlighted));
    },
  );
  // The first cell speaks for the height of its row. Heights of 36 and 72 take spare room 1:2.
  return html`<div class="kind-table-row" style="flex-grow: ${Math.max(1, row[0]?.height ?? 1)}">${cells}</div>`;
}

function drawCell(cell: Cell, item: string, isHighlighted: boolean): TemplateResult {
  const { fontWeight, fontStyle, textDecoration } = cell;
  const style = inlineStyle({
    fontWeight,
    fontStyle,
    textDecoration,
    textAlign: placeOf(cell),
    color: cell.fontColor,
    fontSize: `${cell.fontSize}px`,
    justifyContent: placeInRow(cell),
    paddingInline: `min(${cell.textPadding}px, 45%)`,
    backgroundColor: hexToRGB(cell.fillColor, cell.fillAlpha),
  });
  // `openEditor` of the grid finds the hovered cell by this class and passes on its id.
  return html`<div id=${cell.id} class="qzDataGridCell ${isHighlighted ? 'is-highlighted' : ''}" data-item=${item} style=${style}>${glyph(cell.icon, cell.iconSize)}<span dir="auto">${gridCellText(cell)}</span></div>`;
}
