import { randomUUID } from 'node:crypto';
import { createReadStream, createWriteStream } from 'node:fs';
import { access, copyFile, mkdir, mkdtemp, readFile, realpath, rm, writeFile } from 'node:fs/promises';
import { dirname, join, sep } from 'node:path';
import { PassThrough } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { taskQueue } from '#contract/task-queue.ts';
import { findDeletedRecordings } from './deleted-recordings.ts';
import { dropDraft, type KeptDraft, keepDraft, readDraft } from './drafts.ts';
import { type FileVersion, isAsKnown, readFileVersion } from './file-state.ts';
import { move } from './move.ts';
import { ProjectFileError } from './ProjectFileError.ts';
import { createProtection } from './protection.ts';
import { replaceFile } from './replace-file.ts';
import { staysInside, unzip } from './unzip.ts';
import { zipFolder } from './zip-folder.ts';

/**
 * The temporary folder of one window, with the unpacked project that the window works on in `<id>/<id>`.
 * All that changes the project, and each save, runs one after another; every failure is a `ProjectFileError`.
 */
export class ProjectFolder {
  /** Empty while no project is open. */
  projectId = '';
  /** The file that the project came from or was saved into last. */
  file = '';
  /** What the file held when it was read or written last. */
  private known: FileVersion | undefined;
  /** The id of the draft that holds the project while its file lacks something. */
  draftId = randomUUID() as string;
  private readonly queue = taskQueue();

  private constructor(readonly path: string) {}

  /** Only the user of the computer can read it. */
  static async create(parent: string): Promise<ProjectFolder> {
    await mkdir(parent, { recursive: true });
    return new ProjectFolder(await realpath(await mkdtemp(join(parent, 'window-'))));
  }

  /** False when the file is no archive: it is protected by another password, or damaged. The project open before then stays. */
  open(file: string, password?: string): Promise<boolean> {
    return this.inTurn(async () => {
      const unpacked = join(this.path, randomUUID());
      const plain = password ? `${unpacked}.zip` : file;
      const known = await readFileVersion(file);
      try {
        if (password) await pipeline(createReadStream(file), createProtection(password), createWriteStream(plain));
        const names = await unzip(plain, unpacked);
        if (!names) return false;
        await this.takeOver(unpacked, await findProject(unpacked, names));
        this.file = file;
        this.known = known;
        return true;
      } finally {
        await rm(unpacked, { recursive: true, force: true });
        if (plain !== file) await rm(plain, { force: true });
      }
    });
  }

  /** Starts a project that has no file yet. */
  create(id: string, projectXml: string): Promise<void> {
    return this.inTurn(async () => {
      if (!staysInside(id) || id.includes('/')) throw new ProjectFileError('unsafe');
      const started = join(this.path, randomUUID());
      await mkdir(join(started, id), { recursive: true });
      await writeFile(join(started, id, 'project.xml'), projectXml);
      await this.takeOver(started, id);
      // A window that loads anew after it has crashed leaves its draft to the next start.
      this.file = '';
      this.known = undefined;
      this.draftId = randomUUID();
    });
  }

  /**
   * Packs the project into the file, which keeps its old content when anything fails. False, and nothing is written, when another program
   * has changed the open file meanwhile, unless that is to be replaced.
   */
  save(file: string, password?: string, replaces = false): Promise<boolean> {
    return this.inTurn(async () => {
      if (!replaces && file === this.file && !(await this.isFileOurs())) return false;
      await access(join(this.projectPath, 'project.xml')).catch((cause) => {
        throw new ProjectFileError('incomplete', { cause });
      });
      const protection = password ? createProtection(password) : new PassThrough();
      const deleted = await findDeletedRecordings(this.projectPath);
      await replaceFile(file, (newFile) =>
        pipeline(
          zipFolder(this.projectPath, this.projectId, deleted),
          protection,
          createWriteStream(newFile, { flags: 'wx', flush: true }),
        ),
      );
      this.known = await readFileVersion(file);
      this.file = file;
      await dropDraft(this.draftId);
      return true;
    });
  }

  /** Whether the file still holds what this window has read or written. */
  async isFileOurs(): Promise<boolean> {
    return !this.known || isAsKnown(this.file, this.known);
  }

  /** Whether the file was as its digest says when it was read or written last. */
  holds(digest: string): boolean {
    return this.known?.digest === digest;
  }

  /** Puts the project aside as it is now, until the next save. */
  keepDraft(draft: Pick<KeptDraft, 'title' | 'kind'>, password?: string): Promise<void> {
    return this.inTurn(async () => {
      const origin = { file: this.file, base: this.known?.digest ?? '' };
      const record = { ...draft, ...origin, id: this.draftId, date: Date.now(), isProtected: Boolean(password) };
      await keepDraft(record, zipFolder(this.projectPath, this.projectId), password);
    });
  }

  dropDraft(): Promise<void> {
    return this.inTurn(() => dropDraft(this.draftId));
  }

  /** The project as it was put aside, in place of what is open. It goes on being this draft until it is saved. False without its password. */
  openDraft(draft: KeptDraft, password?: string): Promise<boolean> {
    return this.inTurn(async () => {
      const unpacked = join(this.path, randomUUID());
      try {
        if (!(await readDraft(draft, `${unpacked}.zip`, password))) return false;
        const names = await unzip(`${unpacked}.zip`, unpacked);
        if (!names) throw new ProjectFileError('damaged');
        await this.takeOver(unpacked, await findProject(unpacked, names));
        this.draftId = draft.id;
        return true;
      } finally {
        await Promise.all([unpacked, `${unpacked}.zip`].map((path) => rm(path, { recursive: true, force: true })));
      }
    });
  }

  /** Undefined when the project has no such text. */
  async readText(name: string): Promise<string | undefined> {
    try {
      return await readFile(await this.locate(name), 'utf8');
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined;
      throw ProjectFileError.from(error);
    }
  }

  async read(name: string): Promise<Uint8Array<ArrayBuffer>> {
    return new Uint8Array(await readFile(await this.locate(name)));
  }

  write(name: string, content: string | Uint8Array): Promise<void> {
    return this.put(name, (path) => writeFile(path, content));
  }

  copyIn(name: string, file: string): Promise<void> {
    return this.put(name, (path) => copyFile(file, path));
  }

  /** Removes a file, or a folder with all it holds; what does not exist is no error. */
  remove(name: string): Promise<void> {
    return this.inTurn(async () => rm(await this.locate(name), { recursive: true, force: true }));
  }

  /** Waits for a running save. */
  close(): Promise<void> {
    return this.inTurn(() => rm(this.path, { recursive: true, force: true }));
  }

  get projectPath(): string {
    return join(this.path, this.projectId, this.projectId);
  }

  /** A full disk must not leave half a file that the next save would pack. */
  private put(name: string, write: (path: string) => Promise<void>): Promise<void> {
    return this.inTurn(async () => {
      const target = await this.locate(name);
      const written = join(this.path, randomUUID());
      try {
        await write(written);
        await mkdir(dirname(target), { recursive: true });
        await move(written, target);
      } finally {
        await rm(written, { force: true });
      }
    });
  }

  /** The path of a file of the project; refuses names and links that lead out of it. */
  private async locate(name: string): Promise<string> {
    if (!this.projectId) throw new ProjectFileError('missing');
    const path = join(this.projectPath, name);
    const isInside = staysInside(name) && `${await resolveLinks(path)}${sep}`.startsWith(this.projectPath + sep);
    if (!isInside) throw new ProjectFileError('unsafe');
    return path;
  }

  private async takeOver(unpacked: string, id: string): Promise<void> {
    const previous = join(this.path, randomUUID());
    if (this.projectId) await move(join(this.path, this.projectId), previous);
    await move(unpacked, join(this.path, id));
    this.projectId = id;
    await rm(previous, { recursive: true, force: true });
  }

  private inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    return this.queue(work).catch((error) => {
      throw ProjectFileError.from(error);
    });
  }
}

/** The real path, as far as it exists. */
function resolveLinks(path: string): Promise<string> {
  return realpath(path).catch(() => resolveLinks(dirname(path)));
}

/** The project is the top-level folder that has a "project.xml". */
async function findProject(unpacked: string, names: string[]): Promise<string> {
  for (const name of names) {
    const isProject = await access(join(unpacked, name, 'project.xml')).then(
      () => true,
      () => false,
    );
    if (isProject) return name;
  }
  throw new ProjectFileError('foreign');
}
