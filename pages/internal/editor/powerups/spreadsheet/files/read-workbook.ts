import { strFromU8, unzipSync } from 'fflate';
import { type CellPlace, parseCellId } from '#contract/powerups/spreadsheet/cells.ts';
import type { CellFormat, FormatOptions } from '#contract/powerups/spreadsheet/formats.ts';
import { formulaFunctions } from '#contract/powerups/spreadsheet/functions.ts';
import { shiftReferences } from '#contract/powerups/spreadsheet/references.ts';
import { firstRows, mostLines, type SheetCellStyle, type SheetSeed } from '#contract/powerups/spreadsheet.ts';
import { fewestColumns } from '../sizes.ts';

/** How cells of one style look, and what their numbers are. */
interface Look {
  readonly format: Format;
  readonly style: SheetCellStyle | undefined;
}

interface Format {
  readonly kind: CellFormat;
  readonly options?: FormatOptions;
  readonly hasTime?: boolean;
}

/** No part of a workbook that a sheet here can hold is larger, in bytes. */
const largestPart = 200e6;

/** The sheets of a workbook that hold something, with their formulas. Throws for a file that is none. */
export async function readWorkbook(file: Blob): Promise<readonly SheetSeed[]> {
  const parts = unzipSync(new Uint8Array(await file.arrayBuffer()), {
    filter: ({ name, originalSize }) =>
      /^xl\/(?:[^/]+|_rels\/[^/]+|worksheets\/[^/]+)\.(?:xml|rels)$/.test(name) && originalSize < largestPart,
  });
  const read = (name: string) =>
    new DOMParser().parseFromString(parts[name] ? strFromU8(parts[name]) : '<none/>', 'application/xml').documentElement;
  const workbook = read('xl/workbook.xml');
  const targets = new Map(
    all(read('xl/_rels/workbook.xml.rels'), 'Relationship').map((each) => [each.getAttribute('Id'), each.getAttribute('Target') ?? '']),
  );
  const names = all(workbook, 'sheet').map((each) => targets.get(each.getAttribute('r:id')) ?? '');
  if (names.length === 0) throw new TypeError('This file is no workbook');
  const texts = all(read('xl/sharedStrings.xml'), 'si').map(wordsIn);
  const looks = looksIn(read('xl/styles.xml'));
  const firstYear = all(workbook, 'workbookPr')[0]?.getAttribute('date1904') === '1' ? 1904 : 1900;
  return names
    .map((name) => readCells(read(name.startsWith('/') ? name.slice(1) : `xl/${name}`), { texts, looks, firstYear }))
    .filter(({ data }) => Object.keys(data).length > 0);
}

/** Whatever prefix its elements have. */
const all = (element: Element, name: string): Element[] => [...element.getElementsByTagNameNS('*', name)];

/** The words of an element, without the phonetic signs that stand beside some scripts. */
const wordsIn = (element: Element): string =>
  all(element, 't')
    .filter((each) => each.parentElement?.localName !== 'rPh')
    .map(({ textContent }) => textContent)
    .join('');

interface Book {
  readonly texts: readonly string[];
  readonly looks: readonly Look[];
  readonly firstYear: number;
}

function readCells(sheet: Element, book: Book): SheetSeed {
  const seed = { data: {}, formatting: {}, cellFormats: {}, cellFormatOptions: {} } as Required<Omit<SheetSeed, 'formulas'>>;
  const shared = new Map<string, { readonly formula: string; readonly id: string }>();
  const filled: (CellPlace & { readonly id: string; readonly backgroundColor: string })[] = [];
  // Columns without a word would only take room from what stands there.
  let [rows, cols] = [firstRows, fewestColumns];
  // A share of 19 % is 0.19 to formulas, and 19 to a reader.
  const hasFormulas = all(sheet, 'f').length > 0;
  for (const cell of all(sheet, 'c')) {
    const id = cell.getAttribute('r') ?? '';
    const place = parseCellId(id);
    if (!place || place.row >= mostLines.rows || place.col >= mostLines.cols) continue;
    const { format, style } = book.looks[Number(cell.getAttribute('s') ?? 0)] ?? plain;
    const isNumber = !cell.getAttribute('t') || cell.getAttribute('t') === 'n';
    const formula = formulaOf(cell, id, shared);
    const value = formula ?? (isNumber ? numberText(cell, format, hasFormulas, book.firstYear) : textOf(cell, book.texts));
    if (value === '') {
      if (style?.backgroundColor) filled.push({ ...place, id, backgroundColor: style.backgroundColor });
      continue;
    }
    seed.data[id] = value;
    if (style) seed.formatting[id] = style;
    if (format.kind !== 'text' && !format.hasTime && (isNumber || formula)) {
      const { kind, options } = format.kind === 'percentage' && hasFormulas ? share : format;
      seed.cellFormats[id] = kind;
      if (options) seed.cellFormatOptions[id] = options;
    }
    [rows, cols] = [Math.max(rows, place.row + 1), Math.max(cols, place.col + 1)];
  }
  // A title over several cells is filled in all of them.
  for (const { id, row, col, backgroundColor } of filled) if (row < rows && col < cols) seed.formatting[id] = { backgroundColor };
  return { ...seed, rows, cols };
}

/** How a share looks beside formulas: as the number that they take it for. */
const share: Format = { kind: 'number', options: { decimals: 4 } };

/** Nothing for a value, and for a formula that only the other program calculates. */
function formulaOf(cell: Element, id: string, shared: Map<string, { formula: string; id: string }>): string | undefined {
  const [element] = all(cell, 'f');
  if (!element) return undefined;
  const group = element.getAttribute('t') === 'shared' ? (element.getAttribute('si') ?? '') : undefined;
  const own = element.textContent.replaceAll(/_xl(?:fn|ws)\./g, '');
  if (group !== undefined && own) shared.set(group, { formula: `=${own}`, id });
  const first = shared.get(group ?? '');
  const [from, to] = [parseCellId(first?.id ?? ''), parseCellId(id)];
  const formula = own
    ? `=${own}`
    : first && from && to
      ? shiftReferences(first.formula, { row: to.row - from.row, col: to.col - from.col })
      : '';
  const hasResult = all(cell, 'v')[0]?.textContent;
  return formula && (isKnown(formula) || !hasResult) ? formula : undefined;
}

const known: ReadonlySet<string> = new Set(formulaFunctions.map(String));

/** Whether the formula names no other sheet, and only functions that there are here. */
function isKnown(formula: string): boolean {
  const plain = formula.replaceAll(/"[^"]*"/g, '""');
  return !/[!{[]/.test(plain) && [...plain.matchAll(/([A-Z][A-Z0-9.]*)\(/gi)].every(([, name = '']) => known.has(name.toUpperCase()));
}

function textOf(cell: Element, texts: readonly string[]): string {
  const type = cell.getAttribute('t');
  if (type === 'inlineStr') return wordsIn(cell);
  const value = all(cell, 'v')[0]?.textContent ?? '';
  if (type === 's') return texts[Number(value)] ?? '';
  return type === 'b' ? (value === '1' ? 'TRUE' : 'FALSE') : value;
}

function numberText(cell: Element, { kind, hasTime }: Format, hasFormulas: boolean, firstYear: number): string {
  const value = all(cell, 'v')[0]?.textContent ?? '';
  const number = Number(value);
  if (value === '' || Number.isNaN(number)) return value;
  if (kind === 'date' && number >= 0 && number <= lastDay) return dayOf(number, firstYear, hasTime);
  return String(Number((kind === 'percentage' && !hasFormulas ? number * 100 : number).toPrecision(15)));
}

/** The other program shows no date for anything beyond: a number in such a cell is only that. */
const lastDay = 2_958_465;

/** Days are counted from the first year on. */
function dayOf(count: number, firstYear: number, hasTime = false): string {
  const start = firstYear === 1904 ? Date.UTC(1904, 0, 1) : Date.UTC(1899, 11, 30);
  const text = new Date(start + Math.round(count * 86_400) * 1000).toISOString().replace('T', ' ');
  return count < 1 && hasTime ? text.slice(11, 16) : text.slice(0, hasTime ? 16 : 10);
}

const plain: Look = { format: { kind: 'text' }, style: undefined };

function looksIn(styles: Element): Look[] {
  const codes = new Map(all(styles, 'numFmt').map((each) => [each.getAttribute('numFmtId'), each.getAttribute('formatCode') ?? '']));
  const inside = (name: string) => [...(all(styles, name)[0]?.children ?? [])];
  const [fonts, fills] = [inside('fonts'), inside('fills')];
  return inside('cellXfs').map((each) => {
    const id = each.getAttribute('numFmtId') ?? '0';
    const font = fonts[Number(each.getAttribute('fontId') ?? 0)];
    const fill = fills[Number(each.getAttribute('fillId') ?? 0)];
    return { format: formatOf(codes.get(id) ?? builtIn[id] ?? ''), style: styleOf(font, fill, all(each, 'alignment')[0]) };
  });
}

/** Formats that files name by their number alone. */
const builtIn: Readonly<Record<string, string>> = {
  1: '0',
  2: '0.00',
  3: '#,##0',
  4: '#,##0.00',
  9: '0%',
  10: '0.00%',
  14: 'yyyy-mm-dd',
  15: 'd-mmm-yy',
  16: 'd-mmm',
  17: 'mmm-yy',
  18: 'h:mm',
  19: 'h:mm:ss',
  20: 'h:mm',
  21: 'h:mm:ss',
  22: 'yyyy-mm-dd h:mm',
};

const signs = [
  ['EUR', /€|EUR/],
  ['GBP', /£|GBP/],
  ['JPY', /¥|JPY/],
  ['INR', /₹|INR/],
  ['USD', /\$(?!-|\])|USD/],
] as const;

function formatOf(code: string): Format {
  const [first = ''] = code.split(';');
  const bare = first.replaceAll(/"[^"]*"|\\.|\[[^\]]*\]|_.|\*./g, '');
  const hasDay = /[yd]/i.test(bare);
  const hasTime = /[hs]/i.test(bare);
  if (hasDay || hasTime) return { kind: 'date', options: { format: 'YYYY-MM-DD' }, hasTime };
  const decimals = /\.(0+)/.exec(bare)?.[1]?.length ?? 0;
  if (bare.includes('%')) return { kind: 'percentage', options: { decimals } };
  const currency = signs.find(([, sign]) => sign.test(first))?.[0];
  if (currency) return { kind: 'currency', options: { currency, decimals } };
  return /[0#]/.test(bare) ? { kind: 'number', options: { decimals, ...(bare.includes(',') && { separator: true }) } } : { kind: 'text' };
}

function styleOf(font?: Element, fill?: Element, alignment?: Element): SheetCellStyle | undefined {
  const has = (name: string) => font !== undefined && all(font, name).some((each) => each.getAttribute('val') !== '0');
  const colorIn = (element?: Element) => /^(?:FF|00)?([\dA-F]{6})$/i.exec(element?.getAttribute('rgb') ?? '')?.[1];
  const [color, ground] = [font && colorIn(all(font, 'color')[0]), fill && colorIn(all(fill, 'fgColor')[0])];
  const align = alignment?.getAttribute('horizontal') ?? '';
  const style: SheetCellStyle = {
    ...(has('b') && { fontWeight: 'bold' }),
    ...(has('i') && { fontStyle: 'italic' }),
    ...(has('u') && { textDecoration: 'underline' }),
    ...(color && color !== '000000' && { color: `#${color}` }),
    ...(ground && { backgroundColor: `#${ground}` }),
    ...(/^(?:left|center|right)$/.test(align) && { textAlign: align }),
    ...(alignment?.getAttribute('wrapText') === '1' && { textWrap: true }),
  };
  return Object.keys(style).length > 0 ? style : undefined;
}
