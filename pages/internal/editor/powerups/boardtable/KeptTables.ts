import { isRecord } from '#contract/plain-data.ts';
import { readBoardTable, type TableField, type TableRow } from '#contract/powerups/boardtable/document.ts';
import { type MergedRow, rowForMerging, rowFromMerged } from '#contract/powerups/boardtable/merging.ts';
import { type BoardTable, type boardTableChanges, type OfCell, tableForm } from '#contract/powerups/boardtable.ts';
import type { InSteps } from '#editor/model/sharing/in-steps.ts';
import type { PartlyRead } from '#editor/model/sharing/merge.ts';
import { applyPatch, type Difference, wasTold, writePatch } from '#editor/model/sharing/patch.ts';
import { applySeen, areCrossing, convertedIn, type MergedTable } from './seen-fields.ts';

/** A text that was written, with those of its rows: whoever has the table that it was made of may go on changing that. */
interface Written {
  readonly rows: readonly TableRow[];
  readonly texts: readonly string[];
  readonly others: string;
}

interface Kept {
  readonly text: string;
  table?: BoardTable;
  readonly written?: Written;
}

/** The rows of tables that were read. Nobody changes these any more, so tables share them. */
const texts = new WeakMap<TableRow, string>();
const merged = new WeakMap<TableRow, { readonly types: string; readonly row: MergedRow }>();
const origins = new WeakMap<MergedRow, TableRow>();
const mergedTables = new WeakMap<BoardTable, MergedTable>();

/** These change the cells of one field that hold something, and leave all others alone. */
const throughField: ReadonlySet<string> = new Set([
  'convertfield',
  'deletefield',
  'deleteoption',
] satisfies (keyof typeof boardTableChanges)[]);

/** More changed rows of a long table are better compared in a task of their own. */
const [fewRows, longText] = [50, 300_000];

/** Who comes back from an outage has all their edits done again after each one of the others. */
const [mostTexts, mostLetters] = [40, 2 ** 25];

/** What a row is stored as. */
export function textOfRow(row: TableRow): string {
  const text = texts.get(row);
  if (text !== '') return text ?? JSON.stringify(row);
  const written = JSON.stringify(row);
  texts.set(row, written);
  return written;
}

/** Nobody changes the rows of this table any more: each is written once, however often somebody asks what it is stored as. */
export function keepTexts({ rows }: BoardTable): void {
  for (const row of rows) if (!texts.has(row)) texts.set(row, '');
}

const throughAll: ReadonlySet<string> = new Set([
  'answer',
  'fill',
  'rewrite',
  'revise',
  'replace',
] satisfies (keyof typeof boardTableChanges)[]);

/**
 * The last texts of a long table with what they hold. A change to some rows reads, writes and compares only these: the others are the same
 * objects before and after it.
 */
export class KeptTables implements PartlyRead {
  private recent: readonly Kept[] = [];
  /** What these are written as before anything is done to them, which is when somebody asks first. */
  private readonly drafts = new WeakMap<object, string>();
  /** What was compared last, and is mostly what is undone next. */
  private steps: readonly { readonly before: string; readonly after: string; readonly difference: Difference }[] = [];

  /** `shown` answers the table that a text holds, if it is the present one. */
  constructor(private readonly shown: (text: string) => BoardTable | undefined) {}

  /** The table to do a change to; nothing for one that may go through all rows. */
  draft(text: string, name: string, fields: readonly unknown[]): BoardTable | undefined {
    const table = throughAll.has(name) ? undefined : this.tableOf(text);
    if (!table) return undefined;
    const { rowId, fieldId, to, grid } = Object(fields[0]) as Partial<OfCell> & {
      readonly to?: OfCell;
      readonly grid?: readonly unknown[];
    };
    const from = grid ? table.rows.findIndex(({ id }) => id === rowId) : -1;
    const pasted = from < 0 ? [] : table.rows.slice(from, from + (grid?.length ?? 0)).map(({ id }) => id);
    const [named, written] = [new Set([rowId, to?.rowId]), new Set(pasted)];
    const emptied = throughField.has(name) ? (fieldId ?? '') : '';
    const draftOf = (row: TableRow) => {
      if (named.has(row.id) && !written.has(row.id)) return structuredClone(row);
      return written.has(row.id) || emptied in row.cells || (row.st && emptied in row.st) ? { ...row, cells: { ...row.cells } } : row;
    };
    const draft = { ...structuredClone({ ...table, rows: [] }), rows: table.rows.map(draftOf) };
    if (this.recent.some((kept) => kept.written && kept.text === text)) this.drafts.set(draft, text);
    return draft;
  }

  write(document: unknown): string {
    const known = isRecord(document) ? this.drafts.get(document) : undefined;
    if (known !== undefined) {
      this.drafts.delete(document as object);
      return known;
    }
    const { rows } = Object(document) as BoardTable;
    if (!Array.isArray(rows) || !rows.every(isRecord)) return tableForm.write(document);
    const texts = rows.map(textOfRow);
    const others = JSON.stringify({ ...(document as BoardTable), rows: [] });
    const parts = Object.entries(document as BoardTable).flatMap(([name, value]) => {
      if (name === 'rows') return `"rows":[${texts.join(',')}]`;
      const written = JSON.stringify({ [name]: value }).slice(1, -1);
      return written === '' ? [] : written;
    });
    const text = `{${parts.join(',')}}`;
    this.keep({ text, written: { rows: [...rows], texts, others } });
    return text;
  }

  /** What this text holds, if it was written here lately. */
  find(text: string): BoardTable | undefined {
    const kept = this.recent.find((each) => each.text === text);
    if (kept?.written) kept.table ??= read(kept.written);
    return kept?.table;
  }

  take(text: string, table: BoardTable): void {
    keepTexts(table);
    this.keep({ text, table });
  }

  difference(before: string, after: string): Difference | undefined {
    const known = this.steps.find((step) => step.before === before && step.after === after);
    const difference = known?.difference ?? this.compare(before, after);
    if (difference && !known) this.steps = [{ before, after, difference }, ...this.steps].slice(0, 4);
    return difference;
  }

  private compare(before: string, after: string): Difference | undefined {
    const [one, other] = [this.tableOf(before), this.tableOf(after)];
    if (!one || !other) return undefined;
    const [old, now] = [forMerging(one), forMerging(other)];
    // What a row is for merging depends on the types of its fields, also where it is the same.
    if (convertedIn(one.cols, other.cols).length > 0) return [old, now];
    const isInOrder = one.rows.length === other.rows.length && one.rows.every(({ id }, index) => id === other.rows[index]?.id);
    if (!isInOrder) return [old, now];
    // A field that has come or gone says enough of the rows that are the same but for its empty cells.
    const isChanged = (_: unknown, index: number) => one.rows[index] !== other.rows[index];
    return [old, now].map((table) => ({ ...table, rows: table.rows.filter(isChanged) })) as unknown as Difference;
  }

  *patched(text: string, written: string): InSteps<string | undefined> {
    const { seen, ...patch } = JSON.parse(written);
    const table = 'keys' in patch ? this.tableOf(text) : undefined;
    if (!table) return undefined;
    const before = forMerging(table);
    yield;
    const isCrossing = seen && areCrossing(table.cols, seen);
    const next = (isCrossing ? applySeen(before, patch, seen) : applyPatch(before, patch)) as MergedTable;
    // What a row holds is stored by the types of its fields.
    if (!isCrossing && convertedIn(table.cols, next.cols).length > 0) return undefined;
    yield;
    const rows = next.rows.map((row) => origins.get(row) ?? rowFromMerged(row, next.cols));
    yield;
    return this.write({ ...next, rows });
  }

  recalled(text: string, written: string): string | undefined {
    const others = this.steps.flatMap(({ before, after }) => (after === text ? before : before === text ? after : []));
    const differences = others.map((other) => [other, this.difference(text, other)] as const);
    const [told] = differences.find(([, difference]) => difference && wasTold(difference, written)) ?? [];
    if (told !== undefined || others.length === 0) return told;
    const { seen: _, ...patch } = JSON.parse(written);
    const wanted = JSON.stringify(patch);
    return differences.find(([, difference]) => difference && writePatch(difference, undefined, true) === wanted)?.[0];
  }

  isLongStep(before: string, after: string): boolean {
    const [one, other] = after.length > longText ? [this.find(before), this.find(after)] : [];
    if (!one || !other) return false;
    const changed = one.rows.filter((row, index) => row !== other.rows[index]);
    return changed.length > fewRows || one.cols.length !== other.cols.length;
  }

  /** The service counts the votes in each field. A converted field travels with its values, too: another version may read them otherwise. */
  needsWhole(text: string, patch: string): boolean {
    return patch.includes('"converted":{"ids":') || this.tableOf(text)?.cols.some(({ type }) => type === 'votes') === true;
  }

  private tableOf(text: string): BoardTable | undefined {
    const known = this.find(text);
    const table = known ?? this.shown(text) ?? this.readAnew(text);
    if (table && !known) this.take(text, table);
    const kept = known && this.recent.find((each) => each.text === text);
    // What is asked for again and again stays.
    if (kept) this.keep(kept);
    return table;
  }

  /** One from before an outage, on which all that was done since is done again. It shares the rows that are still the same. */
  private readAnew(text: string): BoardTable | undefined {
    const last = this.recent.find(({ table }) => table)?.table;
    if (!last || !text.startsWith('{')) return undefined;
    const table = readBoardTable(tableForm.read(text));
    const known = new Map(last.rows.map((row) => [row.id, row]));
    const rows = table.rows.map((row) => {
      const same = known.get(row.id);
      return same && textOfRow(same) === JSON.stringify(row) ? same : row;
    });
    return { ...table, rows };
  }

  private keep(kept: Kept): void {
    const all = [kept, ...this.recent.filter(({ text }) => text !== kept.text)];
    this.recent = all.slice(0, Math.min(mostTexts, Math.max(6, Math.floor(mostLetters / (kept.text.length + 1)))));
  }
}

/** As it is read from its text, but with the rows that are known. */
function read({ rows, texts: written, others }: Written): BoardTable {
  const news = written.filter((_, index) => !texts.has(rows[index] as TableRow));
  // To read thousands of rows one by one takes far longer.
  const added: TableRow[] = JSON.parse(`[${news.join(',')}]`);
  let next = 0;
  const all = rows.map((row) => (texts.has(row) ? row : (added[next++] as TableRow)));
  const table = readBoardTable({ ...JSON.parse(others), rows: added });
  for (const row of added) texts.set(row, '');
  return { ...table, rows: all };
}

const typesOf = (fields: readonly TableField[]) => JSON.stringify(fields.map(({ id, type }) => [id, type]));

function forMerging(table: BoardTable): MergedTable {
  const known = mergedTables.get(table) ?? prepare(table);
  mergedTables.set(table, known);
  return known;
}

function prepare(table: BoardTable): MergedTable {
  const types = typesOf(table.cols);
  const rows = table.rows.map((row) => {
    const known = merged.get(row);
    if (known?.types === types) return known.row;
    const next = rowForMerging(row, table.cols);
    merged.set(row, { types, row: next });
    origins.set(next, row);
    return next;
  });
  return { ...table, rows };
}
