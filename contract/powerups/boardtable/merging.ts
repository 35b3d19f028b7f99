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
  const rows = table.rows.map((row) => {
    const cells: Record<string, Merged> = { ...row.cells };
    for (const field of table.cols) {
      const value = mergedValue(row, field);
      if (value !== undefined) cells[field.id] = value;
    }
    return { ...row, cells };
  });
  return { ...table, rows };
}

function mergedValue(row: TableRow, field: TableField): Merged {
  const value = fieldValueIn(row, field);
  if (field.type === 'text') return { content: value ?? '' };
  if (field.type === 'multi' || field.type === 'votes') return [...new Set(value as string[])].map((id) => ({ id }));
  if (field.type === 'stickies') return ((value ?? []) as Sticky[]).map(({ t, ...note }) => ({ ...note, content: t }));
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
  const { rows, ...table } = merged as Omit<BoardTable, 'rows'> & {
    rows: readonly (Omit<TableRow, 'cells'> & { cells: Record<string, Merged> })[];
  };
  const typeOf = new Map(table.cols.map(({ id, type }) => [id, type]));
  const stored = rows.map(({ cells, ...row }) => {
    const values = Object.entries(cells).map(([id, value]) => [id, storedValue(value, typeOf.get(id))] as const);
    return { ...row, cells: Object.fromEntries(values.filter(([, value]) => !isEmpty(value))) };
  });
  return { ...table, rows: stored };
}

function storedValue(value: Merged, type: TableField['type'] | undefined): unknown {
  if (isRecord(value)) return value.content;
  if (!Array.isArray(value)) return value;
  if (type === 'stickies') return value.map(({ content, ...note }) => ({ ...note, t: content }));
  return value.map((each) => (isRecord(each) ? (each.item ?? each.id) : each));
}
