import { execFile } from 'node:child_process';
import { existsSync } from 'node:fs';
import { readFile, rm } from 'node:fs/promises';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';

type UserFolder = 'Downloads' | 'Documents';

let list: Promise<string> | undefined;

/** Finds a folder of this user, such as the downloads: Linux names it in the user's language, and on Windows it may lie elsewhere. */
export async function findUserFolder(name: UserFolder): Promise<string> {
  list ??= listUserFolders();
  const path = readUserFolder(name, await list, { HOME: homedir(), ...process.env });
  return path && existsSync(path) ? path : join(homedir(), name);
}

/** Finds it in the list of Linux or of Windows. */
export function readUserFolder(name: UserFolder, list: string, env: NodeJS.ProcessEnv): string | undefined {
  // Windows breaks long lines.
  const value = places[name].exec(list.replace(/\\\r\n */g, ''))?.[1];
  const path = value?.startsWith('hex') ? readBytes(value) : value?.slice(1, -1).replace(/\\(.)/g, '$1');
  return path?.replace(/%(\w+)%|\$(\w+)/g, (_, ofWindows, ofLinux) => env[ofWindows ?? ofLinux] ?? '');
}

const places = {
  Downloads: /^(?:XDG_DOWNLOAD_DIR|"\{374DE290-123F-4565-9164-39C4925E467B\}")=(.+)/m,
  Documents: /^(?:XDG_DOCUMENTS_DIR|"Personal")=(.+)/m,
};

/** Decodes a value as Windows lists it if a variable may stand in it: in bytes, with a zero at the end. */
const readBytes = (value: string) =>
  Buffer.from(value.replace(/^hex\(2\):|,/g, ''), 'hex')
    .toString('utf16le')
    .slice(0, -1);

/** Empty where there is none. */
async function listUserFolders(): Promise<string> {
  if (process.platform !== 'win32')
    return readFile(join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'user-dirs.dirs'), 'utf8').catch(() => '');
  const key = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders';
  // What it tells another program loses letters that are not of the system's own language.
  const file = join(tmpdir(), `quazel-folders-${process.pid}.reg`);
  await new Promise((resolve) => execFile('reg', ['export', key, file, '/y'], { windowsHide: true }, resolve));
  const list = await readFile(file, 'utf16le').catch(() => '');
  await rm(file, { force: true });
  return list;
}
