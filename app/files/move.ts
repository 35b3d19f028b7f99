import { rename } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';

/** Gives a file or folder its new place, in which an older file is replaced. */
export async function move(path: string, target: string): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await rename(path, target);
    } catch (error) {
      // Windows refuses while another program reads it, as a virus scanner does with each new file.
      const mayPass = process.platform === 'win32' && /^(EACCES|EBUSY|EPERM)$/.test((error as NodeJS.ErrnoException).code ?? '');
      if (!mayPass || attempt === 20) throw error;
      await wait(10 * attempt);
    }
  }
}
