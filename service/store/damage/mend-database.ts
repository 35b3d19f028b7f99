import { closeSync, fsyncSync, openSync, rmSync } from 'node:fs';
import { bindable, openSqlite, type Sqlite, type Statement } from '../sqlite.ts';
import { PageFile } from './PageFile.ts';
import { type ColumnValue, readSchema, type SchemaEntry, type StoredRow, TreeReader, unreadablePart } from './TreeReader.ts';

interface Table {
  name: string;
  root: number;
  /** Ordered by a number that its columns need not hold. */
  hasRowid: boolean;
  /** The columns in the order of the table's records. */
  columns: { name: string; type: string; notnull: number; pk: number }[];
  /** What orders it. */
  keys: string[];
}

/** Marks a file whose rows were put together again, or are those of an earlier day, until what refers to lost ones is in order. */
export const mendedMark = 0x6d656e64;

/** What could not be read of a table, and so stands as the copy has it. */
export type Losses = string[];

/**
 * Writes to `target` all that can still be read in the damaged file. What its lost pages may have held comes from the copy, where there is
 * one. Answers the tables with such pages; undefined when nothing at all can be read.
 */
export function mendDatabase(damaged: string, copy: string | undefined, target: string): Losses | undefined {
  const spare = copy === undefined ? undefined : new PageFile(copy);
  const file = new PageFile(damaged, spare);
  rmSync(target, { force: true });
  const mended = openSqlite(target);
  try {
    const reader = new TreeReader(file);
    const schema = (file.first && readSchema(reader)) ?? (spare && readSchema(new TreeReader(spare)));
    if (!schema) return undefined;
    mended.pragma('journal_mode = OFF');
    mended.pragma('synchronous = OFF');
    mended.pragma('foreign_keys = OFF');
    if (copy !== undefined) mended.prepare('ATTACH ? AS copy').run(copy);
    mended.exec('BEGIN');
    const build = (types: string[]) => {
      for (const { type, name, sql } of schema) if (sql && types.includes(type) && !name.startsWith('sqlite_')) mended.exec(sql);
    };
    build(['table']);
    build(['index']);
    const losses = new Mending(mended, reader, schema, copy !== undefined).run();
    // What a row once set off is in the file already.
    build(['trigger', 'view']);
    mended.pragma(`application_id = ${mendedMark}`);
    mended.exec('COMMIT');
    return losses;
  } finally {
    mended.close();
    file.close();
    spare?.close();
    flush(target);
  }
}

class Mending {
  readonly #tables;
  /** The tables with lost pages. */
  readonly #damaged = new Set<Table>();

  constructor(
    readonly mended: Sqlite,
    readonly reader: TreeReader,
    readonly schema: SchemaEntry[],
    readonly hasCopy: boolean,
  ) {
    const tables = schema.filter(({ type }) => type === 'table');
    this.#tables = tables.map(({ name, root }) => describe(mended, name, root));
  }

  run(): Losses {
    for (const table of this.#tables) this.#readTable(table);
    if (this.#damaged.size > 0) this.#readStrays();
    if (this.hasCopy) for (const table of this.#damaged) this.#fillFromCopy(table);
    return [...this.#damaged].map(({ name }) => name);
  }

  #readTable(table: Table): void {
    if (table.name.startsWith('sqlite_')) return;
    this.mended.exec(`CREATE TEMP TABLE "known ${table.name}" (${table.keys.flatMap((_, at) => [`from${at}`, `to${at}`]).join()})`);
    let [first, last]: (StoredRow | undefined)[] = [];
    let isFromStart = true;
    for (const row of this.reader.rows(table.root, table.hasRowid)) {
      if (row !== unreadablePart && fits(row, table)) {
        this.#insert(table, row);
        first ??= row;
        last = row;
        continue;
      }
      this.#damaged.add(table);
      if (first) this.#noteKnown(table, isFromStart ? undefined : first, last);
      isFromStart = false;
      first = undefined;
    }
    if (first || isFromStart) this.#noteKnown(table, isFromStart ? undefined : first, undefined);
  }

  /** Pages under one that is lost still hold their rows. Which table these are of shows in their form. */
  #readStrays(): void {
    const { reader, schema } = this;
    for (const { type, root } of schema) if (type === 'index') for (const _ of reader.rows(root, false));
    reader.markFree();
    for (let page = 2; page <= reader.file.count; page++) {
      if (reader.known.has(page)) continue;
      const { isRows = false, rows = [] } = reader.strayRows(page) ?? {};
      const [first] = rows;
      if (!first) continue;
      const owners = [...this.#damaged].filter((table) => table.hasRowid === isRows && rows.every((row) => fits(row, table)));
      const [owner] = owners;
      if (!owner || owners.length > 1) continue;
      for (const row of rows) this.#insert(owner, row);
      this.#noteKnown(owner, first, rows.at(-1));
    }
  }

  /** Only what may have stood on a lost page: the rest was deleted since. */
  #fillFromCopy({ name, columns, keys }: Table): void {
    const known = this.mended.prepare('SELECT 1 FROM copy.sqlite_schema WHERE type = ? AND name = ?').get('table', name);
    if (!known) return;
    const inCopy = this.mended.prepare('SELECT name FROM pragma_table_info(?, ?)').pluck().all(name, 'copy');
    const shared = columns.map((column) => column.name).filter((column) => inCopy.includes(column));
    const names = [...new Set([...(keys[0] === 'rowid' ? keys : []), ...shared])].map(quote).join();
    const own = `(${keys.map((key) => `each.${quote(key)}`).join()})`;
    const ends = (end: string) => `(${keys.map((_, at) => end + at).join()})`;
    this.mended.exec(`
      INSERT OR IGNORE INTO main.${quote(name)} (${names}) SELECT ${names} FROM copy.${quote(name)} AS each
      WHERE NOT EXISTS (
        SELECT 1 FROM temp."known ${name}" WHERE (from0 IS NULL OR ${own} >= ${ends('from')}) AND (to0 IS NULL OR ${own} <= ${ends('to')})
      )`);
  }

  #insert({ name, columns, keys }: Table, { rowid, values }: StoredRow): void {
    const isNumbered = keys[0] === 'rowid';
    const given = columns.slice(0, values.length).map((column) => quote(column.name));
    const sql = `INSERT OR IGNORE INTO ${quote(name)} (${[...(isNumbered ? ['rowid'] : []), ...given].join()})`;
    const all = isNumbered ? [rowid, ...values] : values.map((value, at) => (columns[at]?.name === keys[0] ? (value ?? rowid) : value));
    this.#statement(`${sql} VALUES (${all.map(() => '?').join()})`).run(...bindable(all));
  }

  /** Notes two rows between which nothing is missing. */
  #noteKnown(table: Table, from: StoredRow | undefined, to: StoredRow | undefined): void {
    const ends = table.keys.flatMap((key) => [from, to].map((row) => row && keyOf(table, key, row)));
    const sql = `INSERT INTO temp."known ${table.name}" VALUES (${ends.map(() => '?').join()})`;
    this.#statement(sql).run(...ends.map((end) => end ?? null));
  }

  readonly #statements = new Map<string, Statement>();
  #statement(sql: string): Statement {
    const statement = this.#statements.get(sql) ?? this.mended.prepare(sql);
    this.#statements.set(sql, statement);
    return statement;
  }
}

function describe(database: Sqlite, name: string, root: number): Table {
  const columns = database.pragma(`table_info(${quote(name)})`) as Table['columns'];
  const hasRowid = !database.prepare('SELECT wr FROM pragma_table_list WHERE schema = ? AND name = ?').pluck().get('main', name);
  const keys = columns.filter(({ pk }) => pk > 0).sort((one, other) => one.pk - other.pk);
  if (!hasRowid)
    return { name, root, hasRowid, columns: [...keys, ...columns.filter(({ pk }) => pk === 0)], keys: keys.map((key) => key.name) };
  // Such a column is the number itself, and its record holds nothing.
  const isNumber = keys.length === 1 && keys[0]?.type.toUpperCase() === 'INTEGER';
  return { name, root, hasRowid, columns, keys: [isNumber ? (keys[0]?.name ?? '') : 'rowid'] };
}

function keyOf({ columns }: Table, key: string, { rowid, values }: StoredRow): ColumnValue | undefined {
  return rowid ?? values[columns.findIndex(({ name }) => name === key)];
}

/** Whether the table could hold the row: a page may have been overwritten by one of another table. */
function fits({ values, rowid }: StoredRow, { columns, keys }: Table): boolean {
  const required = columns.findLastIndex(({ pk }) => pk > 0) + 1;
  if (values.length > columns.length || values.length < required) return false;
  return values.every((value, at) => {
    const { name = '', type = '', notnull = 0 } = columns[at] ?? {};
    if (value === null) return !notnull || (rowid !== undefined && keys[0] === name);
    // SQLite keeps a fraction in such a column, too.
    if (/INT/i.test(type)) return typeof value === 'bigint' || typeof value === 'number';
    if (/CHAR|TEXT/i.test(type)) return typeof value === 'string';
    return true;
  });
}

const quote = (name: string) => `"${name.replaceAll('"', '""')}"`;

/** The file takes the place of the damaged one, so it must be on the disk by then. */
function flush(path: string): void {
  const file = openSync(path, 'r+');
  fsyncSync(file);
  closeSync(file);
}
