import { asWords } from '#common/utils/csv.ts';
import { getCellId } from '#contract/powerups/spreadsheet/cells.ts';
import type { CellValue } from '#contract/powerups/spreadsheet/formats.ts';
import { extentOfCells } from '#contract/powerups/spreadsheet.ts';

type OfCells<Value> = Readonly<Record<string, Value>>;

/** All cells from A1 on, without their formats. A formula is written as its text, or with `formulaValue` as what that answers. */
export function buildCSV(data: OfCells<CellValue>, formulas: OfCells<string>, formulaValue?: (id: string) => string): string {
  const end = extentOfCells(data);
  const field = (id: string) => {
    const { [id]: formula } = formulas;
    const shown = formula ? formulaValue?.(id) : String(data[id] ?? '');
    return escapeCSVValue(shown === undefined ? `${formula}`.replace(/^(?!=)/, '=') : asWords(shown));
  };
  const row = (row: number) => Array.from({ length: end.col + 1 }, (_, col) => field(getCellId(row, col))).join();
  return Array.from({ length: end.row + 1 }, (_, index) => `${row(index)}\n`).join('');
}

/** Writes a cell of a CSV file. Formulas stay formulas, as this file is written to be opened as a sheet again. */
export function escapeCSVValue(value: CellValue): string {
  const text = String(value);
  return /[",;\t\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}
