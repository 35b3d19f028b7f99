import { htmlUnescape } from '#common/utils/escaping.ts';
import { clamp } from '#contract/clamp.ts';
import { beginningNumber } from '#contract/numbers.ts';

/** Rows of cells, as they were typed. Row 0 is the header, and column 0 names the rows. */
export type TableData = readonly (readonly string[])[];

/** The form in which a kind of chart keeps its data in its `text`. */
export interface TextForm {
  read(text: string): TableData;
  write(table: TableData): string;
}

/** The table of a stored text; it has no rows when the text is empty. */
export function readTable(form: TextForm, text: string): TableData {
  const plain = htmlUnescape(text.replace(/\r\n?|<br\s*\/?>/gi, '\n')).replaceAll('&nbsp;', ' ');
  return plain === '' ? [] : form.read(plain);
}

/** The text form of a chart with a single line of values. */
export const simpleForm: TextForm = {
  read: (text) => [['Label', 'Value'], ...split(text).flatMap((value, index) => (value ? [[`Item ${index + 1}`, value]] : []))],
  write: ([, ...rows]) => join(rows.map(([, value = '']) => value).filter(isFilled)),
};

/** A line of labels, and one of their values. */
export const pieForm: TextForm = {
  read(text) {
    const [labels = [], values] = text.split('\n').map(split);
    const rows = Array.from({ length: values ? Math.max(labels.length, values.length) : 0 }, (_, index) => {
      const [label, value] = [labels[index], values?.[index]];
      return label || value ? [[label || `Label ${index + 1}`, value || '0']] : [];
    });
    return [['Label', 'Value'], ...rows.flat()];
  },
  write([, ...rows]) {
    const whole = rows.filter(([label = '', value = '']) => isFilled(label) && isFilled(value));
    return [0, 1].map((column) => join(whole.map((row) => row[column] ?? ''))).join('\n');
  },
};

/** A line for each series: its points "x,y" between bars. */
export const coordinateForm: TextForm = {
  read(text) {
    const rows = text.split('\n').flatMap((line, index) => (isFilled(line) ? [[`Series ${index + 1}`, ...line.split('|')]] : []));
    const header = Array.from({ length: widthOf(rows) }, (_, index) => (index ? `Point ${index}` : 'Series'));
    return evenedOut([header, ...rows]);
  },
  write: ([, ...rows]) =>
    rows
      .map(([, ...points]) => points.filter(isFilled).join('|'))
      .filter(isFilled)
      .join('\n'),
};

/** The categories, then a line for each series. */
export const csvForm: TextForm = {
  read: (text) => evenedOut(text.split('\n').filter(isFilled).map(split)),
  write: (table) =>
    table
      .filter((row, index) => index === 0 || row.some(isFilled))
      .map((row) => join(row) || ' ')
      .join('\n'),
};

/** Short rows get empty cells. */
export function evenedOut(table: TableData, width = widthOf(table)): TableData {
  return table.map((row) => (row.length === width ? row : Array.from({ length: width }, (_, column) => row[column] ?? '')));
}

export const widthOf = (table: TableData): number => table.reduce((widest, { length }) => Math.max(widest, length), 1);

/** The number in a cell; undefined where it holds none. Beyond these limits, sums and quotients would overflow. */
export function cellNumber(cell = ''): number | undefined {
  const value = beginningNumber(cell) ?? Number.parseFloat(cell);
  if (Math.abs(value) < 1e-150) return 0;
  return Number.isNaN(value) ? undefined : clamp(value, -1e150, 1e150);
}

const isFilled = (cell: string) => cell.trim() !== '';

/** The forms know no quoting. As a character reference, a comma within a cell shifts the columns of no reader. */
const comma = '&#44;';
const split = (line: string) => line.split(',').map((cell) => cell.trim().replaceAll(comma, ','));
const join = (cells: readonly string[]) => cells.map((cell) => cell.replaceAll(',', comma)).join(',');
