/*
 * Turns a grid of cell texts into a typed table and back again, and builds single fields. On the
 * way in, the whole column settles a field's type, and for numbers its format, before any cell is
 * read, since each text is parsed by the field it belongs to. On the way out, values pass through
 * the same check that drops what a field cannot show. Nothing is shared between calls.
 */
import { currencyOfAll } from '../../currencies.ts';
import { isCode, parseNumber } from '../../numbers.ts';
import {
  type BoardTable,
  fieldValueIn,
  mostOptions,
  newId,
  newWidth,
  plainStyle,
  setValue,
  smallestWidth,
  type TableField,
  type TableFieldType,
  type TableRow,
  type TableStyle,
} from './document.ts';
import { cellTextOf, isNo, isOneAddress, isYes, parseDate, type TablePerson, valueFrom } from './values.ts';

/** Rows of cell texts, as a spreadsheet or a CSV file has them. */
export type TextGrid = readonly (readonly string[])[];

/** In Turkey a share is %12. */
const shareBefore = /^\s*[%٪]\s*(?=\p{Nd})/u;

/** The type that fits all texts of a column. */
export function inferType(column: readonly string[]): TableFieldType {
  const texts = column.map((text) => text.trim()).filter(Boolean);
  if (texts.length === 0) return 'text';
  // The order decides, as the first type that fits every text wins: a column of 1 and 0 is tried
  // as numbers before checkboxes.
  const types: readonly [TableFieldType, (text: string) => boolean][] = [
    ['number', (text) => parseNumber(text.replace(shareBefore, '')) !== undefined && !isCode(text)],
    ['checkbox', (text) => isYes(text) || (isNo(text) && !/^[0-]$/.test(text))],
    ['url', isOneAddress],
    ['date', (text) => parseDate(text) !== undefined],
  ];
  const fitting = types.find(([, fits]) => texts.every(fits));
  if (fitting) return fitting[0];
  const count = new Set(texts.map((text) => text.toLowerCase())).size;
  // Six short texts with three different values make a choice, as 3 <= min(12, 6 / 2); with four
  // different values they stay text.
  const isChoice = texts.length >= 4 && count <= Math.min(mostOptions, texts.length / 2) && texts.every(({ length }) => length <= 30);
  return isChoice ? 'select' : 'text';
}

/** Amounts in euros and shares in percent stay some: of the numbers alone nobody would know. */
export function formatOf(texts: readonly string[], ownCurrency?: string): Pick<TableField, 'format'> {
  const written = texts.filter((text) => text.trim());
  const currency = currencyOfAll(written, ownCurrency);
  if (currency) return { format: { style: 'currency', currency } };
  const isShare = (text: string) => shareBefore.test(text) || /\p{Nd}\s*[%٪][\s\u061c]*$/u.test(text);
  // Without the length check a column of blanks would count as percent, because every() is true
  // for an empty list.
  return written.length > 0 && written.every(isShare) ? { format: { style: 'percent' } } : {};
}

/** A table of its own: the first line has the names of the fields. */
export function tableFromGrid(
  [header = [], ...records]: TextGrid,
  style: TableStyle = plainStyle,
  people: readonly TablePerson[] = [],
): BoardTable {
  // The widest line sets the number of fields, so cells beyond the header are kept under names
  // such as "Field 4".
  const count = Math.max(header.length, ...records.map(({ length }) => length));
  const cols = Array.from({ length: count }, (_, index): TableField => {
    const texts = records.map((record) => record[index] ?? '');
    const type = inferType(texts);
    const longest = [header[index] ?? '', ...texts].reduce((most, { length }) => Math.max(most, length), 0);
    // The width is held between 80 and 320 pixels: a longest text of 10 characters gives 40 + 7 *
    // 10 = 110, one of 4 gives 68 and so 80.
    return {
      id: newId('c'),
      name: header[index]?.trim() || `Field ${index + 1}`,
      type,
      w: Math.max(smallestWidth + 20, Math.min(320, 40 + 7 * longest)),
      ...(type === 'select' && { options: [] }),
      ...(type === 'number' && { summary: 'sum', ...formatOf(texts) }),
    };
  });
  const rows = records.map((record) => {
    const row: TableRow = { id: newId('r'), cells: {} };
    for (const [index, field] of cols.entries()) setValue(row, field.id, valueFrom(record[index] ?? '', field, people));
    return row;
  });
  // The style is copied, or a change to this table would also alter the shared default.
  return { v: 1, cols, rows, style: { ...style } };
}

/** The names of the fields, then the texts of the rows. */
export const gridOfTable = ({ cols, rows }: BoardTable, people: readonly TablePerson[] = []): string[][] => [
  cols.map(({ name }) => name),
  ...rows.map((row) => cols.map((field) => cellTextOf(fieldValueIn(row, field), field, people))),
];

/** A field as it begins. */
export function newField(type: TableFieldType, name: string): TableField {
  const widths: Partial<Record<TableFieldType, number>> = { checkbox: 90, icon: 90, stickies: 200, media: 200 };
  return {
    id: newId('c'),
    name,
    type,
    w: widths[type] ?? newWidth,
    ...((type === 'icon' || type === 'media') && { size: 'm' }),
    ...((type === 'select' || type === 'multi') && { options: [] }),
    ...(type === 'number' && { summary: 'sum' }),
  };
}
