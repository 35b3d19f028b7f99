import { randomUUID } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { copyFile, mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { DraftRecord } from '#contract/main/files.ts';
import { settings } from '../settings.ts';
import { move } from './move.ts';
import { replaceFile } from './replace-file.ts';
import { openSealed, writeSealed } from './sealed.ts';

// The open project as it was a second after an edit, until its file has it. After a crash the next start offers it.

/** What is kept with the content. */
export interface KeptDraft extends DraftRecord {
  /** The digest of the file that it started from. */
  readonly base: string;
}

const folder = join(settings.profileFolder, 'drafts');
const contentOf = (id: string) => join(folder, `${id}.project`);
const recordOf = (id: string) => join(folder, `${id}.json`);

/** Stores a draft of a window's project. With a password the file is encrypted; the draft before stays whole until this one is complete. */
export async function keepDraft(draft: KeptDraft, content: AsyncIterable<Uint8Array>, password?: string): Promise<void> {
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const [written, record] = [join(folder, randomUUID()), join(folder, randomUUID())];
  try {
    if (password) await writeSealed(written, content, password);
    else await pipeline(content, createWriteStream(written, { flags: 'wx', mode: 0o600, flush: true }));
    await writeFile(record, JSON.stringify(draft), { mode: 0o600, flush: true });
    await move(written, contentOf(draft.id));
    await move(record, recordOf(draft.id));
  } finally {
    await Promise.all([written, record].map((path) => rm(path, { force: true })));
  }
}

/** The newest first. */
export async function listDrafts(): Promise<KeptDraft[]> {
  const names = (await readdir(folder).catch(() => [])).filter((name) => name.endsWith('.json'));
  const drafts = await Promise.all(names.map(readRecord));
  return drafts.flat().sort((one, other) => other.date - one.date);
}

/** One that is damaged must not hide the others. */
async function readRecord(name: string): Promise<KeptDraft[]> {
  try {
    return [JSON.parse(await readFile(join(folder, name), 'utf8'))];
  } catch (error) {
    console.error(`The draft ${name} cannot be read`, error);
    return [];
  }
}

/** Separates a draft from its project file, when that no longer exists. */
export async function detachDraft(draft: KeptDraft): Promise<KeptDraft> {
  const detached = { ...draft, file: '' };
  await replaceFile(recordOf(draft.id), (path) => writeFile(path, JSON.stringify(detached), { mode: 0o600 }));
  return detached;
}

export async function dropDraft(id: string): Promise<void> {
  await Promise.all([contentOf(id), recordOf(id)].map((path) => rm(path, { force: true })));
}

/** Puts the archive of a draft at a path; false when the password is wrong. */
export async function readDraft({ id, isProtected }: DraftRecord, into: string, password = ''): Promise<boolean> {
  if (!isProtected) return copyFile(contentOf(id), into).then(() => true);
  return openSealed(contentOf(id), into, password).then(
    () => true,
    () => false,
  );
}
