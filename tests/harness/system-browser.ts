import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { soon } from './patience.ts';

/** Stands in for the user's own browser, in an application that is started with its `settings`. */
export async function startSystemBrowser() {
  const folder = await mkdtemp(join(tmpdir(), 'quazel-opener-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const opened = join(folder, 'opened');
  await writeFile(join(folder, 'xdg-open'), `#!/bin/sh\necho "$1" >> "$(dirname "$0")/opened"\n`, { mode: 0o755 });
  let taken = 0;
  return {
    settings: { PATH: `${folder}:${process.env.PATH}` },
    /** The next address that it is asked to show. */
    async next(): Promise<string> {
      const read = async () => (await readFile(opened, 'utf8')).split('\n')[taken] || Promise.reject(new Error('Nothing was opened'));
      const address = await soon(read);
      taken++;
      return address;
    },
  };
}
