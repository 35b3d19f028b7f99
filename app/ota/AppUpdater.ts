/*
 * Looks for a newer application in the update feed, downloads it and installs it when asked. The
 * state leads from "idle" over "checking", "available" and "downloading" to "downloaded"; a
 * failure leads to "error", from where the next check starts again. On Windows this class
 * downloads and verifies the installer itself, while on macOS a framework does the download and
 * reports by events. Each change goes through `setState`, which also informs the host and runs the
 * watchdog. `quitAndInstall` falls back to the pack updater while no application is ready.
 */
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import {
  type FeedEntry,
  feedKeys,
  findFeedEntry,
  type InstallAnswer,
  installerAddress,
  type Release,
  type UpdateFeed,
  type UpdateState,
  workIsOpen,
} from '#contract/main/updates.ts';
import { isNewerVersion } from '#contract/versions.ts';
import { digestOfFile, rmrf } from './disk.ts';
import { download, readFirst } from './http.ts';
import { errorMessage, updaterLog } from './log.ts';
import { verifySignature } from './ota-core.ts';
import type { PackUpdater } from './PackUpdater.ts';
import type { SystemInstaller } from './system-installer.ts';
import type { UpdateHost } from './UpdateHost.ts';

export interface AppUpdaterSettings {
  release: Release;
  /** False in a checkout, and where a store brings the updates. */
  mayUpdate: boolean;
  system: SystemInstaller;
  publicKey?: string;
}

const feedTimeout = 15_000;
/**
 * 35 minutes in milliseconds, counted from the start of a download.
 */
const watchdogTime = 35 * 60_000;
const checkInterval = 4 * 60 * 60_000;

/** Replaces the whole application on macOS and Windows when the feed names a newer version. */
export class AppUpdater {
  private state: UpdateState;
  private watchdog: NodeJS.Timeout | undefined;
  /**
   * Set only once the checksum has matched, and read by `quitAndInstall`.
   */
  private installer = '';

  constructor(
    private readonly packs: Pick<PackUpdater, 'isRestartReady' | 'readyState' | 'relaunch'>,
    private readonly host: UpdateHost,
    private readonly settings: AppUpdaterSettings,
  ) {
    const { platform, version: currentVersion } = settings.release;
    const supported = settings.mayUpdate && (platform === 'darwin' || platform === 'win32');
    this.state = { status: supported ? 'idle' : 'unsupported', version: null, progress: 0, error: null, supported, currentVersion };
    // The macOS download ends here and not in `downloadMac`, which has returned long before.
    settings.system.framework?.on('update-downloaded', () => this.setState({ status: 'downloaded', progress: 100 }));
    settings.system.framework?.on('error', (error) => this.fail(error));
  }

  start(): void {
    // An empty patch changes nothing, but gives the host the first state, also where updates are
    // unsupported.
    this.setState({});
    if (!this.state.supported) return;
    // What has brought this version. Where that still runs, the next start removes it.
    rm(installerOf(this.settings.release.version), { force: true }).catch(() => {});
    void this.checkForUpdates();
    // Without `unref` the interval would keep the process alive.
    setInterval(() => this.checkForUpdates(), checkInterval).unref();
  }

  /** A ready application wins over a ready pack: it carries the same code. */
  mergedState(): UpdateState {
    // A copy, so that callers cannot change the state from outside.
    return this.state.status !== 'downloaded' && this.packs.isRestartReady() ? this.packs.readyState() : { ...this.state };
  }

  async checkForUpdates(): Promise<UpdateState> {
    // Keeps two checks from running at once. It also means that while a downloaded version waits,
    // no newer one is looked for.
    if (this.state.status !== 'idle' && this.state.status !== 'error') return { ...this.state };
    const { release } = this.settings;
    this.setState({ status: 'checking', error: null });
    try {
      const entry = findFeedEntry(await this.readFeed(), release);
      if (!entry) throw new Error(`no feed entry for ${feedKeys(release).join(' / ')}`);
      if (isNewerVersion(entry.version, release.version)) {
        this.setState({ status: 'available', version: entry.version, progress: 0 });
        await (release.platform === 'darwin' ? this.downloadMac(entry) : this.downloadWindows(entry));
      } else {
        // Back to "idle", or the guard at the top would turn away every later check.
        this.setState({ status: 'idle', version: entry.version });
      }
    } catch (error) {
      this.fail(error);
    }
    return { ...this.state };
  }

  async quitAndInstall(): Promise<InstallAnswer> {
    // With no application ready, the restart is left to the packs, and so is the answer.
    if (this.state.status !== 'downloaded') return this.packs.relaunch();
    const { release, system } = this.settings;
    if (release.platform !== 'darwin' && release.platform !== 'win32') return { started: false, error: 'unsupported platform' };
    // An installer that runs would not wait for the user to save.
    if (!(await this.host.closeWork())) return { started: false, error: workIsOpen };
    try {
      if (release.platform === 'darwin') {
        system.framework?.quitAndInstall();
      } else {
        await system.startDetached(this.installer, ['/S', '--force-run']);
        // Comes after the installer has started: if that fails, the application keeps running and
        // the page gets the error.
        this.host.quit();
      }
      return { started: true };
    } catch (error) {
      // Leaves "downloaded", so the next check may fetch the installer again.
      this.fail(error);
      return { started: false, error: errorMessage(error) };
    }
  }

  private async readFeed(): Promise<UpdateFeed> {
    const logFailure = (url: string, error: unknown) => updaterLog('feed', url, 'failed -', errorMessage(error));
    // The addresses are tried in order. A body that does not parse counts as a failure like an
    // unreachable address: it is logged, and the next one gets its turn.
    const feed = await readFirst(this.settings.release.feeds, feedTimeout, (body) => JSON.parse(String(body)), logFailure);
    if (!feed) throw new Error('update feed unreachable');
    return feed;
  }

  private downloadMac({ update }: FeedEntry): void {
    const { framework } = this.settings.system;
    // Errors thrown here end in the `catch` of `checkForUpdates` and become the state's error.
    if (!update?.startsWith('http')) throw new Error('the feed entry has no release address for the update framework');
    if (!framework) throw new Error('this build has no update framework');
    framework.setFeedURL(update);
    // Set before the framework starts, so that an event it sends at once is not overwritten by
    // "downloading".
    this.setState({ status: 'downloading', progress: 0 });
    framework.checkForUpdates();
  }

  private async downloadWindows(entry: FeedEntry): Promise<void> {
    // An entry without a checksum is treated like one with a wrong checksum, before anything is
    // downloaded.
    if (!entry.sha512) throw new Error('installer checksum mismatch');
    // An attacker who can change the feed could change the checksum with it.
    const verdict = verifySignature(entry, this.settings.publicKey);
    if (!verdict.ok) throw new Error(`feed entry rejected: ${verdict.error}`);
    // An address made for the installer comes first. `update` serves only if it ends in .exe, in
    // whatever case, since the same field can hold the address for the macOS framework. Failing
    // both, the address is derived from the release.
    const url = entry.installer || (entry.update && /\.exe$/i.test(entry.update) ? entry.update : installerAddress(this.settings.release));
    const file = installerOf(entry.version);
    this.setState({ status: 'downloading', progress: 0 });
    try {
      await download(url, file, (progress) => this.setState({ progress }));
      const digest = await digestOfFile(file, 'sha512');
      // The feed may give the digest as base64 or as hex; hex must be in lower case, as `toString`
      // writes it.
      if (![digest.toString('base64'), digest.toString('hex')].includes(entry.sha512)) throw new Error('installer checksum mismatch');
    } catch (error) {
      // Whether the download broke off or the digest differs, no partial or wrong file stays
      // behind.
      rmrf(file);
      throw error;
    }
    // Has to precede "downloaded", the state in which `quitAndInstall` uses this path.
    this.installer = file;
    this.setState({ status: 'downloaded', progress: 100 });
  }

  private fail(error: unknown): void {
    this.setState({ status: 'error', error: errorMessage(error) });
  }

  private setState(patch: Partial<UpdateState>): void {
    // A new object each time, so states handed out earlier do not change afterwards.
    this.state = { ...this.state, ...patch };
    // Patches with progress alone leave the watchdog as it is: a download that keeps moving but
    // takes more than 35 minutes still fails.
    if (patch.status) this.armWatchdog(patch.status);
    updaterLog('state', this.state.status, this.state.version, this.state.error);
    this.host.share('qzautoupdate', this.state);
    this.host.tell('qz-autoupdate-status', this.state);
  }

  private armWatchdog(status: UpdateState['status']): void {
    // Whichever status comes next ends the old timer, so a finished download cannot fail later.
    clearTimeout(this.watchdog);
    if (status === 'downloading') this.watchdog = setTimeout(() => this.fail('update download did not finish'), watchdogTime).unref();
  }
}

/** The file in which the installer of a version waits until the user agrees to restart. */
const installerOf = (version: string) => join(tmpdir(), `Quazel-Desktop-${version.replace(/[^\w.-]/g, '_')}.exe`);
