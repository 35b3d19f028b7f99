/*
 * Checks and lists paths for a save dialog that the application draws itself. A folder that the
 * user gives goes through `findFolder`, which makes it absolute and rejects when no folder is
 * there, before `readSavePath` joins a name to it or `listFolder` reads it. `fits` serves both: it
 * decides whether a typed name still needs an extension, and which files are listed. Nothing is
 * written here, so a name that was free when checked may be taken by the time of saving.
 */
import { readdir, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, join, resolve } from 'node:path';
import type { FolderListing, SaveDialog } from '#contract/main/dialogs.ts';
import { possibleName } from './file-name.ts';
import { findUserFolder } from './user-folders.ts';

export interface GivenSavePath {
  folder: string;
  name: string;
}

/** The path that a user chose in our own save dialog, with its extension; rejects with a sentence about what is wrong with it. */
export async function readSavePath(
  { folder, name: typed }: GivenSavePath,
  dialog: SaveDialog,
  mayReplace: (name: string) => Promise<boolean>,
): Promise<string> {
  // With the extensions png and jpg, `plan` becomes `plan.png` and `plan.JPG` stays. Without
  // extensions `fits` is true, so `[0]` is read only where there is one.
  const name = fits(typed, dialog) ? typed : `${typed}.${extensionsOf(dialog)[0]}`;
  const possible = possibleName(name);
  if (possible !== name) throw new Error(`Windows takes no file of this name. Call it ${possible}, for example.`);
  if (typed !== basename(typed) || typed.startsWith('..')) throw new Error('Enter a file name without slashes.');
  const path = join(await findFolder(folder), name);
  const existing = await stat(path).catch(() => undefined);
  if (existing?.isDirectory()) throw new Error(`${name} is a folder.`);
  if (existing && !(await mayReplace(name))) throw new Error(`Choose another name than ${name}.`);
  return path;
}

/** The folders in a folder and the files of the dialog's kinds, without the hidden ones. */
export async function listFolder(folder: string, dialog: SaveDialog): Promise<FolderListing> {
  const path = await findFolder(folder);
  const all = await readdir(path, { withFileTypes: true }).catch(() => Promise.reject(new Error(`The folder ${folder} cannot be read.`)));
  const entries: FolderListing['entries'] = [];
  for (const entry of all.filter(({ name }) => !name.startsWith('.'))) {
    const { name } = entry;
    // The entry of a link does not say what it leads to, so `isFolder` follows it; a broken link
    // counts as a file.
    const leadsOn = entry.isSymbolicLink() ? await isFolder(join(path, name)) : entry.isDirectory();
    if (leadsOn || fits(name, dialog)) entries.push({ name, path: join(path, name), isFolder: leadsOn });
  }
  entries.sort((one, other) => Number(other.isFolder) - Number(one.isFolder) || byName.compare(one.name, other.name));
  // A root is its own `dirname`: it has no parent, and the other drives are offered there instead.
  if (dirname(path) !== path) return { path, parent: dirname(path), entries };
  return { path, parent: undefined, entries: [...(await otherDrives(path)), ...entries] };
}

/** The drives of Windows have no folder in common. */
async function otherDrives(own: string): Promise<FolderListing['entries']> {
  if (process.platform !== 'win32') return [];
  const drives = Array.from('ABCDEFGHIJKLMNOPQRSTUVWXYZ', (letter) => `${letter}:\\`).filter((drive) => drive !== own.toUpperCase());
  const found = await Promise.all(drives.map(isFolder));
  return drives.filter((_, index) => found[index]).map((path) => ({ name: path, path, isFolder: true }));
}

/** The folder in which a save dialog opens: that of its default path, the one where the user saved last, or the documents. */
export async function firstFolder({ defaultPath = '' }: SaveDialog, lastPath = ''): Promise<string> {
  for (const folder of [dirname(defaultPath), dirname(lastPath), await findUserFolder('Documents')]) {
    // `dirname` of an empty path or a bare name is `.`, which would pass as the working directory.
    if (folder !== '.' && (await isFolder(folder))) return folder;
  }
  return homedir();
}

async function findFolder(typed: string): Promise<string> {
  // `~/plans` becomes `./plans` below the home folder, `~ada` stays a plain name, and an absolute
  // path ignores the home folder.
  const path = resolve(homedir(), typed.replace(/^~(?=[/\\]|$)/, '.'));
  if (!(await isFolder(path))) throw new Error(`There is no folder ${typed}.`);
  return path;
}

const isFolder = async (path: string) => (await stat(path).catch(() => undefined))?.isDirectory() ?? false;

const extensionsOf = ({ filters = [] }: SaveDialog) => filters.flatMap(({ extensions }) => extensions);

function fits(name: string, dialog: SaveDialog): boolean {
  const extensions = extensionsOf(dialog);
  return extensions.length === 0 || extensions.some((extension) => extension === '*' || name.toLowerCase().endsWith(`.${extension}`));
}

/**
 * Puts `plan 2` before `plan 10`.
 */
const byName = new Intl.Collator(undefined, { numeric: true });
