import { execFile, spawn, spawnSync } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { mkdtempSync, readdirSync, renameSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { rmrf } from './disk.ts';
import { download, httpGet } from './http.ts';
import type { UpdateFramework } from './system-installer.ts';

/**
 * Updates a macOS application with the system's own programs. The release address answers `{ "url" }`, a zip of the new application,
 * which is taken only when it meets what the running one's signature requires: the same identifier, signed by the same team.
 */
export class MacUpdates extends EventEmitter implements UpdateFramework {
  private releaseAddress = '';
  /** The application that was downloaded and checked. */
  private staged = '';

  /** `bundle` is the running application's ".app" folder. */
  constructor(
    private readonly bundle: string,
    private readonly quit: () => void,
  ) {
    super();
  }

  setFeedURL(url: string): void {
    this.releaseAddress = url;
  }

  checkForUpdates(): void {
    const { stdout } = spawnSync('codesign', ['--display', '--requirements', '-', this.bundle], { encoding: 'utf8' });
    const requirement = /^(?:# )?designated => (.*\banchor\b.*)$/m.exec(stdout ?? '')?.[1];
    if (!requirement) throw new Error('this build is not signed');
    this.stage(requirement).then(
      () => this.emit('update-downloaded'),
      (error) => this.emit('error', error),
    );
  }

  quitAndInstall(): void {
    const folder = dirname(this.staged);
    const former = join(folder, 'former');
    renameSync(this.bundle, former);
    try {
      renameSync(this.staged, this.bundle);
    } catch (error) {
      renameSync(former, this.bundle);
      throw error;
    }
    // The new application finds the profile free only when this one has ended.
    const script = 'while kill -0 "$1" 2>/dev/null; do sleep 0.2; done; rm -rf "$2"; open "$3"';
    spawn('/bin/sh', ['-c', script, 'restart', String(process.pid), folder, this.bundle], { detached: true, stdio: 'ignore' }).unref();
    this.quit();
  }

  /** Unpacks the update beside the application, so that changing places is a rename. */
  private async stage(requirement: string): Promise<void> {
    const [parent, prefix] = [dirname(this.bundle), `.${basename(this.bundle)}-update-`];
    for (const name of readdirSync(parent)) if (name.startsWith(prefix)) rmrf(join(parent, name));
    const { url } = JSON.parse(String(await httpGet(this.releaseAddress, 15_000)));
    if (typeof url !== 'string') throw new Error('the release names no application');
    const folder = mkdtempSync(join(parent, prefix));
    try {
      const zip = await download(url, join(folder, 'release.zip'), () => {});
      await run('ditto', ['-x', '-k', zip, folder]);
      rmrf(zip);
      const found = readdirSync(folder, { withFileTypes: true }).find((entry) => entry.isDirectory() && entry.name.endsWith('.app'));
      if (!found) throw new Error('the release holds no application');
      await run('codesign', ['--verify', '--deep', '--strict', `-R=${requirement}`, join(folder, found.name)]);
      this.staged = join(folder, found.name);
    } catch (error) {
      rmrf(folder);
      throw error;
    }
  }
}

const run = promisify(execFile);
