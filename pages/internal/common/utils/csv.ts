import { type Customs, customsOf } from '#contract/locale.ts';
import { parseNumber } from '#contract/numbers.ts';

/** The name of each column, and its value for a row. */
export type CSVColumns<Row> = Readonly<Record<string, (row: Row) => string | null | undefined>>;

/** A line of names, then a line for each row. */
export function writeCSV<Row>(columns: CSVColumns<Row>, rows: readonly Row[]): string {
  const lines = [Object.keys(columns), ...rows.map((row) => Object.values(columns).map((value) => value(row) ?? ''))];
  return lines.map((fields) => fields.map(escapeCSV).join()).join('\r\n');
}

/** An amount, a phone number or a dash begins like a formula, and has nothing to run. */
const isPlain = (text: string) =>
  /^[+-]?\p{Sc}?[\d\s.,()%]+(e[+-]?\d+)?\p{Sc}?$/iu.test(text) || !/[\p{L}\p{N}]/u.test(text) || isRemark(text);

/**
 * Words behind a dash, as in a list, or an amount with its unit. What calls or links something has a bracket or a sign that is missing here,
 * and what comes to a value has numbers and cells alone.
 */
const isRemark = (text: string) =>
  /^[+-](?:[\p{L}\p{N}\s.,?°%…–’]|(?<=\p{L})'(?=\p{L})|-(?=\s*\p{L}))*!*$/u.test(text) &&
  (text.match(/[\p{L}\p{N}]+/gu) ?? []).some((word) => !/^[a-z]{0,3}\d+$/i.test(word));

/** What other spreadsheets take for a formula, or drop before they look for one. */
const start = String.raw`(?:\s*[=+\-@]|[\t\r])`;
const beginsLikeFormula = new RegExp(`^${start}`);
const isMarked = new RegExp(`^'+${start}`);

/** A text that no other spreadsheet runs as a formula, though it begins like one there. One that has such a mark of its own gets another. */
export const asWords = (text: string): string =>
  isMarked.test(text) || (beginsLikeFormula.test(text) && !isPlain(text)) ? `'${text}` : text;

/** The text of which `asWords` was written. */
export const fromWords = (text: string): string => (isMarked.test(text) ? text.slice(1) : text);

/** Writes a text as one field of a CSV file, and never as one that a spreadsheet would run as a formula. */
export function escapeCSV(text: string): string {
  const harmless = asWords(text);
  return /[",;\t\r\n]/.test(harmless) ? `"${harmless.replaceAll('"', '""')}"` : harmless;
}

/** The mark of Unicode, and a line by which spreadsheets tell each other the delimiter. */
const beginning = /^\uFEFF?(?:sep=([,;\t|])(?:\r\n?|\n))?/i;

/** How many letters of a long text are read to find the delimiter. */
const sample = 20_000;

/** The delimiter between the cells of a table: programs write tabs, and semicolons where a decimal has a comma. */
export function delimiterOf(text: string): string {
  const [, named] = beginning.exec(text) ?? [];
  if (named) return named;
  const start = text.slice(0, sample);
  const read = (delimiter: string) => {
    const { rows, isSound } = readCells(start, delimiter);
    // The last one may be cut off.
    if (text.length > sample && rows.length > 1) rows.pop();
    const widths = rows.filter((row) => row.some((cell) => cell.trim())).map(({ length }) => length);
    return { widths, isSound };
  };
  const all = { tabs: read('\t'), semicolons: read(';'), commas: read(',') };
  const isAnySound = start.includes('"') && Object.values(all).some(({ isSound }) => isSound);
  const widthsOf = (name: keyof typeof all) => (isAnySound && !all[name].isSound ? [1] : all[name].widths);
  const [tabs, semicolons, commas] = [widthsOf('tabs'), widthsOf('semicolons'), widthsOf('commas')];
  const isParted = (rows: readonly number[]) => rows.every((width) => width > 1);
  const isEven = (rows: readonly number[]) => isParted(rows) && rows.every((width) => width === rows[0]);
  // A cell between commas may hold a tab of its own.
  const isByTabs = (tabs[0] ?? 0) > 1 || (Math.max(...tabs) > 1 && !(isParted(semicolons) || isParted(commas)));
  if (isByTabs || (Math.max(...semicolons) === 1 && areDecimals(start, commas[0] === 1))) return '\t';
  if (isEven(semicolons) || Math.min(...semicolons) > Math.max(...commas)) return ';';
  // Banks write a title or an account above the table. Words have a space behind each semicolon.
  return evenRows(semicolons) > evenRows(commas) && !/;\s+[^\s;]/.test(start) ? ';' : ',';
}

/** How many rows have several cells, and as many as most of these. */
function evenRows(widths: readonly number[]): number {
  const counts: number[] = [];
  for (const width of widths) if (width > 1) counts[width] = (counts[width] ?? 0) + 1;
  return Math.max(0, ...Object.values(counts));
}

/** Whether the commas are those of a single column of numbers: its name has none, or people of the user's country write prices so. */
function areDecimals(text: string, hasName: boolean): boolean {
  const lines = text.split(/[\r\n]+/).filter((line) => line.trim());
  const numbers = hasName ? lines.slice(1) : customsOf().hasDecimalComma ? lines : [];
  return numbers.some((line) => line.includes(',')) && numbers.every((line) => !line.includes('"') && parseNumber(line) !== undefined);
}

/** The rows of a file or of a text from another program, whatever parts its cells there. Each comes back as `escapeCSV` has taken it. */
export function readRows(text: string, delimiter: string = delimiterOf(text)): string[][] {
  const rows = parseDelimited(text, delimiter);
  // Only a CSV text has marks: between tabs, an apostrophe is what somebody wrote.
  return delimiter === '\t' ? rows : rows.map((row) => row.map(fromWords));
}

/** What the delimiter tells of the numbers in these rows: where a decimal has a comma, cells are parted by something else. One column has none. */
export const customsBeside = (delimiter: string, rows: readonly (readonly string[])[]): Partial<Customs> =>
  delimiter === ',' && rows.some(({ length }) => length > 1) ? { hasDecimalComma: false } : {};

/** The rows of a text, each with its cells as they stand. The last row may hold one empty cell. */
export const parseDelimited = (text: string, delimiter: string): string[][] => readCells(text, delimiter).rows;

/** Quotes are sound where they stand around whole cells. With another delimiter than the right one they begin or end within some. */
function readCells(text: string, delimiter: string): { readonly rows: string[][]; readonly isSound: boolean } {
  const rows: string[][] = [[]];
  let [cell, isQuoted, wasQuoted, isSound] = ['', false, false, true];
  const endCell = () => {
    rows.at(-1)?.push(cell);
    [cell, wasQuoted] = ['', false];
  };
  for (let index = beginning.exec(text)?.[0].length ?? 0; index < text.length; index++) {
    const letter = text[index] as string;
    if (isQuoted && letter === '"' && text[index + 1] === '"') {
      cell += '"';
      index++;
    } else if (letter === '"' && (isQuoted || cell === '')) {
      isQuoted = !isQuoted;
      wasQuoted = true;
    } else if (isQuoted) cell += letter;
    else if (letter === delimiter) endCell();
    else if (letter === '\n' || letter === '\r') {
      if (letter === '\r' && text[index + 1] === '\n') index++;
      endCell();
      rows.push([]);
    } else {
      cell += letter;
      isSound &&= !wasQuoted && letter !== '"';
    }
  }
  endCell();
  return { rows, isSound };
}
