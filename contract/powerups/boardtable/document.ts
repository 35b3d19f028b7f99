import { noteColours } from '../../note-colours.ts';
import { isRecord, parsedJSON } from '../../plain-data.ts';
import type { DocumentForm } from '../document.ts';
import { giveIds, tidyTexts } from '../planning.ts';

export const fieldTypes = [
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
] as unknown as readonly FieldType[];

export type FieldType =
  'text' | 'number' | 'select' | 'multi' | 'date' | 'checkbox' | 'person' | 'url' | 'votes' | 'stickies' | 'media' | 'icon';

export type Align = 'left' | 'center' | 'right';
export const aligns: readonly Align[] = ['left', 'center', 'right'];

export interface Option {
  id: string;
  /** What it is called. */
  l: string;
  /** Its place among the tones. */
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

export type Summary = 'sum' | 'average' | 'min' | 'max' | 'none';
export type PictureSize = 's' | 'm' | 'l';
export type DateFormat = 'short' | 'long' | 'weekday' | 'iso';

export interface Field {
  id: string;
  name: string;
  type: FieldType;
  /** Its width. */
  w: number;
  options?: Option[];
  summary?: Summary;
  format?: NumberFormat;
  /** How a date shows. */
  date?: DateFormat;
  align?: Align;
  size?: PictureSize;
  /** How many votes one user may give in it; none or 0 for any number. */
  limit?: number;
}

export interface Sticky {
  id: string;
  /** Its text. */
  t: string;
  /** Its place among the colours of notes. */
  c: number;
  /** A colour of its own. */
  col?: string;
}

export interface MediaItem {
  /** Its kind. */
  k: 'image' | 'video' | 'file' | 'youtube';
  /** Its address. */
  u: string;
  /** The id of the video on YouTube. */
  yt?: string;
  /** Its name. */
  n?: string;
  /** The address of a small picture of it. */
  th?: string;
  /** The id of a file in the project's library. */
  img?: string;
}

/** An empty cell has none. A vote is the name of its user, a choice the id of an option. */
export type Value = string | number | true | string[] | Sticky[] | MediaItem[];

/** How one cell looks. */
export interface CellStyle {
  b?: 1 | true;
  i?: 1 | true;
  s?: 1 | true;
  /** The colour of its text. */
  c?: string;
  bg?: string;
  a?: Align;
}

export interface Row {
  id: string;
  cells: Record<string, Value>;
  st?: Record<string, CellStyle>;
  fill?: string;
}

export type Theme = 'clean' | 'soft' | 'bold' | 'ink' | 'plain';
export type Borders = 'rows' | 'grid' | 'none';

export interface TableStyle {
  theme: Theme;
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
  cols: Field[];
  rows: Row[];
  style: TableStyle;
}

export const newWidth = 160;
export const smallestWidth = 60;
/** A column of more different texts is no choice. */
export const mostOptions = 12;

export const themes: readonly Theme[] = ['clean', 'soft', 'bold', 'ink', 'plain'];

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

const firstFields = (): Field[] => ['Name', 'Description', 'Notes'].map((name) => ({ id: newId('c'), name, type: 'text', w: newWidth }));

export const newTable = (): BoardTable => ({
  v: 1,
  cols: firstFields(),
  rows: Array.from({ length: 3 }, () => ({ id: newId('r'), cells: {} })),
  style: { ...plainStyle },
});

export const isEmpty = (value: unknown): boolean =>
  value === undefined || value === null || value === '' || value === false || (Array.isArray(value) && value.length === 0);

/** What cells of a type hold; a value of another form cannot be shown. */
const forms: Readonly<Record<FieldType, (value: unknown) => boolean>> = {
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
export function valueIn({ cells }: Row, { id, type }: Pick<Field, 'id' | 'type'>): Value | undefined {
  const value = Object.hasOwn(cells, id) ? cells[id] : undefined;
  return !isEmpty(value) && forms[type](value) ? value : undefined;
}

/** Repairs whatever is stored: a table is never refused. Whoever reads the same text finds the same ids. */
export function readTable(stored: unknown): BoardTable {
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
    for (const { id, type } of cols as unknown as Field[]) {
      const value = (row.cells as Row['cells'])[id];
      if (type === 'stickies' && forms.stickies(value)) giveIds(value as unknown as Record<string, unknown>[], 'n');
    }
  }
  const style = isRecord(value.style) ? value.style : {};
  const theme = themes.includes(style.theme as Theme) ? style.theme : 'clean';
  return { v: 1, ...value, cols, rows, style: { ...style, theme, borders: style.borders ?? 'rows' } } as unknown as BoardTable;
}

const repairedFields = () => firstFields().map((field, index) => ({ ...field, id: `c-${index + 1}` }));
const blankRows = () => Array.from({ length: 3 }, () => ({ cells: {} }));

function tidyField(field: Record<string, unknown>): void {
  tidyTexts(field, 'name');
  field.name ??= '';
  if (!fieldTypes.includes(field.type as FieldType)) field.type = 'text';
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

export const findField = ({ cols }: BoardTable, fieldId: string | undefined): Field | undefined => cols.find(({ id }) => id === fieldId);
export const findRow = ({ rows }: BoardTable, rowId: string | undefined): Row | undefined => rows.find(({ id }) => id === rowId);
export const findOption = ({ options = [] }: Field, optionId: unknown): Option | undefined => options.find(({ id }) => id === optionId);

/** The colour that a note of a cell shows. */
export const noteColor = ({ c, col }: Pick<Sticky, 'c' | 'col'>): string =>
  col || (noteColors[c % noteColors.length] ?? (noteColors[0] as string));

export const alignOf = ({ align, type }: Field): Align => align ?? (type === 'number' ? 'right' : 'left');

/** Sets the value of a cell. An empty value, and a style without anything in it, leaves nothing behind. */
export function setValue(row: Row, fieldId: string, value: Value | null | undefined): void {
  if (isEmpty(value)) delete row.cells[fieldId];
  else row.cells[fieldId] = value as Value;
}

export function setCellStyle(row: Row, fieldId: string, style: CellStyle): void {
  const kept = Object.entries({ ...row.st?.[fieldId], ...style }).filter(([, value]) => !isEmpty(value));
  const all = { ...row.st, [fieldId]: Object.fromEntries(kept) };
  if (kept.length === 0) delete all[fieldId];
  if (Object.keys(all).length > 0) row.st = all;
  else delete row.st;
}
