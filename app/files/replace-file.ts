import { randomUUID } from 'node:crypto';
import { access, chmod, constants, open, readdir, realpath, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { move } from './move.ts';

/** `write` fills a new file beside `path`, which then takes its place. Until that moment, and after any failure, the old file is whole. */
export async function replaceFile(path: string, write: (newPath: string) => Promise<void>): Promise<void> {
  const target = await realpath(path).catch(() => path); // A link goes on pointing at the file.
  const folder = dirname(target);
  const old = await stat(target).catch(() => undefined);
  if (old) await access(target, constants.W_OK);
  await removeAbandoned(folder);
  const newPath = join(folder, `${prefix}${randomUUID()}`);
  try {
    await write(newPath);
    if (old) await chmod(newPath, old.mode);
    await move(newPath, target);
  } catch (error) {
    await rm(newPath, { force: true }).catch(() => undefined);
    throw error;
  }
  await syncFolder(folder);
}

const prefix = '.quazel-save-';

/** What a killed save left behind. A save that still runs has written within the last minutes. */
async function removeAbandoned(folder: string): Promise<void> {
  const tenMinutesAgo = Date.now() - 10 * 60_000;
  for (const name of await readdir(folder)) {
    if (!name.startsWith(prefix)) continue;
    const path = join(folder, name);
    const { mtimeMs } = await stat(path).catch(() => ({ mtimeMs: Number.POSITIVE_INFINITY }));
    if (mtimeMs < tenMinutesAgo) await rm(path, { force: true }).catch(() => undefined);
  }
}

/** Makes the new name last through a power cut, where the file system can. */
async function syncFolder(folder: string): Promise<void> {
  const handle = await open(folder).catch(() => undefined);
  await handle?.sync().catch(() => undefined);
  await handle?.close();
}
