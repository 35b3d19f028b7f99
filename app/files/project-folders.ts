import { readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { settings } from '../settings.ts';
import type { AppWindow } from '../shell/app-window.ts';
import type { Shell } from '../shell/shell.ts';
import { ProjectFileError } from './ProjectFileError.ts';
import { ProjectFolder } from './ProjectFolder.ts';

/** A temporary folder of the system could lose files while a window is open for weeks. */
const parent = join(settings.profileFolder, 'open-projects');

interface ServedFolder {
  folder: ProjectFolder;
  /** Pages load the files of the folder from here. */
  address: string;
}

const folders = new Map<AppWindow, Promise<ServedFolder>>();

/** Removes what an application that was killed left behind. Only for the one process that has claimed the profile. */
export async function removeOldProjectFolders(): Promise<void> {
  const names = await readdir(parent).catch(() => []);
  await Promise.all(names.map((name) => rm(join(parent, name), { recursive: true, force: true })));
}

/** Creates a project folder that belongs to no window; whoever creates it closes it. */
export const createProjectFolder = (): Promise<ProjectFolder> => ProjectFolder.create(parent);

/** The project folder of a window: made with its first use, removed when the window has closed. */
export function projectFolderOf(window: AppWindow, shell: Shell): Promise<ServedFolder> {
  let served = folders.get(window);
  if (served) return served;
  served = createProjectFolder().then((folder) => ({ folder, address: shell.server.serveFolder(folder.path).replace(/\/$/, '') }));
  folders.set(window, served);
  served.catch(() => folders.delete(window));
  window.once('closed', async () => {
    const { address } = await served;
    shell.server.stopServingFolder(`${address}/`);
    await close(window);
  });
  return served;
}

/** The windows that are about to open or save a file. */
const takers = new Map<string, AppWindow>();

/** Runs `work` unless another window has the file, or is just taking it: each would undo what the other saves. */
export async function withFile<Result>(path: string, window: AppWindow, work: () => Promise<Result>): Promise<Result> {
  if ((takers.get(path) ?? window) !== window) throw new ProjectFileError('busy');
  takers.set(path, window);
  try {
    await refuseOpenFile(path, window);
    return await work();
  } finally {
    takers.delete(path);
  }
}

async function refuseOpenFile(path: string, window: AppWindow): Promise<void> {
  for (const [other, served] of folders) {
    if (other === window || (await served).folder.file !== path) continue;
    if (!other.isClosed) throw new ProjectFileError('busy');
    // The last save of a closed window may still run.
    await close(other);
  }
}

/** Waits for the saves that still run. */
export async function closeProjectFolders(): Promise<void> {
  await Promise.all([...folders.keys()].map(close));
}

async function close(window: AppWindow): Promise<void> {
  const served = await folders.get(window);
  await served?.folder.close().catch((error) => console.error(error));
  folders.delete(window);
}
