import { customsBeside, delimiterOf, fromWords, parseDelimited } from '#common/utils/csv.ts';
import { customsOf } from '#contract/locale.ts';
import { parseNumber } from '#contract/numbers.ts';
import { getCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { isFormula } from '#contract/powerups/spreadsheet/formats.ts';
import { type CopiedCell, firstColumns, firstRows, type SheetSeed } from '#contract/powerups/spreadsheet.ts';
import { type Surroundings, settleCells } from '#contract/settle-cells.ts';
import { settleFormula } from './formulas/settle-formula.ts';

const isBlank = (row: readonly string[]) => row.every((cell) => !cell.trim());

/** Words that were marked as such stay what they are here, too: with "=" they would be a formula. */
const asCells = (row: readonly string[]) => row.map((cell) => (/^'\s*=/.test(cell) ? cell : fromWords(cell)));

/** Only a CSV text has marks: between tabs, an apostrophe is what somebody wrote. */
function cellsOf(text: string, delimiter: string): string[][] {
  const rows = parseDelimited(text, delimiter);
  return delimiter === '\t' ? rows : rows.map(asCells);
}

/** Reads rows of cells from a text. Rows without content are left out, unless there are formulas, which would then name other cells. */
export function parseDelimitedText(text: string): string[][] {
  const rows = cellsOf(text, delimiterOf(text));
  const hasFormulas = rows.some((row) => row.some((cell) => isFormula(cell.trim())));
  return hasFormulas ? rows.slice(0, rows.findLastIndex((row) => !isBlank(row)) + 1) : rows.filter((row) => !isBlank(row));
}

/** The same rows, with numbers and days that everybody reads as they are meant. What can only be read in one way stays as it was written. */
export function parseSheetText(text: string): string[][] {
  const rows = parseDelimitedText(text);
  return settleCells(rows, aroundIn(text, rows));
}

/** The cells that a text becomes in a sheet of its own. */
export function readSheetCells(text: string): CopiedCell[][] {
  const rows = parseDelimitedText(text);
  return cellsFrom(rows, aroundIn(text, rows));
}

const aroundIn = (text: string, rows: readonly (readonly string[])[]): Surroundings => ({ source: customsBeside(delimiterOf(text), rows) });

/** Cells from the keyboard or the clipboard as they come into a sheet. A day that is written anew looks as it was typed. */
export function cellsFrom(rows: readonly (readonly string[])[], around?: Surroundings): CopiedCell[][] {
  const settled = settleCells(rows, around);
  return rows.map((row, index) =>
    row.map((text, col) => {
      if (isFormula(text)) return { data: settleFormula(text) };
      const data = settled[index]?.[col] ?? text;
      const isDay = data !== text && /^\d{4}-\d\d-\d\d$/.test(data);
      return isDay ? { data, cellFormats: 'date', cellFormatOptions: { format: 'DD/MM/YYYY' } } : { data };
    }),
  );
}

/** A sheet that has only these cells. */
export function sheetOf(cells: readonly (readonly CopiedCell[])[]): SheetSeed {
  const formats: Required<Pick<SheetSeed, 'cellFormats' | 'cellFormatOptions'>> = { cellFormats: {}, cellFormatOptions: {} };
  for (const [row, line] of cells.entries())
    for (const [col, { cellFormats, cellFormatOptions }] of line.entries()) {
      if (cellFormats) formats.cellFormats[getCellId(row, col)] = cellFormats;
      if (cellFormatOptions) formats.cellFormatOptions[getCellId(row, col)] = cellFormatOptions;
    }
  return { ...rowsToSpreadsheetData(cells.map((line) => line.map(({ data }) => String(data)))), ...formats };
}

export function rowsToSpreadsheetData(
  rows: readonly (readonly string[])[],
): Required<Pick<SheetSeed, 'data' | 'formulas' | 'rows' | 'cols'>> {
  const cells = rows.flatMap((row, index) => row.map((cell, col): [string, string] => [getCellId(index, col), cell.trim()]));
  const filled = cells.filter(([, text]) => text);
  return {
    data: Object.fromEntries(filled),
    formulas: Object.fromEntries(filled.filter(([, text]) => isFormula(text))),
    rows: Math.max(firstRows, rows.length),
    cols: rows.reduce((most, { length }) => Math.max(most, length), firstColumns),
  };
}

/** What parts the cells of a text from another program. One with commas may be a sentence. */
export const delimiterOfBlock = (text: string): string => (isTabular(text) ? delimiterOf(text) : '\t');

/** The cells of a text from another program, at the places that they have there. */
export function readBlock(text: string): string[][] {
  const rows = cellsOf(text, delimiterOfBlock(text));
  // Programs end the last row like all others.
  if (rows.length > 1 && rows.at(-1)?.join('') === '') rows.pop();
  return rows;
}

/** A line such as "5,5", or "Paper 12,50" where people write prices so, has commas, and is one cell. */
function hasOnlyDecimals(line: string): boolean {
  if (!line.trim() || parseNumber(line) !== undefined) return true;
  return customsOf().hasDecimalComma && !/[,;]/.test(line.replaceAll(/(?<![\p{L}\d.,])\d[\d.]*,\d+(?![\d,])/gu, ''));
}

/** Whether somebody would take the text for a table: each row has as many cells. In sentences a space follows each comma. */
export function isTabular(text: string): boolean {
  const [first = [], ...others] = parseDelimitedText(text);
  if (first.length < 2 || others.length === 0) return false;
  if (text.includes('\t')) return true;
  if (text.split(/[\r\n]+/).every(hasOnlyDecimals)) return false;
  return /[,;]\S/.test(text) && others.every((row) => isBlank(row) || row.length === first.length);
}
