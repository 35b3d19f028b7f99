/*
 * Condenses the text of a CSV file into a few plain lines: a heading, a line for each of the first
 * 20 columns, and a sample of rows. Blank rows are dropped first, and the first row left is the
 * head. Figures and sample both come from the settled cells.
 */
import { customsBeside, delimiterOf, readRows } from '#common/utils/csv.ts';
import { parseNumber } from '#contract/numbers.ts';
import { settleCells } from '#contract/settle-cells.ts';

const shownRows = 12;

/** What the AI reads of a table: its columns with their range, and the first rows. Nothing for what is no table. */
export function buildDataContext(text: string, fileName: string): string {
  const rows = readRows(text).filter((row) => row.some((cell) => cell.trim()));
  const [head = [], ...written] = rows;
  const data = settleCells(written, { source: customsBeside(delimiterOf(text), written) });
  if (data.length === 0 || !head.some((name) => name.trim())) return '';
  // Empty cells are left out, but a text stays as `undefined`, which is how `rangeOf` recognises a
  // mixed column.
  const numbersOf = (column: number) => data.flatMap((row) => (row[column]?.trim() ? parseNumber(row[column]) : []));
  const columns = head.slice(0, 20).map((name, index) => `${name.trim() || `Column ${index + 1}`}${rangeOf(numbersOf(index))}`);
  // Cells with a point or comma are rewritten as plain numbers where they parse; all are cut to 40
  // characters.
  const sample = data.slice(0, shownRows).map((row) =>
    row
      .slice(0, 20)
      .map((cell) => (/[.,]/.test(cell) ? String(parseNumber(cell) ?? cell) : cell).trim().slice(0, 40))
      .join(' | '),
  );
  return [`Data of the file ${fileName}, ${data.length} rows:`, ...columns, '', head.slice(0, 20).join(' | '), ...sample].join('\n');
}

/** Nothing for a column that also has texts. */
function rangeOf(found: readonly (number | undefined)[]): string {
  const numbers = found.filter((number) => number !== undefined);
  if (numbers.length === 0 || numbers.length < found.length) return '';
  // Five digits are kept: 1234.567 becomes 1234.6.
  const short = (value: number) => String(Number(value.toPrecision(5)));
  let [least, most, sum] = [Infinity, -Infinity, 0];
  for (const number of numbers) [least, most, sum] = [Math.min(least, number), Math.max(most, number), sum + number];
  // A column of 1, 2, 6 reads "from 1 to 6, on average 3, last 6".
  return `: from ${short(least)} to ${short(most)}, on average ${short(sum / numbers.length)}, last ${short(numbers.at(-1) as number)}`;
}
