import { ownsAddress } from '#common/kept/own-keys.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { readStored, writeStored } from '#common/utils/storage.ts';

/** The folder in which editors store unsaved pages, with a folder in it for each user and project. */
export async function draftFolders(): Promise<FileSystemDirectoryHandle> {
  const folders = await (await navigator.storage.getDirectory()).getDirectoryHandle('drafts', { create: true });
  await takeOverFolders(folders);
  return folders;
}

/** The name of the folder for a project of the user. */
export const draftFolderOf = (projectId: string): string => nameOf(QZ_UserSession.getAccount(), projectId);

/** The name of the lock that the window has which writes there. */
export const draftLock = (folder: string): string => `drafts of ${folder}`;

export async function hasAnyDrafts(): Promise<boolean> {
  for await (const folder of (await draftFolders()).values()) {
    if (folder instanceof FileSystemDirectoryHandle && !(await folder.keys().next()).done) return true;
  }
  return false;
}

const nameOf = (user: string, projectId: string) => encodeURIComponent(`${user} ${projectId}`);

/** What lies there under the address of the user goes over to their account, once. */
async function takeOverFolders(folders: FileSystemDirectoryHandle): Promise<void> {
  const [user, doneKey] = [QZ_UserSession.getUser(), QZ_UserSession.ownKey('qzDraftsTakenOver')];
  if (!ownsAddress(user) || readStored(doneKey)) return;
  // Several windows begin at once.
  await navigator.locks.request('take over drafts', async () => {
    if (readStored(doneKey)) return;
    let isAllFree = true;
    for (const { name } of await filesIn(folders)) {
      const [address, projectId = ''] = decodeURIComponent(name).split(' ');
      if (address !== user.username) continue;
      await navigator.locks.request(draftLock(name), { ifAvailable: true }, async (lock) => {
        if (lock) await moveFolder(folders, name, draftFolderOf(projectId));
        else isAllFree = false;
      });
    }
    if (isAllFree) writeStored(doneKey, true);
  });
}

/** All at once, as what is in the folder changes meanwhile. */
async function filesIn(folder: FileSystemDirectoryHandle): Promise<FileSystemHandle[]> {
  const files: FileSystemHandle[] = [];
  for await (const file of folder.values()) files.push(file);
  return files;
}

async function moveFolder(folders: FileSystemDirectoryHandle, from: string, to: string): Promise<void> {
  const [former, own] = [await folders.getDirectoryHandle(from), await folders.getDirectoryHandle(to, { create: true })];
  for (const file of await filesIn(former)) {
    // An editor that has written there since knows more.
    const isThere = async () => (await (await own.getFileHandle(file.name)).getFile()).size > 0;
    if (!(file instanceof FileSystemFileHandle) || (await isThere().catch(() => false))) continue;
    const copy = await (await own.getFileHandle(file.name, { create: true })).createWritable();
    await copy.write(await file.getFile());
    await copy.close();
  }
  await folders.removeEntry(from, { recursive: true });
}
