import { existsSync, renameSync } from 'node:fs';
import Sqlite, { type Statement } from 'better-sqlite3';
import { migrations } from './migrations.ts';

/** One SQLite file; each SQL text is prepared once. Values only ever travel as parameters. */
export class Database {
  readonly #sqlite;
  readonly #statements = new Map<string, Statement>();

  /** A damaged file is moved aside and `report` gets the sentence that says where it is. */
  constructor(path: string, report: (sentence: string) => void) {
    try {
      this.#sqlite = open(path);
    } catch (error) {
      if (!isDamage(error)) throw error;
      const kept = `${path}.damaged-${new Date().toISOString().replaceAll(':', '-')}`;
      for (const ending of ['', '-wal', '-shm']) if (existsSync(path + ending)) renameSync(path + ending, kept + ending);
      report(`The service's database was damaged: it is kept as ${kept}, and an empty one takes its place.`);
      this.#sqlite = open(path);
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

function open(path: string): Sqlite.Database {
  // A log that is still there means that the last run did not end by itself.
  const wasInterrupted = existsSync(`${path}-wal`);
  const sqlite = new Sqlite(path);
  try {
    sqlite.pragma('journal_mode = WAL');
    sqlite.pragma('synchronous = NORMAL');
    sqlite.pragma('foreign_keys = ON');
    if (wasInterrupted && sqlite.pragma('quick_check(1)', { simple: true }) !== 'ok') throw new DamagedError();
    migrate(sqlite);
    sqlite.function('folded', { deterministic: true }, (text) => String(text).toLocaleLowerCase());
    return sqlite;
  } catch (error) {
    sqlite.close();
    throw error;
  }
}

function migrate(sqlite: Sqlite.Database): void {
  const done = sqlite.pragma('user_version', { simple: true }) as number;
  if (done > migrations.length) throw new Error('The database comes from a newer version of the service.');
  sqlite.transaction(() => {
    for (const migration of migrations.slice(done)) sqlite.exec(migration);
    sqlite.pragma(`user_version = ${migrations.length}`);
  })();
}

class DamagedError extends Error {}

const isDamage = (error: unknown) =>
  error instanceof DamagedError || (error instanceof Sqlite.SqliteError && /^SQLITE_(CORRUPT|NOTADB)/.test(error.code));
