import { readStored, writeStored } from '#common/utils/storage.ts';
import { openLaunchFile } from '#subjects/files/file-windows.ts';
import { type UpdateNews, UpdateWatcher } from '#subjects/updates/updates.ts';
import type { DerezBarController } from './DerezBarController.ts';

const newsKey = 'qzWSUpdates';

/** The workspace window takes the files that the system hands over, and asks about an update: once, not on every board. */
export function standInForDashboard(bar: DerezBarController): void {
  qz_main.checkAppOpenedFromWire = openLaunchFile;
  void openLaunchFile();

  const watcher = new UpdateWatcher(bar.editor.lifetime);
  const { updates, lifetime, installDesktopUpdate } = watcher;
  Object.assign(updates, readStored<Partial<UpdateNews>>(newsKey, 'sessionStorage'));
  const keep = () => writeStored(newsKey, { updateReadyShown: updates.updateReadyShown, warnedOf: updates.warnedOf }, 'sessionStorage');
  addEventListener('pagehide', keep, { signal: lifetime });
  // The restart closes the other windows with their questions, but not this one.
  watcher.installDesktopUpdate = async () => {
    if (await bar.editor.mayLeave()) await installDesktopUpdate.call(watcher);
  };
  void watcher.checkVersion();
}
