import { constants, existsSync, mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { copyFile, cp, link } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type { Service } from '../Service.ts';

const mostKept = 7;
const [contents, unfinished] = [join('files', 'contents'), '.unfinished'];

/**
 * Each day a copy of database and files together, in a folder that a setting names. Each is a whole data folder, with which a service can
 * start. Files never change: those that the day before has too are the same on the disk.
 */
export class Backups {
  readonly #folder = process.env.QZ_BACKUP && resolve(process.env.QZ_BACKUP);
  #isAtWork = false;

  constructor(private readonly service: Service) {}

  /** The newest first; one that was broken off is none. */
  list(): string[] {
    if (!this.#folder || !existsSync(this.#folder)) return [];
    const names = readdirSync(this.#folder).filter((name) => /^\d{4}-\d\d-\d\d$/.test(name));
    return names
      .sort()
      .reverse()
      .map((name) => join(this.#folder as string, name));
  }

  /** Nothing without the setting, or where there is one of today. */
  async make(): Promise<void> {
    const today = new Date().toISOString().slice(0, 10);
    if (!this.#folder || this.#isAtWork || existsSync(join(this.#folder, today))) return;
    this.#isAtWork = true;
    const target = join(this.#folder, unfinished);
    try {
      rmSync(target, { recursive: true, force: true });
      mkdirSync(join(target, contents), { recursive: true, mode: 0o700 });
      const [before] = this.list();
      const { folder, database } = this.service;
      // A file that is deleted meanwhile is there already, and one that is new comes after.
      await this.#copyContents(target, before);
      await database.copyTo(join(target, 'service.db'));
      await this.#copyContents(target, before);
      if (existsSync(join(folder, 'powerups'))) await cp(join(folder, 'powerups'), join(target, 'powerups'), { recursive: true });
      renameSync(target, join(this.#folder, today));
      for (const old of this.list().slice(mostKept)) rmSync(old, { recursive: true, force: true });
    } finally {
      this.#isAtWork = false;
    }
  }

  async #copyContents(target: string, before: string | undefined): Promise<void> {
    const source = join(this.service.folder, contents);
    for (const name of readdirSync(source)) {
      const copy = join(target, contents, name);
      if (existsSync(copy)) continue;
      const isLinked =
        before &&
        (await link(join(before, contents, name), copy).then(
          () => true,
          () => false,
        ));
      if (isLinked) continue;
      await copyFile(join(source, name), copy, constants.COPYFILE_FICLONE).catch((error) => {
        // Deleted while this went on.
        if (error.code !== 'ENOENT') throw error;
      });
    }
  }
}
