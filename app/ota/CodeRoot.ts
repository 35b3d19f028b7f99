import { EventEmitter } from 'node:events';
import { mkdirSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { isDir, isFile, linkDir, readJSON } from './disk.ts';
import { errorMessage, packLog } from './log.ts';
import { type Builtin, changeState, PACK_META_FILE, readBuiltin, revertActive } from './pack-store.ts';
import { type Installation, type ResolvedRoot, resolveRoot, shellRoot } from './resolve-root.ts';

export interface CodeRootSettings {
  profileFolder: string;
  isStoreBuild: boolean;
  /** Lets a checkout use packs. */
  allowsPacksUnpackaged?: boolean;
  /** A folder used in place of the pack store in the profile. */
  packsFolder?: string | undefined;
}

/** A new pack that has been started so often without showing a page hangs or crashes the process. */
const mostFailedStarts = 2;

/** The folder that pages and main-process modules come from: the shell's own, or a code pack. Emits `reverted`. */
export class CodeRoot extends EventEmitter implements Installation {
  readonly shellVersion: string;
  /** A release has a description; the build of a checkout has none. */
  readonly isPackaged: boolean;
  readonly builtin: Builtin;
  readonly dataDir: string;
  /** Why packs are off for this run; empty while they are on. */
  disabledReason = '';
  resolved: ResolvedRoot;
  private isPrepared = false;

  constructor(
    readonly appDir: string,
    private readonly settings: CodeRootSettings,
  ) {
    super();
    this.shellVersion = readShellVersion(appDir);
    this.isPackaged = isFile(join(appDir, PACK_META_FILE));
    this.builtin = readBuiltin(appDir, this.shellVersion);
    this.dataDir = settings.packsFolder || join(settings.profileFolder, this.isPackaged ? 'appcode' : 'appcode-dev');
    this.resolved = shellRoot(this);
  }

  get enabled(): boolean {
    return this.isPrepared && !this.disabledReason;
  }

  get root(): string {
    return this.resolved.root;
  }

  get isPack(): boolean {
    return this.resolved.source === 'ota';
  }

  /** Settles the root, once. Whatever goes wrong, the shell's own copy loads. */
  prepare(): string {
    if (this.isPrepared) return this.root;
    this.isPrepared = true;
    if (this.settings.isStoreBuild) this.disabledReason = 'mac app store build';
    else if (!this.isPackaged && !this.settings.allowsPacksUnpackaged) this.disabledReason = 'app is not packaged';
    if (this.disabledReason) {
      packLog('disabled:', this.disabledReason);
      return this.root;
    }
    try {
      mkdirSync(this.dataDir, { recursive: true });
      this.resolve();
      const starts = changeState(this.dataDir, this.shellVersion, ({ boot }) => (boot ? boot.starts++ : 0));
      if (starts >= mostFailedStarts) this.revertToFallback(`no page after ${starts} starts`);
    } catch (error) {
      console.error('[ota] prepare failed, loading shell copy:', errorMessage(error));
      this.disabledReason = `prepare failed: ${errorMessage(error)}`;
      this.resolved = shellRoot(this);
    }
    return this.root;
  }

  /** A program of `node/`. Where the pack's fails, it comes from the root that takes the pack's place, like the pages that go with it. */
  async requireModule<Module>(name: string): Promise<Module> {
    const fileIn = (root: string) => join(root, 'node', `${name}.js`);
    const load = (root: string) => import(/* @vite-ignore */ pathToFileURL(fileIn(root)).href);
    while (this.isPack && isFile(fileIn(this.root))) {
      try {
        const module = await load(this.root);
        packLog('main module', name, 'from pack');
        return module;
      } catch (error) {
        this.revertToFallback(`module ${name}: ${errorMessage(error)}`);
      }
    }
    return load(this.appDir);
  }

  /** The root has shown a page: it can start. */
  confirmStart(): void {
    if (this.isPack) changeState(this.dataDir, this.shellVersion, (state) => Object.assign(state, { boot: null }));
  }

  /** Gives up the active pack for good, and answers the new root. */
  revertToFallback(reason: string): string {
    console.error(`[ota] active pack failed (${reason}), reverting`);
    try {
      packLog('reverted', revertActive(this.dataDir, this.shellVersion).join(', '));
      this.resolve();
    } catch (error) {
      console.error('[ota] fallback failed, loading shell copy:', errorMessage(error));
      this.resolved = shellRoot(this);
    }
    this.emit('reverted');
    return this.root;
  }

  private resolve(): void {
    this.resolved = resolveRoot(this);
    if (this.isPack) this.addShellModulePath();
  }

  /** A pack lies in the profile, far from the shell's libraries, and ES modules know no search path: a link leads to them. */
  private addShellModulePath(): void {
    const libraries = createRequire(join(this.appDir, 'package.json')).resolve.paths('any')?.find(isDir);
    if (libraries) linkDir(join(this.root, 'node_modules'), libraries);
  }
}

export function readShellVersion(appDir: string): string {
  return (readJSON(join(appDir, 'package.json')) as { version?: string } | undefined)?.version ?? '0';
}
