import { FileController } from '../../common/files/FileController.ts';
import { QZ_UserSession } from '../../common/QZ_UserSession.ts';
import { shell } from '../../common/shell.ts';
import { checkWindowKey } from '../../common/window-key.ts';
import { ServiceStore } from '../store/ServiceStore.ts';
import type { QZ_Main as EditorMain } from './QZ_Main.ts';

/** Starts an editor window. It opens with `?project=<id>&company=<id>&publicid=<one-time key>`, or `?file=<path>` for a project of this machine. */
export async function boot(main: EditorMain): Promise<void> {
  const given = new URLSearchParams(location.search);
  const user = await shell.signedInUser();
  if (user) QZ_UserSession.setUser(user as never);

  globalThis.qz_main = main;
  const file = given.get('file');
  if (file === null) await main.onLoadInterface(new ServiceStore(given.get('project') ?? '', given.get('company') ?? '', checkWindowKey));
  else await openFile(main, file);
}

async function openFile(main: EditorMain, path: string): Promise<void> {
  qz_main.fileController = new FileController((store) => main.onLoadInterface(store));
  await qz_main.fileController.openWireFile(path);
  // The user has read why, or gave no password.
  if (!main.editorController.projectObj) await main.openDashboard();
}

type Members = Partial<Omit<EditorMain, 'editorController' | 'onLoadInterface'>>;

declare global {
  interface QZ_Main extends Members {}
}
