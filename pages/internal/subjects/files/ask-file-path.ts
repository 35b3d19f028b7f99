import { shell } from '#common/shell.ts';
import type { ProjectFileKind } from './kinds.ts';

/** Asks where to save a project of this kind; undefined when the user cancels. */
export async function askFilePath(kind: ProjectFileKind, defaultPath = `Untitled.${kind}`): Promise<string | undefined> {
  const extension = `.${kind}`;
  const message = `Enter file name with ${extension} extension`;
  const path = await shell.showSaveDialog({ defaultPath, message, filters: [{ name: extension, extensions: [kind] }] });
  if (!path || path.toLowerCase().endsWith(extension)) return path;
  // The dialog asks before it replaces a file, so it must see the whole name.
  return askFilePath(kind, path + extension);
}
