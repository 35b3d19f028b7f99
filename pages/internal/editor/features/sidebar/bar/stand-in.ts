import { readStored, writeStored } from '#common/utils/storage.ts';
import type { MemberLink } from '#contract/member-links.ts';
import { openLaunchFile } from '#subjects/files/file-windows.ts';
import { EditorNotices } from '#subjects/notices/EditorNotices.ts';
import type { SharingAlerts } from '#subjects/notices/SharingAlerts.ts';
import { offerInvitations } from '#subjects/sharing/own-invitations.ts';
import { type UpdateNews, UpdateWatcher } from '#subjects/updates/updates.ts';
import { followLaunchLinks } from '#subjects/workspaces/launch-links.ts';
import type { DerezBarController } from './DerezBarController.ts';

const newsKey = 'qzWSUpdates';

/** The workspace window takes the files and links that the system hands over, and asks about an update: once, not on every project. */
export function standInForDashboard(bar: DerezBarController, alerts: SharingAlerts): void {
  qz_main.checkAppOpenedFromWire = openLaunchFile;
  void openLaunchFile();
  const open = async (link: MemberLink) => qz_main.sidebarController?.openLink(link);
  followLaunchLinks(open, () => bar.logout(), bar.editor.lifetime);
  offerInvitations(EditorNotices.ofWindow(bar.editor.lifetime), alerts, open, bar.editor.lifetime);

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
