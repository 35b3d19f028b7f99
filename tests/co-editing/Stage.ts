import { join } from 'node:path';
import { type Browser, type BrowserContext, chromium, type Page } from 'playwright';
import { createServer, type ViteDevServer } from 'vite';
import { findBrowser } from '../../scripts/browser.mjs';
import { drawingData } from '../../scripts/drawing-data.mjs';
import { patience } from '../harness/patience.ts';
import type { Hands } from './window.ts';

const root = join(import.meta.dirname, '../..');

/** A browser in which pages of this folder run at the application's origin, straight from their sources. */
export class Stage {
  private constructor(
    private readonly vite: ViteDevServer,
    private readonly browser: Browser,
  ) {}

  static async build(): Promise<Stage> {
    const optimizeDeps = { entries: ['tests/co-editing/window.ts'] };
    const listen = { host: '127.0.0.1', port: 0, hmr: false, watch: null } as const;
    const cacheDir = join(root, '.cache', 'co-editing');
    const plugins = [drawingData()];
    const vite = await createServer({ root, cacheDir, configFile: false, logLevel: 'error', optimizeDeps, plugins, server: listen });
    await vite.listen();
    const names = `--host-resolver-rules=MAP app.localhost:80 ${new URL(vite.resolvedUrls?.local[0] ?? '').host}`;
    return new Stage(vite, await chromium.launch({ executablePath: findBrowser(), args: [names] }));
  }

  /** An editor window without a project, which will show its page "first", in a browser profile of its own or that of an earlier window. */
  async openWindow(given: { service: string; user: string; seed: string; drawingType?: string }, profile?: BrowserContext): Promise<Page> {
    const page = await (profile ?? (await this.browser.newContext())).newPage();
    page.context().setDefaultTimeout(patience);
    page.on('pageerror', (error) => console.error(`Window ${given.seed}:`, error));
    await page.goto(`http://app.localhost/tests/co-editing/window.html?${new URLSearchParams(given)}#/page/first`);
    await page.waitForFunction(() => 'hands' in globalThis, null);
    return page;
  }

  async close(): Promise<void> {
    await this.browser.close();
    await this.vite.close();
  }
}

declare global {
  /** Of the window that a test reaches by `page.evaluate()`. */
  var hands: Hands;
}
