import { randomUUID } from 'node:crypto';
import { EventEmitter, once } from 'node:events';
import { setTimeout as wait } from 'node:timers/promises';
import type { PdfOptions, WindowBounds, WindowOptions, WindowState } from '#contract/main/windows.ts';
import { Frames } from './Frames.ts';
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
  private readonly frames: Frames;

  constructor(
    readonly id: string,
    readonly session: ProtocolSession,
    private readonly browser: ProtocolSession,
  ) {
    super();
    this.frames = new Frames(session, browser);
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

  /** Leaves the background out of the window's pictures, if its page has no colour. */
  async makeTransparent(): Promise<void> {
    await this.session.send('Emulation.setDefaultBackgroundColorOverride', { color: { r: 0, g: 0, b: 0, a: 0 } });
  }

  async bounds(): Promise<WindowBounds & { state: WindowState }> {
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

  /** How much larger than usual the user has the interface: 2 for 200 %. */
  async zoom(): Promise<number> {
    return (await this.session.send('Page.getLayoutMetrics')).cssVisualViewport.zoom ?? 1;
  }

  async title(): Promise<string> {
    return (await this.browser.send('Target.getTargetInfo', { targetId: this.id })).targetInfo.title;
  }

  async focus(): Promise<void> {
    await this.session.send('Page.bringToFront');
    if ((await this.bounds()).state === 'minimized') await this.setBounds({ state: 'normal' });
  }

  /** Ends when a frame of it hangs, or once the signal has come. */
  whenFrameHangs(over: AbortSignal): Promise<void> {
    return this.frames.whenHanging(over);
  }

  /** `isWhole` is false where a frame has not painted in time. */
  async takePicture(part?: WindowBounds, scale = 1): Promise<{ bytes: Buffer<ArrayBuffer>; isWhole: boolean }> {
    if (!this.frames.areThere) {
      const clip = part && { x: part.left, y: part.top, width: part.width, height: part.height, scale };
      return { bytes: await this.capture({ clip, captureBeyondViewport: !!part }), isWhole: true };
    }
    if (!part) return this.whilePainted(undefined, () => this.capture({}));
    // A frame is as sharp as it is large on its page. The browser would enlarge it for no longer than the picture takes.
    const [left, top, width, height] = [part.left * scale, part.top * scale, part.width * scale, part.height * scale];
    if (scale !== 1) await this.evaluate(`document.documentElement.style.cssText += 'transform: scale(${scale}); transform-origin: 0 0'`);
    try {
      const clip = { x: left, y: top, width, height, scale: 1 };
      return await this.whilePainted({ left, top, width, height }, () => this.capture({ clip }));
    } finally {
      if (scale !== 1) await this.evaluate(`document.documentElement.style.transform = ''`);
    }
  }

  /** Frames paint what is in view alone: all of this part is, until `take` has ended. */
  async whilePainted(
    part: WindowBounds | undefined,
    take: () => Promise<Buffer<ArrayBuffer>>,
  ): Promise<{ bytes: Buffer<ArrayBuffer>; isWhole: boolean }> {
    if (!this.frames.areThere) return { bytes: await take(), isWhole: true };
    const { clientWidth, clientHeight } = (await this.session.send('Page.getLayoutMetrics')).cssLayoutViewport;
    const { left, top, width, height } = part ?? { left: 0, top: 0, width: clientWidth, height: clientHeight };
    const view = { width: Math.max(clientWidth, Math.ceil(left + width)), height: Math.max(clientHeight, Math.ceil(top + height)) };
    const isLarger = view.width > clientWidth || view.height > clientHeight;
    if (isLarger) await this.session.send('Emulation.setDeviceMetricsOverride', { ...view, deviceScaleFactor: 0, mobile: false });
    try {
      const isWhole = await this.frames.whenPainted({ left, top, width, height });
      return { bytes: await take(), isWhole };
    } finally {
      if (isLarger) await this.session.send('Emulation.clearDeviceMetricsOverride');
    }
  }

  private async capture(options: ProtocolRecord): Promise<Buffer<ArrayBuffer>> {
    return Buffer.from((await this.session.send('Page.captureScreenshot', { format: 'png', ...options })).data, 'base64');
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
