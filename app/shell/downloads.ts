import { constants } from 'node:fs';
import { copyFile, link, mkdir, rm } from 'node:fs/promises';
import { basename, join, parse } from 'node:path';
import type { MainMessages } from '#contract/main/main-messages.ts';
import { possibleName } from './file-name.ts';
import type { ProtocolSession } from './protocol.ts';

/** Lets a browser save downloads into `folder`, each under a free name, and tells how each has ended. */
export async function receiveDownloads(
  browser: ProtocolSession,
  folder: string,
  tell: (ended: MainMessages['download-finished']) => void,
): Promise<void> {
  await mkdir(folder, { recursive: true });
  const begun = new Map<string, { name: string; address: string }>();
  browser.on('Browser.downloadWillBegin', ({ guid, suggestedFilename, url }) => begun.set(guid, { name: suggestedFilename, address: url }));
  browser.on('Browser.downloadProgress', async ({ guid, state }) => {
    const download = state === 'inProgress' ? undefined : begun.get(guid);
    if (!download) return;
    const { name, address } = download;
    begun.delete(guid);
    try {
      if (state !== 'completed') throw new Error('The browser has given it up.');
      tell({ address, path: await moveToFreeName(join(folder, guid), name) });
    } catch (error) {
      console.error(`The download "${name}" could not be saved:`, error);
      tell({ address, problem: (error as Error).message });
    }
  });
  // The browser's other way, a name of its own choice, overwrites older files.
  await browser.send('Browser.setDownloadBehavior', { behavior: 'allowAndName', downloadPath: folder, eventsEnabled: true });
}

/** Moves a file beside itself to `name`, or to `name (1)` and so on when that is taken. */
export async function moveToFreeName(file: string, name: string): Promise<string> {
  const { name: stem, ext } = parse(possibleName(basename(name)) || 'download');
  for (let count = 0; ; count++) {
    const target = join(file, '..', count ? `${stem} (${count})${ext}` : stem + ext);
    try {
      await placeAt(file, target);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'EEXIST') continue;
      throw error;
    }
    await rm(file);
    return target;
  }
}

/** Gives a whole file its name at once, unless the file system knows no links. */
async function placeAt(file: string, target: string): Promise<void> {
  try {
    await link(file, target);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') throw error;
    await copyFile(file, target, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE);
  }
}
