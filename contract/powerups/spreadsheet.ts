import { customsOf } from '../locale.ts';
import { isoDay, parseMoment } from '../moments.ts';
import { isRecord } from '../plain-data.ts';
import { type DocumentChanges, type DocumentForm, encodedJSON } from './document.ts';
import { type CellPlace, getCellRange, parseCellId } from './spreadsheet/cells.ts';
import {
  type CellFormat,
  type CellValue,
  cellFormats,
  convertValueBetweenFormats,
  type FormatOptions,
  isAmount,
  isFormula,
  readDate,
} from './spreadsheet/formats.ts';
import {
  carryCells,
  growLines,
  insertLines,
  listCells,
  moveLines,
  type NamedSheet,
  nameLines,
  placeKeys,
  placeLines,
  removeLines,
  type SheetAxis,
} from './spreadsheet/lines.ts';

export type { SheetAxis } from './spreadsheet/lines.ts';

import { shiftReferences } from './spreadsheet/references.ts';

export interface SheetCellStyle {
  fontWeight?: string;
  fontStyle?: string;
  textDecoration?: string;
  color?: string;
  backgroundColor?: string;
  textAlign?: string;
  textWrap?: boolean;
}

/** Values by the ids of cells, such as "AB12". */
type OfCells<Value> = Record<string, Value>;

/** A sheet, with its fields in the order in which they are stored. */
export interface Worksheet {
  /** What each cell holds that was ever written in; of a formula its text. */
  data: OfCells<CellValue>;
  /** The formulas among `data`, which are the texts that begin with "=". */
  formulas: OfCells<string>;
  rows: number;
  cols: number;
  /** In pixels, by the index of the column or row. */
  columnWidths: Record<string, number>;
  rowHeights: Record<string, number>;
  formatting: OfCells<SheetCellStyle>;
  cellFormats: OfCells<CellFormat>;
  cellFormatOptions: OfCells<FormatOptions>;
  cellFormatContext: OfCells<object>;
  /** The lasting names of rows and columns, once some were inserted, deleted or moved: changes of several people are merged by them. */
  lines?: Partial<Record<SheetAxis, string>>;
}

export const [firstRows, firstColumns] = [10, 8];
/** Beyond these a sheet would bring a window to a stop. */
export const mostCells = 1_000_000;
export const mostLines: Readonly<Record<SheetAxis, number>> = { rows: 50_000, cols: 702 };

/** A text that cannot be read holds an empty sheet. */
export const sheetForm: DocumentForm = {
  read(text) {
    try {
      return encodedJSON.read(text);
    } catch {
      return {};
    }
  },
  write: (sheet) => encodedJSON.write({ ...(sheet as Worksheet), formulas: formulasIn((sheet as Worksheet).data) }),
};

/** Whatever it lacks is empty. Where `data` and `formulas` differ, `data` holds. */
export function readSheet(value: unknown): Worksheet {
  const { data, formulas, rows, cols, columnWidths, rowHeights, formatting, ...rest } = Object(value);
  const values = valuesIn(data);
  // In the order of the text, so that what is made of it is the same in all windows.
  for (const [id, formula] of Object.entries(textsIn(formulas))) if (!(id in values)) values[id] = formula;
  const { cellFormats: formats, cellFormatOptions, cellFormatContext, lines, ...unknown } = rest;
  const names = entriesOf<string>(lines, (text) => typeof text === 'string');
  const end = endOfContent(values);
  const width = countOf(cols, firstColumns, end.col + 1, mostLines.cols);
  return {
    data: values,
    formulas: formulasIn(values),
    rows: countOf(rows, firstRows, end.row + 1, Math.min(mostLines.rows, Math.floor(mostCells / width))),
    cols: width,
    columnWidths: entriesOf(columnWidths, isSize),
    rowHeights: entriesOf(rowHeights, isSize),
    formatting: entriesOf(formatting, isRecord),
    cellFormats: entriesOf(formats, (format) => cellFormats.includes(format as CellFormat)),
    cellFormatOptions: entriesOf(cellFormatOptions, isRecord),
    cellFormatContext: entriesOf(cellFormatContext, isRecord),
    ...unknown,
    ...((names.rows || names.cols) && { lines: names }),
  };
}

export function formulasIn(data: OfCells<CellValue>): OfCells<string> {
  const formulas: OfCells<string> = {};
  // Of a large sheet, the names alone come three times as fast as with what stands there.
  for (const id of Object.keys(data)) {
    const { [id]: value } = data;
    if (isFormula(value)) formulas[id] = value;
  }
  return formulas;
}

/** The last row and column in which something stands; -1 where nothing does. */
export const endOfContent = (data: OfCells<CellValue>): CellPlace => extentOfCells(data, (value) => value !== '');

/** The last row and column that these cells lie in, also where they are empty, unless only some are `meant`. */
export function extentOfCells<Value>(cells: Readonly<Record<string, Value>>, isMeant = (_value: Value) => true): CellPlace {
  const end = { row: -1, col: -1 };
  for (const [id, value] of Object.entries(cells)) {
    const place = isMeant(value) ? parseCellId(id) : undefined;
    if (place) Object.assign(end, { row: Math.max(end.row, place.row), col: Math.max(end.col, place.col) });
  }
  return end;
}

const isSize = (value: unknown) => typeof value === 'number' && value > 0 && value < 5000;

function entriesOf<Value>(value: unknown, isFit: (value: unknown) => boolean): Record<string, Value> {
  const fit: Record<string, Value> = {};
  // This one name would take the place of what all records have in common.
  if (isRecord(value)) for (const key of Object.keys(value)) if (isFit(value[key]) && key !== '__proto__') fit[key] = value[key] as Value;
  return fit;
}

const valuesIn = (data: unknown) => entriesOf<CellValue>(data, (value) => typeof value === 'string' || typeof value === 'number');
const textsIn = (formulas: unknown) => entriesOf<string>(formulas, isFormula);

function countOf(value: unknown, first: number, needed: number, most: number): number {
  const count = Math.floor(Number(value));
  return Math.min(most, Math.max(count > 0 ? count : first, needed));
}

/** What a copy has of a cell. Without formats it takes those of the place that it comes to. */
export interface CopiedCell {
  readonly data: CellValue;
  readonly formatting?: SheetCellStyle | undefined;
  readonly cellFormats?: CellFormat | undefined;
  readonly cellFormatOptions?: FormatOptions | undefined;
}

interface Pasted {
  readonly at: CellPlace;
  readonly rows: readonly (readonly CopiedCell[])[];
  readonly down?: number;
  readonly across?: number;
  readonly from?: CellPlace;
}

type OnCells = { readonly cells: readonly string[] };
type OnLines = { readonly axis: SheetAxis; readonly at: number; readonly count?: number };

/** What can be done to a sheet. Cells are named as they lie in it at that moment. */
export const spreadsheetChanges = {
  /** What somebody writes. The sheet grows where it has to. */
  setcells(sheet: Worksheet, { values }: { readonly values: OfCells<CellValue> }): void {
    growTo(sheet, endOfContent(values));
    for (const [id, value] of Object.entries(values)) if (isIn(sheet, id)) sheet.data[id] = value;
  },
  /** A block of cells, once or several times side by side. Formulas that come `from` another place name the cells that lie alike. */
  pastecells(sheet: Worksheet, { at, rows, down = 1, across = 1, from }: Pasted): void {
    const width = rows.reduce((most, { length }) => Math.max(most, length), 0);
    const end = { row: at.row + rows.length * down - 1, col: at.col + width * across - 1 };
    growTo(sheet, end);
    for (const [index, id] of getCellRange(at, end).entries()) {
      const [row, col] = [Math.floor(index / (width * across)), index % (width * across)];
      const cell = rows[row % rows.length]?.[col % width];
      if (!cell || !isIn(sheet, id)) continue;
      const way = from && { row: at.row - from.row + row - (row % rows.length), col: at.col - from.col + col - (col % width) };
      sheet.data[id] = way && isFormula(cell.data) ? shiftReferences(cell.data, way) : cell.data;
      for (const name of ['formatting', 'cellFormats', 'cellFormatOptions'] as const) {
        if (cell[name] !== undefined) Object.assign(sheet[name], { [id]: cell[name] });
        else if (name in cell) delete sheet[name][id];
      }
    }
  },
  /** Empties cells, whose formats stay. */
  clearcells(sheet: Worksheet, { cells }: OnCells): void {
    for (const id of cells) if (id in sheet.data) sheet.data[id] = '';
  },

  /** All become bold when at most half of them are; else none is. */
  toggleBold: (sheet: Worksheet, { cells }: OnCells): void =>
    setStyle(sheet, cells, { fontWeight: isMost(cells, (id) => isBold(sheet.formatting[id])) ? 'normal' : 'bold' }),
  toggleItalic: (sheet: Worksheet, { cells }: OnCells): void =>
    setStyle(sheet, cells, { fontStyle: isMost(cells, (id) => sheet.formatting[id]?.fontStyle === 'italic') ? 'normal' : 'italic' }),
  /** Each cell for itself. */
  toggleUnderline(sheet: Worksheet, { cells }: OnCells): void {
    for (const id of cells) setStyle(sheet, [id], { textDecoration: isUnderlined(sheet.formatting[id]) ? 'none' : 'underline' });
  },
  setFontColor: (sheet: Worksheet, { cells, color }: OnCells & { readonly color: string }): void => setStyle(sheet, cells, { color }),
  setBgColor: (sheet: Worksheet, { cells, color }: OnCells & { readonly color: string }): void =>
    setStyle(sheet, cells, { backgroundColor: color }),
  setTextAlign: (sheet: Worksheet, { cells, align }: OnCells & { readonly align: 'left' | 'center' | 'right' }): void =>
    setStyle(sheet, cells, { textAlign: align }),
  /** Long texts go on in further lines, and their rows are as high as that needs. */
  setTextWrap(sheet: Worksheet, { cells, wraps }: OnCells & { readonly wraps: boolean }): void {
    setStyle(sheet, cells, { textWrap: wraps });
    freeHeights(sheet, cells);
  },
  clearFormat(sheet: Worksheet, { cells }: OnCells): void {
    freeHeights(sheet, cells);
    for (const id of cells) keepDay(sheet, id);
    for (const id of cells) for (const name of ['formatting', 'cellFormats'] as const) delete sheet[name][id];
  },
  setCellFormat(
    sheet: Worksheet,
    { cells, format, options = {} }: OnCells & { readonly format: CellFormat; readonly options?: FormatOptions },
  ): void {
    for (const id of cells) {
      const previousFormat = sheet.cellFormats[id] ?? 'text';
      const value = sheet.data[id] ?? '';
      sheet.cellFormatContext[id] = { wasEmpty: value === '', previousFormat, formatChangeTimestamp: Date.now() };
      keepDay(sheet, id, format === 'date' ? options.format : '');
      if (value !== '' && format !== previousFormat)
        sheet.data[id] = convertValueBetweenFormats(sheet.data[id] ?? '', previousFormat, format);
      sheet.cellFormats[id] = format;
      sheet.cellFormatOptions[id] = options;
    }
  },

  /** Rows or columns, empty, before the one at `at`. What others write meanwhile stays in its row. */
  insertlines: (sheet: Worksheet, { axis, at, count = 1 }: OnLines): void =>
    rearrange(sheet, (named) => insertLines(named, axis, at, Math.min(count, mostLines[axis] - sheet[axis]))),
  /** A row below this one, where it is the last. Several people who go on there at once share it. */
  growbelow: (sheet: Worksheet, { row }: Pick<CellPlace, 'row'>): void => growTo(sheet, { row: row + 1, col: 0 }),
  /** Deletes rows or columns with all that stands in them. One of each always stays. */
  deletelines: (sheet: Worksheet, { axis, at, count = 1 }: OnLines): void =>
    rearrange(sheet, (named) => removeLines(named, axis, at, Math.min(count, sheet[axis] - 1))),
  /** Moves lines to where `to` lies now. */
  movelines: (sheet: Worksheet, { axis, at, count = 1, to }: OnLines & { readonly to: number }): void =>
    rearrange(sheet, (named) => moveLines(named, axis, at, count, to)),
  setsizes(
    sheet: Worksheet,
    { axis, lines, size }: { readonly axis: SheetAxis; readonly lines: readonly number[]; readonly size: number },
  ): void {
    const sizes = axis === 'rows' ? sheet.rowHeights : sheet.columnWidths;
    for (const line of lines) if (line < sheet[axis]) sizes[line] = Math.round(size);
  },
  /** Each column gets its share of the width that is left over. None becomes narrower. */
  fitcolumns(sheet: Worksheet, { widths, room }: { readonly widths: readonly number[]; readonly room: number }): void {
    const spare = room - widths.reduce((sum, width) => sum + width, 0);
    if (spare > 0) for (const [col, width] of widths.entries()) sheet.columnWidths[col] = Math.round(width + spare / widths.length);
  },
} satisfies DocumentChanges<Worksheet>;

/** A day stays the same one where another pattern would turn round its month and its day. */
function keepDay({ data, cellFormats, cellFormatOptions }: Worksheet, id: string, after = ''): void {
  const { [id]: value = '' } = data;
  const before = (cellFormats[id] === 'date' && cellFormatOptions[id]?.format) || '';
  const [day, next] = [readDate(value, before), readDate(value, after)];
  // Whoever first says that these are days may have meant them as their country writes them.
  const isMeant = cellFormats[id] !== 'date' && after.startsWith('DD') && customsOf().isDayFirst;
  if (day && next && day.getTime() !== next.getTime() && !isMeant) data[id] = isoDay(day);
}

function growTo(sheet: Worksheet, { row, col }: CellPlace): void {
  for (const [axis, line] of [
    ['rows', row],
    ['cols', col],
  ] as const)
    if (line >= sheet[axis]) growLines(sheet, axis, Math.min(line + 1, mostLines[axis]));
}

/**
 * Changes the lines of a sheet. Only formulas with ranges change with these in more than their places, and the cells that `change` is to see,
 * by the lasting names of their lines, as "data 3 1". All else is carried along.
 */
export function rearrange(sheet: Worksheet, change: (named: NamedSheet) => NamedSheet, seen?: readonly string[]): void {
  const steps = rearranging(sheet, change, seen);
  while (!steps.next().done);
}

/** The same in steps, between which a window may answer. The sheet has to stay as it is meanwhile. */
export function* rearranging(
  sheet: Worksheet,
  change: (named: NamedSheet) => NamedSheet,
  seen: readonly string[] = [],
): Generator<undefined, void> {
  const data = listCells(sheet.data);
  const ranged = data.ids.flatMap((id, index) => {
    const { [index]: value } = data.values;
    return isFormula(value) && value.includes(':') ? [[id, value] as const] : [];
  });
  const formats = { formatting: {}, cellFormats: {}, cellFormatOptions: {}, cellFormatContext: {} };
  const part: Worksheet = { ...sheet, ...formats, data: Object.fromEntries(ranged) };
  for (const [kind, id] of placeKeys(sheet, seen)) {
    const [there, { [id]: value }]: [Record<string, unknown>, Readonly<Record<string, unknown>>] = [part[kind], sheet[kind]];
    if (value !== undefined) there[id] = value;
  }
  yield;
  const named = nameLines(part);
  yield;
  const next = change(named);
  yield;
  const changed = placeLines(next);
  yield;
  const cells = carryCells(sheet, data, part, changed);
  delete sheet.lines;
  Object.assign(sheet, changed, cells);
}

const isIn = ({ rows, cols }: Worksheet, id: string) => {
  const place = parseCellId(id);
  return place !== undefined && place.row < rows && place.col < cols;
};

function setStyle({ formatting }: Worksheet, cells: readonly string[], style: SheetCellStyle): void {
  for (const id of cells) formatting[id] = { ...formatting[id], ...style };
}

const isMost = (cells: readonly string[], isSet: (id: string) => boolean) => cells.filter(isSet).length > cells.length / 2;

/** What a sheet is made of by the AI or by a text that somebody pastes. */
export type SheetSeed = Pick<Worksheet, 'data' | 'rows' | 'cols'> &
  Partial<Pick<Worksheet, 'formulas' | 'formatting' | 'cellFormats' | 'cellFormatOptions'>>;

export const isSheetSeed = (value: unknown): value is SheetSeed =>
  isRecord(value) && isRecord(value.data) && Number(value.rows) > 0 && Number(value.cols) > 0;

/** All that is stored of it, in this order. A cell that it names among its formulas holds the formula. */
export const fromSeed = ({ data, formulas, formatting, cellFormats, cellFormatOptions, rows, cols }: SheetSeed): object => ({
  data: { ...data, ...formulas },
  formulas: { ...formulas, ...formulasIn(data) },
  formatting: formatting || {},
  cellFormats: cellFormats || {},
  cellFormatOptions: cellFormatOptions || {},
  rows,
  cols,
});

export const emptySheet = (): Worksheet => readSheet({});

export const isBold = ({ fontWeight = '' }: SheetCellStyle = {}): boolean => fontWeight === 'bold' || Number(fontWeight) >= 700;
export const isUnderlined = ({ textDecoration = '' }: SheetCellStyle = {}): boolean => textDecoration.includes('underline');

/** What a cell looks like, as a toolbar shows it. */
export interface CellFormatting {
  bold: boolean;
  italic: boolean;
  underline: boolean;
  fontColor: string;
  bgColor: string;
  textAlign: 'left' | 'center' | 'right';
  textWrap: boolean;
  cellFormat: CellFormat;
  cellFormatOptions: FormatOptions;
}

/** `value` is what a formula in it comes to. */
export function getCellFormatting(sheet: Worksheet | undefined, id: string, value = sheet?.data[id]): CellFormatting {
  const style = sheet?.formatting[id] ?? {};
  const { cellFormats: { [id]: cellFormat = 'text' } = {}, cellFormatOptions: { [id]: cellFormatOptions = {} } = {} } = sheet ?? {};
  const isRight = style.textAlign === undefined && isNumeric(value);
  return {
    bold: isBold(style),
    italic: style.fontStyle === 'italic',
    underline: isUnderlined(style),
    fontColor: style.color ?? '#000000',
    bgColor: style.backgroundColor ?? '#ffffff',
    textAlign: isRight ? 'right' : style.textAlign === 'center' || style.textAlign === 'right' ? style.textAlign : 'left',
    textWrap: style.textWrap === true,
    cellFormat,
    cellFormatOptions,
  };
}

/** Numbers, days and times stand at the right, unless somebody has placed them. */
export const isNumeric = (value: CellValue = ''): boolean =>
  typeof value === 'number' || isAmount(value) || parseMoment(value) !== undefined;

/** The heights that somebody has given these rows give way to what their texts need. */
function freeHeights({ rowHeights }: Worksheet, cells: readonly string[]): void {
  for (const id of cells) delete rowHeights[parseCellId(id)?.row ?? ''];
}
