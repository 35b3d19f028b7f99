import { strFromU8, unzipSync } from 'fflate';
import { parseCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { shiftReferences } from '#contract/powerups/spreadsheet/references.ts';
import { mostLines, type SheetSeed } from '#contract/powerups/spreadsheet.ts';
import { momentText } from '../formulas/dates.ts';
import { sheetValueText } from '../formulas/values.ts';
import { adaptFormula, type Surroundings } from './adapt-formula.ts';
import { type BookSheet, type BroughtSheet, bringSheet } from './bring-sheet.ts';
import { all, isOn } from './parts.ts';
import { type Format, type Look, looksIn, plain } from './read-looks.ts';
import { type NamedResults, remarksOn } from './remarks.ts';

export interface ReadWorkbook {
  /** Those that show there and hold something, with their formulas. */
  readonly sheets: readonly SheetSeed[];
  /** What is otherwise than in the file, in sentences; empty for nothing. */
  readonly remarks: string;
}

/** No part of a workbook that a sheet here can hold is larger, in bytes. */
const largestPart = 200e6;

/** Throws for a file that is no workbook. What its author has hidden stays out of a board that others see. */
export async function readWorkbook(file: Blob): Promise<ReadWorkbook> {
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
  const sheets = all(workbook, 'sheet').map((each, index) => {
    const target = targets.get(each.getAttribute('r:id')) ?? '';
    const name = each.getAttribute('name') ?? '';
    const names = namesFor(workbook, index);
    return {
      part: target.startsWith('/') ? target.slice(1) : `xl/${target}`,
      isHidden: /hidden/i.test(each.getAttribute('state') ?? ''),
      sheet: name,
      names,
    };
  });
  if (sheets.length === 0) throw new TypeError('This file is no workbook');
  const book: Book = {
    texts: all(read('xl/sharedStrings.xml'), 'si').map(wordsIn),
    looks: looksIn(read('xl/styles.xml')),
    firstDay: isOn(all(workbook, 'workbookPr')[0]?.getAttribute('date1904')) ? 1462 : 0,
  };
  const shown = sheets.filter(({ isHidden }) => !isHidden).map((each) => ({ ...each, cells: readCells(read(each.part), book, each) }));
  const brought = shown.map(({ sheet, cells }): BroughtSheet & NamedResults => ({ sheet, ...bringSheet(cells) }));
  const hasHidden = shown.length < sheets.length || brought.some((each) => each.hasHidden);
  return {
    sheets: brought.flatMap(({ seed }) => (Object.keys(seed.data).length > 0 ? seed : [])),
    remarks: remarksOn(brought, hasHidden),
  };
}

/** What names mean in a sheet, which may have some of its own. */
function namesFor(workbook: Element, sheet: number): Surroundings['names'] {
  const names = all(workbook, 'definedName').map((each) => ({
    name: each.getAttribute('name')?.toLowerCase() ?? '',
    of: each.getAttribute('localSheetId'),
    meaning: each.textContent,
  }));
  const ofAll = names.filter(({ of }) => of === null);
  return new Map([...ofAll, ...names.filter(({ of }) => of === String(sheet))].map(({ name, meaning }) => [name, meaning]));
}

/** The words of an element, without the phonetic signs that stand beside some scripts. */
const wordsIn = (element: Element): string =>
  all(element, 't')
    .filter((each) => each.parentElement?.localName !== 'rPh')
    .map(({ textContent }) => textContent)
    .join('');

interface Book {
  readonly texts: readonly string[];
  readonly looks: readonly Look[];
  /** By how many days it begins to count later than most. */
  readonly firstDay: number;
}

function readCells(element: Element, book: Book, surroundings: Surroundings): BookSheet {
  const sheet: BookSheet = { values: {}, looks: {}, formulas: new Map(), hidden: hiddenIn(element) };
  const shared = new Map<string, { readonly formula: string; readonly id: string }>();
  for (const cell of all(element, 'c')) {
    const id = cell.getAttribute('r') ?? '';
    const place = parseCellId(id);
    if (!place || place.row >= mostLines.rows || place.col >= mostLines.cols) continue;
    const look = book.looks[Number(cell.getAttribute('s') ?? 0)] ?? plain;
    const isNumber = /^n?$/.test(cell.getAttribute('t') ?? '');
    const value = isNumber ? numberText(cell, look.format, book.firstDay) : textOf(cell, book.texts);
    const formula = formulaOf(cell, id, shared);
    sheet.values[id] = value;
    const adapted = formula && adaptFormula(formula, surroundings);
    if (formula) sheet.formulas.set(id, adapted && `=${adapted}`);
    sheet.looks[id] = isNumber || formula ? look : { ...plain, style: look.style };
  }
  return sheet;
}

function hiddenIn(sheet: Element): BookSheet['hidden'] {
  const rows = all(sheet, 'row').filter((row) => isOn(row.getAttribute('hidden')));
  const cols = all(sheet, 'col').filter((col) => isOn(col.getAttribute('hidden')));
  const lines = (col: Element) => {
    const [from, to] = [Number(col.getAttribute('min')), Math.min(Number(col.getAttribute('max')), mostLines.cols)];
    return Array.from({ length: Math.max(0, to - from + 1) }, (_, index) => from + index - 1);
  };
  return { rows: new Set(rows.map((row) => Number(row.getAttribute('r')) - 1)), cols: new Set(cols.flatMap(lines)) };
}

/** The formula of a cell, also where the file has it once for many; without its "=". */
function formulaOf(cell: Element, id: string, shared: Map<string, { formula: string; id: string }>): string | undefined {
  const [element] = all(cell, 'f');
  if (!element) return undefined;
  const group = element.getAttribute('t') === 'shared' ? (element.getAttribute('si') ?? '') : undefined;
  const own = element.textContent;
  if (group !== undefined && own) shared.set(group, { formula: own, id });
  const first = shared.get(group ?? '');
  const [from, to] = [parseCellId(first?.id ?? ''), parseCellId(id)];
  if (own || !first || !from || !to) return own || undefined;
  return shiftReferences(first.formula, { row: to.row - from.row, col: to.col - from.col });
}

function textOf(cell: Element, texts: readonly string[]): string {
  const type = cell.getAttribute('t');
  if (type === 'inlineStr') return wordsIn(cell);
  const value = all(cell, 'v')[0]?.textContent ?? '';
  if (type === 's') return texts[Number(value)] ?? '';
  return type === 'b' ? (value === '1' ? 'TRUE' : 'FALSE') : value;
}

/** A day or a time as it is written here, and any other number as it is. */
function numberText(cell: Element, { kind, hasDay = false, hasTime = false }: Format, firstDay: number): string {
  const value = all(cell, 'v')[0]?.textContent ?? '';
  const number = Number(value);
  if (value === '' || Number.isNaN(number)) return value;
  if (kind !== 'date' || number > lastDay || (hasDay && number < 0)) return String(Number(number.toPrecision(15)));
  // A time of day may be shown alone of a moment that has a day as well. No length of time has so many hours.
  const isDay = (hasDay && (number >= 1 || !hasTime)) || number > 10_000;
  return sheetValueText(momentText({ days: number + (isDay ? firstDay : 0), hasDay: isDay, hasTime }));
}

/** The other program shows no date for anything beyond: a number in such a cell is only that. */
const lastDay = 2_958_465;
