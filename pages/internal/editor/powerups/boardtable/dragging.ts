/*
 * Runs the pointer drags of a table. Resizing a field and reordering rows or fields preview each
 * position in the table itself, then make one lasting change when the pointer is let go. Media
 * items and notes are carried as a copy instead, and what lies under the pointer at the end
 * decides where they go. A note let go beside the table leaves it and becomes a note on the board.
 * A cancelled drag makes no lasting change.
 */
import { htmlEncode } from '#common/utils/escaping.ts';
import { type MediaItem, noteColor, type Sticky, smallestWidth } from '#contract/powerups/boardtable/document.ts';
import type { OfCell } from '#contract/powerups/boardtable.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { runGesture, type ScreenPoint } from '#stage/run-gesture.ts';
import { growToText } from '../../components/base/fitting-size.ts';
import type { QZ_Note2 } from '../../components/notes/QZ_Note2.ts';
import { carryCopy, scrollAtEdges } from '../base/dragging.ts';
import { boxInside, placeInside } from '../base/places.ts';
import { followPull } from '../base/pulling.ts';
import { cellAt } from './places.ts';
import type { QZ_BoardTable_ID } from './QZ_BoardTable_ID.ts';

/** The edge of a field follows the pointer, and the table becomes as much wider. */
export function resizeField(table: QZ_BoardTable_ID, press: PointerEvent, grip: HTMLElement): void {
  const head = grip.closest<HTMLElement>('th');
  const fieldId = head?.dataset.field ?? '';
  // Measured once, at the press. Each move counts from these sizes, so widths drawn by the preview
  // don't add up.
  const [scale, start, width] = [table.scale, head?.offsetWidth ?? 0, table.sheet?.offsetWidth ?? 0];
  let drawn = start;
  const end = (isKept: boolean) => {
    table.heldSheet = undefined;
    table.endPreview();
    // Widths are drawn with the scale and stored without it: at scale 2, a field of 200 pulled by
    // 30 is drawn at 230 and stored as 115. A difference of less than one drawn pixel records
    // nothing.
    if (isKept && Math.abs(drawn - start) >= 1) table.change('updatefield', { fieldId, field: { w: Math.round(drawn / scale) } });
    table.redraw();
  };
  const move = ({ x }: { x: number }) => {
    drawn = Math.max(smallestWidth * scale, start + x);
    table.heldSheet = width + drawn - start;
    table.preview('updatefield', { fieldId, field: { w: Math.round(drawn / scale) } });
  };
  followPull(table, press, () => ({ cursor: 'col-resize', move, end }));
}

/** Drags a row or a field to the place that the pointer is over. */
export function dragLine(table: QZ_BoardTable_ID, press: PointerEvent, axis: 'row' | 'field', id: string): void {
  const isRow = axis === 'row';
  const selector = isRow ? 'tbody > tr[data-row]' : 'th[data-field]';
  const lines = () => [...table.ground.querySelectorAll<HTMLElement>(selector)];
  const idOf = ({ dataset }: HTMLElement) => (isRow ? dataset.row : dataset.field) ?? '';
  let drop: { targetId: string; after: boolean } | undefined;
  const start = () => {
    table.endWriting();
    table.heldId = id;
    const move = (_: unknown, at: ScreenPoint) => {
      scrollAtEdges(table, at);
      const place = placeInside(table, at);
      // Read anew on every move, because an earlier preview may have put the lines in another
      // order.
      const all = lines();
      const from = all.findIndex((line) => idOf(line) === id);
      // Finds the first line whose far edge lies beyond the pointer. Past the last line this gives
      // -1, with which at() picks the last line.
      const to = all.findIndex((line) => {
        const { x, y, width, height } = boxInside(table, line);
        return isRow ? place.y < y + height : place.x < x + width;
      });
      const target = all.at(to);
      // Over the dragged line itself the latest drop stays in force; if there was none yet,
      // letting go changes nothing.
      if (!target || from < 0 || idOf(target) === id) return;
      // With lines A, B, C, dragging A over B gives from 0 and to 1, so A goes after B. Dragging C
      // over A gives from 2 and to 0, so C goes before A.
      drop = { targetId: idOf(target), after: to < 0 || to > from };
      if (isRow) table.preview('moverow', { rowId: id, ...drop });
      else table.preview('movefield', { fieldId: id, ...drop });
      // The next move measures the lines on the page, so they have to be drawn in their new order
      // by then.
      table.redrawNow();
    };
    const end = (isKept: boolean) => {
      table.heldId = '';
      table.endPreview();
      if (isKept && drop && isRow) table.change('moverow', { rowId: id, ...drop });
      else if (isKept && drop) table.change('movefield', { fieldId: id, ...drop });
      table.redraw();
    };
    return { cursor: 'grabbing', move, end };
  };
  followPull(table, press, start);
}

/** A copy of a thing in a cell follows the pointer, until it is let go over a cell or beside the table. */
function dragOut(
  table: QZ_BoardTable_ID,
  press: PointerEvent,
  element: HTMLElement,
  drop: (cell: OfCell | undefined, over: Element | undefined, at: ScreenPoint) => void,
): void {
  // The browser would mark the words instead.
  press.preventDefault();
  const start = (from: ScreenPoint) => {
    const carried = carryCopy(table, element, from);
    // The end of the gesture uses no position of its own, so the latest one is kept here.
    let last = from;
    const end = (isKept: boolean) => {
      // Takes the topmost element that belongs to the table and passes by whatever lies over it.
      // Finding none means the pointer is beside the table.
      const over = document.elementsFromPoint(last.clientX, last.clientY).find((each) => table.ground.contains(each));
      carried.end(undefined, () => {});
      if (isKept) drop(cellAt(over ?? null), over, last);
    };
    const move = (event: ScreenPoint) => {
      last = event;
      carried.move(event);
    };
    return { cursor: 'grabbing', move, end: (isReset?: boolean) => end(!isReset), cancel: () => end(false) };
  };
  runGesture(press, table.editor.lifetime, start);
}

export function dragTablePart(table: QZ_BoardTable_ID, press: PointerEvent, element: HTMLElement): void {
  const cell = cellAt(element);
  // An element without an index gives NaN here, which finds no item, so no drag begins.
  const item = cell && ((table.valueAt(cell) ?? []) as MediaItem[])[Number(element.dataset.index)];
  if (!cell || !item) return;
  dragOut(table, press, element, (to, over) => {
    const index = over?.closest<HTMLElement>('.boardtable-item')?.dataset.index;
    // Free space in a cell has no index. That has to stay undefined, as Number would turn it into
    // NaN.
    if (to) table.change('movemedia', { ...cell, item, to, index: index === undefined ? undefined : Number(index) });
  });
}

export function dragNote(table: QZ_BoardTable_ID, press: PointerEvent, element: HTMLElement): void {
  const [cell, noteId] = [cellAt(element), element.dataset.note ?? ''];
  // A note that is being written in can't be dragged.
  if (!cell || table.field?.noteId === noteId) return;
  dragOut(table, press, element, (to, over, at) => {
    const before = over?.closest<HTMLElement>('.boardtable-note')?.dataset.note;
    // Let go on itself, or on a part of the table that is no cell, the note stays where it was.
    if (to && before !== noteId) table.change('movenote', { ...cell, noteId, to, before });
    else if (!over) void noteToBoard(table, cell, noteId, at);
  });
}

/** The note leaves its cell and lies on the board, its middle at this place of the window: one step. */
export async function noteToBoard(table: QZ_BoardTable_ID, cell: OfCell, noteId: string, at: ScreenPoint): Promise<void> {
  const { editor, onPage: page } = table;
  // Worked out before the wait below, as the view may have been scrolled or zoomed by the time the
  // new note is there.
  const { x, y } = editor.canvas.toPage(at, editor.SCALE);
  const note = (await editor.newComponent('QZ_Note2')) as QZ_Note2 | undefined;
  const found = ((table.valueAt(cell) ?? []) as Sticky[]).find(({ id }) => id === noteId);
  // Checked after the wait: meanwhile the note may have been deleted, another page opened or the
  // table become read-only.
  if (!note || !found || !page || page !== editor.page || table.isReadonly) return;
  const add = () => {
    const color = noteColor(found);
    // Encoding comes first, otherwise the br tags would be encoded as well.
    Object.assign(note, { text: htmlEncode(found.t.trim()).replaceAll('\n', '<br>'), fillColors: [color, color] });
    page.addComponent(note);
    growToText(note);
    // Comes after the note was fitted to its text, as it needs the final size: with x at 500 and a
    // width of 200, the left edge goes to 400.
    note.moveBy(Math.round(x - note.width / 2) - note.x, Math.round(y - note.height / 2) - note.y);
    table.change('deletenote', { ...cell, noteId });
  };
  QZ_ChangeManager.edit([note], add);
}
