import { existsSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { open as openFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { matchesSearch, plainLetters } from '#contract/search.ts';
import { oneAtATime } from '../base/one-at-a-time.ts';
import { Copies } from './damage/Copies.ts';
import { mendedMark } from './damage/mend-database.ts';
import { finishReplacing, replaceDamaged } from './damage/replace-damaged.ts';
import { bindable, codeOf, copySqlite, openSqlite, type Sqlite, type Statement } from './sqlite.ts';

/**
 * SQL that makes or changes tables, each step under a name that no other step of the service has. A step runs once, in the order written;
 * one that was released never changes. Dates are milliseconds. A column that names a user says `${userColumn}`.
 */
export type Tables = Record<string, string>;

/** The row follows an account that gets another address, and goes with one that is deleted. */
export const userColumn = 'TEXT NOT NULL COLLATE NOCASE REFERENCES users (username) ON UPDATE CASCADE ON DELETE CASCADE';

/** What somebody has said or done among others stays when they have no account any more. */
export const authorColumn = 'TEXT COLLATE NOCASE REFERENCES users (username) ON UPDATE CASCADE ON DELETE SET NULL';

export interface DatabaseOptions {
  tables: Tables[];
  /** SQL that puts the rows of a mended database or of a copy in order: what they refer to, or others know of them, may be lost. */
  repairs?: string[];
  report(sentence: string): void;
  /** A call has met damage: the next start mends. */
  onDamage?(): void;
}

/** One SQLite file, with copies beside it; each SQL text is prepared once. Values only ever travel as parameters. */
export class Database {
  /** What the user should know of damage that was found and mended at this start. */
  readonly damage: string | undefined;
  readonly #sqlite;
  readonly #copies;
  readonly #statements = new Map<string, Statement>();
  readonly #flush = oneAtATime();
  /** A flush that has not begun yet. */
  #nextFlush: Promise<void> | undefined;
  /** How many changes are on the disk. */
  #flushed = 0;
  /** The copies that are being made, and what breaks them off. */
  readonly #underWay = new Set<Promise<unknown>>();
  readonly #copying = new AbortController();

  constructor(
    readonly path: string,
    readonly options: DatabaseOptions,
  ) {
    this.#copies = new Copies(join(dirname(path), 'copies'));
    finishReplacing(path);
    try {
      // What has copies was no new database: begun as one, it would soon push them out.
      const isGone = !existsSync(path) || statSync(path).size === 0;
      if (existsSync(noteOfDamage(path)) || (isGone && this.#copies.list().length > 0)) throw new DamagedError();
      this.#sqlite = open(path, options, this.#copies);
    } catch (error) {
      if (!isDamage(error)) throw error;
      if (!existsSync(path)) writeFileSync(path, '');
      this.damage = replaceDamaged(path, this.#copies);
      rmSync(noteOfDamage(path), { force: true });
      this.#sqlite = open(path, options, this.#copies);
    }
  }

  get<Row>(sql: string, ...values: unknown[]): Row | undefined {
    return this.#guard(() => this.#prepare(sql).get(...bindable(values))) as Row | undefined;
  }

  all<Row>(sql: string, ...values: unknown[]): Row[] {
    return this.#guard(() => this.#prepare(sql).all(...bindable(values))) as Row[];
  }

  /** Answers the number of changed rows. */
  run(sql: string, ...values: unknown[]): number {
    return this.#guard(() => this.#prepare(sql).run(...bindable(values))).changes;
  }

  /** Inserts a row, or writes over the one with its id. Of the row it takes the columns only, which are named as in `SELECT`. */
  save(table: string, columns: string, row: object): void {
    const names = columns.split(', ');
    this.run(
      `INSERT INTO ${table} (${columns}) VALUES (${names.map((name) => `$${name}`)})
       ON CONFLICT (id) DO UPDATE SET ${names.map((name) => `${name} = excluded.${name}`)}`,
      row,
    );
  }

  /** Copies the rows of one project to another, with all that a row has. */
  copyRows(table: string, from: string, to: string): void {
    const names = this.all<{ name: string }>('SELECT name FROM pragma_table_info(?)', table).map(({ name }) => name);
    const key = names.find((name) => /^projectid$/i.test(name)) ?? '';
    const others = names.filter((name) => name !== key);
    this.run(
      `INSERT INTO ${table} (${[key, ...others]}) SELECT ${['?', ...others]} FROM ${table} WHERE ${key} = ? ORDER BY rowid`,
      to,
      from,
    );
  }

  /** All of `work` happens or nothing. */
  transaction<Result>(work: () => Result): Result {
    return this.#guard(() => this.#sqlite.transaction(work)());
  }

  /** All that was written before outlives a power cut. Whoever waits at the same time shares one flush, and the others go on meanwhile. */
  async persist(): Promise<void> {
    // Closing has put everything on the disk.
    if (!this.#sqlite.isOpen || this.#changes === this.#flushed) return;
    this.#nextFlush ??= this.#flush(async () => {
      this.#nextFlush = undefined;
      if (!this.#sqlite.isOpen) return;
      const changes = this.#changes;
      const log = await openFile(`${this.path}-wal`, 'r+');
      await log.datasync().finally(() => log.close());
      this.#flushed = changes;
    });
    await this.#nextFlush;
  }

  /** Once a day: others go on meanwhile. */
  async keepCopy(): Promise<void> {
    if (!this.#copies.areOld) return;
    const isSound = await this.#copies.add((copy) => this.#copyTo(copy));
    if (!isSound && this.#sqlite.isOpen) this.#guard(() => check(this.#sqlite));
  }

  /** Others go on meanwhile. What starts with the copy goes back to an earlier state, and has its rows put in order like a mended one. */
  async copyTo(path: string): Promise<void> {
    await this.#copyTo(path);
    const copy = openSqlite(path);
    copy.pragma(`application_id = ${mendedMark}`);
    copy.close();
  }

  /** Breaks off the copies that are being made, and lets no other begin. The database can be closed only after that. */
  async endCopies(): Promise<void> {
    this.#copying.abort();
    await Promise.allSettled(this.#underWay);
  }

  close(): void {
    this.#sqlite.close();
  }

  async #copyTo(path: string): Promise<void> {
    const copying = copySqlite(this.#sqlite, path, false, this.#copying.signal);
    this.#underWay.add(copying);
    await copying.finally(() => this.#underWay.delete(copying));
  }

  get #changes(): number {
    return (this.#prepare('SELECT total_changes() AS count').get() as { count: number }).count;
  }

  #guard<Result>(work: () => Result): Result {
    try {
      return work();
    } catch (error) {
      if (isDamage(error) && !existsSync(noteOfDamage(this.path))) {
        writeFileSync(noteOfDamage(this.path), String(error));
        this.options.report(`The database is damaged: ${(error as Error).message}`);
        this.options.onDamage?.();
      }
      throw error;
    }
  }

  #prepare(sql: string): Statement {
    const known = this.#statements.get(sql);
    if (known) return known;
    const statement = this.#sqlite.prepare(sql);
    this.#statements.set(sql, statement);
    return statement;
  }
}

const noteOfDamage = (path: string) => `${path}.is-damaged`;

function open(path: string, { tables, repairs = [], report }: DatabaseOptions, copies: Copies): Sqlite {
  const sqlite = connect(path);
  try {
    check(sqlite);
    if (!migrate(sqlite, tables, repairs)) return sqlite;
  } catch (error) {
    sqlite.close();
    throw error;
  }
  // A copy that knows all tables can say how to read them, should the list of tables be lost. Nobody may have the file open meanwhile:
  // to close it after reading gives back SQLite's locks too.
  sqlite.close();
  tryTo(() => copies.addNow(path), report);
  return connect(path);
}

function connect(path: string): Sqlite {
  const sqlite = openSqlite(path);
  try {
    sqlite.pragma('journal_mode = WAL');
    // One large change, such as an import, would leave a log of its size.
    sqlite.pragma(`journal_size_limit = ${2 ** 24}`);
    // Code that confirms something to a user waits for `persist`.
    sqlite.pragma('synchronous = NORMAL');
    sqlite.pragma('foreign_keys = ON');
    sqlite.function('folded', { deterministic: true }, (text: unknown) => String(text).toLocaleLowerCase());
    sqlite.function('isFound', { deterministic: true }, (text: unknown, search: unknown) =>
      Number(matchesSearch(String(text), String(search))),
    );
    sqlite.function('hasWords', { deterministic: true }, (text: unknown, search: unknown) => {
      const [plain = '', words = ''] = [text, search].map((each) => plainLetters(String(each)));
      return Number(words.split(/\s+/).every((word) => plain.includes(word)));
    });
    return sqlite;
  } catch (error) {
    sqlite.close();
    throw error;
  }
}

/** The work goes on without a copy, as when the disk is full. */
function tryTo(copy: () => void, report: DatabaseOptions['report']): void {
  try {
    copy();
  } catch (error) {
    report(`The database could not be copied: ${(error as Error).message}`);
  }
}

function check(sqlite: Sqlite): void {
  if (sqlite.pragma('quick_check(1)', { simple: true }) !== 'ok') throw new DamagedError();
}

/** True when a step was new, or rows were put in order. */
function migrate(sqlite: Sqlite, tables: Tables[], repairs: string[]): boolean {
  const steps = tables.flatMap((each) => Object.entries(each));
  const names = steps.map(([name]) => name);
  const twice = names.find((name, index) => names.indexOf(name) !== index);
  if (twice) throw new Error(`Two steps of the tables are called "${twice}".`);
  return sqlite.transaction(() => {
    sqlite.exec('CREATE TABLE IF NOT EXISTS steps (name TEXT PRIMARY KEY)');
    const counted = countedSteps.slice(0, sqlite.pragma('user_version', { simple: true }) as number).flat();
    const done = [...counted, ...(sqlite.prepare('SELECT name FROM steps').pluck().all() as string[])];
    if (done.some((name) => !names.includes(name)))
      throw new Error('Its data come from a newer version of Quazel: please update this one.');
    for (const [name, sql] of steps) {
      if (done.includes(name)) continue;
      sqlite.exec(sql);
      sqlite.prepare('INSERT INTO steps (name) VALUES (?)').run(name);
    }
    const isMended = sqlite.pragma('application_id', { simple: true }) === mendedMark;
    if (isMended) for (const sql of [...repairs, 'PRAGMA application_id = 0']) sqlite.exec(sql);
    return isMended || names.some((name) => !done.includes(name));
  })();
}

/** The first databases only counted their steps. */
const countedSteps = [
  ['accounts'],
  ['spaces', 'projects', 'pages', 'files'],
  ['edits'],
  ['savedComponents'],
  ['builtInSpaces'],
  ['packOrder'],
];

class DamagedError extends Error {}

const isDamage = (error: unknown) => error instanceof DamagedError || /^SQLITE_(CORRUPT|NOTADB)$/.test(codeOf(error) ?? '');
