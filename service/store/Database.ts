import { existsSync, renameSync } from 'node:fs';
import Sqlite, { type Statement } from 'better-sqlite3';

/**
 * SQL that makes or changes tables, each step under a name that no other step of the service has. A step runs once, in the order written;
 * one that was released never changes. Dates are milliseconds. A column that names a user says `${userColumn}`.
 */
export type Tables = Record<string, string>;

/** The row follows an account that gets another address, and goes with one that is deleted. */
export const userColumn = 'TEXT NOT NULL COLLATE NOCASE REFERENCES users (username) ON UPDATE CASCADE ON DELETE CASCADE';

/** One SQLite file; each SQL text is prepared once. Values only ever travel as parameters. */
export class Database {
  readonly #sqlite;
  readonly #statements = new Map<string, Statement>();

  /** A damaged file is moved aside and `report` gets the sentence that says where it is. */
  constructor(path: string, tables: Tables[], report: (sentence: string) => void) {
    try {
      this.#sqlite = open(path, tables);
    } catch (error) {
      if (!isDamage(error)) throw error;
      const kept = `${path}.damaged-${new Date().toISOString().replaceAll(':', '-')}`;
      for (const ending of ['', '-wal', '-shm']) if (existsSync(path + ending)) renameSync(path + ending, kept + ending);
      report(`The service's database was damaged: it is kept as ${kept}, and an empty one takes its place.`);
      this.#sqlite = open(path, tables);
    }
  }

  get<Row>(sql: string, ...values: unknown[]): Row | undefined {
    return this.#prepare(sql).get(...values) as Row | undefined;
  }

  all<Row>(sql: string, ...values: unknown[]): Row[] {
    return this.#prepare(sql).all(...values) as Row[];
  }

  /** Answers the number of changed rows. */
  run(sql: string, ...values: unknown[]): number {
    return this.#prepare(sql).run(...values).changes;
  }

  /** All of `work` happens or nothing. */
  transaction<Result>(work: () => Result): Result {
    return this.#sqlite.transaction(work)();
  }

  close(): void {
    this.#sqlite.close();
  }

  #prepare(sql: string): Statement {
    const known = this.#statements.get(sql);
    if (known) return known;
    const statement = this.#sqlite.prepare(sql);
    this.#statements.set(sql, statement);
    return statement;
  }
}

function open(path: string, tables: Tables[]): Sqlite.Database {
  // A log that is still there means that the last run did not end by itself.
  const wasInterrupted = existsSync(`${path}-wal`);
  const sqlite = new Sqlite(path);
  try {
    sqlite.pragma('journal_mode = WAL');
    sqlite.pragma('synchronous = NORMAL');
    sqlite.pragma('foreign_keys = ON');
    if (wasInterrupted && sqlite.pragma('quick_check(1)', { simple: true }) !== 'ok') throw new DamagedError();
    migrate(sqlite, tables);
    sqlite.function('folded', { deterministic: true }, (text) => String(text).toLocaleLowerCase());
    return sqlite;
  } catch (error) {
    sqlite.close();
    throw error;
  }
}

function migrate(sqlite: Sqlite.Database, tables: Tables[]): void {
  const steps = tables.flatMap((each) => Object.entries(each));
  const names = steps.map(([name]) => name);
  const twice = names.find((name, index) => names.indexOf(name) !== index);
  if (twice) throw new Error(`Two steps of the tables are called "${twice}".`);
  sqlite.transaction(() => {
    sqlite.exec('CREATE TABLE IF NOT EXISTS steps (name TEXT PRIMARY KEY)');
    const counted = countedSteps.slice(0, sqlite.pragma('user_version', { simple: true }) as number).flat();
    const done = [...counted, ...(sqlite.prepare('SELECT name FROM steps').pluck().all() as string[])];
    if (done.some((name) => !names.includes(name))) throw new Error('The database comes from a newer version of the service.');
    for (const [name, sql] of steps) {
      if (done.includes(name)) continue;
      sqlite.exec(sql);
      sqlite.prepare('INSERT INTO steps (name) VALUES (?)').run(name);
    }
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

const isDamage = (error: unknown) =>
  error instanceof DamagedError || (error instanceof Sqlite.SqliteError && /^SQLITE_(CORRUPT|NOTADB)/.test(error.code));
