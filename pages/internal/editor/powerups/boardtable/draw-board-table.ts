/*
 * Turns the document of a table into the grid that people see and press: names on top, rows in the
 * middle, sums below and adding buttons at the edges. drawBoardTable asks table.rows for the lines
 * to draw, which are rows or gaps that hold the height of rows left out, and hands each to drawRow
 * or drawGap; drawValue then fills the cells. Selection, held ids and busy cells are read from the
 * table at each drawing. What stays between drawings is the cache of sums, keyed by the document
 * object.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { icon } from '#common/icons.ts';
import { offersAI } from '#common/utils/ai.ts';
import { colorOr } from '#common/utils/colours.ts';
import { fieldValueIn, type TableCellStyle } from '#contract/powerups/boardtable/document.ts';
import { contrastOn } from '#contract/powerups/boardtable/values.ts';
import type { BoardTable, TableField, TableRow } from '#contract/powerups/boardtable.ts';
import { inlineStyle } from '../../components/base/kind.ts';
import { offersExport } from '../base/viewer-tools.ts';
import { aiRowsMenu } from './ai-menus.ts';
import { drawNumber, drawValue } from './draw-value.ts';
import { addFieldMenu, headerMenu } from './menus.ts';
import { pressTable } from './pointer.ts';
import type { QZ_BoardTable_ID } from './QZ_BoardTable_ID.ts';
import { type Gap, isGap } from './RowsInSight.ts';
import { chosenSide, isOfNames, sideOfCells } from './sides.ts';

/** The names of the fields above, then the rows. A user who is inside has handles beside them. */
export function drawBoardTable(table: QZ_BoardTable_ID, read: BoardTable): TemplateResult {
  const { cols, rows, style } = read;
  const { presence, isReadonly, fontColor, fontWeight, fontStyle, textDecoration } = table;
  const isLive = presence.isInUse && !isReadonly;
  // Column widths are shares of this sum: fields of 100 and 300 make columns of 25% and 75%,
  // whatever width the sheet has.
  const all = cols.reduce((sum, { w }) => sum + w, 0);
  const isFixed = style.scroll === true;
  const head = colorOr(style.header ?? undefined, '');
  const font = { color: fontColor, fontWeight, fontStyle, textDecoration };
  // A table that scrolls or is focused gets a sheet as wide as its fields together. A heldSheet
  // replaces that sum, and sets the width in the other case too; without one, no width is written
  // there.
  const sheet = isFixed || presence.isFocused ? `width: ${table.heldSheet ?? all}px` : table.heldSheet ? `width: ${table.heldSheet}px` : '';
  const { click, press, openMenu } = pressTable(table);
  const lines = table.rows.layOut(read);
  // The same array back from layOut means that the rows stand without gaps. Otherwise a row's
  // place cannot be counted from the page and is stated: the names are row 1, so the row at index
  // 0 gets 2 and the one at index 2 gets 4.
  const places = lines === rows ? undefined : new Map(rows.map(({ id }, index) => [id, index + 2]));
  // The listeners sit on the outermost element and serve the whole table. Gaps have a prefix in
  // their keys, which keeps them apart from row ids, and keys by id let a row keep its elements
  // when it moves.
  return html`<div class="boardtable qz-scroll ${isLive ? 'is-live' : ''}" data-look=${style.theme} data-borders=${style.borders}
    ?data-band=${style.band} ?data-dense=${style.dense} ?data-fixed=${isFixed || presence.isFocused} ?data-focused=${presence.isFocused} style=${inlineStyle(font, head ? { '--head': head, '--head-ink': contrastOn(head) } : {})}
    @click=${click} @pointerdown=${press} @contextmenu=${openMenu}>
    <div class="boardtable-sheet" style=${sheet}>
      <table role="grid" aria-label=${table.kindTitle} aria-rowcount=${places ? rows.length + 1 : nothing}>
        <colgroup>${cols.map(({ w }) => html`<col style="width: ${(100 * w) / all}%" />`)}</colgroup>
        <thead><tr>${repeat(
          cols,
          ({ id }) => id,
          (field) => drawHead(table, field, isLive),
        )}</tr></thead>
        <tbody>${repeat(
          lines,
          (line) => (isGap(line) ? `gap ${line.id}` : line.id),
          (line) => (isGap(line) ? drawGap(line, cols.length) : drawRow(table, line, cols, isLive, places?.get(line.id))),
        )}</tbody>
        ${table.rows.hasEnd ? drawSummary(table, read) : nothing}
      </table>
      ${isLive ? drawAdders(table) : nothing}
    </div>
    ${offersExport(table) ? html`<button class="qz-tool boardtable-export" aria-label="Download as CSV" @click=${() => table.exports.CSV()}>${icon('download')}</button>` : nothing}
  </div>`;
}

function drawHead(table: QZ_BoardTable_ID, field: TableField, isLive: boolean): TemplateResult {
  const { id, name } = field;
  const isSelected = table.selected?.type === 'field' && table.selected.fieldId === id;
  // The menu is anchored to the whole head cell, not to the small button inside it.
  const open = ({ currentTarget }: Event) =>
    table.menu.open(headerMenu, (currentTarget as HTMLElement).closest('th') as HTMLElement, { fieldId: id });
  const tools = isLive
    ? html`<button class="qz-tool is-small" aria-label="Options of ${name}" tabindex="-1" @click=${open}>${icon('chevron-down')}</button><i class="boardtable-grip"></i>`
    : nothing;
  // Without a chosen side the name falls back on sideOfCells, while drawRow leaves data-align off.
  // `nothing` removes an attribute, so aria-selected is either true or absent.
  return html`<th class="boardtable-head" data-field=${id} data-align=${chosenSide(field) ?? sideOfCells(field) ?? nothing} aria-selected=${isSelected || nothing} ?data-held=${table.heldId === id}>
    <div><span dir="auto">${name}</span>${tools}</div>
  </th>`;
}

/** Every other row has a ground of its own: an even number of them stands as two elements. */
const drawGap = ({ height, count }: Gap, fields: number): TemplateResult =>
  html`<tr class="boardtable-gap" style="height: ${height}px"><td colspan=${fields}></td></tr>${count % 2 ? nothing : html`<tr hidden></tr>`}`;

function drawRow(
  table: QZ_BoardTable_ID,
  row: TableRow,
  cols: readonly TableField[],
  isLive: boolean,
  place: number | undefined,
): TemplateResult {
  const { id, st, fill } = row;
  const { selected } = table;
  const isSelected = selected?.type === 'row' && selected.rowId === id;
  // Goes into the first cell of the row, because a table row can hold nothing but cells.
  const handle = isLive
    ? html`<button class="boardtable-handle" aria-label="Options of the row" tabindex="-1">${icon('grip-vertical')}</button>`
    : nothing;
  const cell = (field: TableField, index: number) => {
    const isOn = selected?.type === 'cell' && selected.rowId === id && selected.fieldId === field.id;
    const own = st?.[field.id];
    const isField = selected?.type === 'field' && selected.fieldId === field.id;
    // keys.ts reveals the selected cell by looking for a td whose aria-selected is true, so that
    // attribute has to stay on the td. A selected field marks its cell in each drawn row.
    return html`<td data-field=${field.id} data-about=${isOn ? `${id} ${field.id}` : nothing} data-type=${field.type} data-align=${own?.a ?? chosenSide(field) ?? nothing} dir=${isOfNames(field) ? 'auto' : nothing} aria-selected=${isOn || isField || nothing}
      ?data-busy=${table.asking.isBusy({ rowId: id, fieldId: field.id })} style=${own || fill ? cellLook(own, fill) : nothing}>${drawValue(table, row, field)}${index === 0 ? handle : nothing}</td>`;
  };
  return html`<tr data-row=${id} aria-rowindex=${place ?? nothing} aria-selected=${isSelected || nothing} ?data-held=${table.heldId === id}>${cols.map(cell)}</tr>`;
}

/**
 * The cell's own ground wins over the fill of its row, and the ink contrasts with whichever
 * applies. A colour chosen for the letters is spread later and so replaces that ink. The default
 * of {} serves a filled row whose cell has no style.
 */
function cellLook({ b, i, s, c, bg }: TableCellStyle = {}, fill: string | undefined): unknown {
  const ground = colorOr(bg, '') || colorOr(fill, '');
  return inlineStyle({
    ...(ground && { background: ground, color: contrastOn(ground) }),
    ...(c && { color: colorOr(c, 'inherit') }),
    ...(b && { fontWeight: 700 }),
    ...(i && { fontStyle: 'italic' }),
    ...(s && { textDecoration: 'line-through' }),
  });
}

/** Of a long table, the same ones are drawn again and again. */
const summaries = new WeakMap<BoardTable, readonly ReturnType<typeof summed>[]>();

/**
 * The keys are also the summaries that summed accepts, and pick its result. The 'none' of the menu
 * is not among them, so it draws nothing.
 */
const summaryNames = { sum: 'Sum', average: 'Average', min: 'Smallest', max: 'Largest' };

/** Draws what the numbers of a field come to, below the rows. */
function drawSummary(table: QZ_BoardTable_ID, read: BoardTable): unknown {
  const { cols } = read;
  // Sums are found by the identity of the document: one altered in place would keep its old sums.
  // They cover all its rows, even those that stand as gaps.
  const all = summaries.get(read) ?? cols.map((field) => summed(read, field));
  summaries.set(read, all);
  if (!all.some(Boolean)) return nothing;
  const cell = (field: TableField, index: number) => {
    const found = all[index];
    return html`<td data-align=${chosenSide(field) ?? nothing}>${found ? html`<small>${summaryNames[found.name]}</small> ${drawNumber(table, found.result, field)}` : nothing}</td>`;
  };
  return html`<tfoot><tr>${cols.map(cell)}</tr></tfoot>`;
}

function summed({ rows }: BoardTable, field: TableField) {
  // hasOwn, unlike `in`, keeps out names that objects inherit, such as toString.
  if (field.type !== 'number' || !Object.hasOwn(summaryNames, field.summary ?? '')) return undefined;
  const name = field.summary as keyof typeof summaryNames;
  let [count, sum, min, max] = [0, 0, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (const row of rows) {
    const number = fieldValueIn(row, field) as number | undefined;
    // Empty cells do not count: for 2, an empty cell and 4 the sum is 6 and the average 6 / 2 = 3.
    if (number === undefined) continue;
    [count, sum, min, max] = [count + 1, sum + number, Math.min(min, number), Math.max(max, number)];
  }
  // Without numbers the average is 0 / 0 and min and max are still infinite, which is why the
  // count is checked before a result is returned.
  const results = { sum, average: sum / count, min, max };
  // Sums of decimals end in digits that nobody has written.
  return count > 0 ? { name, result: Number(results[name].toPrecision(12)) } : undefined;
}

/** The buttons that add fields and rows. They hang at the edges of the table, so that it has the same size for everybody. */
function drawAdders(table: QZ_BoardTable_ID): TemplateResult {
  // The pressed button is the menu's anchor. It is read during the event, since currentTarget is
  // null afterwards.
  const add = ({ currentTarget }: Event) => table.menu.open(addFieldMenu, currentTarget as HTMLElement, {});
  const addWithAI = ({ currentTarget }: Event) => table.menu.open(aiRowsMenu, currentTarget as HTMLElement, {});
  return html`<button class="boardtable-add is-field" aria-label="Add a field" @click=${add}>${icon('plus')}</button>
    <button class="boardtable-add is-row" @click=${() => table.addRow()}>${icon('plus')}New row</button>
    ${offersAI() ? html`<button class="boardtable-add is-ai" aria-label="Add rows with AI" @click=${addWithAI}>${icon('sparkles')}</button>` : nothing}`;
}
