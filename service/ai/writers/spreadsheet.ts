import type { z } from 'zod';
import { spreadsheet } from '#contract/ai/spreadsheet.ts';
import { getCellId, getColumnName } from '#contract/powerups/spreadsheet/cells.ts';
import { type FormatOptions, isFormula } from '#contract/powerups/spreadsheet/formats.ts';
import { formulaFunctions } from '#contract/powerups/spreadsheet/functions.ts';
import { shiftReferences } from '#contract/powerups/spreadsheet/references.ts';
import { changes, endOf, readSheet, type Sheet } from '#contract/powerups/spreadsheet.ts';
import { type Line, writer } from '../writer.ts';

type Answer = z.output<typeof spreadsheet>;

const between = ' | ';
const options: Readonly<Record<string, FormatOptions>> = {
  currency: { currency: 'USD', decimals: 2 },
  percentage: { decimals: 0 },
  number: { separator: true },
};

export default writer({
  asked: ['QZ_Spreadsheet_ID', 'genspreadsheet'],
  answers: spreadsheet,
  reply: (answer, { data }) => ({ generatedtext: JSON.stringify(write(answer, data.availableFormulas)) }),
  changes: {
    as: 'lines',
    read(present) {
      const sheet = readSheet(present);
      const end = endOf(sheet.data);
      return { title: '', lines: Array.from({ length: end.row + 1 }, (_, row) => ({ text: lineOf(sheet, row, end.col), of: row })) };
    },
    write({ lines }, present) {
      // The list of formulas follows from the cells, which now hold others: a window would take the old ones back.
      const { formulas: _, ...changed } = withLines(readSheet(present), lines);
      return { generatedtext: JSON.stringify(readSheet(changed)) };
    },
  },
});

/** The names of the columns, the rows, and beneath them what is worked out of all. */
function write({ columns, rows }: Answer, functions: unknown): Sheet {
  const sheet = readSheet({ rows: rows.length + 4, cols: columns.length + 2 });
  const known = new Set<unknown>(Array.isArray(functions) ? functions : formulaFunctions);
  const last = rows.length + 1;
  const values: Record<string, string> = {};
  for (const [col, { name, format, formula, total }] of columns.entries()) {
    const cells = Array.from({ length: last }, (_, row) => getCellId(row + 1, col));
    values[getCellId(0, col)] = name;
    for (const [row, texts] of rows.entries()) {
      const written = formula && formulaFor(formula, columns, row + 2, known);
      values[getCellId(row + 1, col)] = written || (texts[col] ?? '');
    }
    const letter = getColumnName(col);
    if (total && known.has(total)) values[getCellId(last, col)] = `=${total}(${letter}2:${letter}${last})`;
    if (format !== 'text') changes.setCellFormat(sheet, { cells, format, ...(options[format] && { options: options[format] }) });
  }
  const hasTotal = columns.some(({ total }) => total && known.has(total));
  if (hasTotal) values[getCellId(last, 0)] ??= 'Total';
  changes.setcells(sheet, { values: Object.fromEntries(Object.entries(values).filter(([, text]) => text)) });
  const row = (index: number) => columns.map((_, col) => getCellId(index, col));
  changes.toggleBold(sheet, { cells: hasTotal ? [...row(0), ...row(last)] : row(0) });
  return sheet;
}

/** Nothing for a formula that names another column, or a function that the sheet does not have. */
function formulaFor(formula: string, columns: Answer['columns'], row: number, known: ReadonlySet<unknown>): string | undefined {
  const names = columns.map(({ name }) => name.toLowerCase());
  let isKnown = true;
  const placed = formula.replace(/^=/, '').replaceAll(/\[([^\]]+)\]/g, (_, name: string) => {
    const col = names.indexOf(name.trim().toLowerCase());
    isKnown &&= col >= 0;
    return getColumnName(Math.max(0, col)) + row;
  });
  const called = Array.from(placed.matchAll(/([a-z]+)\s*\(/gi), ([, name = '']) => name.toUpperCase());
  return isKnown && called.every((name) => known.has(name)) ? `=${placed}` : undefined;
}

const lineOf = ({ data }: Sheet, row: number, last: number): string =>
  Array.from({ length: last + 1 }, (_, col) => String(data[getCellId(row, col)] ?? '').replaceAll(/[|\s]+/g, ' ')).join(between);

/** Rows that stay keep their formats, and what refers to them goes along. */
function withLines(sheet: Sheet, lines: readonly Line[]): Sheet {
  const end = endOf(sheet.data);
  const before = Array.from({ length: end.row + 1 }, (_, row) => lineOf(sheet, row, end.col));
  const kept = new Set(lines.map(({ of }) => of));
  for (let row = end.row; row >= 0; row--) if (!kept.has(row)) changes.deletelines(sheet, { axis: 'rows', at: row });
  // What the rows were before, as they stand while one after the other finds its place.
  const order: unknown[] = before.flatMap((_, row) => (kept.has(row) ? row : []));
  for (const [row, { text, of }] of lines.entries()) {
    const at = of === undefined ? -1 : order.indexOf(of);
    if (at < 0) changes.insertlines(sheet, { axis: 'rows', at: row });
    else if (at !== row) changes.movelines(sheet, { axis: 'rows', at, to: row });
    if (at >= 0) order.splice(at, 1);
    order.splice(row, 0, of);
    if (typeof of === 'number' && before[of] === text) continue;
    // A small model writes the number of a new line too.
    const written = of === undefined ? text.replace(new RegExp(`^${row + 1} (?=\\p{L})`, 'u'), '') : text;
    const cells = written.split('|').map((cell, col): [string, string] => {
      const above = sheet.data[getCellId(row - 1, col)];
      // The model does not know the numbers of the rows: a new one calculates like the one above it.
      const isLikeAbove = of === undefined && isFormula(cell.trim()) && isFormula(above);
      return [getCellId(row, col), isLikeAbove ? shiftReferences(above, { row: 1, col: 0 }) : cell.trim()];
    });
    // Only what the row says otherwise: the model reads a cell in one line.
    const told = typeof of === 'number' ? (before[of] ?? '').split('|').map((cell) => cell.trim()) : [];
    const changed = cells.filter(([, cell], col) => cell !== told[col]);
    changes.setcells(sheet, { values: Object.fromEntries(changed) });
    if (of !== undefined) continue;
    takeFormats(sheet, row);
    takeIntoTotals(sheet, row);
  }
  return sheet;
}

/** A new row shows its numbers like the one above it. */
function takeFormats({ cols, cellFormats, cellFormatOptions }: Sheet, row: number): void {
  for (let col = 0; col < cols; col++) {
    const [above, id] = [getCellId(row - 1, col), getCellId(row, col)];
    const { [above]: format } = cellFormats;
    if (format) Object.assign(cellFormats, { [id]: format });
    if (format) Object.assign(cellFormatOptions, { [id]: cellFormatOptions[above] ?? {} });
  }
}

/** A sum right below a new row that ended above it counts that too. */
function takeIntoTotals(sheet: Sheet, row: number): void {
  for (let col = 0; col < sheet.cols; col++) {
    const id = getCellId(row + 1, col);
    const formula = sheet.data[id];
    if (!isFormula(formula)) continue;
    sheet.data[id] = formula.replaceAll(/([A-Z]+\d+:[A-Z]+)(\d+)/g, (range, start, end) =>
      Number(end) === row ? `${start}${row + 1}` : range,
    );
  }
}
