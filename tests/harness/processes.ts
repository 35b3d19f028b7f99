import { readFile, readlink, stat } from 'node:fs/promises';
import { join } from 'node:path';

/**
 * The programs that an application with this profile has started and that still run, by their process ids. Each holds a lock in the
 * profile, which names it: so nothing is read of the programs of others.
 */
export async function processesOf(profileFolder: string): Promise<{ browser?: number; service?: number }> {
  const [browser, service] = await Promise.all([
    running(await browserOf(join(profileFolder, 'browser')), `--user-data-dir=${profileFolder}/browser`),
    running(await holderOf(join(profileFolder, 'service', 'lock.db')), 'service.js'),
  ]);
  return { ...(browser && { browser }), ...(service && { service }) };
}

/** Chromium's lock leads to the name of the machine and the process. It stays when the process is killed. */
async function browserOf(folder: string): Promise<number> {
  const lock = await readlink(join(folder, 'SingletonLock')).catch(() => '');
  return Number(/-(\d+)$/.exec(lock)?.[1] ?? 0);
}

async function holderOf(path: string): Promise<number> {
  const file = await stat(path).catch(() => undefined);
  if (!file) return 0;
  const locks = (await readFile('/proc/locks', 'utf8')).split('\n').map((line) => line.split(/\s+/));
  const held = locks.find(([, , , , , inode = '']) => inode.endsWith(`:${file.ino}`));
  return Number(held?.[4] ?? 0);
}

/** The id may belong to another program by now. */
async function running(id: number, command: string): Promise<number | undefined> {
  const own = id > 0 ? await readFile(`/proc/${id}/cmdline`, 'utf8').catch(() => '') : '';
  return own.replaceAll('\0', ' ').includes(command) ? id : undefined;
}
