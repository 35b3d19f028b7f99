import type { Customs } from '#contract/locale.ts';
import { parseMoment, serialOf } from '#contract/moments.ts';
import { parseNumber, readDigits } from '#contract/numbers.ts';
import { localCell } from '#contract/settle-cells.ts';
import { htmlEncode } from './escaping.ts';

/**
 * Copied cells for other programs, beside their text. Numbers, days and times come with their values, so that they arrive as such whatever
 * country the program is set to. A text that was rounded or arranged for the eye has its own in `values`.
 */
export function cellMarkup(rows: readonly (readonly string[])[], values: readonly (readonly (string | number)[])[] = rows): string {
  const cell = (text: string, value: string | number) => `<td${attributesOf(text, value)}>${wordsOf(text, value)}</td>`;
  const lines = rows.map((row, index) => `<tr>${row.map((text, column) => cell(text, values[index]?.[column] ?? text)).join('')}</tr>`);
  return `<html xmlns:x="urn:schemas-microsoft-com:office:excel"><body><table>${lines.join('')}</table></body></html>`;
}

/** A day stands as all countries read it. */
const wordsOf = (text: string, value: string | number) =>
  htmlEncode(typeof value === 'string' && parseMoment(value) ? value : localCell(text)).replaceAll(/\r\n?|\n/g, '<br>');

/** The value in the attributes that programs write and read. */
function attributesOf(text: string, value: string | number): string {
  const number = typeof value === 'number' ? value : parseNumber(value);
  const moment = number === undefined ? parseMoment(String(value)) : undefined;
  const write = (value: number, format = '') => ` sdval="${value}" sdnum="1033;${format && `1033;${format}`}" x:num="${value}"`;
  if (number !== undefined) return /%\s*$/.test(text) ? write(number / 100, '0.00%') : write(number);
  if (!moment) return '';
  const [day, time] = [moment.day && 'YYYY-MM-DD', moment.seconds !== undefined && (moment.day ? 'HH:MM:SS' : '[HH]:MM:SS')];
  return write(serialOf(moment), [day, time].filter(Boolean).join(' '));
}

/** How the program writes from which cells come: some tell the values beside the texts, with a decimal sign of their own. */
export function customsOfMarkup(markup = ''): Partial<Customs> {
  if (!markup.includes('sdval')) return {};
  const customs: { -readonly [Name in keyof Customs]?: boolean } = {};
  for (const cell of new DOMParser().parseFromString(markup, 'text/html').querySelectorAll('td[sdval]')) {
    const [text, value] = [cell.textContent.trim(), Number(cell.getAttribute('sdval')?.replace(',', '.'))];
    const [digits = ''] = /\d[\d.,]*/.exec(text) ?? [];
    if (readDigits(digits)?.isOpen) customs.hasDecimalComma ??= Math.abs(value) < 1000 === digits.includes(',');
    const [monthFirst, dayFirst] = [parseMoment(text)?.day, parseMoment(text, true)?.day];
    if (monthFirst && monthFirst !== dayFirst) customs.isDayFirst ??= serialOf({ day: monthFirst }) !== Math.floor(value);
  }
  return customs;
}
