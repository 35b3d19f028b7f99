import { EventEmitter } from 'node:events';
import { constants, setPriority } from 'node:os';
import { setTimeout as wait } from 'node:timers/promises';
import type { MainMessages } from '#contract/main/main-messages.ts';
import type { Hidden, WindowOptions } from '#contract/main/windows.ts';
import type { AppWindow } from './app-window.ts';
import { type Operate, PageBridge } from './bridge.ts';
import { Browser } from './browser.ts';
import { type RunningBrowser, startBrowser } from './browser-process.ts';
import { Dialogs } from './dialogs.ts';
import { receiveDownloads } from './downloads.ts';
import { type FirstBrowser, firstTicket, inFolder, type ShellSettings } from './first-browser.ts';
import { HiddenBrowser } from './HiddenBrowser.ts';
import { hideApplications } from './hide-applications.ts';
import { openInSystemBrowser } from './open-in-system-browser.ts';
import type { PageServer } from './page-server.ts';
import { findUserFolder } from './user-folders.ts';

/** In milliseconds. A system that shuts down gives its programs a few seconds. */
const patience = 3000;

/**
 * The windows of the application and what they share. Emits `closed` when the last window that a user can see has gone,
 * with 0, or with 1 when the browser has crashed, and `page-loaded` with a window and its `PageLoad`.
 */
export class Shell extends EventEmitter {
  readonly bridge: PageBridge;
  readonly server: PageServer;
  readonly dialogs: Dialogs;
  private lastMainWindow: AppWindow | undefined;
  private readonly settings: ShellSettings;
  private readonly browsers: Browser[] = [];
  /** A window that paints without being seen needs a headless browser: a visible one shows it or never paints. */
  private readonly hiddenBrowser = new HiddenBrowser(() => this.startHiddenBrowser());

  constructor(
    private readonly first: FirstBrowser,
    operate: (shell: Shell, ...asked: Parameters<Operate>) => ReturnType<Operate>,
  ) {
    super();
    this.dialogs = new Dialogs(this);
    this.bridge = new PageBridge(
      (...asked) => operate(this, ...asked),
      (key) => this.windows.find((window) => window.key === key)?.id,
    );
    this.settings = first.settings;
    this.server = first.server;
    this.bridge.attachTo(this.server);
  }

  async start(): Promise<void> {
    const browser = await this.prepare(inFolder(this.settings, 'browser'), await this.first.running);
    browser.on('exit', (code) => {
      if (code !== 0) console.error('The browser has ended unexpectedly.');
      this.emit('closed', code === 0 ? 0 : 1);
    });
    browser.on('window-closed', () => {
      if ([...browser.windows.values()].every((window) => window.isHidden)) this.emit('closed', 0);
    });
    this.mainWindow = await browser.firstWindow;
  }

  /**
   * The first window, later the dashboard that took its place; undefined while there is none. A busy application hears at times that a page has
   * loaded when its window has closed already.
   */
  get mainWindow(): AppWindow | undefined {
    return this.lastMainWindow?.isClosed ? undefined : this.lastMainWindow;
  }

  private set mainWindow(window: AppWindow | undefined) {
    this.lastMainWindow = window;
  }

  /** Lets the first window load its page, once the shared values are complete. */
  openPages(firstPage: string): void {
    this.server.openGate(firstTicket, firstPage);
  }

  get windows(): AppWindow[] {
    return this.browsers.flatMap((browser) => [...browser.windows.values()]);
  }

  findWindow(id: string): AppWindow {
    const window = this.windows.find((window) => window.id === id);
    if (!window) throw new Error('The window has closed');
    return window;
  }

  async openWindow(page: string, options: WindowOptions = {}): Promise<AppWindow> {
    const browser = options.hidden && !this.settings.isHeadless ? this.hiddenBrowser : this.browsers[0];
    if (!browser) throw new Error('The browser has not started');
    const window = await browser.open(page, options);
    if (page.startsWith('dashboard.html')) this.mainWindow ??= window;
    return window;
  }

  /** Brings the main window to the front. Where it has closed, a dashboard takes its place. */
  async showMainWindow(): Promise<void> {
    // A project's window that goes to the dashboard may be asked before that has loaded.
    this.mainWindow ??= this.windows.find(({ page, isHidden }) => !isHidden && page.startsWith('dashboard.html'));
    if (this.mainWindow) await this.mainWindow.focus();
    else if (this.bridge.values.appopen.prop) await this.openWindow('dashboard.html');
  }

  /**
   * Runs a script in the main window and gives back its pending result; null when there is no such window.
   * A failure is written to the console and never becomes an uncaught error.
   */
  runInMainWindow(code: string): Promise<unknown> | null {
    if (!this.mainWindow) return null;
    const result = this.mainWindow.evaluate(code);
    result.catch((error) => console.error(error));
    return result;
  }

  /** Closes the visible windows of a choice, one by one, so that each can ask about its work; false as soon as one stays. */
  async closeWindows(isChosen: (window: AppWindow) => boolean): Promise<boolean> {
    for (const window of this.windows.filter((window) => !window.isHidden && isChosen(window))) {
      await window.focus().catch(() => {});
      if (!window.isClosed && !(await window.close())) return false;
    }
    return true;
  }

  /** Has each page keep what it holds, without a question. One that hangs keeps nobody waiting for long. */
  async putWorkAside(): Promise<void> {
    const asked = this.windows.map((window) => window.isHidden || window.evaluate('globalThis.qz_main?.putAside?.()'));
    await Promise.race([Promise.allSettled(asked), wait(patience, undefined, { ref: false })]);
  }

  hideApplications(hidden: Hidden): Promise<void> {
    return hideApplications(hidden, this.browsers[0]?.processId);
  }

  async quit(): Promise<void> {
    await Promise.all(this.browsers.map((browser) => browser.end()));
    this.bridge.close();
    this.server.close();
  }

  private async startHiddenBrowser(): Promise<Browser> {
    const settings = { ...inFolder(this.settings, 'hidden-browser'), isHeadless: true, debuggingPort: undefined };
    const running = await startBrowser(settings, this.server.port, 'about:blank');
    // The user's own windows go first. What the browser starts has the same priority.
    if (running.process.pid) setPriority(running.process.pid, constants.priority.PRIORITY_BELOW_NORMAL);
    const browser = await this.prepare(settings, running);
    browser.once('exit', () => this.browsers.splice(this.browsers.indexOf(browser), 1));
    return browser;
  }

  private async prepare(settings: ShellSettings, running: RunningBrowser): Promise<Browser> {
    const browser = new Browser(settings, this.server, running);
    browser.on('close-requested', (window: AppWindow, next: string | null) => this.bridge.tell('close-requested', next, window.id));
    browser.on('page-loaded', (window: AppWindow, load) => {
      // A user who leaves a project may get the dashboard in the same window.
      if (window.page.startsWith('dashboard.html')) this.mainWindow ??= window;
      this.emit('page-loaded', window, load);
    });
    browser.on('foreign-address', openInSystemBrowser);
    const tell = (ended: MainMessages['download-finished']) => this.bridge.tell('download-finished', ended);
    const receive = async () => receiveDownloads(browser.session, settings.downloadsFolder || (await findUserFolder('Downloads')), tell);
    const prepared = Promise.all([browser.prepare(), receive()]);
    // If this fails, `running.listens` fails too, with the browser's own reason.
    prepared.catch(() => {});
    await running.listens;
    await prepared;
    this.browsers.push(browser);
    return browser;
  }
}
