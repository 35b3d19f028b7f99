import { onShared, shared, shell } from '#common/shell.ts';
import { doesServiceAnswer } from '#common/utils/network.ts';
import { forgetAsked } from '../asked-ahead.ts';
import type { QZ_Main } from '../QZ_Main.ts';

let lastCheck = 0;

/** Follows whether the service can be reached, and updates the page. */
export const networkOperations = {
  followNetwork(): void {
    const check = () => void this.checkNetwork();
    for (const type of ['online', 'offline']) addEventListener(type, check, { signal: this.lifetime });
    // The main process may find the service out of reach after the window has opened.
    const follow = () => shared.offline.prop === this.OFFLINE || this.setOffline(shared.offline.prop);
    onShared('offline', follow, this.lifetime);
    follow();
    if (this.OFFLINE || !navigator.onLine) check();
  },

  async checkNetwork(): Promise<void> {
    const check = ++lastCheck;
    const isOnline = await doesServiceAnswer();
    // An earlier check may answer later, and tells what no longer holds.
    if (check === lastCheck) this.applyNetworkState(isOnline);
  },

  applyNetworkState(online: boolean): void {
    if (online !== this.OFFLINE) return;
    // The other windows read the shared value.
    shell.setOffline(!online).catch(reportError);
    this.setOffline(!online);
  },

  /** Offline the list of workspaces gives way; open windows stay within reach. */
  setOffline(isOffline: boolean): void {
    this.OFFLINE = isOffline;
    this.redraw();
    if (isOffline) return;
    forgetAsked();
    this.workspaceHost.startLate();
    void this.dashboardController.fetchDashboardData();
    this.dashboardController.gallery?.open();
    if (!this.updates.autoUpdateBound) void this.checkVersion();
  },
} satisfies ThisType<QZ_Main>;
