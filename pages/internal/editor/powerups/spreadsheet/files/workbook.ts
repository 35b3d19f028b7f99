import { colord } from 'colord';
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate';
import writeExcelFile, { type CellObject } from 'write-excel-file/universal';
import { hvoEscapeXMLText } from '#common/utils/escaping.ts';
import { type CellPlace, getCellId, parseCellId } from '#contract/powerups/spreadsheet/cells.ts';
import {
  type CellValue,
  currencies,
  extractNumericValue,
  type FormatOptions,
  isFormula,
  readDate,
} from '#contract/powerups/spreadsheet/formats.ts';
import { extentOfCells, isBold, isUnderlined, type Worksheet } from '#contract/powerups/spreadsheet.ts';
import { referenceColorAt, referencesIn } from '../formulas/references.ts';
import { leadingNumber } from '../formulas/values.ts';
import { columnWidth } from '../sizes.ts';
import { writeFormula } from './write-formula.ts';

/** The sheet as a file for other programs, in which formulas go on calculating. `resultOf` answers what a cell comes to here. */
export async function writeWorkbook(sheet: Worksheet, resultOf: (id: string) => CellValue): Promise<Blob> {
  const end = extentOfCells({ ...sheet.data, ...sheet.formatting });
  const named = Object.values(sheet.data).flatMap((value) => (isFormula(value) ? referencesIn(value) : []));
  const cell = (row: number, col: number): CellObject => {
    const [id, height] = [getCellId(row, col), sheet.rowHeights[row]];
    // Programs count heights in points.
    return { ...styleOf(sheet, id), ...contentOf(sheet, id, resultOf(id), named), ...(height && { height: height * 0.75 }) };
  };
  const rows = Array.from({ length: end.row + 1 }, (_, row) => Array.from({ length: end.col + 1 }, (_, col) => cell(row, col)));
  // A character of the usual font takes seven pixels, beside five at the edges.
  const columns = Array.from({ length: end.col + 1 }, (_, col) => ({ width: ((sheet.columnWidths[col] ?? columnWidth) - 5) / 7 }));
  return withResults(await writeExcelFile(rows, { columns, sheet: 'Sheet1' }).toBlob(), resultOf);
}

/** Programs that do not calculate, such as a preview, show what stands beside a formula. */
async function withResults(file: Blob, resultOf: (id: string) => CellValue): Promise<Blob> {
  const parts = unzipSync(new Uint8Array(await file.arrayBuffer()));
  const name = 'xl/worksheets/sheet1.xml';
  const cells = strFromU8(parts[name] ?? new Uint8Array()).replaceAll(
    /<c r="([A-Z]+\d+)"([^>]*)>(<f>[^<]*<\/f>)<\/c>/g,
    (_, id: string, look: string, formula: string) => {
      const [type, value] = storedResult(resultOf(id));
      return `<c r="${id}"${look}${type && ` t="${type}"`}>${formula}<v>${hvoEscapeXMLText(value)}</v></c>`;
    },
  );
  return new Blob([zipSync({ ...parts, [name]: strToU8(cells) }) as BlobPart], { type: file.type });
}

function storedResult(result: CellValue): [type: string, value: string] {
  const text = String(result);
  if (momentFormat(text))
    return ['', String((Date.parse(`${text.replace(' ', 'T')}${text.includes(' ') ? 'Z' : ''}`) - firstDay) / 86_400_000)];
  if (/^(TRUE|FALSE)$/.test(text)) return ['b', String(Number(text === 'TRUE'))];
  if (text.startsWith('#')) return ['e', text];
  return text !== '' && String(Number(text)) === text ? ['', text] : ['str', text];
}

/** The day from which other programs count. */
const firstDay = Date.UTC(1899, 11, 30);

function contentOf(sheet: Worksheet, id: string, result: CellValue, named: Parameters<typeof referenceColorAt>[0]): CellObject {
  const { data, cellFormats, cellFormatOptions } = sheet;
  const [value = '', kind = 'text', options = {}] = [data[id], cellFormats[id], cellFormatOptions[id]];
  if (value === '') return {};
  if (isFormula(value)) {
    const formula = writeFormula(value);
    const format = kind === 'date' ? dateFormat(options.format) : (formatOf(kind, options, result) ?? momentFormat(result));
    return formula === undefined ? { value, type: String } : { value: formula, type: 'Formula', ...(format && { format }) };
  }
  const isNamed = () => referenceColorAt(named, parseCellId(id) as CellPlace) !== undefined;
  const date = kind === 'date' || (kind === 'text' && !String(value).includes(':')) ? readDate(value, options.format) : undefined;
  if (date && (kind === 'date' || isNamed())) {
    const format = kind === 'date' ? dateFormat(options.format) : writtenFormat(String(value));
    return { value: new Date(Date.UTC(date.getFullYear(), date.getMonth(), date.getDate())), format };
  }
  const number = extractNumericValue(value, kind);
  if (number !== undefined) {
    const format = formatOf(kind, options, number);
    return { value: number, type: Number, ...(format && { format }) };
  }
  return (isNamed() && withWords(String(value))) || { value: String(value), type: String, format: '@' };
}

/** Formulas here take "12 apples" as 12. Other programs do so when the words are a part of how the number looks. */
function withWords(text: string): CellObject | undefined {
  const [, before = '', digits = '', decimals = '', behind = ''] = /^([^\d"]*?)([+-]?\d[\d,]*)(?:\.(\d+))?([^"]*)$/s.exec(text) ?? [];
  const value = leadingNumber(text);
  if (value === undefined || value !== Number(`${digits.replaceAll(',', '')}.${decimals}`) || text.length > 100) return undefined;
  const format = `${words(before)}${digits.includes(',') ? '#,##0' : '0'}${decimals && `.${'0'.repeat(decimals.length)}`}${words(behind)}`;
  return { value, type: Number, format, align: 'left' };
}

const words = (text: string) => text && `"${text}"`;

/** Nothing for a cell that shows numbers as they are. 50 is 50 % here, so the sign is only written behind it. */
function formatOf(kind: string, { decimals, separator, currency = 'USD' }: FormatOptions, value: CellValue): string | undefined {
  const count = decimals ?? (kind === 'number' ? undefined : 2);
  const places = count ?? Math.min(15, (/\.(\d+)$/.exec(String(value))?.[1] ?? '').length);
  const number = `${kind === 'currency' || separator ? '#,##0' : '0'}${places > 0 ? `.${'0'.repeat(places)}` : ''}`;
  if (kind === 'currency') return `"${(currencies as Readonly<Record<string, string>>)[currency.toUpperCase()] ?? currency}"${number}`;
  if (kind === 'percentage') return `${number}"%"`;
  return kind === 'number' && (count !== undefined || separator) ? number : undefined;
}

const dateFormat = (pattern = 'M/D/YYYY') => pattern.toLowerCase();

/** Elsewhere a formula that comes to a date comes to a number. */
function momentFormat(result: CellValue): string | undefined {
  const [date, time] = /^\d{4}-\d\d-\d\d( \d\d:\d\d)?$/.exec(String(result)) ?? [];
  return date && (time ? 'yyyy-mm-dd hh:mm' : 'yyyy-mm-dd');
}

/** The format of a date in a cell that has none, as it is written. */
const writtenFormat = (text: string) => (/^\d{4}/.test(text) ? 'yyyy-mm-dd' : /^\d+\./.test(text) ? 'd.m.yyyy' : 'm/d/yyyy');

function styleOf({ formatting }: Worksheet, id: string): CellObject {
  const style = formatting[id];
  if (!style) return {};
  const { textAlign, textWrap, fontStyle } = style;
  const [textColor, backgroundColor] = [style.color, style.backgroundColor].map((color) => {
    const read = colord(color ?? '');
    return read.isValid() && read.alpha() > 0 ? read.alpha(1).toHex() : undefined;
  });
  return {
    ...(isBold(style) && { fontWeight: 'bold' }),
    ...(fontStyle === 'italic' && { fontStyle }),
    ...(isUnderlined(style) && { textDecoration: { underline: true } }),
    ...(textColor && { textColor }),
    ...(backgroundColor && { backgroundColor }),
    ...((textAlign === 'left' || textAlign === 'center' || textAlign === 'right') && { align: textAlign }),
    ...(textWrap && { wrap: true }),
  };
}
