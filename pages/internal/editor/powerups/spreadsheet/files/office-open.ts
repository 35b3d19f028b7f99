/*
 * Reads the parts of an .xlsx file into sheets whose cells are fetched on demand. What the sheets
 * have in common, namely shared texts, looks and the first day, is read once and handed to each.
 * Names, hidden state and the path to each part are settled at once, while a sheet's cells and
 * tables are read only when its cells function is called. Formulas are then adapted with the names
 * and tables that hold for that sheet, and the stored results are kept beside them.
 */
import { parseCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { shiftReferences } from '#contract/powerups/spreadsheet/references.ts';
import { mostLines } from '#contract/powerups/spreadsheet.ts';
import { adaptFormula, type Surroundings } from './adapt-formula.ts';
import type { BookTable } from './book-tables.ts';
import type { BookSheet } from './bring-sheet.ts';
import { all, type FileSheet, isOn, momentOf, type ReadPart } from './parts.ts';
import { type Format, type Look, looksIn, plain } from './read-looks.ts';

/** The sheets of an .xlsx file. */
export function readOfficeOpen(read: ReadPart): FileSheet[] {
  const workbook = read('xl/workbook.xml');
  const targets = new Map(
    all(read('xl/_rels/workbook.xml.rels'), 'Relationship').map((each) => [each.getAttribute('Id'), each.getAttribute('Target') ?? '']),
  );
  // Days count from 1904 in some files, which is 1462 days later than in the others.
  const book: Book = {
    texts: all(read('xl/sharedStrings.xml'), 'si').map(wordsIn),
    looks: looksIn(read('xl/styles.xml')),
    firstDay: isOn(all(workbook, 'workbookPr')[0]?.getAttribute('date1904')) ? 1462 : 0,
  };
  return all(workbook, 'sheet').map((each, index) => {
    const target = targets.get(each.getAttribute('r:id')) ?? '';
    // A target with a leading slash counts from the root of the file, others from the folder xl:
    // "worksheets/one.xml" becomes "xl/worksheets/one.xml".
    const part = target.startsWith('/') ? target.slice(1) : `xl/${target}`;
    const name = each.getAttribute('name') ?? '';
    const names = namesFor(workbook, index);
    // Also matches "veryHidden", the second way to hide a sheet.
    const isHidden = /hidden/i.test(each.getAttribute('state') ?? '');
    return { name, isHidden, cells: () => readCells(read(part), book, { sheet: name, names, tables: tablesOf(part, read) }) };
  });
}

function tablesOf(part: string, read: ReadPart): Map<string, BookTable> {
  // The links of xl/worksheets/one.xml stand in xl/worksheets/_rels/one.xml.rels; "$&" puts the
  // file name back in.
  const links = all(read(part.replace(/[^/]+$/, '_rels/$&.rels')), 'Relationship').map((each) => each.getAttribute('Target') ?? '');
  // URL resolves the "..": from xl/worksheets/one.xml, "../tables/table1.xml" leads to
  // xl/tables/table1.xml.
  const parts = links.filter((target) => /tables\//.test(target)).map((target) => new URL(target, `file:///${part}`).pathname.slice(1));
  return new Map(
    parts.flatMap((each): [string, BookTable][] => {
      const table = read(each);
      const [from, to] = (table.getAttribute('ref') ?? '').split(':').map(parseCellId);
      const count = (name: string, otherwise: number) => Number(table.getAttribute(name) ?? otherwise);
      const columns = all(table, 'tableColumn').map((column) => column.getAttribute('name') ?? '');
      const rows = { heads: count('headerRowCount', 1), totals: count('totalsRowCount', 0) };
      // A table without a readable range of two corners is left out. Keys are in lower case, so
      // lookups have to use lower case too.
      return from && to ? [[(table.getAttribute('displayName') ?? '').toLowerCase(), { from, to, columns, ...rows }]] : [];
    }),
  );
}

/** What names mean in a sheet, which may have some of its own. */
function namesFor(workbook: Element, sheet: number): Surroundings['names'] {
  const names = all(workbook, 'definedName').map((each) => ({
    name: each.getAttribute('name')?.toLowerCase() ?? '',
    of: each.getAttribute('localSheetId'),
    meaning: each.textContent,
  }));
  const ofAll = names.filter(({ of }) => of === null);
  // A later entry of a Map replaces an earlier one, so the sheet's own names have to come after
  // those of the whole workbook. localSheetId is the sheet's position in the workbook, counted
  // from 0.
  return new Map([...ofAll, ...names.filter(({ of }) => of === String(sheet))].map(({ name, meaning }) => [name, meaning]));
}

/** The words of an element, without the phonetic signs that stand beside some scripts. */
const wordsIn = (element: Element): string =>
  all(element, 't')
    .filter((each) => each.parentElement?.localName !== 'rPh')
    .map(({ textContent }) => textContent)
    .join('');

/**
 * Cells refer to texts and looks by position, so the order of both lists must stay as in the file.
 */
interface Book {
  readonly texts: readonly string[];
  readonly looks: readonly Look[];
  /** By how many days it begins to count later than most. */
  readonly firstDay: number;
}

function readCells(element: Element, book: Book, surroundings: Surroundings): BookSheet {
  const sheet: BookSheet = { values: {}, looks: {}, formulas: new Map(), hidden: hiddenIn(element) };
  // Belongs to one sheet, as the numbers of shared formulas start again in the next.
  const shared = new Map<string, { readonly formula: string; readonly id: string }>();
  for (const cell of all(element, 'c')) {
    const id = cell.getAttribute('r') ?? '';
    const place = parseCellId(id);
    if (!place || place.row >= mostLines.rows || place.col >= mostLines.cols) continue;
    const look = book.looks[Number(cell.getAttribute('s') ?? 0)] ?? plain;
    // A cell without a type is a number, just like one with the type "n".
    const isNumber = /^n?$/.test(cell.getAttribute('t') ?? '');
    const value = isNumber ? numberText(cell, look.format, book.firstDay) : textOf(cell, book.texts);
    const formula = formulaOf(cell, id, shared);
    sheet.values[id] = value;
    const adapted = formula && adaptFormula(formula, { ...surroundings, row: place.row });
    // The entry is made even if the formula could not be adapted. It then has no text, and the
    // stored value remains as the cell's content.
    if (formula) sheet.formulas.set(id, adapted && `=${adapted}`);
    // Plain text keeps its style but loses the number format, which could otherwise be applied to
    // words.
    sheet.looks[id] = isNumber || formula ? look : { ...plain, style: look.style };
  }
  return sheet;
}

function hiddenIn(sheet: Element): BookSheet['hidden'] {
  const rows = all(sheet, 'row').filter((row) => isOn(row.getAttribute('hidden')));
  const cols = all(sheet, 'col').filter((col) => isOn(col.getAttribute('hidden')));
  const lines = (col: Element) => {
    // Columns count from 1 in the file and from 0 here, both ends included: 2 to 4 gives 1, 2 and
    // 3. A range may reach far to the right, so it is cut at the widest sheet allowed.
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
  // The cell that has the text is remembered for the group. Cells without text rely on it having
  // come earlier in the file.
  if (group !== undefined && own) shared.set(group, { formula: own, id });
  const first = shared.get(group ?? '');
  const [from, to] = [parseCellId(first?.id ?? ''), parseCellId(id)];
  if (own || !first || !from || !to) return own || undefined;
  // Moves relative references by the distance between the cells: B1*$C$1 from A1 becomes B2*$C$1
  // in A2.
  return shiftReferences(first.formula, { row: to.row - from.row, col: to.col - from.col });
}

function textOf(cell: Element, texts: readonly string[]): string {
  const type = cell.getAttribute('t');
  if (type === 'inlineStr') return wordsIn(cell);
  const value = all(cell, 'v')[0]?.textContent ?? '';
  // The value of such a cell is a position in the list of shared texts, not the text itself.
  if (type === 's') return texts[Number(value)] ?? '';
  return type === 'b' ? (value === '1' ? 'TRUE' : 'FALSE') : value;
}

/** A day or a time as it is written here, and any other number as it is. */
function numberText(cell: Element, format: Format, firstDay: number): string {
  const value = all(cell, 'v')[0]?.textContent ?? '';
  const number = Number(value);
  if (value === '' || Number.isNaN(number)) return value;
  // A number that gives no moment falls through to the plain number. Fifteen digits remove the
  // traces of binary fractions: 0.30000000000000004 becomes 0.3.
  return (format.kind === 'date' && momentOf(number, format, firstDay)) || String(Number(number.toPrecision(15)));
}
