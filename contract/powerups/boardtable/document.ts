import { noteColours } from '../../note-colours.ts';
import { isRecord, parsedJSON } from '../../plain-data.ts';
import type { DocumentForm } from '../document.ts';
import { giveIds, tidyTexts } from '../planning.ts';

export const tableFieldTypes = [
  'text',
  'number',
  'select',
  'multi',
  'date',
  'checkbox',
  'person',
  'url',
  'votes',
  'stickies',
  'media',
  'icon',
] as unknown as readonly TableFieldType[];

export type TableFieldType =
  'text' | 'number' | 'select' | 'multi' | 'date' | 'checkbox' | 'person' | 'url' | 'votes' | 'stickies' | 'media' | 'icon';

export type CellAlign = 'left' | 'center' | 'right';
export const cellAligns: readonly CellAlign[] = ['left', 'center', 'right'];

export interface FieldOption {
  id: string;
  /** What it is called. */
  l: string;
  /** The index of the tone. */
  t: number;
}

export interface NumberFormat {
  style?: 'currency' | 'percent' | undefined;
  decimals?: number | undefined;
  /** False leaves out the marks between the thousands. */
  sep?: boolean | undefined;
  suffix?: string | undefined;
  currency?: string | undefined;
}

export type FieldSummary = 'sum' | 'average' | 'min' | 'max' | 'none';
export type PictureSize = 's' | 'm' | 'l';
export type DateFormat = 'short' | 'long' | 'weekday' | 'iso';

export interface TableField {
  id: string;
  name: string;
  type: TableFieldType;
  /** The width in pixels. */
  w: number;
  options?: FieldOption[];
  summary?: FieldSummary;
  format?: NumberFormat;
  /** How a date shows. */
  date?: DateFormat;
  align?: CellAlign;
  size?: PictureSize;
  /** How many votes one user may give in it; none or 0 for any number. */
  limit?: number;
}

export interface Sticky {
  id: string;
  /** The text. */
  t: string;
  /** The index of the colour among those of notes. */
  c: number;
  /** A colour of its own. */
  col?: string;
}

export interface MediaItem {
  /** The kind. */
  k: 'image' | 'video' | 'file' | 'youtube';
  /** The address. */
  u: string;
  /** The id of the video on YouTube. */
  yt?: string;
  /** The name. */
  n?: string;
  /** The address of a small picture of it. */
  th?: string;
  /** The id of a file in the project's library. */
  img?: string;
}

/** An empty cell has none. A vote is the name of its user, a choice the id of an option. */
export type TableValue = string | number | true | string[] | Sticky[] | MediaItem[];

/** How one cell looks. */
export interface TableCellStyle {
  b?: 1 | true;
  i?: 1 | true;
  s?: 1 | true;
  /** The colour of its text. */
  c?: string;
  bg?: string;
  a?: CellAlign;
}

export interface TableRow {
  id: string;
  cells: Record<string, TableValue>;
  st?: Record<string, TableCellStyle>;
  fill?: string;
}

export type TableTheme = 'clean' | 'soft' | 'bold' | 'ink' | 'plain';
export type Borders = 'rows' | 'grid' | 'none';

export interface TableStyle {
  theme: TableTheme;
  /** A colour for the names of the fields. */
  header: string | null;
  /** Every second row is tinted. */
  band: boolean;
  borders: Borders;
  dense: boolean;
  /** The table keeps its size, and its rows scroll. */
  scroll?: boolean;
}

export interface BoardTable {
  v: 1;
  cols: TableField[];
  rows: TableRow[];
  style: TableStyle;
}

export const newWidth = 160;
export const smallestWidth = 60;
/** A column of more different texts is no choice. */
export const mostOptions = 12;

export const tableThemes: readonly TableTheme[] = ['clean', 'soft', 'bold', 'ink', 'plain'];

/** How many tones the options take, one after the other. */
export const toneCount = 10;

/** The colours of the notes in a cell; cells are filled with them too. */
export const noteColors: readonly string[] = Object.values(noteColours);
export const noteNames: readonly string[] = Object.keys(noteColours).map((name) => name[0]?.toUpperCase() + name.slice(1));

export const textColors: readonly string[] = [
  ...['#1f2733', '#5b6675', '#c62f3c', '#c2570c', '#8a6a00', '#2c7a3f', '#0f766e', '#1d5fc4', '#6d3fc4', '#b5307f'],
];

/** Short, and unlike all others: what several people add at once is told apart by it. */
export const newId = (prefix: 'c' | 'r' | 'o' | 'n' | 'op'): string => prefix + crypto.randomUUID().replaceAll('-', '').slice(0, 10);

export const plainStyle: TableStyle = { theme: 'clean', header: null, band: false, borders: 'rows', dense: false };

const firstFields = (): TableField[] =>
  ['Name', 'Description', 'Notes'].map((name) => ({ id: newId('c'), name, type: 'text', w: newWidth }));

export const newTable = (): BoardTable => ({
  v: 1,
  cols: firstFields(),
  rows: Array.from({ length: 3 }, () => ({ id: newId('r'), cells: {} })),
  style: { ...plainStyle },
});

export const isEmpty = (value: unknown): boolean =>
  value === undefined || value === null || value === '' || value === false || (Array.isArray(value) && value.length === 0);

/** What cells of a type hold; a value of another form cannot be shown. */
const forms: Readonly<Record<TableFieldType, (value: unknown) => boolean>> = {
  text: isText,
  url: isText,
  date: isText,
  person: isText,
  select: isText,
  icon: isText,
  number: (value) => typeof value === 'number' && Number.isFinite(value),
  checkbox: (value) => value === true,
  multi: isListOf(isText),
  votes: isListOf(isText),
  stickies: isListOf(isRecord),
  media: isListOf(isRecord),
};

function isText(value: unknown): boolean {
  return typeof value === 'string';
}

function isListOf(isItem: (item: unknown) => boolean): (value: unknown) => boolean {
  return (value) => Array.isArray(value) && value.every(isItem);
}

/** The cell as its field can show it. */
export function fieldValueIn({ cells }: TableRow, { id, type }: Pick<TableField, 'id' | 'type'>): TableValue | undefined {
  const value = Object.hasOwn(cells, id) ? cells[id] : undefined;
  return !isEmpty(value) && forms[type](value) ? value : undefined;
}

/** Repairs whatever is stored: a table is never refused. Whoever reads the same text finds the same ids. */
export function readBoardTable(stored: unknown): BoardTable {
  const value = isRecord(stored) ? stored : { rows: blankRows() };
  const given = Array.isArray(value.cols) ? value.cols.filter(isRecord) : [];
  const cols = given.length > 0 ? given : (repairedFields() as unknown as Record<string, unknown>[]);
  const rows = Array.isArray(value.rows) ? value.rows.filter(isRecord) : [];
  giveIds(cols, 'c');
  giveIds(rows, 'r');
  for (const col of cols) tidyField(col);
  for (const row of rows) {
    if (!isRecord(row.cells)) row.cells = {};
    if (row.st !== undefined && !(isRecord(row.st) && Object.values(row.st).every(isRecord))) delete row.st;
    tidyTexts(row, 'fill');
    for (const { id, type } of cols as unknown as TableField[]) {
      const value = (row.cells as TableRow['cells'])[id];
      if (type === 'stickies' && forms.stickies(value)) giveIds(value as unknown as Record<string, unknown>[], 'n');
    }
  }
  const style = isRecord(value.style) ? value.style : {};
  const theme = tableThemes.includes(style.theme as TableTheme) ? style.theme : 'clean';
  return { v: 1, ...value, cols, rows, style: { ...style, theme, borders: style.borders ?? 'rows' } } as unknown as BoardTable;
}

const repairedFields = () => firstFields().map((field, index) => ({ ...field, id: `c-${index + 1}` }));
const blankRows = () => Array.from({ length: 3 }, () => ({ cells: {} }));

function tidyField(field: Record<string, unknown>): void {
  tidyTexts(field, 'name');
  field.name ??= '';
  if (!tableFieldTypes.includes(field.type as TableFieldType)) field.type = 'text';
  const width = Number.parseFloat(String(field.w));
  field.w = Math.max(smallestWidth, width || newWidth);
  if (field.options === undefined && field.type !== 'select' && field.type !== 'multi') return;
  const options = Array.isArray(field.options) ? field.options.filter(isRecord) : [];
  giveIds(options, 'o');
  for (const option of options) {
    tidyTexts(option, 'l');
    option.l ??= '';
  }
  field.options = options;
}

/** What is no JSON is read as a new table. */
export const tableForm: DocumentForm = {
  read: parsedJSON,
  write: (document) => JSON.stringify(document),
};

export const findField = ({ cols }: BoardTable, fieldId: string | undefined): TableField | undefined =>
  cols.find(({ id }) => id === fieldId);
export const findRow = ({ rows }: BoardTable, rowId: string | undefined): TableRow | undefined => rows.find(({ id }) => id === rowId);
export const findOption = ({ options = [] }: TableField, optionId: unknown): FieldOption | undefined =>
  options.find(({ id }) => id === optionId);

/** The colour that a note of a cell shows. */
export const noteColor = ({ c, col }: Pick<Sticky, 'c' | 'col'>): string =>
  col || (noteColors[c % noteColors.length] ?? (noteColors[0] as string));

export const fieldAlign = ({ align, type }: TableField): CellAlign => align ?? (type === 'number' ? 'right' : 'left');

/** Sets the value of a cell. An empty value, and a style without anything in it, leaves nothing behind. */
export function setValue(row: TableRow, fieldId: string, value: TableValue | null | undefined): void {
  if (isEmpty(value)) delete row.cells[fieldId];
  else row.cells[fieldId] = value as TableValue;
}

export function setCellStyle(row: TableRow, fieldId: string, style: TableCellStyle): void {
  const kept = Object.entries({ ...row.st?.[fieldId], ...style }).filter(([, value]) => !isEmpty(value));
  const all = { ...row.st, [fieldId]: Object.fromEntries(kept) };
  if (kept.length === 0) delete all[fieldId];
  if (Object.keys(all).length > 0) row.st = all;
  else delete row.st;
}
