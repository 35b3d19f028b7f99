import type { TableFieldType } from '#contract/powerups/boardtable/document.ts';
import type { OfCell } from '#contract/powerups/boardtable.ts';
import { selectMenu } from './field-menus.ts';
import { pickIcon } from './media.ts';
import { mediaMenu } from './media-menu.ts';
import { dateMenu, headerMenu, iconMenu, personMenu, rowMenu } from './menus.ts';
import type { QZ_BoardTable_ID, TableSelection } from './QZ_BoardTable_ID.ts';
import { isTypedField } from './TableCellField.ts';
import type { TableMenuBuilder } from './TableMenu.ts';
import { toggleVote } from './voting.ts';

const pickers: Partial<Record<TableFieldType, TableMenuBuilder>> = {
  select: selectMenu,
  multi: selectMenu,
  person: personMenu,
  date: dateMenu,
  media: mediaMenu,
  icon: iconMenu,
};

/** Does what one goes to a cell for: writes in it, ticks it, votes, or offers what can stand there. With `isNew` a day is typed afresh. */
export function activate(table: QZ_BoardTable_ID, cell: OfCell, { isNew = false } = {}): void {
  const { rowId, fieldId } = cell;
  const field = table.fieldOf(cell);
  const element = table.elementOf(cell);
  if (!field || !element) return;
  if (field.type === 'votes') toggleVote(table, { rowId, fieldId });
  if (field.type === 'votes' || table.isReadonly) return;
  if (isTypedField(field)) table.write();
  else if (field.type === 'checkbox') table.setCell(cell, table.valueAt(cell) === true ? undefined : true);
  else if (field.type === 'stickies') addSticky(table, cell);
  else if (field.type === 'icon' && !table.valueAt(cell)) void pickIcon(table, { rowId, fieldId });
  else {
    const picker = pickers[field.type];
    if (picker) table.menu.open(picker, element, { rowId, fieldId, type: field.type, isNew });
  }
}

/** A new note, in which the user writes at once. Left empty, it goes again. */
export function addSticky(table: QZ_BoardTable_ID, { rowId, fieldId }: OfCell): void {
  table.endWriting();
  const noteId = table.change('addnote', { rowId, fieldId });
  table.select({ type: 'cell', rowId, fieldId });
  if (noteId) table.write({ noteId, isAdded: true });
}

/** Opens the menu of the selected row, or that of the field where a field is selected. */
export function openCellMenu(table: QZ_BoardTable_ID, { type, rowId, fieldId }: TableSelection): void {
  table.endWriting();
  const head = table.ground.querySelector<HTMLElement>(`th[data-field="${CSS.escape(fieldId)}"]`);
  const cell = table.elementOf({ rowId, fieldId });
  if (type === 'field' && head) table.menu.open(headerMenu, head, { fieldId });
  else if (cell) table.menu.open(rowMenu, cell, { rowId, fieldId });
}
