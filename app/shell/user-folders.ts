import { execFile } from 'node:child_process';
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';

type UserFolder = 'Downloads' | 'Documents';

let list: Promise<string> | undefined;

/** Where this user keeps such files: desktops of Linux name the folders in their language, and on Windows they may lie on another drive or in a cloud. */
export async function findUserFolder(name: UserFolder): Promise<string> {
  list ??= listUserFolders();
  const path = readUserFolder(name, await list, { HOME: homedir(), ...process.env });
  return path && existsSync(path) ? path : join(homedir(), name);
}

/** Finds it in the list of Linux or of Windows. */
export function readUserFolder(name: UserFolder, list: string, env: NodeJS.ProcessEnv): string | undefined {
  const path = places[name].exec(list)?.[1];
  return path?.replace(/%(\w+)%|\$(\w+)/g, (_, ofWindows, ofLinux) => env[ofWindows ?? ofLinux] ?? '');
}

const places = {
  Downloads: /^\s*(?:XDG_DOWNLOAD_DIR="|\{374DE290-123F-4565-9164-39C4925E467B\} +REG_\w+ +)([^"\r\n]+)/m,
  Documents: /^\s*(?:XDG_DOCUMENTS_DIR="|Personal +REG_\w+ +)([^"\r\n]+)/m,
};

/** Empty where there is none. */
function listUserFolders(): Promise<string> {
  if (process.platform !== 'win32')
    return readFile(join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'user-dirs.dirs'), 'utf8').catch(() => '');
  const key = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders';
  return new Promise((resolve) => execFile('reg', ['query', key], { windowsHide: true }, (_error, output) => resolve(output)));
}
