/*
 * Starts the editor window: hands the signed-in user to the session, makes the main object global,
 * then opens the project that the address names.
 */
import { QZ_UserSession } from '../common/QZ_UserSession.ts';
import { shell } from '../common/shell.ts';
import { QZ_Main as EditorMain } from './main/QZ_Main.ts';
import { ServiceStore } from './store/ServiceStore.ts';

/** The window opens as `editor.html?project=<id>&company=<id>`. */
const given = new URLSearchParams(location.search);
const user = await shell.signedInUser();
if (user) QZ_UserSession.setUser(user as never);

const main = new EditorMain();
// Set before the load begins, because feature code reads `qz_main` as a global.
globalThis.qz_main = main;
await main.onLoadInterface(new ServiceStore(given.get('project') ?? '', given.get('company') ?? ''));

type Members = Partial<Omit<EditorMain, 'editorController' | 'onLoadInterface'>>;

declare global {
  interface QZ_Main extends Members {}
}
