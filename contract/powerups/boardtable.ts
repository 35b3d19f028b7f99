import { convertField } from './boardtable/converting.ts';
import {
  type BoardTable,
  type FieldOption,
  fieldValueIn,
  findField,
  findRow,
  isEmpty,
  type MediaItem,
  newId,
  type Sticky,
  setCellStyle,
  setValue,
  smallestWidth,
  type TableCellStyle,
  type TableField,
  type TableFieldType,
  type TableRow,
  type TableStyle,
  type TableValue,
  tableFieldTypes,
  toneCount,
} from './boardtable/document.ts';
import { newField, type TextGrid } from './boardtable/grids.ts';
import { keepVotesAndPeople, matchTable } from './boardtable/match-table.ts';
import { applyOp } from './boardtable/operations.ts';
import { type RevisedSpec, reviseTable } from './boardtable/revising.ts';
import { cellTextOf, optionId, type TablePerson, valueFrom } from './boardtable/values.ts';
import type { DocumentChanges } from './document.ts';

export { type BoardTable, newTable, readBoardTable, type TableField, type TableRow, tableForm } from './boardtable/document.ts';
export { type TextGrid, tableFromGrid } from './boardtable/grids.ts';
export type { TablePerson } from './boardtable/values.ts';

/** What cells are called in a table that the AI or an automation fills: by the names of their fields. */
export type TextsByField = Readonly<Record<string, string>>;

type OfField = { fieldId: string };
type OfRow = { rowId: string };
export type OfCell = OfField & OfRow;
type OfNote = OfCell & { noteId: string };
/** The people who work on the board. Where they are missing, a person is only found by the user name. */
type Known = { people?: readonly TablePerson[] | undefined };
/** The neighbour of a row or a field that moves: it comes before that one, or behind it. */
type Beside = { targetId: string; after?: boolean };

const typeNames: Readonly<Record<TableFieldType, string>> = {
  text: 'Text',
  number: 'Number',
  select: 'Single choice',
  multi: 'Multiple choice',
  date: 'Date',
  checkbox: 'Checkbox',
  person: 'Person',
  url: 'Link',
  votes: 'Votes',
  stickies: 'Stickies',
  media: 'Media',
  icon: 'Icon',
};

export const nameOfType = (type: TableFieldType): string => typeNames[type];

/** What can be done to a table. What is gone by then is left alone. */
export const boardTableChanges = {
  /** An empty value empties the cell. */
  setcell(table: BoardTable, { rowId, fieldId, value }: OfCell & { value: TableValue | null | undefined }): void {
    const row = findField(table, fieldId) && findRow(table, rowId);
    if (row) setValue(row, fieldId, value);
  },
  /** Writes a text into a cell as if somebody had typed it. Answers whether it fits there. */
  settext(table: BoardTable, { rowId, fieldId, text, people }: OfCell & Known & { text: string }): boolean {
    const [field, row] = [findField(table, fieldId), findRow(table, rowId)];
    return !field || !row || writeText(row, field, text, people);
  },
  /** An empty value takes a part of the style away. */
  setcellstyle(table: BoardTable, { rowId, fieldId, style }: OfCell & { style: Partial<Record<keyof TableCellStyle, unknown>> }): void {
    const row = findRow(table, rowId);
    if (row) setCellStyle(row, fieldId, style as TableCellStyle);
  },

  /** Answers the id of the new row. Without `at` it is the last one. */
  addrow({ rows }: BoardTable, { at = rows.length }: { at?: number } = {}): string {
    const row = { id: newId('r'), cells: {} };
    rows.splice(at, 0, row);
    return row.id;
  },
  /** Adds rows at the end, each with its texts by the names of the fields. A name that the table lacks is passed over. Answers their ids. */
  addrows(table: BoardTable, { rows, people }: Known & { rows: readonly TextsByField[] }): string[] {
    return rows.map((texts) => {
      const row: TableRow = { id: newId('r'), cells: {} };
      const given = new Map(Object.entries(texts).map(([name, text]) => [name.trim().toLowerCase(), text]));
      for (const field of table.cols) {
        const text = given.get(field.name.trim().toLowerCase());
        if (text) setValue(row, field.id, valueFrom(text, field, people));
      }
      table.rows.push(row);
      return row.id;
    });
  },
  /** Copies a row without its votes, which were given to the other one. Answers the id of the copy. */
  duplicaterow({ cols, rows }: BoardTable, { rowId }: OfRow): string | undefined {
    const index = rows.findIndex(({ id }) => id === rowId);
    const row = rows[index];
    if (!row) return undefined;
    const copy: TableRow = { ...structuredClone(row), id: newId('r') };
    for (const field of cols) {
      if (field.type === 'votes') delete copy.cells[field.id];
      if (field.type === 'stickies') for (const note of (fieldValueIn(copy, field) ?? []) as Sticky[]) note.id = newId('n');
    }
    rows.splice(index + 1, 0, copy);
    return copy.id;
  },
  deleterow(table: BoardTable, { rowId }: OfRow): void {
    table.rows = table.rows.filter(({ id }) => id !== rowId);
  },
  /** A colour behind all cells of the row; none takes it away. */
  fillrow(table: BoardTable, { rowId, fill }: OfRow & { fill: string }): void {
    const row = findRow(table, rowId);
    if (row && fill) row.fill = fill;
    else delete row?.fill;
  },
  moverow: ({ rows }: BoardTable, { rowId, ...place }: OfRow & Beside): void => move(rows, rowId, place),

  /** Answers the id of the new field. Without `at` it is the last one, without a name it is called by its type. */
  addfield(
    { cols }: BoardTable,
    { type, name = '', at = cols.length }: { type: TableFieldType; name?: string; at?: number | undefined },
  ): string {
    const known = tableFieldTypes.includes(type) ? type : 'text';
    const field = newField(known, name.trim() || nameOfType(known));
    cols.splice(at, 0, field);
    return field.id;
  },
  /** Changes the given properties of a field; an undefined one goes. The type is converted by a change of its own. */
  updatefield(table: BoardTable, { fieldId, field }: OfField & { field: Partial<Omit<TableField, 'id' | 'type' | 'options'>> }): void {
    const found = findField(table, fieldId);
    if (!found) return;
    Object.assign(found, field);
    found.w = Math.max(smallestWidth, Math.round(found.w));
  },
  movefield: ({ cols }: BoardTable, { fieldId, ...place }: OfField & Beside): void => move(cols, fieldId, place),
  /** The last one stays: a table without fields could not be worked on. */
  deletefield(table: BoardTable, { fieldId }: OfField): void {
    if (table.cols.length < 2 || !findField(table, fieldId)) return;
    table.cols = table.cols.filter(({ id }) => id !== fieldId);
    for (const row of table.rows) {
      delete row.cells[fieldId];
      setCellStyle(row, fieldId, noStyle);
    }
  },
  /** Answers how many values did not fit the new type; nothing where there is nothing to convert. */
  convertfield(table: BoardTable, { fieldId, type, people }: OfField & Known & { type: TableFieldType }): number | undefined {
    const field = findField(table, fieldId);
    return field && field.type !== type ? convertField(table, { fieldId, type }, { people }) : undefined;
  },

  /** Answers the id of the new option. */
  addoption(table: BoardTable, { fieldId, label }: OfField & { label: string }): string | undefined {
    const field = findField(table, fieldId);
    if (!field) return undefined;
    const options = field.options ?? [];
    const option = { id: newId('o'), l: label, t: options.length % toneCount };
    field.options = [...options, option];
    return option.id;
  },
  updateoption(
    table: BoardTable,
    { fieldId, optionId, option }: OfField & { optionId: string; option: Partial<Omit<FieldOption, 'id'>> },
  ): void {
    Object.assign(findField(table, fieldId)?.options?.find(({ id }) => id === optionId) ?? {}, option);
  },
  /** Gives a cell this choice besides those that it has; of one that takes a single choice it is the only one. */
  choose(table: BoardTable, { rowId, fieldId, label }: OfCell & { label: string }): void {
    const [field, row] = [findField(table, fieldId), findRow(table, rowId)];
    if (!field || !row) return;
    // Somebody may have converted it while others were choosing.
    if (field.type !== 'select' && field.type !== 'multi') {
      writeText(row, field, label);
      return;
    }
    const id = optionId(field, label);
    if (!id) return;
    const before = field.type === 'multi' ? ((fieldValueIn(row, field) ?? []) as string[]) : [];
    setValue(row, fieldId, field.type === 'multi' ? [...before.filter((each) => each !== id), id] : id);
  },
  /** Deletes an option, also from all cells. */
  deleteoption(table: BoardTable, { fieldId, optionId: gone }: OfField & { optionId: string }): void {
    const field = findField(table, fieldId);
    if (!field?.options) return;
    field.options = field.options.filter(({ id }) => id !== gone);
    for (const row of table.rows) {
      const value = row.cells[fieldId];
      if (value === gone) delete row.cells[fieldId];
      else if (Array.isArray(value) && field.type === 'multi')
        setValue(
          row,
          fieldId,
          (value as string[]).filter((id) => id !== gone),
        );
    }
  },

  /** Answers the id of the new note. */
  addnote(table: BoardTable, { rowId, fieldId, note }: OfCell & { note?: Partial<Sticky> }): string | undefined {
    const row = findRow(table, rowId);
    if (!row || findField(table, fieldId)?.type !== 'stickies') return undefined;
    const added = { t: ' ', c: 0, ...note, id: newId('n') };
    setValue(row, fieldId, [...((row.cells[fieldId] ?? []) as Sticky[]), added]);
    return added.id;
  },
  /** What is undefined or null goes, such as a colour of its own. */
  updatenote(table: BoardTable, { rowId, fieldId, noteId, note }: OfNote & { note: Partial<Record<keyof Sticky, unknown>> }): void {
    const found = notesIn(table, { rowId, fieldId }).find(({ id }) => id === noteId);
    if (!found) return;
    for (const [name, value] of Object.entries(note))
      if (value === undefined || value === null) Reflect.deleteProperty(found, name);
      else Reflect.set(found, name, value);
  },
  deletenote(table: BoardTable, { noteId, ...cell }: OfNote): void {
    takeNote(table, cell, noteId);
  },
  /** Into another cell of notes, before the note of this id or else behind all. */
  movenote(table: BoardTable, { noteId, to, before, ...cell }: OfNote & { to: OfCell; before?: string | undefined }): void {
    const row = findField(table, to.fieldId)?.type === 'stickies' ? findRow(table, to.rowId) : undefined;
    const note = row && takeNote(table, cell, noteId);
    if (!row || !note) return;
    const notes = [...((row.cells[to.fieldId] ?? []) as Sticky[])];
    const index = notes.findIndex(({ id }) => id === before);
    notes.splice(index < 0 ? notes.length : index, 0, note);
    setValue(row, to.fieldId, notes);
  },
  addmedia(table: BoardTable, { rowId, fieldId, items }: OfCell & { items: readonly MediaItem[] }): void {
    const row = findField(table, fieldId)?.type === 'media' ? findRow(table, rowId) : undefined;
    if (row) setValue(row, fieldId, [...((row.cells[fieldId] ?? []) as MediaItem[]), ...items]);
  },
  /** Takes one out of its cell; with `to` it goes into another one, before the item at `index` there or else behind all. */
  movemedia(
    table: BoardTable,
    { rowId, fieldId, item, to, index }: OfCell & { item: MediaItem; to?: OfCell; index?: number | undefined },
  ): void {
    const row = findRow(table, rowId);
    const items = (row?.cells[fieldId] ?? []) as MediaItem[];
    const place = items.findIndex(({ u, img }) => u === item.u && img === item.img);
    const target = to && findField(table, to.fieldId)?.type === 'media' ? findRow(table, to.rowId) : undefined;
    if (!row || place < 0 || (to && !target)) return;
    const [taken] = items.splice(place, 1) as [MediaItem];
    setValue(row, fieldId, items);
    if (to && target)
      setValue(target, to.fieldId, ((target.cells[to.fieldId] ?? []) as MediaItem[]).toSpliced(index ?? Number.MAX_SAFE_INTEGER, 0, taken));
  },

  /** Writes a block of texts from this cell on. The rows that it needs are added. Answers how many did not fit, or lie beyond the last field. */
  paste(table: BoardTable, { rowId, fieldId, grid, people }: OfCell & Known & { grid: TextGrid }): number {
    const [from, left] = [table.rows.findIndex(({ id }) => id === rowId), table.cols.findIndex(({ id }) => id === fieldId)];
    let lost = 0;
    if (from < 0 || left < 0) return lost;
    for (const [line, texts] of grid.entries()) {
      const row = table.rows[from + line] ?? { id: newId('r'), cells: {} };
      if (from + line >= table.rows.length) table.rows.push(row);
      for (const [place, text] of texts.entries()) {
        const field = table.cols[left + place];
        if (field ? !writeText(row, field, text, people) : text.trim()) lost++;
      }
    }
    return lost;
  },
  /** The order is stored. Empty cells come last either way. */
  sort(table: BoardTable, { fieldId, dir, people }: OfField & Known & { dir: 1 | -1 }): void {
    const field = findField(table, fieldId);
    if (!field) return;
    const keys = new Map(table.rows.map((row) => [row, sortKey(row, field, people)]));
    table.rows = table.rows.toSorted((one, other) => {
      const [first, second] = [keys.get(one), keys.get(other)];
      if (first === undefined || second === undefined) return Number(first === undefined) - Number(second === undefined);
      return dir * (typeof first === 'string' ? first.localeCompare(String(second)) : first - Number(second));
    });
  },

  /** Takes an answer of the AI into it. Answers what the user has to hear. */
  answer: (table: BoardTable, answered: Parameters<typeof applyOp>[1]): string | undefined => applyOp(table, answered),
  /** `replace` with what the AI has written. Who has voted and who is named stays, in the rows that are still there. */
  fill(table: BoardTable, { table: next, people }: Known & { table: BoardTable }): void {
    keepVotesAndPeople(table, next, people);
    boardTableChanges.replace(table, { table: next });
  },
  /** Takes what is new in another one, and keeps what that does not know: the ids, the looks, who has voted and who is named. */
  rewrite(table: BoardTable, { table: next, people }: Known & { table: BoardTable }): void {
    keepVotesAndPeople(table, next, people);
    matchTable(table, next, people);
    Object.assign(table, { cols: next.cols, rows: next.rows });
  },

  /** Takes what the AI has changed in a table that it was told: whatever comes back as it was stays, with its look and its id. */
  revise(table: BoardTable, { spec, people }: Known & { spec: RevisedSpec }): void {
    for (const [index, { type }] of spec.fields.entries()) {
      const field = table.cols[spec.from.fields[index] ?? -1];
      if (field && type) convertField(table, { fieldId: field.id, type }, { people });
    }
    reviseTable(table, spec, people);
  },

  setstyle(table: BoardTable, style: Partial<TableStyle>): void {
    Object.assign(table.style, style);
  },
  /** Keeps its size from now on, with these widths; or follows its content again. */
  setscroll(table: BoardTable, { on, scale = 1 }: { on: boolean; scale?: number }): void {
    if (on === (table.style.scroll === true)) return;
    if (on) for (const field of table.cols) field.w = Math.max(smallestWidth, Math.round(field.w * scale));
    if (on) table.style.scroll = true;
    else delete table.style.scroll;
  },
  /** Takes the fields and rows of another one, and how it looks. A table of a fixed size stays one. */
  replace(
    table: BoardTable,
    { table: { cols, rows, style } }: { table: Pick<BoardTable, 'cols' | 'rows'> & { style?: TableStyle | undefined } },
  ): void {
    const { scroll } = table.style;
    Object.assign(table, { cols, rows, ...(style && { style: { ...style } }) });
    if (scroll) table.style.scroll = true;
  },
} satisfies DocumentChanges<BoardTable>;

const noStyle = Object.fromEntries(['b', 'i', 's', 'c', 'bg', 'a'].map((name) => [name, undefined])) as TableCellStyle;

function move(list: { id: string }[], movedId: string, { targetId, after = false }: Beside): void {
  const from = list.findIndex(({ id }) => id === movedId);
  if (from < 0 || movedId === targetId || !list.some(({ id }) => id === targetId)) return;
  const moved = list.splice(from, 1);
  list.splice(list.findIndex(({ id }) => id === targetId) + Number(after), 0, ...moved);
}

const notesIn = (table: BoardTable, { rowId, fieldId }: OfCell) =>
  findField(table, fieldId)?.type === 'stickies' ? ((findRow(table, rowId)?.cells[fieldId] ?? []) as Sticky[]) : [];

function takeNote(table: BoardTable, cell: OfCell, noteId: string): Sticky | undefined {
  const notes = notesIn(table, cell);
  const note = notes.find(({ id }) => id === noteId);
  const row = note && findRow(table, cell.rowId);
  if (row)
    setValue(
      row,
      cell.fieldId,
      notes.filter((each) => each !== note),
    );
  return note;
}

/** False where the text is something that the field cannot hold: the cell is empty then. Votes are never written. */
function writeText(row: TableRow, field: TableField, text: string, people?: readonly TablePerson[]): boolean {
  if (field.type === 'votes') return true;
  const value = valueFrom(text, field, people);
  setValue(row, field.id, value);
  // A "no" is a box without a tick.
  return !isEmpty(value) || !text.trim() || field.type === 'checkbox';
}

function sortKey(row: TableRow, field: TableField, people?: readonly TablePerson[]): string | number | undefined {
  const value = fieldValueIn(row, field);
  if (field.type === 'checkbox') return Number(value === true);
  if (value === undefined) return undefined;
  if (Array.isArray(value)) return value.length;
  if (field.type === 'number') return Number(value);
  if (field.type !== 'select') return cellTextOf(value, field, people).toLowerCase();
  const place = field.options?.findIndex(({ id }) => id === value) ?? -1;
  return place < 0 ? undefined : place;
}
