import { isRecord } from '../plain-data.ts';
import { type Changes, type DocumentForm, encodedJSON } from './document.ts';
import { type Place, parseCellId } from './spreadsheet/cells.ts';
import {
  type CellFormat,
  type CellValue,
  cellFormats,
  convertValueBetweenFormats,
  type FormatOptions,
  isFormula,
} from './spreadsheet/formats.ts';
import { type Axis, insertLines, moveLines, type NamedSheet, nameLines, placeLines, removeLines } from './spreadsheet/lines.ts';

export type { Axis } from './spreadsheet/lines.ts';

export interface CellStyle {
  fontWeight?: string;
  fontStyle?: string;
  textDecoration?: string;
  color?: string;
  backgroundColor?: string;
  textAlign?: string;
  textWrap?: boolean;
}

/** By the ids of cells, such as "AB12". */
type OfCells<Value> = Record<string, Value>;

/** In the order in which it is stored. */
export interface Sheet {
  /** What each cell holds that was ever written in; of a formula its text. */
  data: OfCells<CellValue>;
  /** Of the cells in `data` those that begin with "=". It follows from them. */
  formulas: OfCells<string>;
  rows: number;
  cols: number;
  /** In pixels, by the index of the column or row. */
  columnWidths: Record<string, number>;
  rowHeights: Record<string, number>;
  formatting: OfCells<CellStyle>;
  cellFormats: OfCells<CellFormat>;
  cellFormatOptions: OfCells<FormatOptions>;
  cellFormatContext: OfCells<object>;
  /** The lasting names of rows and columns, once some were inserted, deleted or moved: changes of several people are merged by them. */
  lines?: Partial<Record<Axis, string>>;
}

export const [firstRows, firstColumns] = [10, 8];
/** Beyond this a sheet would bring a window to a stop. */
export const mostLines: Readonly<Record<Axis, number>> = { rows: 10_000, cols: 702 };

/** A text that cannot be read holds an empty sheet. */
export const sheetForm: DocumentForm = {
  read(text) {
    try {
      return encodedJSON.read(text);
    } catch {
      return {};
    }
  },
  write: (sheet) => encodedJSON.write({ ...(sheet as Sheet), formulas: formulasIn((sheet as Sheet).data) }),
};

/** Whatever it lacks is empty. Where `data` and `formulas` differ, `data` holds. */
export function readSheet(value: unknown): Sheet {
  const { data, formulas, rows, cols, columnWidths, rowHeights, formatting, ...rest } = Object(value);
  const values = { ...textsIn(formulas), ...valuesIn(data) };
  const { cellFormats: formats, cellFormatOptions, cellFormatContext, ...unknown } = rest;
  const end = endOf(values);
  return {
    data: values,
    formulas: formulasIn(values),
    rows: countOf(rows, firstRows, end.row + 1, mostLines.rows),
    cols: countOf(cols, firstColumns, end.col + 1, mostLines.cols),
    columnWidths: entriesOf(columnWidths, isSize),
    rowHeights: entriesOf(rowHeights, isSize),
    formatting: entriesOf(formatting, isRecord) as OfCells<CellStyle>,
    cellFormats: entriesOf(formats, (format) => cellFormats.includes(format as CellFormat)) as OfCells<CellFormat>,
    cellFormatOptions: entriesOf(cellFormatOptions, isRecord),
    cellFormatContext: entriesOf(cellFormatContext, isRecord),
    ...unknown,
  };
}

const formulasIn = (data: OfCells<CellValue>): OfCells<string> =>
  Object.fromEntries(Object.entries(data).filter((entry): entry is [string, string] => isFormula(entry[1])));

/** The last row and column in which something stands; -1 where nothing does. */
export function endOf(data: OfCells<CellValue>): Place {
  const places = Object.entries(data).flatMap(([id, value]) => (value === '' ? [] : (parseCellId(id) ?? [])));
  return places.reduce((end, { row, col }) => ({ row: Math.max(end.row, row), col: Math.max(end.col, col) }), { row: -1, col: -1 });
}

const isSize = (value: unknown) => typeof value === 'number' && value > 0 && value < 5000;

function entriesOf<Value>(value: unknown, isFit: (value: unknown) => boolean): Record<string, Value> {
  return isRecord(value) ? (Object.fromEntries(Object.entries(value).filter(([, entry]) => isFit(entry))) as Record<string, Value>) : {};
}

const valuesIn = (data: unknown) => entriesOf<CellValue>(data, (value) => typeof value === 'string' || typeof value === 'number');
const textsIn = (formulas: unknown) => entriesOf<string>(formulas, isFormula);

function countOf(value: unknown, first: number, needed: number, most: number): number {
  const count = Math.floor(Number(value));
  return Math.min(most, Math.max(count > 0 ? count : first, needed));
}

type OnCells = { readonly cells: readonly string[] };
type OnLines = { readonly axis: Axis; readonly at: number; readonly count?: number };

/** What can be done to a sheet. Cells are named as they lie in it at that moment. */
export const changes = {
  /** What somebody writes. The sheet grows where it has to. */
  setcells(sheet: Sheet, { values }: { readonly values: OfCells<CellValue> }): void {
    const end = endOf(values);
    for (const [axis, line] of [
      ['rows', end.row],
      ['cols', end.col],
    ] as const)
      if (line >= sheet[axis]) changes.insertlines(sheet, { axis, at: sheet[axis], count: line + 1 - sheet[axis] });
    for (const [id, value] of Object.entries(values)) if (isIn(sheet, id)) sheet.data[id] = value;
  },
  /** Their formats stay. */
  clearcells(sheet: Sheet, { cells }: OnCells): void {
    for (const id of cells) if (id in sheet.data) sheet.data[id] = '';
  },

  /** All become bold when at most half of them are; else none is. */
  toggleBold: (sheet: Sheet, { cells }: OnCells): void =>
    setStyle(sheet, cells, { fontWeight: isMost(cells, (id) => isBold(sheet.formatting[id])) ? 'normal' : 'bold' }),
  toggleItalic: (sheet: Sheet, { cells }: OnCells): void =>
    setStyle(sheet, cells, { fontStyle: isMost(cells, (id) => sheet.formatting[id]?.fontStyle === 'italic') ? 'normal' : 'italic' }),
  /** Each cell for itself. */
  toggleUnderline(sheet: Sheet, { cells }: OnCells): void {
    for (const id of cells) setStyle(sheet, [id], { textDecoration: isUnderlined(sheet.formatting[id]) ? 'none' : 'underline' });
  },
  setFontColor: (sheet: Sheet, { cells, color }: OnCells & { readonly color: string }): void => setStyle(sheet, cells, { color }),
  setBgColor: (sheet: Sheet, { cells, color }: OnCells & { readonly color: string }): void =>
    setStyle(sheet, cells, { backgroundColor: color }),
  setTextAlign: (sheet: Sheet, { cells, align }: OnCells & { readonly align: 'left' | 'center' | 'right' }): void =>
    setStyle(sheet, cells, { textAlign: align }),
  /** Long texts go on in further lines, and their rows are as high as that needs. */
  setTextWrap(sheet: Sheet, { cells, wraps }: OnCells & { readonly wraps: boolean }): void {
    setStyle(sheet, cells, { textWrap: wraps });
    freeHeights(sheet, cells);
  },
  clearFormat(sheet: Sheet, { cells }: OnCells): void {
    freeHeights(sheet, cells);
    for (const id of cells) for (const name of ['formatting', 'cellFormats', 'cellFormatOptions'] as const) delete sheet[name][id];
  },
  setCellFormat(
    sheet: Sheet,
    { cells, format, options = {} }: OnCells & { readonly format: CellFormat; readonly options?: FormatOptions },
  ): void {
    for (const id of cells) {
      const previousFormat = sheet.cellFormats[id] ?? 'text';
      const value = sheet.data[id] ?? '';
      sheet.cellFormatContext[id] = { wasEmpty: value === '', previousFormat, formatChangeTimestamp: Date.now() };
      if (value !== '' && format !== previousFormat) sheet.data[id] = convertValueBetweenFormats(value, previousFormat, format);
      sheet.cellFormats[id] = format;
      sheet.cellFormatOptions[id] = options;
    }
  },

  /** Rows or columns, empty, before the one at `at`. What others write meanwhile stays in its row. */
  insertlines: (sheet: Sheet, { axis, at, count = 1 }: OnLines): void =>
    rearrange(sheet, (named) => insertLines(named, axis, at, Math.min(count, mostLines[axis] - sheet[axis]))),
  /** With all that stands in them. One row and one column always stay. */
  deletelines: (sheet: Sheet, { axis, at, count = 1 }: OnLines): void =>
    rearrange(sheet, (named) => removeLines(named, axis, at, Math.min(count, sheet[axis] - 1))),
  /** To where `to` lies now. */
  movelines: (sheet: Sheet, { axis, at, count = 1, to }: OnLines & { readonly to: number }): void =>
    rearrange(sheet, (named) => moveLines(named, axis, at, count, to)),
  setsizes(sheet: Sheet, { axis, lines, size }: { readonly axis: Axis; readonly lines: readonly number[]; readonly size: number }): void {
    const sizes = axis === 'rows' ? sheet.rowHeights : sheet.columnWidths;
    for (const line of lines) if (line < sheet[axis]) sizes[line] = Math.round(size);
  },
} satisfies Changes<Sheet>;

function rearrange(sheet: Sheet, change: (named: NamedSheet) => NamedSheet): void {
  Object.assign(sheet, placeLines(change(nameLines(sheet))));
}

const isIn = ({ rows, cols }: Sheet, id: string) => {
  const place = parseCellId(id);
  return place !== undefined && place.row < rows && place.col < cols;
};

function setStyle({ formatting }: Sheet, cells: readonly string[], style: CellStyle): void {
  for (const id of cells) formatting[id] = { ...formatting[id], ...style };
}

const isMost = (cells: readonly string[], isSet: (id: string) => boolean) => cells.filter(isSet).length > cells.length / 2;

/** What a sheet is made of by the AI or by a text that somebody pastes. */
export type SheetSeed = Pick<Sheet, 'data' | 'rows' | 'cols'> &
  Partial<Pick<Sheet, 'formulas' | 'formatting' | 'cellFormats' | 'cellFormatOptions'>>;

export const isSheetSeed = (value: unknown): value is SheetSeed =>
  isRecord(value) && isRecord(value.data) && Number(value.rows) > 0 && Number(value.cols) > 0;

/** All that is stored of it, in this order. A cell that it names among its formulas holds the formula. */
export const fromSeed = ({ data, formulas, formatting, cellFormats, cellFormatOptions, rows, cols }: SheetSeed): object => ({
  data: { ...data, ...formulas },
  formulas: formulas || {},
  formatting: formatting || {},
  cellFormats: cellFormats || {},
  cellFormatOptions: cellFormatOptions || {},
  rows,
  cols,
});

export const emptySheet = (): Sheet => readSheet({});

export const isBold = ({ fontWeight = '' }: CellStyle = {}): boolean => fontWeight === 'bold' || Number(fontWeight) >= 700;
export const isUnderlined = ({ textDecoration = '' }: CellStyle = {}): boolean => textDecoration.includes('underline');

/** The heights that somebody has given these rows give way to what their texts need. */
function freeHeights({ rowHeights }: Sheet, cells: readonly string[]): void {
  for (const id of cells) delete rowHeights[parseCellId(id)?.row ?? ''];
}
