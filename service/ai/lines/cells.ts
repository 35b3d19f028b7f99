import { decodeMarkup, htmlEncode } from '#contract/markup.ts';

/** The data of a chart as its component stores it: a line for each row, commas between the cells. */
export const chartCells = (rows: readonly (readonly (string | number | null)[])[]): string =>
  rows.map((row) => row.map((cell) => written(String(cell ?? ''))).join(',')).join('\n');

export const readChartCells = (text: string): string[][] =>
  text
    .split('\n')
    .filter((line) => line.trim() !== '')
    .map((line) => line.split(',').map((cell) => readable(cell.trim())));

/** The text knows no quoting, and is read as markup. */
const written = (cell: string) => htmlEncode(cell.replaceAll(/\s+/g, ' ')).replaceAll(',', '&#44;');
const readable = (cell: string) => decodeMarkup(cell.replaceAll('&#44;', ','));
