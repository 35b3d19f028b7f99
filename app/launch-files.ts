import { access } from 'node:fs/promises';
import type { Shell } from './shell/shell.ts';

const waiting: string[] = [];

/** Hands a project file to the dashboard as soon as it has opened the ones before. */
export async function openLaunchFile(shell: Shell, path: string): Promise<void> {
  const exists = await access(path).then(
    () => true,
    () => false,
  );
  if (!exists) {
    console.error(`There is no file ${path}.`);
    await shell.dialogs.showMessageBox(shell.mainWindow, { type: 'error', message: 'This file does not exist', detail: path });
    return;
  }
  shell.dialogs.chosenPaths.add(path);
  waiting.push(path);
  if (!shell.bridge.values.wireFilePath.path) offerNextLaunchFile(shell);
}

export function offerNextLaunchFile(shell: Shell): void {
  const path = waiting.shift() ?? null;
  shell.bridge.share('wireFilePath', { path });
  if (!path) return;
  // A dashboard that opens later looks for the file by itself.
  const isTold = shell.runInMainWindow('globalThis.qz_main?.checkAppOpenedFromWire?.()');
  if (!isTold) void shell.showMainWindow();
}
