/*
 * Builds the menus of a board table for its fields, rows, cells, stickies, members, dates and
 * icons. A builder receives the menu and the ids of what was pressed and looks these up in the
 * present document. If the subject is gone it returns undefined; otherwise it returns a template
 * whose entries write through the table. The menu for adding a field needs no subject. Entries
 * that lead from one menu to another use menu.go with keeps set, so that the press does not close
 * the menu.
 */
import { html, nothing } from 'lit';
import type { IconName } from '#common/icons.ts';
import { offersAI } from '#common/utils/ai.ts';
import { avatar } from '#common/widgets/avatar.ts';
import { userLocale } from '#contract/locale.ts';
import { isoDay } from '#contract/moments.ts';
import {
  type CellAlign,
  cellAligns,
  fieldValueIn,
  findRow,
  noteColor,
  noteColors,
  noteNames,
  type Sticky,
  type TableField,
  type TableFieldType,
  tableFieldTypes,
  textColors,
} from '#contract/powerups/boardtable/document.ts';
import { isFillable } from '#contract/powerups/boardtable/operations.ts';
import { displayText } from '#contract/powerups/boardtable/values.ts';
import { nameOfType } from '#contract/powerups/boardtable.ts';
import { matchesSearch } from '#contract/search.ts';
import { aiFieldMenu, aiFillMenu, aiRowMenu } from './ai-menus.ts';
import { fieldOptions } from './field-menus.ts';
import { drawCellIcon, pickIcon } from './media.ts';
import { shownSide } from './sides.ts';
import type { TableMenu, TableMenuBuilder } from './TableMenu.ts';
import { typeIcons } from './types.ts';

const alignIcons: Readonly<Record<CellAlign, IconName>> = { left: 'align-left', center: 'align-center', right: 'align-right' };
const alignNames: Readonly<Record<CellAlign, string>> = { left: 'Left', center: 'Center', right: 'Right' };

/** The colours of notes, which cells and rows are filled with too. */
const paper = Object.fromEntries(noteNames.map((name, index) => [name, noteColors[index] ?? '']));

/** The menu of a field, from its head. */
export const headerMenu: TableMenuBuilder = (menu, { fieldId = '' }) => {
  const { table } = menu;
  const field = table.fieldOf({ fieldId });
  const cols = table.document?.cols ?? [];
  if (!field) return undefined;
  // Also the place for new fields: for the third field this is 2, so "left" inserts at 2, which
  // moves the field on, and "right" at 3.
  const at = cols.findIndex(({ id }) => id === fieldId);
  // Returns the handler for one direction, 1 for ascending and -1 for descending. Like the
  // deletion of a field, it goes through changeSoon and not through change.
  const sort = (dir: 1 | -1) => () => table.changeSoon('sort', { fieldId, dir, people: table.people });
  const insert = (place: number) =>
    ({ icon: 'column-insert-right', keeps: true, run: () => menu.go(addFieldMenu, { at: place }) }) as const;
  const align = (each: CellAlign) =>
    menu.entry(alignNames[each], {
      icon: alignIcons[each],
      checked: shownSide(field) === each,
      keeps: true,
      // Written to the field, not to its cells. A cell with an alignment of its own is handled in
      // cellAlignMenu.
      run: () => table.change('updatefield', { fieldId, field: { align: each } }),
    });
  // An emptied name is not written, so the field keeps its old one. Deleting is disabled for the
  // last remaining field, as a table keeps at least one column here.
  return html`${menu.field('Field name', {
    value: field.name,
    write: (name) => name && table.change('updatefield', { fieldId, field: { name } }),
  })}
    ${menu.entry('Field type', { icon: typeIcons[field.type], hint: nameOfType(field.type), keeps: true, run: () => menu.go(fieldTypeMenu) })}
    ${fieldOptions(menu, field)}
    ${menu.line}${cellAligns.map(align)}${menu.line}
    ${menu.entry('Sort ascending', { icon: 'arrow-up', run: sort(1) })}
    ${menu.entry('Sort descending', { icon: 'arrow-down', run: sort(-1) })}
    ${menu.line}
    ${isFillable(field) && offersAI() ? menu.entry('Fill with AI', { icon: 'sparkles', keeps: true, run: () => menu.go(aiFillMenu) }) : nothing}
    ${menu.entry('Insert field left', insert(at))}
    ${menu.entry('Insert field right', insert(at + 1))}
    ${menu.entry('Delete field', {
      icon: 'trash',
      danger: true,
      disabled: cols.length < 2,
      run: () => table.changeSoon('deletefield', { fieldId }),
    })}`;
};

/**
 * Shared by the menus for converting and for adding a field. Without a present type the entries
 * get no checked property at all, as there is nothing to tick.
 */
const typeEntries = (menu: TableMenu, present: TableFieldType | undefined, choose: (type: TableFieldType) => void, keeps: boolean) =>
  tableFieldTypes.map((type) =>
    menu.entry(nameOfType(type), {
      icon: typeIcons[type],
      keeps,
      run: () => choose(type),
      ...(present && { checked: type === present }),
    }),
  );

export const fieldTypeMenu: TableMenuBuilder = (menu, { fieldId = '' }) => {
  const field = menu.table.fieldOf({ fieldId });
  const choose = (type: TableFieldType) => {
    // The result is the number of values that do not survive the new type: 6000 numbers turned
    // into dates may lose all 6000. With none lost, the menu goes back to where it came from.
    const lost = menu.table.convertColumn(fieldId, type, nameOfType(type));
    // The undo that brings these back is the next key.
    if (lost > 0) menu.close();
    else menu.goBack();
  };
  // Yields undefined when the field is gone, for instance deleted by somebody else while its menu
  // was open.
  return field && html`${menu.back()}${menu.head('Field type')}${typeEntries(menu, field.type, choose, true)}`;
};

export const addFieldMenu: TableMenuBuilder = (menu, { at, ask = '' }) => {
  const { table } = menu;
  // The menu is closed before the field is inserted. The place is passed on as given, undefined if
  // the menu was opened without one.
  const insert = (type: TableFieldType, name: string) => {
    menu.close();
    table.insertColumn(type, at, name);
  };
  // Disabled while a request for a field is already under way, so that a second one cannot be
  // started from here.
  const askAI = { icon: 'sparkles', hint: 'describe it', keeps: true, disabled: table.asking.hasField } as const;
  // Enter in the name field adds a text field, while a press on a type takes the name typed so
  // far. The same typed text goes along to the AI menu, and an ask in the context fills the name
  // field, so it is not lost between the two.
  return html`${menu.head('Add a field')}
    ${menu.field('Field name', { value: ask, enter: (name) => insert('text', name) })}
    ${menu.head('Field type')}${typeEntries(menu, undefined, (type) => insert(type, menu.typed), true)}
    ${offersAI() ? [menu.line, menu.entry('Create with AI', { ...askAI, run: () => menu.go(aiFieldMenu, { at, ask: menu.typed }) })] : nothing}`;
};

/** The menu of a row, from its handle. */
export const rowMenu: TableMenuBuilder = (menu, context) => {
  const { table } = menu;
  const rows = table.document?.rows ?? [];
  const at = rows.findIndex(({ id }) => id === context.rowId);
  // For an unknown id, at is -1 and there is no such row; the empty object then leaves rowId
  // undefined and no menu is shown.
  const { id: rowId, fill } = rows[at] ?? {};
  if (!rowId) return undefined;
  // For the fourth row at is 3, so "above" inserts at 3 and "below" at 4. The change returns the
  // id of the new row, whose first cell is selected; without an id the selection stays as it was.
  const insert = (place: number) => () => {
    const added = table.change('addrow', { at: place });
    if (added) table.select({ type: 'cell', rowId: added, fieldId: table.document?.cols[0]?.id ?? '' });
  };
  // An empty string takes the fill away, which is what "No fill" passes. That entry appears for a
  // filled row alone.
  const paint = (color: string) => table.change('fillrow', { rowId, fill: color });
  return html`${menu.entry('Show record', { icon: 'list-details', keeps: true, run: () => menu.go(recordMenu) })}
    ${offersAI() ? menu.entry('Fill with AI', { icon: 'sparkles', keeps: true, run: () => menu.go(aiRowMenu) }) : nothing}
    ${menu.line}
    ${menu.entry('Insert row above', { icon: 'arrow-up', run: insert(at) })}
    ${menu.entry('Insert row below', { icon: 'arrow-down', run: insert(at + 1) })}
    ${menu.entry('Duplicate row', { icon: 'copy', run: () => table.change('duplicaterow', { rowId }) })}
    ${menu.line}${menu.head('Row colour')}${menu.swatches(paper, fill, paint)}
    ${fill ? menu.entry('No fill', { icon: 'x', run: () => paint('') }) : nothing}
    ${menu.line}
    ${menu.entry('Delete row', { icon: 'trash', danger: true, run: () => table.change('deleterow', { rowId }) })}`;
};

/**
 * Lists one row as pairs of field name and value, in the order of the columns. It changes nothing.
 */
export const recordMenu: TableMenuBuilder = (menu, { rowId }) => {
  const { document: read } = menu.table;
  const found = read && findRow(read, rowId);
  if (!found) return undefined;
  const { people } = menu.table;
  const pair = (field: TableField) => {
    // Votes are handed over as they are stored in the cell, while other types go through
    // fieldValueIn first. A value without text shows as a dash.
    const value = field.type === 'votes' ? (found.cells[field.id] as never) : fieldValueIn(found, field);
    return html`<dt>${field.name}</dt><dd>${displayText(value, field, people) || '—'}</dd>`;
  };
  return html`${menu.head('Record')}<dl class="boardtable-record">${read.cols.map(pair)}</dl>`;
};

export const cellColorMenu: TableMenuBuilder = (menu, { rowId = '', fieldId = '', prop = 'c' }) => {
  const found = menu.subject({ rowId, fieldId });
  if (!found) return undefined;
  // One menu serves two properties of the cell's style: c for the text colour, which is the
  // default, and otherwise the fill. What is set here decides whether the entry that removes it is
  // offered.
  const present = found.row.st?.[fieldId]?.[prop];
  // The computed key sends a single property, so the rest of the cell's style is not named in the
  // change; null stands for removing it.
  const paint = (color: string | null) => menu.table.setCellStyle({ rowId, fieldId }, { [prop]: color });
  // Swatches take names with their colours. Text colours have no names here, so each colour serves
  // as its own.
  const colors = prop === 'c' ? Object.fromEntries(textColors.map((color) => [color, color])) : paper;
  return html`${menu.head(prop === 'c' ? 'Text colour' : 'Cell fill')}${menu.swatches(colors, present, paint)}
    ${present ? menu.entry(prop === 'c' ? 'Default colour' : 'No fill', { icon: 'x', run: () => paint(null) }) : nothing}`;
};

export const cellAlignMenu: TableMenuBuilder = (menu, { rowId = '', fieldId = '' }) => {
  const found = menu.subject({ rowId, fieldId });
  if (!found) return undefined;
  // The cell's own alignment is kept apart from the one shown. The tick follows what is shown,
  // even where the cell has set nothing, while the way back to the column's alignment is offered
  // for an own one alone.
  const own = found.row.st?.[fieldId]?.a;
  const shown = shownSide(found.field, found.row, menu.table.people);
  // Null removes the cell's own alignment, after which that of the column applies again.
  const align = (a: CellAlign | null) => () => menu.table.setCellStyle({ rowId, fieldId }, { a });
  return html`${menu.head('Align')}
    ${cellAligns.map((each) => menu.entry(alignNames[each], { icon: alignIcons[each], checked: shown === each, run: align(each) }))}
    ${own ? menu.entry('Use column alignment', { icon: 'x', run: align(null) }) : nothing}`;
};

export const noteMenu: TableMenuBuilder = (menu, { rowId = '', fieldId = '', noteId = '' }) => {
  const found = menu.subject({ rowId, fieldId });
  const notes = (found && fieldValueIn(found.row, found.field)) ?? [];
  // The field may have been converted since the menu was asked for, so the value is searched only
  // if it is a list. A sticky that is not found gives no menu.
  const sticky = Array.isArray(notes) ? (notes as Sticky[]).find(({ id }) => id === noteId) : undefined;
  if (!sticky) return undefined;
  const place = { rowId, fieldId, noteId };
  // Stores the place of the swatch instead of its colour, and clears col in the same change so
  // that no earlier colour remains beside it.
  const paint = (_: string, c: number) => menu.table.change('updatenote', { ...place, note: { c, col: null } });
  return html`${menu.head('Sticky colour')}${menu.swatches(paper, noteColor(sticky), paint)}${menu.line}
    ${menu.entry('Delete sticky', { icon: 'trash', danger: true, run: () => menu.table.change('deletenote', place) })}`;
};

export const personMenu: TableMenuBuilder = (menu, { rowId = '', fieldId = '' }) => {
  const subject = menu.subject({ rowId, fieldId });
  if (!subject) return undefined;
  const [present, people] = [fieldValueIn(subject.row, subject.field), menu.table.getMembers()];
  // Makes the handler for a member; undefined empties the cell, which "Unassign" uses.
  const assign = (id: string | undefined) => () => menu.table.setCell({ rowId, fieldId }, id);
  const found = people.filter(({ name }) => matchesSearch(name, menu.sought));
  // Enter takes the first match, but not while the search is empty: all members match then, and a
  // stray Enter would assign whoever comes first. It closes the menu itself, since no entry was
  // pressed.
  const take = () => {
    const [first] = menu.sought ? found : [];
    if (!first) return;
    menu.close();
    assign(first.id)();
  };
  const member = ({ id, name }: { id: string; name: string }) =>
    menu.entry(html`<span class="boardtable-person">${avatar({ id, name })}${name}</span>`, { checked: id === present, run: assign(id) });
  return html`${menu.head('Board members')}
    ${people.length > 0 ? menu.field('Find a member', { enter: take, finds: true, isPassing: true }) : menu.note('Members of this board appear here.')}
    ${found.map(member)}
    ${present ? menu.entry('Unassign', { icon: 'x', run: assign(undefined) }) : nothing}`;
};

export const dateMenu: TableMenuBuilder = (menu, { rowId = '', fieldId = '', isNew = false }) => {
  const found = menu.subject({ rowId, fieldId });
  if (!found) return undefined;
  // With isNew the input starts empty even if the cell has a date, but "Clear date" still goes by
  // the stored one.
  const present = fieldValueIn(found.row, found.field);
  // Shared by typing, "Today" and "Clear date", where undefined empties the cell. The menu is
  // closed first, then the value is written.
  const write = (day: string | undefined) => {
    menu.close();
    menu.table.setCell({ rowId, fieldId }, day);
  };
  // A year is typed digit by digit, as 0002 and 0202 before 2026.
  const take = ({ currentTarget }: Event) => {
    const { value } = currentTarget as HTMLInputElement;
    // parseInt stops at the hyphen, so "0202-05-01" gives 202 and waits, while "2026-05-01" gives
    // 2026 and is written. An emptied input is passed over, so deleting the text does not clear
    // the cell, and an unchanged date makes no new step.
    if (value && Number.parseInt(value, 10) >= 1000 && value !== present) write(value);
  };
  // Enter goes through the same check as a change of the input, so a half typed year does not
  // close the menu.
  const press = (event: KeyboardEvent) => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    take(event);
  };
  return html`${menu.head(found.field.name)}
    <label class="qz-field"><input type="date" lang=${userLocale()} aria-label=${found.field.name} value=${(!isNew && present) || nothing} @change=${take} @keydown=${press} /></label>
    ${menu.entry('Today', { icon: 'calendar-event', run: () => write(isoDay(new Date())) })}
    ${present ? menu.entry('Clear date', { icon: 'x', run: () => write(undefined) }) : nothing}`;
};

export const iconMenu: TableMenuBuilder = (menu, { rowId = '', fieldId = '' }) => {
  const found = menu.subject({ rowId, fieldId });
  if (!found) return undefined;
  const { table } = menu;
  // Decides the whole shape of the menu: with an icon there is a preview and a way to remove it,
  // without one just the choice. The picked icon is written by pickIcon later on, when the library
  // answers.
  const present = fieldValueIn(found.row, found.field);
  return html`${menu.head(found.field.name)}
    ${present ? html`<div class="boardtable-iconprev">${drawCellIcon(String(present))}</div>` : nothing}
    ${menu.entry(present ? 'Change icon' : 'Choose icon', { icon: 'icons', run: () => void pickIcon(table, { rowId, fieldId }) })}
    ${present ? menu.entry('Remove icon', { icon: 'x', run: () => table.setCell({ rowId, fieldId }, undefined) }) : nothing}`;
};
