import type { Customs } from '#contract/locale.ts';
import { parseMoment, serialOf } from '#contract/moments.ts';
import { isCode, parseNumber } from '#contract/numbers.ts';
import { settleCell } from '#contract/settle-cells.ts';
import { htmlEncode } from './escaping.ts';

type Rows<Cell> = readonly (readonly Cell[])[];

export interface CopiedCells {
  /** With tabs between the cells, as spreadsheets take it. */
  readonly text: string;
  /** Numbers, days and times come with their values, so that they arrive as such whatever country the program is set to. */
  readonly markup: string;
}

/** Cells for other programs: `shown` as the user reads them, `values` as every cell here holds them. */
export const copyOfCells = (shown: Rows<string>, values: Rows<string | number>): CopiedCells => ({
  text: shown.map((row) => row.map(quoted).join('\t')).join('\n'),
  markup: markupOf(shown, values),
});

const quoted = (text: string) => (/["\t\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text);

function markupOf(shown: Rows<string>, values: Rows<string | number>): string {
  const cell = (text: string, value: string | number) => `<td${attributesOf(text, value)}>${wordsOf(text, value)}</td>`;
  const lines = shown.map((row, index) => `<tr>${row.map((text, column) => cell(text, values[index]?.[column] ?? text)).join('')}</tr>`);
  return `<html xmlns:x="urn:schemas-microsoft-com:office:excel"><body><table>${lines.join('')}</table></body></html>`;
}

/** A day stands as all countries read it. */
const wordsOf = (text: string, value: string | number) =>
  htmlEncode(typeof value === 'string' && parseMoment(value)?.day ? value : text).replaceAll(/\r\n?|\n/g, '<br>');

/** Says in the words of several programs that a postcode keeps its zero. */
const asText = String.raw` x:str sdnum="1033;0;@" style="mso-number-format:'\@'"`;

/** The value in the attributes that programs write and read. */
function attributesOf(text: string, value: string | number): string {
  const number = typeof value === 'number' ? value : parseNumber(value);
  if (number !== undefined && isCode(String(value))) return asText;
  const write = (value: number, format = '') => ` sdval="${value}" sdnum="1033;${format && `1033;${format}`}" x:num="${value}"`;
  if (number !== undefined) return /%\s*$/.test(text) ? write(number / 100, '0.00%') : write(number);
  const moment = parseMoment(String(value));
  if (!moment) return '';
  const [day, time] = [moment.day && 'YYYY-MM-DD', moment.seconds !== undefined && (moment.day ? 'HH:MM:SS' : '[HH]:MM:SS')];
  return write(serialOf(moment), [day, time].filter(Boolean).join(' '));
}

const [pointed, commaed]: readonly Customs[] = [
  { hasDecimalComma: false, isDayFirst: false },
  { hasDecimalComma: true, isDayFirst: true },
];

/** How the program writes from which these cells come: some tell the values beside them, with a decimal sign of their own. */
export function customsOfMarkup(markup = '', cells: readonly (readonly string[])[]): Partial<Customs> {
  if (!markup.includes('sdval')) return {};
  const customs: { -readonly [Name in keyof Customs]?: boolean } = {};
  const rows = new DOMParser().parseFromString(markup, 'text/html').querySelectorAll('tr');
  for (const [index, row] of rows.entries())
    for (const [column, cell] of row.querySelectorAll('td').entries()) {
      const [text, value] = [cells[index]?.[column] ?? '', cell.getAttribute('sdval')?.replace(',', '.')];
      // Only these can be read in two ways.
      if (!value || text.length > 80 || !/^\D*(?:\d{1,3}[.,]\d{3}|\d\d?[/-]\d\d?[/-].*)\D*$/.test(text)) continue;
      const [one, other] = [pointed, commaed].map((source) => isWorth(settleCell(text, { source }), Number(value)));
      if (one === other) continue;
      if (parseNumber(text) === undefined) customs.isDayFirst ??= other;
      else customs.hasDecimalComma ??= other;
    }
  return customs;
}

/** A number may stand there rounded, and a day without its hour. */
function isWorth(text: string, value: number): boolean {
  const [number, moment] = [parseNumber(text), parseMoment(text)];
  return number === undefined
    ? Math.floor(moment ? serialOf(moment) : -1) === Math.floor(value)
    : Math.abs(number - value) <= Math.abs(value) / 1000;
}
