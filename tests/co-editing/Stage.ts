import type { Browser, BrowserContext, Page } from 'playwright';
import { buildPage, openBuilt } from '../../scripts/open-built.mjs';
import { patience } from '../harness/patience.ts';
import type { Hands } from './window.ts';

const page = 'tests/co-editing/window.html';

/** Every window loads most kinds. */
const kinds = /pages.internal.editor.components.(?!.*catalogue)/;

/** A browser in which pages of this folder run at the application's origin. */
export class Stage {
  private firstPage: Promise<string> | undefined;

  private constructor(
    private readonly browser: Browser,
    readonly close: () => Promise<void>,
  ) {}

  static async build(): Promise<Stage> {
    const { browser, close } = await openBuilt(page, await buildForAll());
    return new Stage(browser, close);
  }

  /** A page with some kinds, as a window writes it. */
  textOfFirstPage(): Promise<string> {
    this.firstPage ??= this.writeFirstPage();
    return this.firstPage;
  }

  private async writeFirstPage(): Promise<string> {
    const window = await this.openWindow({ service: '', user: '{}', seed: '0' });
    const text = await window.evaluate(() => hands.firstPage);
    await window.context().close();
    return text;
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

/** All test files of a run share one build of the page. A benchmark, which has no test runner, builds its own. */
async function buildForAll(): Promise<string | undefined> {
  if (!process.env.VITEST) return undefined;
  const { madeOnce } = await import('../harness/made-once.ts');
  return madeOnce('co-editing', (folder) => buildPage(page, folder, kinds));
}

declare global {
  /** The functions of the window that a test calls by `page.evaluate()`. */
  var hands: Hands;
}
