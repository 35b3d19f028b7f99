import { stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, join, resolve } from 'node:path';

export interface GivenSavePath {
  folder: string;
  name: string;
}

/** The path that a user typed into our own save dialog; rejects with a sentence about what is wrong with it. */
export async function readSavePath({ folder, name }: GivenSavePath, mayReplace: (name: string) => Promise<boolean>): Promise<string> {
  const target = resolve(folder.replace(/^~(?=\/|$)/, homedir()));
  if (name !== basename(name) || name.startsWith('..')) throw new Error('Enter a file name without slashes.');
  if (!(await stat(target).catch(() => undefined))?.isDirectory()) throw new Error(`There is no folder ${folder}.`);
  const path = join(target, name);
  const existing = await stat(path).catch(() => undefined);
  if (existing?.isDirectory()) throw new Error(`${name} is a folder.`);
  if (existing && !(await mayReplace(name))) throw new Error(`Choose another name than ${name}.`);
  return path;
}
