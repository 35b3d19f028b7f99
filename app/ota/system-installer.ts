import { spawn } from 'node:child_process';
import { once } from 'node:events';

/** How a macOS application is updated: it downloads, checks the code signature and stages. */
export interface UpdateFramework {
  setFeedURL(url: string): void;
  /** Throws in a build that is not signed. */
  checkForUpdates(): void;
  quitAndInstall(): void;
  on(event: 'update-downloaded' | 'error', listener: (error?: Error) => void): unknown;
}

/** What only macOS and Windows can do. */
export interface SystemInstaller {
  /** Only in a macOS application. */
  framework?: UpdateFramework | undefined;
  /** Resolves once the program runs; it outlives the application. */
  startDetached(program: string, options: string[]): Promise<void>;
}

export const systemInstaller: SystemInstaller = {
  async startDetached(program, options) {
    const child = spawn(program, options, { detached: true, stdio: 'ignore' });
    await once(child, 'spawn');
    child.unref();
  },
};
