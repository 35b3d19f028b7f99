import type { WindowOptions } from '#contract/main/windows.ts';
import type { AppWindow } from './app-window.ts';
import type { Browser } from './browser.ts';

/** Long enough for one hidden window to follow another. */
const idleTime = 5000;

/** The headless Chromium that paints hidden windows. It takes some 240 MB, so it runs only while it has such a window. */
export class HiddenBrowser {
  private browser: Promise<Browser> | undefined;
  /** Resolves when the browser before has ended: the next one needs the same profile folder. */
  private ending = Promise.resolve();
  private windowCount = 0;
  private idle: NodeJS.Timeout | undefined;

  constructor(private readonly startBrowser: () => Promise<Browser>) {}

  async open(page: string, options: WindowOptions): Promise<AppWindow> {
    clearTimeout(this.idle);
    this.windowCount++;
    try {
      this.browser ??= this.start();
      const window = await (await this.browser).open(page, options);
      if (window.isClosed) this.release();
      else window.once('closed', () => this.release());
      return window;
    } catch (error) {
      this.release();
      throw error;
    }
  }

  private start(): Promise<Browser> {
    const started = this.ending.then(this.startBrowser);
    const forget = () => {
      if (this.browser === started) this.browser = undefined;
    };
    started.then((browser) => browser.once('exit', forget), forget);
    return started;
  }

  private release(): void {
    if (--this.windowCount === 0) this.idle = setTimeout(() => this.end(), idleTime).unref();
  }

  private end(): void {
    if (this.browser) this.ending = this.browser.then((browser) => browser.end()).catch(console.error);
    this.browser = undefined;
  }
}
