import { onMessage, shared, shell } from '#common/shell.ts';
import { closeDialogs } from '#common/widgets/dialog.ts';
import { withOperations } from '#common/with-operations.ts';
import { findFeedEntry, installerAddress, type UpdateFeed, type UpdateState, workIsOpen } from '#contract/main/updates.ts';
import { isNewerVersion } from '#contract/versions.ts';
import type { UpdatePrompt } from './UpdatePrompt.ts';

/** The record of what the page has told the user about updates so far. */
export class UpdateNews {
  autoUpdateBound = false;
  updateReadyShown = false;
  /** The version that the user was last warned of: a failing updater reports again every few hours. */
  warnedOf = '';
  prompt?: UpdatePrompt;
}

/** Tells the user of a newer version. */
export const updateNoticeOperations = {
  isNewerVersion,

  async checkVersion(): Promise<void> {
    if (this.OFFLINE || new URLSearchParams(location.search).get('accountframe')) return;
    if (!this.updates.autoUpdateBound) onMessage('qz-autoupdate-status', (state) => this.applyAutoUpdateState(state), this.lifetime);
    this.updates.autoUpdateBound = true;
    await this.applyAutoUpdateState(await shell['qz-autoupdate-state']().catch(() => undefined));
  },

  /** Shows an update that is ready. If no updater runs, or it has failed, the page reads the feed itself. */
  async applyAutoUpdateState(state?: UpdateState): Promise<void> {
    if (state?.status === 'downloaded') await this.showUpdateReady(state.version ?? '', state.currentVersion);
    else if (!state || !['checking', 'available', 'downloading', 'idle'].includes(state.status)) await this.readUpdateFeed(0);
  },

  async showUpdateReady(newVersion: string, currentVersion: string): Promise<void> {
    if (this.updates.updateReadyShown) return;
    this.updates.updateReadyShown = true;
    if (await this.workspaceHost?.notifyUpdate()) return;
    const installed = currentVersion || shared.release.version;
    const { UpdatePrompt } = await import('./UpdatePrompt.ts');
    closeDialogs();
    this.updates.prompt = new UpdatePrompt(this, 'ready', installed, newVersion);
  },

  async installDesktopUpdate(): Promise<void> {
    this.updates.prompt?.show('restarting');
    const answer = await shell['qz-autoupdate-install']().catch(() => undefined);
    if (answer?.started) return;
    if (answer?.error === workIsOpen) this.updates.prompt?.show('postponed');
    else this.abandonAutoInstall();
  },

  abandonAutoInstall(): void {
    if (this.updates.prompt) this.updates.prompt.show('failed');
    else void this.openDesktopUpdate();
  },

  /** Somebody who is merely offline is never told that the application is outdated. */
  async readUpdateFeed(index: number): Promise<void> {
    const address = shared.release.feeds[index];
    if (!address) return console.info('Update check: update feed unreachable, skipping the version warning');
    let feed: UpdateFeed;
    try {
      const response = await fetch(address, { cache: 'no-store', signal: AbortSignal.timeout(15_000) });
      if (!response.ok) throw new Error(`${response.status} ${response.statusText}`.trim());
      feed = await response.json();
    } catch (error) {
      console.info(`Update check: ${address} failed (${(error as Error).message})`);
      return this.readUpdateFeed(index + 1);
    }
    await this.applyUpdateFeed(feed).catch((error) => console.info(`Update check: could not read ${address} - ${error.message}`));
  },

  async applyUpdateFeed(feed: UpdateFeed): Promise<void> {
    const { release } = shared;
    const latest = findFeedEntry(feed, release)?.version ?? '';
    if (!isNewerVersion(latest, release.version) || this.updates.warnedOf === latest || this.updates.prompt?.isOpen) return;
    this.updates.warnedOf = latest;
    if (await this.workspaceHost?.notifyUpdate()) return;
    const { UpdatePrompt } = await import('./UpdatePrompt.ts');
    new UpdatePrompt(this, 'outdated', release.version, latest);
  },

  async openDesktopUpdate(): Promise<void> {
    await shell.openInSystemBrowser(installerAddress(shared.release));
  },
} satisfies ThisType<UpdateWatcher>;

class WatcherState {
  readonly OFFLINE: boolean = false;
  readonly updates = new UpdateNews();
  /** The dashboard asks nothing while the workspace window does. */
  readonly workspaceHost?: { notifyUpdate(): Promise<boolean> };

  constructor(readonly lifetime: AbortSignal) {}
}

/** Watches for updates in the workspace window. The dashboard has the same operations on its main object. */
export class UpdateWatcher extends withOperations(WatcherState, updateNoticeOperations) {}
