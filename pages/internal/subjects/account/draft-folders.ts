import { ownsAddress } from '#common/kept/own-keys.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { parseStored } from '#common/utils/storage.ts';

/** The folder in which editors store unsaved pages, with a folder in it for each user and project. */
export async function draftFolders(): Promise<FileSystemDirectoryHandle> {
  const folders = await (await navigator.storage.getDirectory()).getDirectoryHandle('drafts', { create: true });
  await takeOverFolders(folders);
  return folders;
}

/** The name of the folder for a project of the user. */
export const draftFolderOf = (projectId: string): string => encodeURIComponent(`${QZ_UserSession.getAccount()} ${projectId}`);

/** The name of the lock that the window has which writes there. */
export const draftLock = (folder: string): string => `drafts of ${folder}`;

export async function hasAnyDrafts(): Promise<boolean> {
  for await (const folder of (await draftFolders()).values()) {
    if (folder instanceof FileSystemDirectoryHandle && !(await folder.keys().next()).done) return true;
  }
  return false;
}

/** What lies there under the address of the user goes over to their account. A window from before an update goes on writing there. */
async function takeOverFolders(folders: FileSystemDirectoryHandle): Promise<void> {
  const user = QZ_UserSession.getUser();
  if (!ownsAddress(user)) return;
  const start = encodeURIComponent(`${user.username} `);
  const former = (await filesIn(folders)).filter(({ name }) => name.startsWith(start));
  for (const { name } of former) {
    const own = draftFolderOf(decodeURIComponent(name.slice(start.length)));
    // Whoever writes in either has its lock. Several windows begin at once.
    await whileFree([name, own], () => moveFolder(folders, name, own));
  }
}

async function whileFree([name, ...others]: readonly string[], work: () => Promise<void>): Promise<void> {
  if (name === undefined) return work();
  await navigator.locks.request(draftLock(name), { ifAvailable: true }, async (lock) => lock && whileFree(others, work));
}

/** All at once, as what is in the folder changes meanwhile. */
async function filesIn(folder: FileSystemDirectoryHandle): Promise<FileSystemHandle[]> {
  const files: FileSystemHandle[] = [];
  for await (const file of folder.values()) files.push(file);
  return files;
}

async function moveFolder(folders: FileSystemDirectoryHandle, from: string, to: string): Promise<void> {
  // Another window may have moved it meanwhile.
  const former = await folders.getDirectoryHandle(from).catch(() => null);
  if (!former) return;
  const own = await folders.getDirectoryHandle(to, { create: true });
  for (const file of await filesIn(former)) {
    if (!(file instanceof FileSystemFileHandle)) continue;
    const there = await own.getFileHandle(file.name).then(
      (handle) => handle.getFile(),
      () => undefined,
    );
    const content = await joinDrafts(there, await file.getFile());
    const copy = await (await own.getFileHandle(file.name, { create: true })).createWritable();
    await copy.write(content);
    await copy.close();
  }
  await folders.removeEntry(from, { recursive: true });
}

/** Of two drafts of a page the newer text stays, with the edits of both: each is signed by its window, and merges when it is sent. */
async function joinDrafts(one: File | undefined, other: File): Promise<Blob | string> {
  if (!one?.size) return other;
  const [older, newer] = [one, other].toSorted((a, b) => a.lastModified - b.lastModified) as [File, File];
  const [before, since] = [parseStored<Draft>(await older.text()), parseStored<Draft>(await newer.text())];
  if (!since) return older;
  if (!before?.edits?.length) return newer;
  return JSON.stringify({ ...since, edits: [...before.edits, ...(since.edits ?? [])] });
}

interface Draft {
  readonly edits?: readonly unknown[];
}
