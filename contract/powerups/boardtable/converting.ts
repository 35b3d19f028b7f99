import { hash } from '../../hash.ts';
import { figureIn, readDigits } from '../../numbers.ts';
import { settleCells } from '../../settle-cells.ts';
import {
  type BoardTable,
  fieldValueIn,
  findField,
  findOption,
  isEmpty,
  setValue,
  type TableField,
  type TableFieldType,
  type TableRow,
  type TableValue,
} from './document.ts';
import { formatOf } from './grids.ts';
import { cellTextOf, type GiveId, type TablePerson, valueFrom } from './values.ts';

/** What else tells how texts are read. */
export interface Readers {
  readonly people?: readonly TablePerson[] | undefined;
  /** Whether 1.234 is more than a thousand; by default as in the user's country. */
  readonly hasDecimalComma?: boolean | undefined;
  /** What $ stands for; by default the currency of the user's country. */
  readonly currency?: string | undefined;
}

/**
 * Gives a field another type, and answers how many values did not fit. Of the same table every window makes the same one, to the letter: what
 * others have written meanwhile is converted by each for itself.
 */
export function convertField(table: BoardTable, { fieldId, type }: { fieldId: string; type: TableFieldType }, readers?: Readers): number {
  const field = findField(table, fieldId);
  if (!field || field.type === type) return 0;
  const [before, options] = [{ ...field }, field.options ?? []];
  const isChoice = type === 'select' || type === 'multi';
  field.type = type;
  if (isChoice) field.options = type === 'multi' ? options : [];
  else delete field.options;
  if (type === 'media') field.size ??= 'm';
  const values = table.rows.map((row) => fieldValueIn(row, before));
  const texts = textsFor(field, values, before, readers);
  if (type === 'number') {
    field.summary ??= 'sum';
    const written = values.map((value) => (typeof value === 'string' ? cellTextOf(value, before) : ''));
    if (!field.format) Object.assign(field, formatOf(written, readers?.currency));
  }
  let lost = 0;
  for (const [index, row] of table.rows.entries()) {
    const next = valueIn(texts[index] ?? '', values[index], { row, before, field }, readers);
    setValue(row, field.id, next);
    if (isEmpty(next) && texts[index]) lost++;
  }
  return lost;
}

/** One value that was written into a field of another type, as this one holds it; nothing where it does not fit. */
export function convertedValue(
  value: TableValue | undefined,
  cell: { readonly row: TableRow; readonly before: TableField; readonly field: TableField },
  readers?: Readers,
): TableValue | undefined {
  const [text = ''] = textsFor(cell.field, [value], cell.before, readers);
  return valueIn(text, value, cell, readers);
}

/** Where a decimal has a comma, 1.234 would come back as thousands. 1.2340 reads in one way. */
export const plainDecimal = (text: string): string => (readDigits(text.replace('-', ''))?.isOpen ? `${text}0` : text);

function textsFor(
  { type }: TableField,
  values: readonly (TableValue | undefined)[],
  before: TableField,
  { people, hasDecimalComma }: Readers = {},
): readonly string[] {
  const texts = values.map((value) => {
    const text = cellTextOf(value, before, people);
    return before.type === 'number' ? plainDecimal(text) : text;
  });
  // What was words until now may be written as in the user's country.
  const isRead = before.type !== 'number' && (type === 'number' || type === 'date');
  const customs = { isDayFirst: false, ...(hasDecimalComma !== undefined && { hasDecimalComma }) };
  const read = type === 'number' ? texts.map((text) => figureIn(text) ?? text) : texts;
  return (isRead && settleCells([read], { customs })[0]) || texts;
}

function valueIn(
  text: string,
  value: TableValue | undefined,
  { row, before, field }: { readonly row: TableRow; readonly before: TableField; readonly field: TableField },
  { people }: Readers = {},
): TableValue | undefined {
  // The name of an option may have a comma, at which a text would fall apart.
  const isOption = before.type === 'select' && field.type === 'multi' && findOption(field, value) !== undefined;
  if (isOption) return [String(value)];
  const giveId: GiveId = (prefix, name) => {
    let id = prefix + hash([field.id, prefix === 'n' ? row.id : '', name.toLowerCase()].join('\n'));
    while (prefix === 'o' && findOption(field, id)) id += '+';
    return id;
  };
  return valueFrom(text, field, people, giveId);
}
