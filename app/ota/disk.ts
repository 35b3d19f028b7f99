import { createHash } from 'node:crypto';
import {
  createReadStream,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { setImmediate } from 'node:timers/promises';

export function readJSON(path: string): unknown {
  try {
    return JSON.parse(readFileSync(path, 'utf8'));
  } catch {
    return undefined;
  }
}

/** Writes a value as JSON that people can read. */
export const formatJSON = (value: unknown): string => `${JSON.stringify(value, null, 2)}\n`;

/** A kill leaves the old text or the new one. */
export function writeJSON(path: string, value: unknown): void {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(`${path}.tmp`, formatJSON(value), { flush: true });
  renameSync(`${path}.tmp`, path);
}

export const isFile = (path: string): boolean => statOf(path)?.isFile() ?? false;

export const isDir = (path: string): boolean => statOf(path)?.isDirectory() ?? false;

/** Follows no link. */
export const rmrf = (path: string): void => rmSync(path, { recursive: true, force: true });

export async function digestOfFile(path: string, algorithm: 'sha256' | 'sha512'): Promise<Buffer> {
  const hash = createHash(algorithm);
  for await (const piece of createReadStream(path)) hash.update(piece);
  return hash.digest();
}

export const sha256File = async (path: string): Promise<string> => (await digestOfFile(path, 'sha256')).toString('hex');

/** The regular files below a folder, in the same order on every machine; their paths join folders with "/". */
export function walk(folder: string, skip: string[] = [], skipTopLevel: string[] = []): string[] {
  return readdirSync(folder, { withFileTypes: true })
    .filter(({ name }) => !skip.includes(name) && !skipTopLevel.includes(name))
    .sort((one, other) => (one.name < other.name ? -1 : 1))
    .flatMap((entry) => {
      if (entry.isDirectory()) return walk(join(folder, entry.name), skip).map((path) => `${entry.name}/${path}`);
      return entry.isFile() ? [entry.name] : [];
    });
}

/** Makes `link` lead to the folder `target`. A real folder in its place is moved aside, never deleted. */
export function linkDir(link: string, target: string): void {
  const folder = resolve(target);
  const present = lstatSync(link, { throwIfNoEntry: false });
  if (present?.isSymbolicLink() && resolve(dirname(link), readlinkSync(link)) === folder && isDir(link)) return;
  if (present?.isDirectory()) renameSync(link, `${link}.orig-${Date.now()}`);
  else rmrf(link);
  // Only Windows reads the type: a junction needs no administrator.
  symlinkSync(folder, link, 'junction');
  if (!isDir(link)) throw new Error(`link target is not a directory: ${folder}`);
}

/** Answers the number of files. The process goes on with its other work after every fifty folders. */
export async function copyDirAsync(src: string, dest: string, skipTopLevel: string[] = []): Promise<number> {
  const waiting = [''];
  let [files, folders] = [0, 0];
  for (let folder = waiting.pop(); folder !== undefined; folder = waiting.pop()) {
    const entries = readdirSync(join(src, folder), { withFileTypes: true });
    mkdirSync(join(dest, folder), { recursive: true });
    for (const entry of entries) {
      if (entry.name === '.DS_Store' || (folder === '' && skipTopLevel.includes(entry.name))) continue;
      const path = join(folder, entry.name);
      if (entry.isDirectory()) waiting.push(path);
      if (!entry.isFile()) continue;
      writeFileSync(join(dest, path), readFileSync(join(src, path)));
      files++;
    }
    if (++folders % 50 === 0) await setImmediate();
  }
  return files;
}

function statOf(path: string) {
  try {
    return statSync(path);
  } catch {
    return undefined;
  }
}
