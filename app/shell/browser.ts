import { randomUUID } from 'node:crypto';
import { EventEmitter, once } from 'node:events';
import { setTimeout as wait } from 'node:timers/promises';
import type { WindowOptions } from '#contract/main/windows.ts';
import { AppWindow } from './app-window.ts';
import { type BrowserSettings, handOverWindow, type RunningBrowser } from './browser-process.ts';
import { firstTicket } from './first-browser.ts';
import { pageOrigin, shellCookieName } from './guard.ts';
import { hideBrowser } from './hide-browser.ts';
import { watchPageLoads } from './page-loads.ts';
import type { PageServer } from './page-server.ts';
import type { ProtocolRecord } from './protocol.ts';

/**
 * A running Chromium and its windows. Emits `window-closed` with the window, `close-requested` with a window whose page guards it
 * and the address that was to take the page's place, `page-loaded`, `foreign-address` when a page leads out of the application, and `exit` with the browser's exit code.
 */
export class Browser extends EventEmitter {
  readonly windows = new Map<string, AppWindow>();
  private readonly awaited = new Map<string, (window: AppWindow) => void>();
  /** The tickets of windows that nobody will see. */
  private readonly hidden = new Set<string>();
  readonly firstWindow = this.windowOf(firstTicket);

  constructor(
    private readonly settings: BrowserSettings,
    private readonly server: PageServer,
    private readonly running: RunningBrowser,
  ) {
    super();
    running.process.once('exit', (code) => {
      this.emit('exit', code);
      for (const id of this.windows.keys()) this.forget(id);
    });
  }

  /** Everything that the browser tells and needs, for downloads and the like. */
  get session(): RunningBrowser['protocol']['browser'] {
    return this.running.protocol.browser;
  }

  get processId(): number | undefined {
    return this.running.process.pid;
  }

  async open(page: string, options: WindowOptions = {}): Promise<AppWindow> {
    const ticket = randomUUID();
    const address = this.server.gateAddress(ticket, page);
    if (options.hidden) this.hidden.add(ticket);
    // One that is late loads its page all the same.
    const opened = this.windowOf(ticket).then((window) => {
      this.server.openGate(ticket);
      return window;
    });
    // Only a headless browser opens a window without bars by itself.
    if (this.settings.isHeadless) await this.session.send('Target.createTarget', { url: address, newWindow: true });
    else handOverWindow(this.settings, address);
    const window = await Promise.race([opened, wait(60_000, undefined, { ref: false })]);
    if (!window) throw new Error(`The window for ${page} did not open`);
    await window.setBounds(options);
    return window;
  }

  async end(): Promise<void> {
    if (this.running.process.exitCode !== null || this.running.process.signalCode !== null) return;
    const exited = once(this.running.process, 'exit');
    await this.session.send('Browser.close').catch(() => {});
    await exited;
  }

  /** Does what its pages rely on, before any of them may load. */
  async prepare(): Promise<void> {
    const { session } = this;
    session.on('Target.attachedToTarget', (event) => this.take(event).catch(ignoreClosed));
    session.on('Target.targetInfoChanged', ({ targetInfo }) => this.windows.get(targetInfo.targetId)?.showsAddress(targetInfo.url));
    session.on('Target.targetDestroyed', ({ targetId }) => this.forget(targetId));
    const cookie = { name: shellCookieName, value: this.server.secret, url: `${pageOrigin}/`, httpOnly: true, sameSite: 'Strict' };
    await Promise.all([
      session.send('Storage.setCookies', { cookies: [cookie] }),
      session.send('Target.setDiscoverTargets', { discover: true }),
      session.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter: [{ type: 'page' }] }),
      ...permissions.map((name) =>
        session.send('Browser.setPermission', { origin: pageOrigin, permission: { name }, setting: 'granted' }).catch(() => {}),
      ),
    ]);
  }

  private async take({ targetInfo: { targetId, url, openerId }, sessionId }: ProtocolRecord): Promise<void> {
    const session = this.running.protocol.session(sessionId);
    const window = new AppWindow(targetId, session, this.session);
    const ticket = new URL(url || 'about:blank').searchParams.get('ticket') ?? '';
    // At once: the last visible window may close meanwhile.
    window.isHidden = this.hidden.delete(ticket);
    this.windows.set(targetId, window);
    const next = watchDestination(window);
    session.on('Page.javascriptDialogOpening', async ({ type }) => {
      if (type !== 'beforeunload') return;
      const destination = next.take();
      await session.send('Page.handleJavaScriptDialog', { accept: false }).catch(ignoreClosed);
      this.emit('close-requested', window, destination);
    });
    // A page may hold its window open only after the user touched it: an evaluation counts as a touch.
    session.on('Page.domContentEventFired', () => window.evaluate('0').catch(ignoreClosed));
    session.on('Fetch.requestPaused', (request) => this.decide(window, request).catch(ignoreClosed));
    await Promise.all([
      session.send('Page.enable'),
      hideBrowser(session, !!this.settings.pageSources),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: introduction(window), runImmediately: true }),
      watchPageLoads(window, (load) => this.emit('page-loaded', window, load)),
      session.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] }),
      // A picture or a file has the colours of the work, also where the user's screen has a few of its own.
      window.isHidden && session.send('Emulation.setEmulatedMedia', { features: [{ name: 'forced-colors', value: 'none' }] }),
      session.send('Runtime.runIfWaitingForDebugger'),
    ]);
    // The first request of a window is never paused, but its address is known here.
    if (isForeign(url)) return this.refuse(window, url);
    // A frame may open a blank window and write into it. One that is led to an address meanwhile is refused as that.
    if (openerId) setTimeout(() => window.page || window.destroy().catch(ignoreClosed), 2000).unref();
    this.awaited.get(ticket)?.(window);
    this.awaited.delete(ticket);
  }

  /** A page of another origin may fill a frame, never a window of ours. */
  private async decide(window: AppWindow, { requestId, request, frameId }: ProtocolRecord): Promise<void> {
    const session = window.session;
    if (frameId !== window.id || !isForeign(request.url)) return void (await session.send('Fetch.continueRequest', { requestId }));
    await session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    await this.refuse(window, request.url);
  }

  private async refuse(window: AppWindow, url: string): Promise<void> {
    this.emit('foreign-address', url);
    // The window was opened for this address alone.
    if (!window.page) await window.destroy();
  }

  private windowOf(ticket: string): Promise<AppWindow> {
    return new Promise((resolve) => this.awaited.set(ticket, resolve));
  }

  private forget(targetId: string): void {
    const window = this.windows.get(targetId);
    if (!window) return;
    this.windows.delete(targetId);
    window.hasClosed();
    this.emit('window-closed', window);
  }
}

/**
 * Notes where a page is about to go. The browser tells that before it asks whether the page may go, and nothing when the window is closed.
 */
function watchDestination({ id, session }: AppWindow): { take(): string | null } {
  let destination: string | null = null;
  const note = ({ frameId, url, navigationType, disposition = 'currentTab' }: ProtocolRecord) => {
    if (frameId === id && disposition === 'currentTab' && !/^(sameDocument|historySameDocument)$/.test(navigationType)) destination = url;
  };
  const take = () => {
    const taken = destination;
    destination = null;
    return taken;
  };
  session.on('Page.frameRequestedNavigation', note);
  session.on('Page.frameStartedNavigating', note);
  session.on('Page.frameStoppedLoading', ({ frameId }) => frameId === id && take());
  return { take };
}

/**
 * Runs in frames too: those of another origin learn nothing. It hears each key, press and release until the page's own scripts have run, which
 * on a busy machine takes longer than a word. The browser tells no page of a press that it has not laid out yet.
 */
const introduction = ({ id, key }: AppWindow) => `if (origin === '${pageOrigin}') {
  Object.assign(globalThis, { shellWindowId: '${id}', shellWindowKey: '${key}', shellEarlyKeys: [], shellEarlyPresses: [] });
  for (const [type, heard] of [['keydown', shellEarlyKeys], ['pointerdown', shellEarlyPresses], ['pointerup', shellEarlyPresses]]) {
    const note = (event) => heard.push(event);
    addEventListener(type, note, true);
    addEventListener('DOMContentLoaded', () => removeEventListener(type, note, true));
  }
  new MutationObserver((_, observer) => {
    observer.disconnect();
    document.documentElement.offsetWidth;
  }).observe(document, { childList: true });
}`;

const permissions = ['notifications', 'clipboard-read', 'clipboard-write', 'microphone', 'camera', 'local-fonts'];

const isForeign = (url: string) => /^https?:/.test(url) && new URL(url).origin !== pageOrigin;

/** A window may close while it is asked for something. */
function ignoreClosed(): void {}
