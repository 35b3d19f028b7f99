import { join } from 'node:path';
import type { Browser, BrowserContext, Page } from 'playwright';
import { buildPage, openBuilt } from '../../scripts/open-built.mjs';
import { patience } from '../harness/patience.ts';
import { slowDown } from '../harness/slow-line.mjs';
import type { Hands } from './window.ts';

const page = 'tests/co-editing/window.html';

/** Every window loads most kinds. */
const kinds = /pages.internal.editor.components.(?!.*catalogue)/;

/** How many windows wait for the next test at the most: most tests have as many people. All take memory. */
const most = 3;

if (process.env.QZ_SLOW) slowDown();

/** A browser in which pages of this folder run at the application's origin. */
export class Stage {
  private static shared: Promise<Stage> | undefined;
  private firstPage: Promise<string> | undefined;
  private readonly waiting: Page[] = [];

  private constructor(
    private readonly browser: Browser,
    readonly close: () => Promise<void>,
  ) {}

  /** For a benchmark, which closes it. */
  static async build(built?: string): Promise<Stage> {
    const { browser, close } = await openBuilt(page, built);
    return new Stage(browser, close);
  }

  /** For tests: all files that run in this process have the same, which ends with it, and all of a run share one build of the page. */
  static share(): Promise<Stage> {
    Stage.shared ??= import('../harness/made-once.ts')
      .then(({ madeOnce }) => madeOnce('co-editing', (folder) => buildPage(page, folder, kinds)))
      .then(Stage.build);
    return Stage.shared;
  }

  /** A page with some kinds, as a window writes it. */
  textOfFirstPage(): Promise<string> {
    this.firstPage ??= this.writeFirstPage();
    return this.firstPage;
  }

  private async writeFirstPage(): Promise<string> {
    const window = await this.openWindow({ service: '', user: '{}', seed: '0' });
    const text = await window.evaluate(() => hands.firstPage);
    await this.closeWindow(window);
    return text;
  }

  /** An editor window without a project, which will show its page "first", in a browser profile of its own or that of an earlier window. */
  async openWindow(given: { service: string; user: string; seed: string; drawingType?: string }, profile?: BrowserContext): Promise<Page> {
    const page = profile ? await newPage(profile) : (this.waiting.pop() ?? (await newPage(await this.browser.newContext())));
    await page.goto(`${origin}/tests/co-editing/window.html?${new URLSearchParams(given)}#/page/first`);
    await page.waitForFunction(() => 'hands' in globalThis, null);
    return page;
  }

  /** Closes a window with its profile. One of the next has both again, without anything that was kept there: it opens in a third of the time. */
  async closeWindow(page: Page): Promise<void> {
    const profile = page.context();
    if ((await isCleared(page)) && this.waiting.length < most) this.waiting.push(page);
    else await profile.close();
  }
}

const origin = 'http://app.localhost';

async function newPage(profile: BrowserContext): Promise<Page> {
  const page = await profile.newPage();
  if (process.env.QZ_SLOW) await page.addInitScript({ path: join(import.meta.dirname, '../harness/slow-frames.mjs') });
  profile.setDefaultTimeout(patience);
  page.on('pageerror', (error) => console.error(`Window ${new URL(page.url()).searchParams.get('seed')}:`, error));
  return page;
}

/** Whether a window can be used again. */
async function isCleared(page: Page): Promise<boolean> {
  try {
    // After all that the page keeps as it goes.
    await page.evaluate(() => addEventListener('pagehide', () => sessionStorage.clear()));
    await page.goto('about:blank', { timeout: 30_000 });
    const session = await page.context().newCDPSession(page);
    await session.send('Storage.clearDataForOrigin', { origin, storageTypes: 'all' });
    await session.detach();
    return true;
  } catch {
    return false;
  }
}

declare global {
  /** The functions of the window that a test calls by `page.evaluate()`. */
  var hands: Hands;
}
