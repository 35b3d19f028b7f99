import type { Browser, BrowserContext, Page } from 'playwright';
import { buildPage, openBuilt } from '../../scripts/open-built.mjs';
import { madeOnce } from '../harness/made-once.ts';
import { patience } from '../harness/patience.ts';
import type { Hands } from './window.ts';

const page = 'tests/co-editing/window.html';

/** A browser in which pages of this folder run at the application's origin. */
export class Stage {
  private constructor(
    private readonly browser: Browser,
    readonly close: () => Promise<void>,
  ) {}

  static async build(): Promise<Stage> {
    const built = await madeOnce('co-editing', (folder) => buildPage(page, folder));
    const { browser, close } = await openBuilt(page, built);
    return new Stage(browser, close);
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
}

declare global {
  /** Of the window that a test reaches by `page.evaluate()`. */
  var hands: Hands;
}
