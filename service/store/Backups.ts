import { constants, existsSync, mkdirSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs';
import { copyFile, link, mkdir, mkdtemp, readdir } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type { Service } from '../Service.ts';

const hour = 3_600_000;
const day = 24 * hour;
const daysKept = 7;
const contents = join('files', 'contents');
const unfinished = '.unfinished-';

/** What lets windows show applications of the running service. A service that starts with a copy makes itself another. */
export const frameKeyFile = 'frames.key';

/**
 * What a copy does not have of the data folder: what is copied in another way, what the service makes itself again, and the repositories
 * that coding agents have fetched. All else is in it.
 */
const leftOut = /^(service\.db.*|files|copies|lock\.db.*|code|frames\.key)$/;

/**
 * Copies of database and files together, in a folder that a setting names. Each is a whole data folder, with which a service can start.
 * Files never change: those that the copy before has too are the same on the disk.
 */
export class Backups {
  readonly #folder = process.env.QZ_BACKUP && resolve(process.env.QZ_BACKUP);
  #isAtWork = false;

  constructor(
    private readonly service: Pick<Service, 'folder' | 'report'> & { readonly database: Pick<Service['database'], 'copyTo' | 'get'> },
  ) {}

  /** The newest first; one that was broken off is none. */
  list(): string[] {
    if (!this.#folder || !existsSync(this.#folder)) return [];
    const names = readdirSync(this.#folder).filter((name) => timeOf(name) > 0);
    return names
      .sort()
      .reverse()
      .map((name) => join(this.#folder as string, name));
  }

  /** Once a day, and each hour of the first day, on which most is new. An empty service has nothing to keep. */
  async makeDue(): Promise<void> {
    const { first } = this.service.database.get<{ first: number | null }>('SELECT min(createDate) AS first FROM users') ?? {};
    if (!this.#folder || !first) return;
    const newest = this.list().find(isPast) ?? '';
    const pause = Date.now() - first < day ? hour : day;
    // This runs each hour, and may run a little early.
    if (Date.now() - timeOf(newest) > pause - hour / 6) await this.make();
  }

  /** Answers the folder of the copy. */
  async make(): Promise<string | undefined> {
    if (!this.#folder || this.#isAtWork) return undefined;
    this.#isAtWork = true;
    let target = '';
    try {
      mkdirSync(this.#folder, { recursive: true, mode: 0o700 });
      const [before] = this.list();
      // What another program has left there, or somebody else owns, is in nobody's way.
      target = await mkdtemp(join(this.#folder, unfinished));
      mkdirSync(join(target, contents), { recursive: true });
      // A file that is deleted meanwhile is there already, and one that is new comes after.
      await this.#copyContents(target, before);
      await this.service.database.copyTo(join(target, 'service.db'));
      await this.#copyContents(target, before);
      await this.#copyFolder(this.service.folder, target, (name) => !leftOut.test(name));
      const finished = join(this.#folder, new Date().toISOString().slice(0, 19).replace('T', '-').replaceAll(/:/g, ''));
      renameSync(target, finished);
      this.#removeOld(this.#folder);
      return finished;
    } catch (error) {
      if (target) rmSync(target, { recursive: true, force: true });
      throw error;
    } finally {
      this.#isAtWork = false;
    }
  }

  async #copyContents(target: string, before: string | undefined): Promise<void> {
    const source = join(this.service.folder, contents);
    for (const name of await readdir(source)) {
      const copy = join(target, contents, name);
      if (existsSync(copy)) continue;
      const isLinked =
        before &&
        (await link(join(before, contents, name), copy).then(
          () => true,
          () => false,
        ));
      if (!isLinked) await this.#copyFile(join(source, name), copy);
    }
  }

  async #copyFolder(source: string, target: string, isMeant = (_name: string) => true): Promise<void> {
    await mkdir(target, { recursive: true });
    for (const entry of await readdir(source, { withFileTypes: true })) {
      const [from, to] = [join(source, entry.name), join(target, entry.name)];
      if (!isMeant(entry.name)) continue;
      if (entry.isDirectory()) await this.#unlessForeign(this.#copyFolder(from, to));
      if (entry.isFile()) await this.#copyFile(from, to);
    }
  }

  #copyFile(file: string, copy: string): Promise<void> {
    return this.#unlessForeign(copyFile(file, copy, constants.COPYFILE_FICLONE));
  }

  /** What the service may not read is not its own, and what is gone was deleted meanwhile: the rest is copied all the same. */
  async #unlessForeign(copying: Promise<void>): Promise<void> {
    await copying.catch((error: NodeJS.ErrnoException) => {
      if (error.code === 'EACCES') this.service.report(`This is in no backup: ${error.message}`);
      else if (error.code !== 'ENOENT') throw error;
    });
  }

  /** Removes old copies: all of today stay, and the newest of each of the last days. One that cannot be removed holds up nothing. */
  #removeOld(folder: string): void {
    const copies = this.list();
    const dayOf = (path: string) => path.slice(folder.length + 1, folder.length + 11);
    const days = [...new Set(copies.filter(isPast).map(dayOf))].slice(0, daysKept);
    const isKept = (path: string, index: number) =>
      Date.now() - timeOf(path) < day || (days.includes(dayOf(path)) && dayOf(copies[index - 1] ?? '') !== dayOf(path));
    const isLeft = (path: string) => Date.now() - (statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? Date.now()) > day;
    const left = readdirSync(folder).filter((name) => name.startsWith(unfinished));
    for (const path of [
      ...copies.filter((path, index) => !isKept(path, index)),
      ...left.map((name) => join(folder, name)).filter(isLeft),
    ]) {
      try {
        rmSync(path, { recursive: true, force: true });
      } catch (error) {
        this.service.report(`An old backup stays: ${(error as Error).message}`);
      }
    }
  }
}

/** When a copy was made, by its name, as 2026-12-28-090500; 0 for what is none. The first ones had no more than their day. */
function timeOf(path: string): number {
  const [, day, hours = '00', minutes = '00', seconds = '00'] = /(?:^|[/\\])(\d{4}-\d\d-\d\d)(?:-(\d\d)(\d\d)(\d\d))?$/.exec(path) ?? [];
  return day ? Date.parse(`${day}T${hours}:${minutes}:${seconds}Z`) || 0 : 0;
}

/** A copy of a day to come was made while the clock was ahead: it says nothing of how old the others are. */
const isPast = (path: string) => timeOf(path) <= Date.now();
