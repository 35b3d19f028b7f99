/*
 * Makes the columns of a table wider or narrower by pulling the line between them. A move of the
 * pointer shows the cursor, a press finds the cell whose right edge is meant, and the pull then
 * previews the width on the col element without touching the document. When the button is let go,
 * the width goes into the colwidth of the cells in that column with a single transaction. The DOM
 * cell is turned into a table position and a TableMap both before the preview and again before the
 * change.
 */
import { Extension } from '@tiptap/core';
import { Plugin } from '@tiptap/pm/state';
import { cellAround, TableMap } from '@tiptap/pm/tables';
import type { EditorView } from '@tiptap/pm/view';

/** How near to the line between two columns it can be pulled, in pixels of the window. */
const reach = 5;
const narrowest = 40;

/** The line at the right of a column is pulled to make it wider or narrower. */
export const ColumnWidths = Extension.create({
  name: 'columnWidths',
  // A press on the line selects no cell.
  priority: 200,
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleDOMEvents: {
          mousemove(view, event) {
            // While a button is held the cursor stays as it is, so it does not flicker when the
            // pointer strays from the line during a pull.
            if (event.buttons === 0) view.dom.style.cursor = cellLeftOf(event) ? 'col-resize' : '';
          },
          mousedown(view, event) {
            const cell = event.button === 0 ? cellLeftOf(event) : null;
            if (!cell) return false;
            event.preventDefault();
            pull(view, cell, event.clientX);
            return true;
          },
        },
      },
    }),
  ],
});

/** The cell that ends where the pointer is. */
function cellLeftOf({ target, clientX }: MouseEvent): HTMLTableCellElement | null {
  const cell = (target as Element).closest<HTMLTableCellElement>('td, th');
  if (!cell) return null;
  const { left, right } = cell.getBoundingClientRect();
  if (clientX > right - reach) return cell;
  // Just inside the left edge the line belongs to the cell before. For a cell from 100 to 200, 196
  // gives this cell, 104 the one before, and 150 none. The first cell of a row has none before it,
  // so the outer left edge cannot be pulled.
  return clientX < left + reach ? (cell.previousElementSibling as HTMLTableCellElement | null) : null;
}

function pull(view: EditorView, cell: HTMLTableCellElement, from: number): void {
  const column = columnOf(view, cell);
  const line = cell.closest('table')?.querySelectorAll<HTMLElement>(':scope > colgroup > col')[column];
  const start = cell.offsetWidth;
  // The page may be zoomed: a cell laid out at 100 and shown at 50 gives 0.5, so 50 pixels of the
  // pointer count as 100. A width of 0 would give NaN, hence the 1.
  const scale = cell.getBoundingClientRect().width / start || 1;
  // Stays 0 until the pointer moves, so a mere press changes no width.
  let width = 0;
  const end = new AbortController();
  const move = ({ clientX }: MouseEvent) => {
    width = Math.max(narrowest, Math.round(start + (clientX - from) / scale));
    if (line) line.style.width = `${width}px`;
  };
  const stop = () => {
    end.abort();
    // A cell that was drawn anew during the pull is no longer in the page, and its position could
    // not be found; the pull is then dropped.
    if (width > 0 && cell.isConnected) setWidth(view, cell, width);
  };
  addEventListener('mousemove', move, { signal: end.signal });
  addEventListener('mouseup', stop, { signal: end.signal });
}

function placeOf(view: EditorView, cell: HTMLTableCellElement) {
  const place = cellAround(view.state.doc.resolve(view.posAtDOM(cell, 0)));
  const table = place?.node(-1);
  // TableMap counts from the start of the table's content, so `at` is relative to that, and
  // `start` turns it back into a place in the document.
  return place && table ? { at: place.pos - place.start(-1), start: place.start(-1), table, map: TableMap.get(table) } : undefined;
}

/** The last one that the cell takes. */
function columnOf(view: EditorView, cell: HTMLTableCellElement): number {
  const { at = 0, map } = placeOf(view, cell) ?? {};
  return (map?.colCount(at) ?? 0) + cell.colSpan - 1;
}

function setWidth(view: EditorView, cell: HTMLTableCellElement, width: number): void {
  const { start = 0, table, map } = placeOf(view, cell) ?? {};
  if (!table || !map) return;
  const column = columnOf(view, cell);
  const change = view.state.tr;
  // The map lists a cell for each slot of the grid, row after row: with 3 columns, column 1 is at
  // 1, 4, 7. A cell over several rows is listed repeatedly, hence the set.
  for (const at of new Set(map.map.filter((_, index) => index % map.width === column))) {
    const { colspan, colwidth } = table.nodeAt(at)?.attrs ?? {};
    // A cell over several columns changes just its share for this column; the others keep their
    // width, or 0.
    const widths = Array.from({ length: colspan }, (_, index) => (index === column - map.colCount(at) ? width : (colwidth?.[index] ?? 0)));
    // Setting an attribute moves nothing, so the positions from the map hold through the loop.
    change.setNodeAttribute(start + at, 'colwidth', widths);
  }
  view.dispatch(change);
}
