/*
 * Draws the controls that lie over an open table and turns pointer drags on them into changes of
 * its lines. Each strip has a handle, an add button and, after the first line, a grip for every
 * row or column. A handle selects its line and starts reordering, while a grip starts resizing.
 * Reordering puts its aim in grid.drop and redraws, so that the next overlay shows the target;
 * resizing previews on the table itself. Both write to the table for good when the gesture ends.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { getCorner } from '#common/utils/geometry.ts';
import { type Gesture, runGesture, type ScreenPoint } from '#stage/run-gesture.ts';
import { lineWidthOf } from '../../components/tables/draw-table.ts';
import { canMoveLine, moveBoundary, sizesOf, sum, type TableAxis } from '../../components/tables/lines.ts';
import type { QZ_AdvancedDataGrid as Table } from '../../components/tables/QZ_AdvancedDataGrid.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_AdvancedGridEditor as GridEditor } from './QZ_AdvancedGridEditor.ts';

/** The handles of the rows and the columns, and the mark of what is selected. It lies in the frame of the table, and turns with it. */
export function drawOverlay(grid: GridEditor, table: Table): TemplateResult {
  const { type } = table.selection;
  const { place, drop } = grid;
  const inset = table.outerBorder ? lineWidthOf(table) * grid.editor.SCALE : 0;
  // A cell is marked on both axes. A selected row or column sets its own axis and leaves the other
  // to the style sheet.
  const marked = (axis: TableAxis) => (place && (type === 'cell' || type === axis) ? spanOf(table, axis, place[axis], 1) : '');
  // The line of no width stands where the moved line will land: from 0 to 2 it is drawn before
  // index 3, from 2 to 0 before index 0.
  const target = drop && spanOf(table, drop.axis, drop.to + Number(drop.to > drop.from), 0);
  const press = (event: PointerEvent) => {
    event.stopPropagation();
    event.preventDefault();
    grid.writing?.close();
    grid.takeKeys();
  };
  return html`<div class="editor-table" style="inset: ${inset}px" @pointerdown=${press} @dblclick=${(event: Event) => event.stopPropagation()}>
    <i class="editor-table-mark" style="${marked('row')}${marked('column')}"></i>
    ${drawStrip(grid, table, 'row')} ${drawStrip(grid, table, 'column')}
    <button class="editor-table-all" tabindex="-1" aria-label="Select all" aria-pressed=${type === 'table'} @click=${() => grid.select({ type: 'table' })}></button>
    ${target ? html`<i class="editor-table-mark is-target" style=${target}></i>` : nothing}
  </div>`;
}

/** The CSS place of so many lines. */
function spanOf(table: Table, axis: TableAxis, index: number, count: number): string {
  const sizes = sizesOf(table, axis);
  // Percentages need no scale. With four rows of 36, row 1 starts at 25% and is 25% high.
  const [start, size] = [sizes.slice(0, index), sizes.slice(index, index + count)].map((part) => (100 * sum(part)) / sum(sizes));
  return axis === 'row' ? `top: ${start}%; height: ${size}%;` : `left: ${start}%; width: ${size}%;`;
}

function drawStrip(grid: GridEditor, table: Table, axis: TableAxis): TemplateResult {
  const sizes = sizesOf(table, axis);
  const { type } = table.selection;
  const selected = type === axis ? grid.place?.[axis] : undefined;
  const drag = (start: (from: ScreenPoint) => Gesture) => (event: PointerEvent) =>
    event.button === 0 && runGesture(event, grid.editor.lifetime, start);
  const tool = (name: 'plus' | 'trash', label: string, press: () => void) =>
    html`<button class="editor-table-${name}" tabindex="-1" aria-label=${label} @click=${press}>${icon(name)}</button>`;
  const line = (size: number, index: number) => {
    const take = (event: PointerEvent) => {
      // Selecting comes first: the end of the drag reads the line to move from grid.place.
      grid.selectAt(axis, { [axis]: index });
      drag((from) => reordering(grid, table, axis, index, from))(event);
    };
    const resize = drag((from) => resizing(grid, table, axis, index, from));
    return html`<div style="flex-grow: ${size}">
      <button class="editor-table-handle" tabindex="-1" aria-label="Select ${axis} ${index + 1}" aria-pressed=${type === 'table' || index === selected} @pointerdown=${take}></button>
      ${index > 0 ? html`<i class="editor-table-grip" @pointerdown=${resize}></i>` : nothing}
      ${index === selected && sizes.length > 1 ? tool('trash', `Delete ${axis}`, () => grid.delete(axis)) : nothing}
      ${tool('plus', `Add ${axis} after ${index + 1}`, () => grid.add(axis, index))}
    </div>`;
  };
  return html`<div class="editor-table-strip is-${axis}">${sizes.map(line)}</div>`;
}

/** How far the pointer has gone along the rows or columns of a table that may be turned, in page units. */
function travelOf({ editor }: GridEditor, table: Table, axis: TableAxis, from: ScreenPoint, to: ScreenPoint): number {
  // The way is turned back by the angle of the table. At 90 degrees, a pointer that goes down the
  // screen goes along the columns.
  const { x, y } = getCorner(0, 0, to.clientX - from.clientX, to.clientY - from.clientY, (-table.angle * Math.PI) / 180);
  return (axis === 'row' ? y : x) / editor.SCALE;
}

function resizing(grid: GridEditor, table: Table, axis: TableAxis, index: number, from: ScreenPoint): Gesture {
  let by = 0;
  // Reads the latest distance when called, so the preview and the final edit make the same change.
  const change = () => moveBoundary(table, axis, index, by);
  return {
    cursor: axis === 'row' ? 'row-resize' : 'col-resize',
    move(event) {
      // Measured from the press, not from the last move, so the change has to start from the sizes
      // before the drag.
      by = travelOf(grid, table, axis, from, event);
      QZ_ChangeManager.preview([table], change);
    },
    end() {
      // The preview ends before the edit, or the distance could count twice.
      QZ_ChangeManager.endPreview();
      grid.edit(change);
    },
    cancel: QZ_ChangeManager.endPreview,
  };
}

/** The line goes where its middle is dragged to. */
function reordering(grid: GridEditor, table: Table, axis: TableAxis, index: number, from: ScreenPoint): Gesture {
  const show = (drop?: GridEditor['drop']) => {
    grid.drop = drop;
    grid.redraw();
  };
  return {
    cursor: 'grabbing',
    move(event) {
      const sizes = sizesOf(table, axis);
      // Where the middle of the line now is, measured from the start of the table. The loop takes
      // off one size after another: with three columns of 120, column 0 dragged by 240 has 300,
      // then 180, then 60 left, and lands at 2. Beyond either end it stays at the first or last
      // index.
      let left = sum(sizes.slice(0, index)) + (sizes[index] ?? 0) / 2 + travelOf(grid, table, axis, from, event);
      let to = 0;
      for (; to < sizes.length - 1 && left > (sizes[to] ?? 0); to++) left -= sizes[to] ?? 0;
      // A place the line may not take clears the drop, so letting go there moves nothing.
      show(canMoveLine(table, axis, index, to) ? { axis, from: index, to } : undefined);
    },
    end() {
      // A co-editor may have added lines meanwhile.
      if (grid.drop && grid.place) grid.move(axis, grid.place[axis], grid.drop.to);
      show();
    },
    cancel: () => show(),
  };
}
