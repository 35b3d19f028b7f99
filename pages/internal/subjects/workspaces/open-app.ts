import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { shell } from '#common/shell.ts';
import { mintKey } from '../account/window-key.ts';

/** Opens a project of a companion application in the user's browser, with a one-time key. */
export async function openApp(project: QZ_Project): Promise<void> {
  // Its address has the key.
  qz_main.PUBLICID = await mintKey();
  await shell.openInSystemBrowser(project.appURL);
}
