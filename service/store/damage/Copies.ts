import { constants, copyFileSync, existsSync, mkdirSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate as letOthersIn } from 'node:timers/promises';
import { openSqlite } from '../sqlite.ts';
import { PageFile } from './PageFile.ts';
import { readSchema, TreeReader, unreadablePart } from './TreeReader.ts';

const day = 86_400_000;
const kept = 2;
/** In milliseconds: nobody notices a pause of this length. */
const slice = 10;

/** The last two sound copies of a database, numbered in the order in which they were made: a clock may go wrong. */
export class Copies {
  #isAtWork = false;

  constructor(readonly folder: string) {}

  /** The newest first. */
  list(): string[] {
    if (!existsSync(this.folder)) return [];
    const numbers = readdirSync(this.folder).map((name) => Number(/^(\d+)\.db$/.exec(name)?.[1]));
    return numbers
      .filter((number) => number > 0)
      .sort((one, other) => other - one)
      .map((number) => this.#locate(number));
  }

  newestSound(): string | undefined {
    return this.list().find((path) => {
      try {
        const copy = openSqlite(path, { readOnly: true });
        try {
          return copy.pragma('quick_check(1)', { simple: true }) === 'ok';
        } finally {
          copy.close();
        }
      } catch {
        return false;
      }
    });
  }

  /** A date that is yet to come says nothing about the age. */
  get areOld(): boolean {
    const [newest] = this.list();
    return !newest || Math.abs(Date.now() - statSync(newest).mtimeMs) > day;
  }

  /** `write` copies the database to a path, while others go on. False when the copy is damaged, and so, it seems, the database. */
  async add(write: (path: string) => Promise<unknown>): Promise<boolean> {
    if (this.#isAtWork) return true;
    this.#isAtWork = true;
    const unfinished = this.#unfinished();
    try {
      await write(unfinished);
      if (!(await isSound(unfinished))) return false;
      this.#finish(unfinished);
      return true;
    } finally {
      rmSync(unfinished, { force: true });
      this.#isAtWork = false;
    }
  }

  /** Copies a database that was just checked, and is closed. */
  addNow(database: string): void {
    const unfinished = this.#unfinished();
    copyFileSync(database, unfinished, constants.COPYFILE_FICLONE);
    this.#finish(unfinished);
  }

  #unfinished(): string {
    mkdirSync(this.folder, { recursive: true, mode: 0o700 });
    const path = join(this.folder, 'unfinished');
    rmSync(path, { force: true });
    return path;
  }

  #finish(unfinished: string): void {
    // The copy is to be one file by itself.
    const copy = openSqlite(unfinished);
    copy.pragma('journal_mode = DELETE');
    copy.close();
    const [newest = ''] = this.list();
    renameSync(unfinished, this.#locate(Number(/(\d+)\.db$/.exec(newest)?.[1] ?? 0) + 1));
    for (const old of this.list().slice(kept)) rmSync(old);
  }

  #locate(number: number): string {
    return join(this.folder, `${number}.db`);
  }
}

/** Reads every row, with pauses: SQLite's own check would hold up everybody. */
async function isSound(path: string): Promise<boolean> {
  const file = new PageFile(path);
  try {
    const reader = new TreeReader(file);
    let pause = performance.now() + slice;
    for (const { type, root, sql } of readSchema(reader) ?? []) {
      if (root === 0) continue;
      for (const row of reader.rows(root, type === 'table' && !/WITHOUT ROWID\s*$/i.test(sql ?? ''))) {
        if (row === unreadablePart) return false;
        if (performance.now() < pause) continue;
        await letOthersIn();
        pause = performance.now() + slice;
      }
    }
    return file.first !== undefined;
  } finally {
    file.close();
  }
}
