/** The folder in which editors store unsaved pages, with a folder in it for each user and project. */
export async function draftFolders(): Promise<FileSystemDirectoryHandle> {
  return (await navigator.storage.getDirectory()).getDirectoryHandle('drafts', { create: true });
}

export async function hasAnyDrafts(): Promise<boolean> {
  for await (const folder of (await draftFolders()).values()) {
    if (folder instanceof FileSystemDirectoryHandle && !(await folder.keys().next()).done) return true;
  }
  return false;
}
