import type { IconName } from '#common/icons.ts';
import { keyName } from '#common/utils/key-name.ts';
import { announce } from '#common/widgets/announce.ts';
import { type Command, keyTable, type ListedKey } from '#common/widgets/command.ts';
import { findRow } from '#contract/powerups/boardtable/document.ts';
import type { BoardTable, OfCell } from '#contract/powerups/boardtable.ts';
import { activate, openCellMenu } from './activating.ts';
import { isSameCell } from './places.ts';
import type { QZ_BoardTable_ID, TableSelection } from './QZ_BoardTable_ID.ts';
import { isTypedField } from './TableCellField.ts';

type Keys = Readonly<Record<string, (table: QZ_BoardTable_ID, selected: TableSelection, document: BoardTable) => unknown>>;

const arrows: Readonly<Record<string, readonly [down: number, across: number]>> = {
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
};

const leaving: Keys = { Tab: (table) => tab(table, 1), 'Shift+Tab': (table) => tab(table, -1) };

const styled = (style: 'b' | 'i' | 's', label: string, icon: IconName, key: string): Command<QZ_BoardTable_ID> => ({
  label,
  icon,
  keys: [key],
  isOn: (table) => Boolean(table.styleOfSelected?.[style]),
  run: (table) => table.toggleCellStyle(style),
});

/** The commands for how the words of the selected cell look. */
export const cellStyleCommands = [
  styled('b', 'Bold', 'bold', 'Ctrl+b'),
  styled('i', 'Italic', 'italic', 'Ctrl+i'),
  styled('s', 'Strikethrough', 'strikethrough', 'Ctrl+Shift+x'),
];
const styles: Keys = keyTable(cellStyleCommands);

const whileWriting: Keys = {
  ...leaving,
  ...styles,
  Escape: (table) => table.endWriting(),
  Enter: (table) => nextLine(table),
  'Ctrl+s': (table) => {
    table.endWriting();
    void table.editor.save();
  },
};

const erase: Keys[string] = (table, { type, rowId, fieldId }) => {
  if (type === 'row') table.change('deleterow', { rowId });
  else if (type === 'field') table.changeSoon('deletefield', { fieldId });
  else table.clearCell({ rowId, fieldId });
};

/** What the keys of a selected cell do. */
export const cellKeys: readonly (ListedKey & { readonly run: Keys[string] })[] = [
  {
    label: 'Write in the cell',
    keys: ['Enter'],
    run: (table, selected) => {
      if (selected.type !== 'cell') table.select({ ...selected, type: 'cell' });
      else if (typedDays.has(table) && table.valueAt(selected)) nextLine(table);
      else activate(table, selected);
    },
  },
  { label: 'Write in the cell', keys: ['F2'], run: (table, selected) => activate(table, selected) },
  { label: 'Tick it, or open its choices', keys: [' '], run: (table, selected) => selected.type === 'cell' && activate(table, selected) },
  ...Object.entries(arrows).flatMap(([key, [down, across]]) => [
    { label: 'Go from cell to cell', keys: [key], run: (table: QZ_BoardTable_ID) => step(table, down, across) },
    {
      label: 'Move the row or the field',
      keys: [`Alt+${key}`],
      run: (table: QZ_BoardTable_ID, selected: TableSelection, document: BoardTable) => move(table, selected, document, down, across),
    },
  ]),
  { label: 'Empty the cell, or delete the selected row or field', keys: ['Delete', 'Backspace'], run: erase },
  {
    label: 'Select the row, then the field',
    keys: ['Ctrl+ '],
    run: (table, selected) =>
      table.select({ ...selected, type: selected.type === 'cell' ? 'row' : selected.type === 'row' ? 'field' : 'cell' }),
  },
  {
    label: 'Add a row below, or a field behind the selected one',
    keys: ['Ctrl+Enter'],
    run: (table, selected, { cols, rows }) => {
      if (selected.type === 'field') {
        table.insertColumn('text', cols.findIndex(({ id }) => id === selected.fieldId) + 1, '');
        return;
      }
      const rowId = table.change('addrow', { at: rows.findIndex(({ id }) => id === selected.rowId) + 1 });
      if (rowId) table.select({ ...selected, rowId });
    },
  },
  { label: 'Open the menu of the cell', keys: ['Shift+F10', 'ContextMenu'], run: (table, selected) => openCellMenu(table, selected) },
];

const ofCells: Keys = {
  ...leaving,
  ...styles,
  ...Object.fromEntries(cellKeys.flatMap(({ keys, run }) => keys.map((key) => [key, run]))),
};

const searched: readonly string[] = ['select', 'multi', 'person'];

/** Whether a letter begins a text in what is selected, or the search for a choice. A day takes only digits, which no input method writes. */
export function takesLetters(table: QZ_BoardTable_ID, selected: TableSelection): boolean {
  const field = table.fieldOf(selected);
  return selected.type === 'cell' && (isTypedField(field) || searched.includes(field?.type ?? ''));
}

/** Tables in whose selected cell a day was begun by the last key: its menu closes with the last digit, and Enter goes on as after a text. */
const typedDays = new WeakSet<QZ_BoardTable_ID>();

/** Handles the keys of the selected cell. A letter begins a new text. */
export function pressTableKey(table: QZ_BoardTable_ID, event: KeyboardEvent): void {
  const { selected, document: read } = table;
  if (!read || event.target !== table.ground) return;
  if (!selected || !findRow(read, selected.rowId) || !table.fieldOf(selected)) {
    const [first, field] = [read.rows[0], read.cols[0]];
    const begins = /^(?:Arrow|Tab|Enter|F2)/.test(event.key) && first && field;
    if (begins) table.select({ type: 'cell', rowId: first.id, fieldId: field.id });
    if (begins) event.preventDefault();
    return;
  }
  const isLetter = /^\S$/u.test(event.key) && (event.getModifierState('AltGraph') || (!event.ctrlKey && !event.metaKey));
  const action = ofCells[keyName(event)];
  if (action) {
    event.preventDefault();
    action(table, selected, read);
    typedDays.delete(table);
  } else if (isLetter && selected.type === 'cell') {
    const field = table.fieldOf(selected);
    if (isTypedField(field)) table.write({ isNew: true });
    // The letter begins the search there, the digit a new day.
    else if (field && searched.includes(field.type)) activate(table, selected);
    else if (field?.type === 'date' && /\d/.test(event.key)) {
      typedDays.add(table);
      activate(table, selected, { isNew: true });
    }
  }
}

export function pressTableKeyWhileWriting(table: QZ_BoardTable_ID, event: KeyboardEvent): void {
  const { selected, document: read } = table;
  const action = whileWriting[keyName(event)];
  if (!action || !selected || !read) return;
  event.preventDefault();
  event.stopPropagation();
  action(table, selected, read);
}

function step(table: QZ_BoardTable_ID, down: number, across: number): void {
  table.endWriting();
  const { document: read, selected } = table;
  if (!read || !selected) return;
  const row = read.rows[read.rows.findIndex(({ id }) => id === selected.rowId) + down];
  const field = read.cols[read.cols.findIndex(({ id }) => id === selected.fieldId) + across];
  if (row && field) show(table, { ...selected, rowId: row.id, fieldId: field.id });
}

/** The cell that Tab has led to, and the field in which that row was begun. */
const tabbed = new WeakMap<QZ_BoardTable_ID, { readonly to: OfCell; readonly from: string }>();

/** The field in which the row was begun whose selected cell Tab has led to. */
function beganAt(table: QZ_BoardTable_ID): string | undefined {
  const last = tabbed.get(table);
  return isSameCell(last?.to, table.selected) ? last?.from : undefined;
}

/** Goes to the cell below, or where the row was begun if Tab has led here. After the last row a new one begins, unless that is still empty. */
function nextLine(table: QZ_BoardTable_ID): void {
  const fieldId = beganAt(table) ?? table.selected?.fieldId;
  table.endWriting();
  const { document: read, selected } = table;
  if (!read || !selected || fieldId === undefined) return;
  const at = read.rows.findIndex(({ id }) => id === selected.rowId) + 1;
  const isEmpty = Object.keys(read.rows[at - 1]?.cells ?? {}).length === 0;
  const rowId = read.rows[at]?.id ?? (isEmpty ? selected.rowId : table.change('addrow', { at }));
  if (rowId) show(table, { type: 'cell', rowId, fieldId });
}

/** Goes through the cells as one reads them. After the last one a new row begins. */
function tab(table: QZ_BoardTable_ID, by: number): void {
  table.endWriting();
  const { document: read, selected } = table;
  if (!read || !selected) return;
  const began = beganAt(table) ?? selected.fieldId;
  const at =
    read.rows.findIndex(({ id }) => id === selected.rowId) * read.cols.length + read.cols.findIndex(({ id }) => id === selected.fieldId);
  const next = at + by;
  const field = read.cols[next % read.cols.length];
  const isNew = next === read.rows.length * read.cols.length;
  const rowId = isNew ? table.change('addrow', { at: read.rows.length }) : read.rows[Math.floor(next / read.cols.length)]?.id;
  if (!rowId || !field) return;
  const to = { rowId, fieldId: field.id };
  tabbed.set(table, { to, from: rowId === selected.rowId ? began : (read.cols[0]?.id ?? field.id) });
  show(table, { type: 'cell', ...to });
}

function show(table: QZ_BoardTable_ID, selected: TableSelection): void {
  table.select(selected);
  table.reveal('td[aria-selected="true"]');
}

/** The row or the field changes places with the next one. */
function move(table: QZ_BoardTable_ID, { rowId, fieldId }: TableSelection, { rows, cols }: BoardTable, down: number, across: number): void {
  const after = down + across > 0;
  const beside = (list: readonly { readonly id: string }[], id: string) =>
    list[list.findIndex((each) => each.id === id) + (after ? 1 : -1)]?.id;
  const targetId = down ? beside(rows, rowId) : beside(cols, fieldId);
  if (!targetId) return;
  if (down) table.change('moverow', { rowId, targetId, after });
  else table.change('movefield', { fieldId, targetId, after });
  const [noun, list, id] = down ? ['Row', rows, rowId] : ['Field', cols, fieldId];
  announce(`${noun} moved to ${list.findIndex((each) => each.id === id) + 1 + (after ? 1 : -1)} of ${list.length}`);
}
