import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect } from 'vitest';
import type { Application } from './start-application.ts';

/**
 * Waits until the browser has written what a page has put into its local storage. That takes it seconds, and ended by a signal before, it now
 * and then forgets it.
 */
export async function writtenByBrowser({ profileFolder }: Application, key: string, value: string): Promise<void> {
  const folder = join(profileFolder, 'browser', 'Default', 'Local Storage', 'leveldb');
  const read = async () => {
    const names = (await readdir(folder)).filter((name) => name.endsWith('.log'));
    const texts = await Promise.all(names.map((name) => readFile(join(folder, name), 'latin1')));
    return texts.some((text) => text.slice(text.lastIndexOf(key), text.lastIndexOf(key) + key.length + value.length + 20).includes(value));
  };
  await expect.poll(read).toBe(true);
}
