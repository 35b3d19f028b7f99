import { isRecord } from '../../plain-data.ts';
import {
  type BoardTable,
  fieldValueIn,
  isEmpty,
  type MediaItem,
  readBoardTable,
  type Sticky,
  type TableField,
  type TableRow,
} from './document.ts';

/** A cell while changes of several people are merged: a text by its words, and of a list each item by its id. */
type Merged = Readonly<Record<string, unknown>> | readonly object[] | unknown;

/**
 * Prepares a table for merging two people's changes. Cells of words or lists exist also while they are empty, so that both can begin one.
 */
export function tableForMerging(stored: unknown): unknown {
  const table = readBoardTable(structuredClone(stored));
  return { ...table, rows: table.rows.map((row) => rowForMerging(row, table.cols)) };
}

export type MergedRow = Omit<TableRow, 'cells'> & { readonly cells: Readonly<Record<string, Merged>> };

export function rowForMerging(row: TableRow, fields: readonly TableField[]): MergedRow {
  const cells: Record<string, Merged> = { ...row.cells };
  for (const field of fields) {
    const value = mergedValue(row, field);
    if (value !== undefined) cells[field.id] = value;
  }
  return { ...row, cells };
}

function mergedValue(row: TableRow, field: TableField): Merged {
  const value = fieldValueIn(row, field);
  if (field.type === 'text') return { content: value ?? '' };
  if (field.type === 'multi' || field.type === 'votes') return [...new Set(value as string[])].map((id) => ({ id }));
  if (field.type === 'stickies') return ((value ?? []) as Sticky[]).map((note) => renamed(note, 't', 'content'));
  if (field.type !== 'media') return undefined;
  const seen = new Map<string, number>();
  return ((value ?? []) as MediaItem[]).map((item) => {
    const name = item.img || item.u;
    const count = seen.get(name) ?? 0;
    seen.set(name, count + 1);
    return { id: `${name} ${count}`, item };
  });
}

/** Turns a merged table back into the form in which it is stored. */
export function tableFromMerged(merged: unknown): unknown {
  const table = merged as Omit<BoardTable, 'rows'> & { readonly rows: readonly MergedRow[] };
  return { ...table, rows: table.rows.map((row) => rowFromMerged(row, table.cols)) };
}

export function rowFromMerged(row: MergedRow, fields: readonly TableField[]): TableRow {
  const values = Object.entries(row.cells).map(([id, value]) => {
    const field = fields.find((field) => field.id === id);
    return [id, storedValue(value, field?.type)] as const;
  });
  return { ...row, cells: Object.fromEntries(values.filter(([, value]) => !isEmpty(value))) as TableRow['cells'] };
}

/** The value of one cell as a field of this type stores it. */
export function storedValue(value: Merged, type: TableField['type'] | undefined): unknown {
  if (isRecord(value)) return value.content;
  if (!Array.isArray(value)) return value;
  if (type === 'stickies') return value.map((note) => renamed(note, 'content', 't'));
  return value.map((each) => (isRecord(each) ? (each.item ?? each.id) : each));
}

/** The order of the others stays, so that what nobody has changed is stored to the letter as it was. */
const renamed = (record: object, from: string, to: string): object =>
  Object.fromEntries(Object.entries(record).map(([name, value]) => [name === from ? to : name, value]));
