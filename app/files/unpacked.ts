/*
 * Opens a second project for a window in a temporary folder and serves its files at an address. A
 * window has at most one such folder registered: unpacking again, closing the window or a failed
 * opening removes it through the function kept in `removers`.
 */
import { readdir, stat } from 'node:fs/promises';
import { join, relative } from 'node:path';
import type { UnpackedProject } from '#contract/main/files.ts';
import type { AppWindow } from '../shell/app-window.ts';
import type { Shell } from '../shell/shell.ts';
import { createProjectFolder } from './project-folders.ts';

/**
 * 419,430,400 bytes, compared with the size of the project file itself, before it is opened.
 */
const largestImport = 400 * 1024 * 1024;

const removers = new WeakMap<AppWindow, () => Promise<void>>();

/** Lets a window read all of a project file, beside the project that it has open. Another window may be working on that file. */
export async function unpack(window: AppWindow, { server }: Shell, path: string, password?: string): Promise<UnpackedProject | undefined> {
  await dropUnpacked(window);
  if ((await stat(path)).size > largestImport) throw new Error('File size cannot exceed 400 MB');
  const folder = await createProjectFolder();
  let address = '';
  const drop = () => void dropUnpacked(window).catch(console.error);
  window.once('closed', drop);
  // Registered before the opening, so that a failure there is cleaned up as well. `address` is
  // read when this runs, not now.
  removers.set(window, () => {
    window.off('closed', drop);
    server.stopServingFolder(address);
    return folder.close();
  });
  try {
    if (!(await folder.open(path, password))) return undefined;
    const { projectPath } = folder;
    const entries = await readdir(projectPath, { recursive: true, withFileTypes: true });
    const names = entries.filter((entry) => entry.isFile()).map(({ parentPath, name }) => relative(projectPath, join(parentPath, name)));
    // The window may have closed during the opening, and `drop` has then run already; serving now
    // would leave an address that nothing stops.
    if (!window.isClosed) address = server.serveFolder(projectPath);
    return { address, names };
  } finally {
    // Still empty after a wrong password, an error or a closed window.
    if (!address) await dropUnpacked(window);
  }
}

export async function dropUnpacked(window: AppWindow): Promise<void> {
  const remove = removers.get(window);
  // Taken out before the wait, so a second call meanwhile finds nothing and the folder is closed
  // once.
  removers.delete(window);
  await remove?.();
}
