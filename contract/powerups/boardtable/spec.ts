/*
 * Turns a board table into the plain description that the AI reads, and its answers back into
 * fields, rows and cells. On the way out, ids give way to names and labels; on the way in, names
 * are looked up again, and labels that are new become options of their field. An answer is first
 * brought into one shape, then columns are made, then cells are filled by their position among the
 * columns. Reading is lenient: a value that does not fit its field comes out as undefined and
 * leaves the cell as it was.
 */
import { cutText } from '../../cut-text.ts';
import { isRecord } from '../../plain-data.ts';
import {
  type BoardTable,
  type CellAlign,
  cellAligns,
  fieldValueIn,
  findOption,
  isEmpty,
  type MediaItem,
  newId,
  noteColors,
  noteNames,
  plainStyle,
  readBoardTable,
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
} from './document.ts';
import { newField } from './grids.ts';
import {
  cellTextOf,
  isOneAddress,
  isPictureAddress,
  isYes,
  mediaItem,
  optionId,
  splitAt,
  type TablePerson,
  unlessEmpty,
  valueFrom,
} from './values.ts';

/** A table as the AI reads and writes it: everything by its name. A cell is a value, or a record of one with its look. */
export interface TableSpec {
  style?: Partial<TableStyle>;
  fields: FieldSpec[];
  /**
   * Cells stand in the order of `fields`; nothing but the position ties a cell to its column.
   */
  rows: unknown[][];
  /** The colours of its rows, where any has one. */
  fills?: string[];
}

export interface FieldSpec extends Partial<Pick<TableField, 'summary' | 'format' | 'date' | 'align' | 'size' | 'limit'>> {
  name: string;
  type?: TableFieldType;
  width?: number;
  options?: string[];
}

/** The names by which notes have their colours there. */
const noteLabels = noteNames.map((name) => name.toLowerCase());
/**
 * Each number is an index into the note colours. The real labels are spread last, so they win over
 * an alias of the same word.
 */
const colorNames: Readonly<Record<string, number>> = {
  pink: 2,
  purple: 3,
  cyan: 5,
  teal: 5,
  gray: 7,
  white: 7,
  ...Object.fromEntries(noteLabels.map((name, index) => [name, index])),
};

const hex = /^#(?:[\da-f]{3}|[\da-f]{6})$/i;

/**
 * The empty answer has the shape of the type, [] for lists and '' for the rest, so the AI can see
 * what a cell takes.
 */
export function specValue(value: TableValue | undefined, field: TableField, people: readonly TablePerson[] = []): unknown {
  const isList = /^(?:votes|stickies|media|multi)$/.test(field.type);
  // The AI is not told who has voted.
  if (value === undefined || isEmpty(value) || field.type === 'icon' || field.type === 'votes') return isList ? [] : '';
  if (field.type === 'number' || field.type === 'checkbox') return value;
  // An id whose option is gone from the field drops out here.
  if (field.type === 'multi') return (value as string[]).flatMap((id) => findOption(field, id)?.l ?? []);
  if (field.type === 'stickies') return (value as Sticky[]).map(({ t, c }) => ({ text: t, color: noteLabels[c % noteColors.length] }));
  return field.type === 'media' ? (value as MediaItem[]).map(specOfItem) : cellTextOf(value, field, people);
}

/**
 * A bare address is enough where `mediaItem` can tell the kind from it again. Otherwise the record
 * carries the kind along, in the form that `mediaFromSpec` reads.
 */
function specOfItem({ k, u, th, n }: MediaItem): unknown {
  if (k === 'youtube' || (!th && isPictureAddress(u))) return u;
  return { url: u, kind: k, ...(th && { thumb: th }), ...(n && { name: n }) };
}

export function toSpec({ cols, rows, style }: BoardTable, people: readonly TablePerson[] = []): TableSpec {
  const fields = cols.map(
    ({ id: _, w: width, options, ...field }): FieldSpec => ({
      ...field,
      width,
      ...(options && { options: options.map(({ l }) => l) }),
    }),
  );
  const cell = (row: TableRow, field: TableField): unknown => {
    const value = specValue(row.cells[field.id] === undefined ? undefined : fieldValueIn(row, field), field, people);
    const { b, i, s, c, bg, a } = row.st?.[field.id] ?? {};
    const look = { ...(b && { bold: true }), ...(i && { italic: true }), ...(s && { strike: true }) };
    const colors = { ...(c && { color: c }), ...(bg && { fill: bg }), ...(a && { align: a }) };
    // A record appears just where the cell has a look: a bold 5 becomes { value: 5, bold: true },
    // a plain one stays 5.
    return Object.keys({ ...look, ...colors }).length > 0 ? { value, ...look, ...colors } : value;
  };
  // Runs parallel to the rows, with '' for a row without colour. If no row has one, this is false,
  // and spreading it adds no key.
  const fills = rows.some(({ fill }) => fill) && { fills: rows.map(({ fill = '' }) => fill) };
  return { style: { ...style }, fields, rows: rows.map((row) => cols.map((field) => cell(row, field))), ...fills };
}

/**
 * The key `value` marks a cell with a look. Notes and media are records too, but have no such key,
 * so they pass through whole as the value.
 */
export function cellFromSpec(given: unknown): { readonly value: unknown; readonly style?: TableCellStyle } {
  if (!isRecord(given) || !('value' in given)) return { value: given };
  const { value, bold, italic, strike, color, fill, align } = given;
  const isColor = (each: unknown): each is string => typeof each === 'string' && hex.test(each);
  const style: TableCellStyle = {
    ...(Boolean(bold) && { b: 1 }),
    ...(Boolean(italic) && { i: 1 }),
    ...(Boolean(strike) && { s: 1 }),
    ...(isColor(color) && { c: color }),
    ...(isColor(fill) && { bg: fill }),
    ...(cellAligns.includes(align as CellAlign) && { a: align as CellAlign }),
  };
  return Object.keys(style).length > 0 ? { value, style } : { value };
}

/**
 * Lists join with commas, so ['a', 'b'] gives 'a, b'. A record gives '' because String would write
 * '[object Object]' into the cell.
 */
const plain = (value: unknown): string => (Array.isArray(value) ? value.map(plain).join(', ') : isRecord(value) ? '' : String(value ?? ''));

/**
 * Undefined means both nothing given and nothing that fits. Choices can change `field`: `optionId`
 * adds an option for a label that it does not find.
 */
export function valueFromSpec(value: unknown, field: TableField, people: readonly TablePerson[] = []): TableValue | undefined {
  if (value === undefined || value === null || value === '') return undefined;
  const list: readonly unknown[] = Array.isArray(value) ? value : [value];
  switch (field.type) {
    case 'number':
      return typeof value === 'number' ? (Number.isFinite(value) ? value : undefined) : valueFrom(plain(value), field);
    case 'select':
      return optionId(field, plain(list[0]));
    case 'multi': {
      if (!Array.isArray(value)) return valueFrom(plain(value), field);
      // Labels of a list are taken one by one, so one with a comma stays whole, while a single
      // text is split by `valueFrom`. The set is needed because 'Red' and 'red' lead to the same
      // id.
      return unlessEmpty([...new Set(list.flatMap((label) => optionId(field, plain(label)) ?? []))]);
    }
    case 'checkbox':
      // Stricter than `valueFrom`, which ticks the box for whatever is not a no: here 'maybe'
      // leaves it empty. The 1 is checked apart because the words for yes lack it.
      return isYes(plain(value)) || plain(value).trim() === '1' ? true : undefined;
    case 'votes':
    case 'icon':
      return undefined;
    case 'stickies':
      return Array.isArray(value) ? unlessEmpty(list.flatMap(noteFromSpec)) : valueFrom(plain(value), field);
    case 'media': {
      const given = typeof value === 'string' ? splitAt(value, /\s+/) : list;
      return unlessEmpty(given.flatMap((item) => mediaFromSpec(item) ?? []));
    }
    default:
      return valueFrom(plain(value), field, people);
  }
}

/**
 * A note without text yields an empty list, which flatMap drops. An unknown colour falls back to
 * 0; 'Teal' gives 5.
 */
function noteFromSpec(given: unknown): Sticky[] {
  const { text, color } = isRecord(given) ? given : { text: given, color: '' };
  const t = plain(text).trim();
  return t ? [{ id: newId('n'), t, c: colorNames[plain(color).toLowerCase()] ?? 0 }] : [];
}

/** `image` is a file of the project's library. */
export function mediaFromSpec(given: unknown): MediaItem | undefined {
  if (typeof given === 'string') return isOneAddress(given) ? mediaItem(given) : undefined;
  if (!isRecord(given) || typeof given.url !== 'string' || !isOneAddress(given.url)) return undefined;
  const { url, kind, thumb, name } = given;
  const item = mediaItem(url);
  // The answer may correct the kind guessed from the ending of the address. A YouTube item keeps
  // its own, which belongs with its video id.
  if (item.k !== 'youtube' && (kind === 'image' || kind === 'video' || kind === 'file')) item.k = kind;
  if (typeof thumb === 'string' && isOneAddress(thumb)) item.th = thumb;
  if (typeof name === 'string' && name) item.n = cutText(name, 120);
  // Takes a bare file name such as plan-1.png; one with a slash or a leading dot is ignored.
  if (typeof given.image === 'string' && /^[\w-][\w.-]*$/.test(given.image)) item.img = given.image;
  return item;
}

interface Writing {
  readonly people?: readonly TablePerson[] | undefined;
  /** What already stands in the cell stays. */
  readonly onlyEmpty?: boolean | undefined;
}

/** Writes a value of the AI's table description into a cell. False where nothing was written. */
export function setCellFromSpec(row: TableRow, field: TableField, given: unknown, { onlyEmpty = false, people }: Writing = {}): boolean {
  // Checked before the value is read, since reading could already add options to the field for a
  // cell that stays as it is.
  if (onlyEmpty && !isEmpty(row.cells[field.id])) return false;
  const { value, style } = cellFromSpec(given);
  const next = valueFromSpec(value, field, people);
  // A blank or unfit value does not clear the cell: its old value and look both stay.
  if (isEmpty(next)) return false;
  setValue(row, field.id, next);
  if (!style) return true;
  // The old look goes first, so nothing of it remains beside the new one. Without a new look, the
  // method has returned above and leaves the old one alone.
  delete row.st?.[field.id];
  setCellStyle(row, field.id, style);
  return true;
}

/** What the AI has answered; nothing where it is no table. */
export function readSpec(given: unknown): TableSpec | undefined {
  let answer = given;
  if (typeof given === 'string')
    try {
      answer = JSON.parse(given);
    } catch {
      return undefined;
    }
  if (!isRecord(answer) || !Array.isArray(answer.fields)) return undefined;
  const fields = answer.fields.map((field): FieldSpec => {
    // A field may be given as its bare name: 'Status' is read as { name: 'Status' }.
    const known: Record<string, unknown> = isRecord(field) ? field : { name: field };
    return { ...known, name: plain(known.name).trim() };
  });
  // Brings the forms of a row into one list. With fields Task and Done, ['A', true], { cells:
  // ['A', true] } and { Task: 'A', Done: true } all become ['A', true]. A lone 'A' becomes the
  // first cell, and a name that the record lacks leaves undefined in its place.
  const rows = (Array.isArray(answer.rows) ? answer.rows : []).map((row) => {
    if (Array.isArray(row)) return row;
    const cells = isRecord(row) && isRecord(row.cells) ? row.cells : row;
    if (isRecord(row) && Array.isArray(row.cells)) return row.cells;
    return isRecord(cells) ? fields.map(({ name }) => cells[name]) : [cells];
  });
  const fills = Array.isArray(answer.fills) && { fills: answer.fills.map(plain) };
  return { ...(isRecord(answer.style) && { style: answer.style as Partial<TableStyle> }), fields, rows, ...fills };
}

/**
 * `index` is the position that `map` hands over in `tableFromSpec`; a third column without a name
 * becomes 'Field 3'.
 */
export function fieldFromSpec({ name, type = 'text', width, options, ...more }: FieldSpec, index = 0): TableField {
  const field = newField(tableFieldTypes.includes(type) ? type : 'text', name || `Field ${index + 1}`);
  for (const option of Array.isArray(options) ? options : []) if (field.options) optionId(field, plain(option));
  // Other keys of the answer, such as an `id`, must not overwrite what `newField` has set.
  const known = Object.entries(more).filter(([key]) => /^(?:summary|format|date|align|size|limit)$/.test(key));
  // Zero, negative or unreadable widths keep the one from `newField`; small ones are raised to
  // `smallestWidth`.
  return { ...field, ...Object.fromEntries(known), ...(Number(width) > 0 && { w: Math.max(smallestWidth, Number(width)) }) };
}

export function tableFromSpec({ style, fields, rows }: TableSpec, people: readonly TablePerson[] = []): BoardTable {
  const cols = fields.map(fieldFromSpec);
  const made = rows.map((cells) => {
    const row: TableRow = { id: newId('r'), cells: {} };
    // All rows share the same field objects, so an option made for one row is found again by the
    // next. Cells beyond the last column are ignored, and short rows leave theirs empty.
    for (const [index, field] of cols.entries()) setCellFromSpec(row, field, cells[index], { people });
    return row;
  });
  return readBoardTable({ v: 1, cols, rows: made, style: { ...plainStyle, ...style } });
}

/** Whether a text that the AI writes into such a field is kept. A name always is: who works on the board, only a window knows. */
export const isKeptIn = (field: FieldSpec, text: string): boolean =>
  !text.trim() || /^(?:person|checkbox)$/.test(field.type ?? '') || valueFromSpec(text, fieldFromSpec(field)) !== undefined;

/** The people whom an answer names though nobody here is called so: no cell can hold them. `present` are the fields that the table has. */
export function strangersIn({ fields, rows }: TableSpec, present: readonly TableField[], people: readonly TablePerson[]): string[] {
  // A column counts as one of people by its own type, or because the table has a person field of
  // exactly that name, even if the answer leaves the type out.
  const isOfPeople = ({ name, type }: FieldSpec) =>
    type === 'person' || present.some((each) => each.type === 'person' && each.name === name);
  const field = newField('person', '');
  const named = fields.flatMap((each, index) => (isOfPeople(each) ? rows.map((row) => plain(cellFromSpec(row[index]).value).trim()) : []));
  // Uses the same lookup as writing a cell, so a user name or a first name in other case is no
  // stranger.
  return [...new Set(named)].filter((name) => name && valueFromSpec(name, field, people) === undefined);
}

/** New columns of people that name somebody who is not there hold texts instead: no name is lost. */
export const withAllNames = ({ fields, rows }: TableSpec, present: readonly TableField[], people: readonly TablePerson[]): FieldSpec[] =>
  fields.map((field, index) => {
    const isNew = !present.some(({ type, name }) => type === 'person' && name === field.name);
    // A table of this one column, so that a stranger elsewhere does not turn it into text.
    const column = { fields: [field], rows: rows.map((row) => [row[index]]) };
    return isNew && strangersIn(column, [], people).length > 0 ? { ...field, type: 'text' } : field;
  });

/** Which column of an answer is for a field; -1 for none. */
export function replyField({ fields }: Pick<TableSpec, 'fields'>, field: TableField, table?: BoardTable): number {
  // Tries the name first, without regard to case or outer spaces. A single column is then taken
  // whatever it is called, and position decides last, when the answer has as many columns as the
  // table.
  const named = fields.findIndex(({ name }) => name.trim().toLowerCase() === field.name.trim().toLowerCase());
  if (named >= 0) return named;
  if (fields.length === 1) return 0;
  return table && fields.length === table.cols.length ? table.cols.findIndex(({ id }) => id === field.id) : -1;
}
