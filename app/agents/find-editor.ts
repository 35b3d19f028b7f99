import { setTimeout as wait } from 'node:timers/promises';
import type { AppWindow } from '../shell/app-window.ts';
import type { Shell } from '../shell/shell.ts';

/** A window that shows a question of the browser answers nothing. */
const patience = 10_000;

type Windows = Pick<Shell, 'windows'>;

/** The first window in which the user edits a whiteboard. */
export const findEditorWindow = (shell: Windows): Promise<AppWindow | undefined> =>
  findWindow(shell, 'qz_main.IDEAMODE', '[MCP] Found Mindcove editor in window id=');

/** The first window in which the user edits a wireframe. */
export const findLatticoEditorWindow = (shell: Windows): Promise<AppWindow | undefined> =>
  findWindow(shell, '!qz_main.IDEAMODE', '[LT-MCP] Found Lattico editor in window id=');

async function findWindow({ windows }: Windows, isOfKind: string, found: string): Promise<AppWindow | undefined> {
  const probe = `Boolean(qz_main.editorController.EDITOR === true && ${isOfKind})`;
  for (const window of windows) {
    if (window.isClosed || window.isHidden) continue;
    const fits = await Promise.race([window.evaluate(probe), wait(patience, false, { ref: false })]).catch(() => false);
    if (fits !== true) continue;
    console.log(`${found}${window.id}`);
    return window;
  }
  return undefined;
}
