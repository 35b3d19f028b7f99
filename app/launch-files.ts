import { access } from 'node:fs/promises';
import { readMemberLink } from '#contract/member-links.ts';
import type { Shell } from './shell/shell.ts';

const waiting: string[] = [];

/** Hands a project file to the dashboard as soon as it has opened the ones before; a link at once. */
export async function handOverLaunchFile(shell: Shell, path: string): Promise<void> {
  if (readMemberLink(path)) {
    shell.bridge.share('launchLink', { address: path });
    return shell.showMainWindow();
  }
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
