/*
 * Writes a sheet as an .xlsx file. It first gathers what concerns the whole sheet: its extent, the
 * cells that formulas name, and the percents that have to become hundredths. Each cell is then put
 * together from its style and its content, as a formula, a moment, a number or text, with a number
 * format that shows it as here. When the library has built the file, it is unpacked once more to
 * set the results beside the formulas, and packed again.
 */
import { colord } from 'colord';
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate';
import writeExcelFile, { type CellObject } from 'write-excel-file/universal';
import { hvoEscapeXMLText } from '#common/utils/escaping.ts';
import { currencyIn, readDigits } from '#contract/numbers.ts';
import { type CellPlace, getCellId, parseCellId } from '#contract/powerups/spreadsheet/cells.ts';
import {
  type CellFormat,
  type CellValue,
  extractNumericValue,
  type FormatOptions,
  isAmount,
  isFormula,
  signOf,
} from '#contract/powerups/spreadsheet/formats.ts';
import { extentOfCells, isBold, isUnderlined, type Worksheet } from '#contract/powerups/spreadsheet.ts';
import { referenceColorAt, referencesIn } from '../formulas/references.ts';
import { leadingNumber, serialIn } from '../formulas/values.ts';
import { columnWidth } from '../sizes.ts';
import { scaledFormulas } from './bring-shares.ts';
import { writeFormula } from './write-formula.ts';

/** The sheet as a file for other programs, in which formulas go on calculating. `resultOf` answers what a cell comes to here. */
export async function writeWorkbook(sheet: Worksheet, resultOf: (id: string) => CellValue): Promise<Blob> {
  // Formatting counts too, so that a coloured cell beyond the last value is still written.
  const end = extentOfCells({ ...sheet.data, ...sheet.formatting });
  const named = Object.values(sheet.data).flatMap((value) => (isFormula(value) ? referencesIn(value) : []));
  const out: Leaving = { sheet, resultOf, named, ...sharesIn(sheet, resultOf) };
  // Content is spread after style and wins where both set a property: the left alignment from
  // `withWords` replaces that of the cell.
  const cell = (row: number, col: number): CellObject => {
    const [id, height] = [getCellId(row, col), sheet.rowHeights[row]];
    // Programs count heights in points.
    return { ...styleOf(sheet, id), ...contentOf(out, id), ...(height && { height: height * 0.75 }) };
  };
  // The place in these arrays is the address in the file, so empty cells need their entry as well.
  const rows = Array.from({ length: end.row + 1 }, (_, row) => Array.from({ length: end.col + 1 }, (_, col) => cell(row, col)));
  // A character of the usual font takes seven pixels, beside five at the edges.
  const columns = Array.from({ length: end.col + 1 }, (_, col) => ({ width: ((sheet.columnWidths[col] ?? columnWidth) - 5) / 7 }));
  return withResults(await writeExcelFile(rows, { columns, sheet: 'Sheet1' }).toBlob(), out);
}

/**
 * What a cell has to know of the rest of the sheet, worked out once before any cell is written.
 */
interface Leaving {
  readonly sheet: Worksheet;
  readonly resultOf: (id: string) => CellValue;
  /** The cells that formulas name. */
  readonly named: Parameters<typeof referenceColorAt>[0];
  /** Cells with percents that the file has as hundredths, and the formulas that change with them. */
  readonly shares: ReadonlySet<string>;
  readonly scaled: ReadonlyMap<string, string>;
}

/**
 * Finds the percents to divide by a hundred, and the formulas rewritten to match. Both go
 * together: 19 becomes 0.19, so a formula that reads the cell has to allow for it.
 */
function sharesIn({ data, cellFormats }: Worksheet, resultOf: Leaving['resultOf']): Pick<Leaving, 'shares' | 'scaled'> {
  const percents = Object.keys(data).filter((id) => cellFormats[id] === 'percentage');
  if (percents.length === 0) return { shares: new Set(), scaled: new Map() };
  const numbers = Object.keys(data).filter((id) => numberIn(resultOf(id), cellFormats[id]) !== undefined);
  // A percentage cell whose result is text or empty is no share, as there is nothing to divide.
  const shares = new Set(numbers.filter((id) => cellFormats[id] === 'percentage'));
  const formulas = Object.entries(data).flatMap(([id, value]): [string, string][] => (isFormula(value) ? [[id, value]] : []));
  const scaled = scaledFormulas(formulas, shares, 1, numbers);
  return { shares, scaled };
}

/**
 * Empty text is turned away before it is read, so a blank cell is never counted among the numbers.
 */
const numberIn = (value: CellValue, format: CellFormat = 'text') => (value === '' ? undefined : extractNumericValue(value, format));

/** Programs that do not calculate, such as a preview, show what stands beside a formula. */
async function withResults(file: Blob, { resultOf, shares }: Leaving): Promise<Blob> {
  const parts = unzipSync(new Uint8Array(await file.arrayBuffer()));
  const name = 'xl/worksheets/sheet1.xml';
  // Finds cells that hold a formula and nothing else; all others stay as they are. The formula is
  // put back unchanged, since it is already escaped, while the result still has to be.
  const cells = strFromU8(parts[name] ?? new Uint8Array()).replaceAll(
    /<c r="([A-Z]+\d+)"([^>]*)>(<f>[^<]*<\/f>)<\/c>/g,
    (_, id: string, look: string, formula: string) => {
      const result = resultOf(id);
      // The result must be in the measure of the file: a share that comes to 19 here is stored as
      // 0.19.
      const [type, value] = storedResult(shares.has(id) ? Number(result) / 100 : result);
      return `<c r="${id}"${look}${type && ` t="${type}"`}>${formula}<v>${hvoEscapeXMLText(value)}</v></c>`;
    },
  );
  return new Blob([zipSync({ ...parts, [name]: strToU8(cells) }) as BlobPart], { type: file.type });
}

/**
 * Answers the `t` attribute and the text of `<v>`; an empty type is a number. Moments are tried
 * first and stored as their days.
 */
function storedResult(result: CellValue): [type: string, value: string] {
  const text = String(result);
  const serial = serialIn(text);
  if (serial) return ['', String(serial.days)];
  if (/^(TRUE|FALSE)$/.test(text)) return ['b', String(Number(text === 'TRUE'))];
  if (text.startsWith('#')) return ['e', text];
  // Only text that comes back the same from a number is one: "12.5" is, while "007" would come
  // back as "7" and stays text.
  return text !== '' && String(Number(text)) === text ? ['', text] : ['str', text];
}

function contentOf(out: Leaving, id: string): CellObject {
  const { data, cellFormats, cellFormatOptions } = out.sheet;
  const [value = '', kind = 'text', options = {}] = [data[id], cellFormats[id], cellFormatOptions[id]];
  const isShare = out.shares.has(id);
  if (value === '') return {};
  // The format follows the result, and a day or time there goes before the cell's own kind. A
  // formula that cannot be written for other programs is stored as its text.
  if (isFormula(value)) {
    const [formula, result] = [writeFormula(out.scaled.get(id) ?? value), out.resultOf(id)];
    const format = momentFormat(String(result), kind === 'date' ? options.format : undefined) ?? formatOf(kind, options, result, isShare);
    return formula === undefined ? { value, type: String } : { value: formula, type: 'Formula', ...(format && { format }) };
  }
  // A function, so that the search runs only for the cells where the tests before it leave the
  // matter open.
  const isNamed = () => referenceColorAt(out.named, parseCellId(id) as CellPlace) !== undefined;
  const serial = kind === 'date' || kind === 'text' ? serialIn(value, options.format?.startsWith('DD')) : undefined;
  // In a text cell, a time alone or a day in figures becomes a number. A day with its month in
  // words stays text unless a formula names the cell.
  if (serial && (kind === 'date' || !serial.hasDay || dayPattern(String(value), serial.days) || isNamed())) {
    const format = momentFormat(String(value), kind === 'date' ? (options.format ?? 'M/D/YYYY') : undefined);
    return { value: serial.days, type: Number, ...(format && { format }) };
  }
  const number = extractNumericValue(value, kind);
  if (number !== undefined) {
    const format = formatOf(kind, options, number, isShare, value);
    // Rounded to fifteen digits, so that the division by a hundred leaves no noise. The format
    // also gets the value as written, which may have its own currency sign.
    return { value: isShare ? Number((number / 100).toPrecision(15)) : number, type: Number, ...(format && { format }) };
  }
  // Text that no formula names and that is no amount keeps the format "@", by which other programs
  // leave it as text.
  return ((isNamed() || isAmount(String(value))) && withWords(String(value))) || { value: String(value), type: String, format: '@' };
}

/** Formulas here take "12 apples" as 12. Other programs do so when the words are a part of how the number looks. */
function withWords(text: string): CellObject | undefined {
  // "12 apples" is split into nothing, "12" and " apples", and gets the format `0" apples"`. Text
  // with quotes does not match, as the words are put in quotes themselves.
  const [, before = '', digits = '', behind = ''] = /^([^\d"]*?)((?:[+-](?=\d))?\d(?:[\d.,'’\s]*\d)?)([^\d"]*)$/s.exec(text) ?? [];
  const { plain = '' } = readDigits(digits.replace(/^[+-]/, '')) ?? {};
  const value = leadingNumber(text);
  // The figures found must be the number that formulas here take from the text; otherwise it stays
  // text.
  if (value === undefined || Math.abs(value) !== Number(plain) || text.length > 100) return undefined;
  const [whole = '', decimals = ''] = plain.split('.');
  // Separators show as a difference in length: "1,250.50" has 8 characters, 5 without its
  // decimals, but "1250" has 4, so the format is `#,##0.00`.
  const isGrouped = whole.length < digits.replace(/^[+-]/, '').length - (decimals ? decimals.length + 1 : 0);
  const format = `${words(before)}${isGrouped ? '#,##0' : '0'}${decimals && `.${'0'.repeat(decimals.length)}`}${words(behind)}`;
  return { value, type: Number, format, align: 'left' };
}

/**
 * Empty text stays empty, with no quotes around nothing.
 */
const words = (text: string) => text && `"${text}"`;

/** Nothing for a cell that shows numbers as they are. A share is a hundredth in files, and shows as percents. */
function formatOf(
  kind: string,
  { decimals, separator, currency = 'USD' }: FormatOptions,
  number: CellValue,
  isShare: boolean,
  written = number,
): string | undefined {
  const count = decimals ?? (kind === 'number' ? undefined : 2);
  // Without set decimals a number shows those it has: 1234.5 with a separator gets `#,##0.0`.
  const places = count ?? Math.min(15, (/\.(\d+)$/.exec(String(number))?.[1] ?? '').length);
  const digits = `${kind === 'currency' || separator ? '#,##0' : '0'}${places > 0 ? `.${'0'.repeat(places)}` : ''}`;
  // A currency sign written in the cell goes before the one chosen for it.
  if (kind === 'currency') return `"${signOf(currencyIn(written) ?? currency)}"${digits}`;
  // A bare "%" makes programs multiply by a hundred, which suits 0.19. In quotes it is only a sign
  // behind a number that was not divided.
  if (kind === 'percentage') return isShare ? `${digits}%` : `${digits}"%"`;
  return kind === 'number' && (count !== undefined || separator) ? digits : undefined;
}

/** How others write a day, a time or both as it stands here, or a day by its pattern. Nothing for any other text. */
function momentFormat(text: string, pattern?: string): string | undefined {
  const serial = serialIn(text);
  if (!serial) return undefined;
  const [, hours = '', seconds] = /(\d+):\d\d(:\d\d)?/.exec(text) ?? [];
  // "08:30" without a day gets `hh:mm`. "8:30" and "36:15" get `[h]:mm`, which does not start
  // again after 24 hours.
  const time = `${serial.hasDay ? 'hh' : hours.startsWith('0') && hours.length > 1 ? 'hh' : '[h]'}:mm${seconds ? ':ss' : ''}`;
  const day = pattern?.toLowerCase() ?? dayPattern(text, serial.days) ?? 'd mmm yyyy';
  return serial.hasDay ? `${day}${serial.hasTime ? ` ${time}` : ''}` : time;
}

/** How a day in figures is written, such as "dd.mm.yyyy"; nothing for one with the name of its month. */
function dayPattern(text: string, days: number): string | undefined {
  const [, first = '', mark = '', second = '', third = ''] = /^(\d{1,4})([./-])(\d{1,2})\2(\d{1,4})(?!\d)/.exec(text) ?? [];
  if (!mark) return undefined;
  const month = new Date(firstDay + days * 86_400_000).getUTCMonth() + 1;
  // The month of the day as it was read settles the order. For 5 March, "5/3/2024" is `d/m/yyyy`
  // and "03/05/2024" is `mm/dd/yyyy`. Where day and month are equal, dots mean day first and other
  // marks month first.
  const letters = first.length > 2 ? 'ymd' : Number(second) === month && (mark === '.' || Number(first) !== month) ? 'dmy' : 'mdy';
  // Each letter is repeated as often as there are figures, which keeps leading zeros and short
  // years.
  return [first, second, third].map((figures, index) => (letters[index] ?? '').repeat(figures.length)).join(mark);
}

/** The day from which other programs count. */
const firstDay = Date.UTC(1899, 11, 30);

function styleOf({ formatting }: Worksheet, id: string): CellObject {
  const style = formatting[id];
  if (!style) return {};
  const { textAlign, textWrap, fontStyle } = style;
  // Colours that cannot be read or are wholly transparent are left out; others lose their
  // transparency and become plain hex.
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
