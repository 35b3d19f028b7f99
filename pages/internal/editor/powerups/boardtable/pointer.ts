/*
 * Turns presses, clicks and the context menu in a table into drags, selections, menus and writing.
 * The handlers sit on the table as a whole and find out from the event's target what was met, by
 * cellAt for cells and headAt for field names. A press may start a drag, chosen from the list of
 * selectors; a click goes to view for readers and to use for those who edit.
 */
import type { OfCell } from '#contract/powerups/boardtable.ts';
import { activate, openCellMenu } from './activating.ts';
import { dragLine, dragNote, dragTablePart, resizeField } from './dragging.ts';
import { openMedia } from './media.ts';
import { noteMenu } from './menus.ts';
import { openLink } from './open-link.ts';
import { cellAt } from './places.ts';
import type { QZ_BoardTable_ID, TableSelection } from './QZ_BoardTable_ID.ts';
import { isTypedField } from './TableCellField.ts';
import { toggleVote } from './voting.ts';

/** What a press, a click and the context menu do in a table; the same for all its cells. */
export function pressTable(table: QZ_BoardTable_ID) {
  return {
    press: (event: PointerEvent) => {
      const target = event.target as Element;
      if (event.button !== 0 || table.isReadonly || !table.presence.isInUse) return;
      const drag = drags.find(([selector]) => target.closest(selector));
      const [selector = '', start] = drag ?? [];
      // Without a match start is undefined, and the optional call then skips its arguments too, so
      // closest never gets the empty selector, which it would reject.
      start?.(table, event, target.closest<HTMLElement>(selector) as HTMLElement);
    },
    click: (event: MouseEvent) => click(table, event),
    openMenu: (event: MouseEvent) => {
      const cell = cellAt(event.target);
      const selected = cell ? { type: 'cell' as const, ...cell } : headAt(table, event.target as Element);
      if (!selected || table.isReadonly || !table.presence.isInUse) return;
      // Only now is the browser's own menu held back; where nothing can be selected it still
      // opens.
      event.preventDefault();
      event.stopPropagation();
      table.select(selected);
      openCellMenu(table, selected);
    },
  };
}

/** The field whose name lies there. */
function headAt({ document }: QZ_BoardTable_ID, target: Element): TableSelection | undefined {
  const fieldId = target.closest<HTMLElement>('th[data-field]')?.dataset.field;
  // A selected field needs a row as well and takes the first, or an empty id in a table without
  // rows.
  return fieldId ? { type: 'field', rowId: document?.rows[0]?.id ?? '', fieldId } : undefined;
}

type Drag = (table: QZ_BoardTable_ID, press: PointerEvent, element: HTMLElement) => void;

/**
 * Does nothing, but ends the search: a press in a note's text or on its colour must not reach the
 * later entry that drags the note.
 */
const leave: Drag = () => {};
/** The first that is met. */
const drags: readonly (readonly [selector: string, start: Drag])[] = [
  ['.boardtable-grip', resizeField],
  ['.boardtable-note-color, textarea', leave],
  ['.boardtable-handle', (table, press, element) => dragLine(table, press, 'row', element.closest('tr')?.dataset.row ?? '')],
  ['th[data-field]', (table, press, element) => dragLine(table, press, 'field', element.dataset.field ?? '')],
  ['.boardtable-item', dragTablePart],
  ['.boardtable-note', dragNote],
];

function click(table: QZ_BoardTable_ID, event: MouseEvent): void {
  const target = event.target as Element;
  const cell = cellAt(target);
  if (!cell) {
    const head = target.closest('button') ? undefined : headAt(table, target);
    if (head && table.presence.isInUse && !table.isReadonly) table.select(head);
    return;
  }
  // Comes before the check for readers, so toggleVote is called for them too; only the selection
  // is kept from them.
  if (target.closest('.boardtable-votes')) {
    toggleVote(table, cell);
    if (!table.isReadonly) table.select({ type: 'cell', ...cell });
  } else if (table.isReadonly) view(table, cell, target);
  else if (table.presence.isInUse) use(table, cell, event);
}

/** Handles a click of a viewer, who follows links and sees pictures as a whole. */
function view(table: QZ_BoardTable_ID, cell: OfCell, target: Element): void {
  const item = target.closest<HTMLElement>('.boardtable-item');
  if (item) openMedia(table, cell, Number(item.dataset.index));
  else if (target.closest('a')) openLink(String(table.valueAt(cell) ?? ''));
}

/**
 * Goes from the innermost thing met to the whole cell, so the order of the branches matters: a
 * note's colour also lies in a note and must be asked for first. A click in a textarea is left to
 * it. A checkbox cell met beside its box is only selected.
 */
function use(table: QZ_BoardTable_ID, cell: OfCell, event: MouseEvent): void {
  const target = event.target as HTMLElement;
  const noteId = target.closest<HTMLElement>('.boardtable-note')?.dataset.note;
  const color = target.closest<HTMLElement>('.boardtable-note-color');
  if (target.closest('textarea')) return;
  if (target.closest('.boardtable-handle')) {
    const row = { type: 'row', ...cell } as const;
    table.select(row);
    openCellMenu(table, row);
    return;
  }
  // The letter that was met: the field takes the place of its text.
  const at = document.caretPositionFromPoint?.(event.clientX, event.clientY);
  // Counts the letters before the click within the text node that was hit: 2 between the a and the
  // l of Call. It stays undefined for other types of field, or where the browser lacks the method.
  const caret = at?.offsetNode instanceof Text && /^(?:text|stickies)$/.test(table.fieldOf(cell)?.type ?? '') ? at.offset : undefined;
  table.select({ type: 'cell', ...cell });
  if (color && noteId) table.menu.open(noteMenu, color, { ...cell, noteId });
  else if (noteId) table.write({ noteId, caret });
  else if (isTypedField(table.fieldOf(cell))) {
    if (target.closest('a') && (event.ctrlKey || event.metaKey)) openLink(String(table.valueAt(cell) ?? ''));
    else table.write({ caret });
  } else if (table.fieldOf(cell)?.type !== 'checkbox' || target.closest('.boardtable-check')) activate(table, cell);
}
