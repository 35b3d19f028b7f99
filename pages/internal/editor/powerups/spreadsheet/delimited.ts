import { delimiterOf, parseDelimited, readRows } from '#common/utils/csv.ts';
import { parseNumber } from '#contract/numbers.ts';
import { getCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { isFormula } from '#contract/powerups/spreadsheet/formats.ts';
import { firstColumns, firstRows, type SheetSeed } from '#contract/powerups/spreadsheet.ts';

const isBlank = (row: readonly string[]) => row.every((cell) => !cell.trim());

/** Reads rows of cells from a text. Rows without content are left out, unless there are formulas, which would then name other cells. */
export function parseDelimitedText(text: string): string[][] {
  const rows = readRows(text);
  const hasFormulas = rows.some((row) => row.some((cell) => isFormula(cell.trim())));
  return hasFormulas ? rows.slice(0, rows.findLastIndex((row) => !isBlank(row)) + 1) : rows.filter((row) => !isBlank(row));
}

const number = /^(?:[+-]?\s*\p{Sc}?\s*)(\d[\d.,\s’']*?)(?:\s*(?:%|\p{Sc}))?$/u;
const withPoint = /^(?:[1-9]\d{0,2}(?:,\d{3})+|\d+)(?:\.\d+)?$/;
const withComma = /^(?:[1-9]\d{0,2}(?:[.\s’']\d{3})+|\d+)(?:,\d+)?$/;

/**
 * Reads rows of cells from a text, with points for the decimals. Programs part cells by semicolons where decimals have a comma. Only where
 * all numbers of the text read so, and one of them cannot be read otherwise, is that certain: else each cell stays as it is.
 */
export function parseSheetText(text: string): string[][] {
  const rows = parseDelimitedText(text);
  if (delimiterOf(text) !== ';') return rows;
  const numbers = rows.flat().flatMap((cell) => number.exec(cell.trim())?.[1] ?? []);
  const known = numbers.filter((digits) => withPoint.test(digits) || withComma.test(digits));
  if (!known.every((digits) => withComma.test(digits)) || known.every((digits) => withPoint.test(digits))) return rows;
  const pointed = (digits: string) => (withComma.test(digits) ? digits.replaceAll(/[^\d,]/g, '').replace(',', '.') : digits);
  return rows.map((row) =>
    row.map((cell) => {
      const digits = number.exec(cell.trim())?.[1];
      return digits ? cell.replace(digits, pointed(digits)) : cell;
    }),
  );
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

/** The cells of a text from another program, at the places that they have there. A text with commas may be a sentence. */
export function readBlock(text: string): string[][] {
  const rows = parseDelimited(text, isTabular(text) ? delimiterOf(text) : '\t');
  // Programs end the last row like all others.
  if (rows.length > 1 && rows.at(-1)?.join('') === '') rows.pop();
  return rows;
}

/** Whether somebody would take the text for a table: each row has as many cells. In sentences a space follows each comma. */
export function isTabular(text: string): boolean {
  const [first = [], ...others] = parseDelimitedText(text);
  if (first.length < 2 || others.length === 0) return false;
  if (text.includes('\t')) return true;
  // One column of "5,5" and "6,5"
  if (text.split(/[\r\n]+/).every((line) => !line.trim() || parseNumber(line) !== undefined)) return false;
  return /[,;]\S/.test(text) && others.every((row) => isBlank(row) || row.length === first.length);
}
