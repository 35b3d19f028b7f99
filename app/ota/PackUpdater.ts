import { join } from 'node:path';
import { type InstallAnswer, type PackState, type PackSummary, type UpdateState, workIsOpen } from '#contract/main/updates.ts';
import { compareVersions } from '#contract/versions.ts';
import type { CodeRoot } from './CodeRoot.ts';
import { copyDirAsync } from './disk.ts';
import { readFirst } from './http.ts';
import { FaultyPack, installPack } from './install-pack.ts';
import { errorMessage, packLog } from './log.ts';
import { type Manifest, type PackKind, verifyManifest } from './ota-core.ts';
import {
  changeState,
  fillFolder,
  garbageCollect,
  installedPackFolder,
  type PackVersions,
  packIsComplete,
  readState,
  type StoreState,
  shellImagesDirName,
} from './pack-store.ts';
import { hasImages } from './resolve-root.ts';
import type { UpdateHost } from './UpdateHost.ts';

export interface PackSettings {
  /** All serve the same files; they are tried in order. */
  packHosts: string[];
  /** Milliseconds before the first check, as the environment gives them. */
  packCheckDelay?: string | undefined;
  publicKey?: string;
}

const manifestTimeout = 15_000;
const checkInterval = 60 * 60_000;

/** Keeps the code packs current in the background, and says when one waits for a restart. */
export class PackUpdater {
  private isInitialized = false;
  private restartReady = false;
  /** The version of a build that has taken the place of this one, which goes on until its user restarts it. */
  private newerBuild: string | undefined;
  private check: Promise<void> | undefined;
  private progress = 0;
  private lastError: string | null = null;
  /** This process goes on reading them, even after they were given up. */
  private readonly running: PackVersions;

  constructor(
    private readonly code: CodeRoot,
    private readonly host: UpdateHost,
    private readonly settings: PackSettings,
  ) {
    this.running = { code: code.resolved.codeVersion, images: code.resolved.imagesVersion };
  }

  initOta(): void {
    if (this.isInitialized) return;
    this.isInitialized = true;
    this.publishGlobal();
    if (!this.code.enabled) {
      packLog('not initialised:', this.code.disabledReason);
      return;
    }
    this.code.on('reverted', () => this.publishGlobal());
    const delay = Number.parseInt(this.settings.packCheckDelay ?? '', 10);
    const begin = () => {
      void this.checkForUpdates();
      setInterval(() => this.checkForUpdates(), checkInterval).unref();
    };
    setTimeout(begin, Number.isNaN(delay) ? 12_000 : delay).unref();
  }

  isRestartReady(): boolean {
    return this.restartReady;
  }

  getState(): PackState {
    const { root: _root, ...summary } = this.summary();
    const pending = summary.enabled ? this.stored().pending : { code: null, images: null };
    const codeVersion = summary.enabled ? summary.codeVersion : summary.shellVersion;
    return { ...summary, codeVersion, checking: !!this.check, pending, progress: this.progress, error: this.lastError };
  }

  /** The waiting pack, in the words of the application's updater: the dashboard has one question for both. */
  readyState(): UpdateState {
    const { pending, codeVersion: currentVersion } = this.getState();
    const version = this.newerBuild ?? pending.code ?? currentVersion;
    return { status: 'downloaded', supported: true, ota: true, version, currentVersion, progress: 100, error: null };
  }

  /** Somebody has started the application again, which was built anew meanwhile: only a restart brings that. */
  noteNewerBuild(version: string | undefined): void {
    if (compareVersions(version, this.code.shellVersion) <= 0) return;
    this.newerBuild = version;
    this.announceRestart();
  }

  /** Never fails: the state tells what went wrong. Whoever asks during a check gets the result of that one. */
  async checkForUpdates(): Promise<PackState> {
    if (this.code.enabled) this.check ??= this.runCheck();
    await this.check;
    return this.getState();
  }

  async relaunch(): Promise<InstallAnswer> {
    if (!this.restartReady) return { started: false, error: 'no update is ready' };
    if (!(await this.host.closeWork())) return { started: false, error: workIsOpen };
    this.host.relaunch();
    return { started: true };
  }

  /** Only a host that does not answer gives way to the next: a bad signature is no network problem. */
  async fetchManifest(kind: PackKind): Promise<Manifest> {
    const urls = this.settings.packHosts.map((base) => `${base}/${kind}/manifest.json`);
    const text = await readFirst(urls, manifestTimeout, String, (url, error) => packLog('manifest', url, 'failed -', errorMessage(error)));
    if (text === undefined) throw new Error(`${kind} manifest unreachable`);
    const manifest: Manifest = parseManifest(kind, text);
    const verdict = verifyManifest(manifest, this.settings.publicKey);
    if (!verdict.ok) throw new Error(`${kind} manifest rejected: ${verdict.error}`);
    if (manifest.kind !== kind) throw new Error(`${kind} manifest rejected: kind is ${manifest.kind}`);
    return manifest;
  }

  /** Gives packs that show the shell's own images a folder in the store to link to. */
  async ensureShellImages(): Promise<void> {
    const { appDir, dataDir, shellVersion, isPackaged } = this.code;
    const target = installedPackFolder(dataDir, 'images', shellImagesDirName(shellVersion));
    if (!isPackaged || packIsComplete(target)) return;
    packLog('copying shell images to', target);
    const count = await fillFolder(target, (folder) => copyDirAsync(join(appDir, 'images'), folder, ['library']));
    packLog('shell images copied:', count, 'files');
  }

  private async runCheck(): Promise<void> {
    [this.progress, this.lastError] = [0, null];
    const isInstalled = await this.installNewerCode().catch((error) => {
      this.lastError = errorMessage(error);
      packLog('check failed:', this.lastError);
    });
    this.check = undefined;
    if (isInstalled) this.announceRestart();
    else this.host.tell('qz-ota-status', this.getState());
  }

  private async installNewerCode(): Promise<boolean> {
    const { dataDir, shellVersion } = this.code;
    garbageCollect(dataDir, shellVersion, packLog, this.running);
    const manifest = await this.fetchManifest('code');
    this.change((state) => Object.assign(state, { lastCheck: Date.now() }));
    if (!this.isWanted(manifest)) return false;
    await this.ensureShellImages();
    const images = await this.installImages(manifest.images ?? '');
    await this.install(manifest);
    this.change((state) => Object.assign(state, { pending: { code: manifest.version, images } }));
    return true;
  }

  private isWanted({ version, minShell }: Manifest): boolean {
    const { pending, bad } = this.stored();
    const isNewer = compareVersions(version, pending.code ?? this.code.resolved.codeVersion) > 0;
    return isNewer && !bad.code.includes(version) && compareVersions(minShell, this.code.shellVersion) <= 0;
  }

  /** Answers the version as the store names it. */
  private async installImages(version: string): Promise<string | null> {
    if (version === this.code.builtin.images.version) return null;
    if (this.stored().bad.images.includes(version)) throw new Error(`images ${version} have failed before`);
    if (hasImages(this.code, version)) return version;
    const manifest = await this.fetchManifest('images');
    if (manifest.version !== version) throw new Error(`the code needs images ${version}, but ${manifest.version} are published`);
    await this.install(manifest);
    return version;
  }

  private async install(manifest: Manifest): Promise<void> {
    try {
      await installPack(this.code.dataDir, manifest, (percent) => {
        this.progress = percent;
        this.host.tell('qz-ota-status', this.getState());
      });
    } catch (error) {
      if (error instanceof FaultyPack) this.change(({ bad }) => bad[manifest.kind].push(manifest.version));
      throw error;
    }
  }

  private announceRestart(): void {
    this.restartReady = true;
    this.publishGlobal();
    this.host.tell('qz-ota-status', this.getState());
    this.host.tell('qz-autoupdate-status', { ...this.readyState(), reason: null });
  }

  private publishGlobal(): void {
    this.host.share('qzota', this.summary());
  }

  private summary(): PackSummary {
    const { enabled, disabledReason: reason, shellVersion, resolved } = this.code;
    return { enabled, reason, shellVersion, ...resolved, restartReady: this.restartReady };
  }

  private stored(): StoreState {
    return readState(this.code.dataDir, this.code.shellVersion);
  }

  private change(change: (state: StoreState) => unknown): void {
    changeState(this.code.dataDir, this.code.shellVersion, change);
  }
}

function parseManifest(kind: PackKind, text: string): Manifest {
  try {
    return JSON.parse(text);
  } catch {
    throw new Error(`${kind} manifest rejected: it is not JSON`);
  }
}
