import { randomUUID } from 'node:crypto';
import { EventEmitter, once } from 'node:events';
import { setTimeout as wait } from 'node:timers/promises';
import type { Bounds, PdfOptions, WindowOptions, WindowState } from '#contract/main/windows.ts';
import { pageOrigin } from './guard.ts';
import type { ProtocolRecord, ProtocolSession } from './protocol.ts';

/** One window of the application. Emits `closed`, and `kept` when its page has refused to close. */
export class AppWindow extends EventEmitter {
  /** Every page can learn the id; only the window's own pages know this, and prove by it to the bridge where they run. */
  readonly key = randomUUID();
  isClosed = false;
  /** Hidden windows do not keep the application running. */
  isHidden = false;
  /** The file name of the page, with its query. */
  page = '';

  constructor(
    readonly id: string,
    readonly session: ProtocolSession,
    private readonly browser: ProtocolSession,
  ) {
    super();
  }

  /** Runs a script in the page and answers its awaited result. */
  async evaluate(expression: string): Promise<unknown> {
    const options = { expression, awaitPromise: true, returnByValue: true, userGesture: true };
    const { result, exceptionDetails: failure } = await this.session.send('Runtime.evaluate', options);
    if (failure) throw new Error(failure.exception?.description ?? failure.text);
    return result.value;
  }

  /** Waits until the page, which may still be on its way, answers true; rejects when the window closes before. */
  async whenTrue(expression: string): Promise<void> {
    while (!(await this.evaluate(expression).catch(() => false))) {
      if (this.isClosed) throw new Error('The window has closed');
      await wait(20);
    }
  }

  /** Its pictures then show nothing where its page has no colour. */
  async makeTransparent(): Promise<void> {
    await this.session.send('Emulation.setDefaultBackgroundColorOverride', { color: { r: 0, g: 0, b: 0, a: 0 } });
  }

  async bounds(): Promise<Bounds & { state: WindowState }> {
    const { bounds } = await this.browser.send('Browser.getWindowForTarget', { targetId: this.id });
    const { left, top, width, height, windowState: state } = bounds;
    return { left, top, width, height, state };
  }

  async setBounds({ state, left, top, width, height }: WindowOptions): Promise<void> {
    const { windowId } = await this.browser.send('Browser.getWindowForTarget', { targetId: this.id });
    const set = (bounds: ProtocolRecord) => this.browser.send('Browser.setWindowBounds', { windowId, bounds });
    const hasPlace = [left, top, width, height].some((value) => value !== undefined);
    // The browser takes a place only for a window in its normal state, and never together with a state.
    if (hasPlace || state === 'normal') await set({ windowState: 'normal' });
    if (hasPlace) await set({ left, top, width, height });
    if (state && state !== 'normal') await set({ windowState: state });
  }

  async title(): Promise<string> {
    return (await this.browser.send('Target.getTargetInfo', { targetId: this.id })).targetInfo.title;
  }

  async focus(): Promise<void> {
    await this.session.send('Page.bringToFront');
    if ((await this.bounds()).state === 'minimized') await this.setBounds({ state: 'normal' });
  }

  async takePicture(part?: Bounds, scale = 1): Promise<Buffer<ArrayBuffer>> {
    const clip = part && { x: part.left, y: part.top, width: part.width, height: part.height, scale };
    const { data } = await this.session.send('Page.captureScreenshot', { format: 'png', clip, captureBeyondViewport: !!part });
    return Buffer.from(data, 'base64');
  }

  async printToPdf(options: PdfOptions = {}): Promise<Buffer<ArrayBuffer>> {
    const given = { printBackground: true, preferCSSPageSize: true, ...options };
    // In parts: with many photos it may be larger than any text.
    const { stream: handle } = await this.session.send('Page.printToPDF', { ...given, transferMode: 'ReturnAsStream' });
    const parts: Buffer[] = [];
    for (let isLast = false; !isLast; ) {
      const { data, base64Encoded, eof } = await this.session.send('IO.read', { handle, size: 1 << 24 });
      parts.push(Buffer.from(data, base64Encoded ? 'base64' : 'utf8'));
      isLast = eof;
    }
    await this.session.send('IO.close', { handle });
    return Buffer.concat(parts);
  }

  /** Removes what pages have stored in the browser, but not the cookie that lets them load. */
  async clearStorage(): Promise<void> {
    const storageTypes = 'local_storage,indexeddb,cache_storage,file_systems,service_workers';
    await this.session.send('Storage.clearDataForOrigin', { origin: pageOrigin, storageTypes });
  }

  /** Asks the page's close guard first, and waits for the user; false when the window stays. */
  async close(): Promise<boolean> {
    const waiting = new AbortController();
    const { signal } = waiting;
    const decided = Promise.any([once(this, 'closed', { signal }), once(this, 'kept', { signal })]);
    // The window may be gone before it has answered.
    this.session.send('Page.close').catch(() => {});
    await decided;
    waiting.abort();
    return this.isClosed;
  }

  async destroy(): Promise<void> {
    await this.browser.send('Target.closeTarget', { targetId: this.id });
  }

  /** The browser's news of this window. Where the user is within the page does not count. */
  showsAddress(url: string): void {
    if (url.startsWith(`${pageOrigin}/`)) this.page = url.slice(pageOrigin.length + 1).replace(/#.*/, '');
  }

  hasClosed(): void {
    this.isClosed = true;
    this.emit('closed');
  }
}
