import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { avatarURL } from '#common/records/people.ts';
import type { Change } from '#contract/rooms/changes.ts';
import type { ScreenPoint } from '#stage/run-gesture.ts';
import type { CursorController } from './CursorController.ts';

const frameBeatInterval = 2000;

/** The user's own pointer goes to the others. */
export const sendingOperations = {
  followPointer(): void {
    const { canvas, lifetime: signal } = this.editor;
    const move = (event: PointerEvent) => {
      // What a script dispatches is no move of the user's.
      if (!event.isTrusted) return;
      const target = event.target as Element;
      // During a drag a shield lies over the whole window.
      if (!canvas.holder.contains(target) && !target.matches('.editor-shield, .editor-hand')) return this.leave();
      if (target instanceof HTMLIFrameElement && this.isBoard) this.enterFrame(target, event);
      else this.stopFrameBeat();
      this.moveTo(event);
    };
    for (const type of ['pointermove', 'pointerover'] as const) addEventListener(type, move, { signal, capture: true });
    document.documentElement.addEventListener('pointerleave', () => this.leave(), { signal });
    document.addEventListener('visibilitychange', () => document.hidden && this.leave(), { signal });
    canvas.holder.addEventListener('scroll', () => this.pointerInside && this.queueSend(), { signal });
    canvas.holder.addEventListener('wheel', () => this.userPanned(), { signal, passive: true });
  },

  moveTo({ clientX, clientY }: ScreenPoint): void {
    this.lastPagePoint = { clientX, clientY };
    this.pointerInside = true;
    this.placeChatBox();
    this.queueSend();
  },

  leave(): void {
    if (!this.pointerInside) return;
    // A move that still waits would bring the cursor back.
    clearTimeout(this.sendTimer);
    this.sendTimer = 0;
    this.pointerInside = false;
    this.stopFrameBeat();
    this.send({ type: 'hideCursor' });
  },

  /** The first move goes at once, later ones at the interval, and the last always. */
  queueSend(): void {
    const wait = this.sendInterval - (performance.now() - this.lastSendAt);
    if (wait <= 0) this.sendCursor();
    else this.sendTimer ||= window.setTimeout(() => this.sendCursor(), wait);
  },

  sendCursor(): void {
    clearTimeout(this.sendTimer);
    this.sendTimer = 0;
    this.lastSendAt = performance.now();
    const place = qz_main.rtc?.isShared && !this.isFollower && this.lastCanvasPoint;
    if (!place) return;
    const inFrame = this.isBoard && { inFrame: this.frameBeat?.isOpaque ?? false };
    this.send({ type: 'showCursor', ...this.identity(), ...place, isPresenter: this.isPresenter, ...inFrame });
  },

  /** Shows the others where the assistant works for the user; nowhere any more, without a place. */
  sendPilot(place: ScreenPoint | undefined): void {
    if (!qz_main.rtc?.isShared || this.isFollower) return;
    const { x: left, y: top } = place ? this.editor.canvas.toPage(place, this.editor.SCALE) : { x: 0, y: 0 };
    const { firstName, ...user } = this.identity();
    const pilot = { ...user, firstName: `${firstName} · Veka`, isPilot: true };
    this.send(place ? { type: 'showCursor', ...pilot, left, top, isPresenter: false } : { type: 'hideCursor', isPilot: true });
  },

  send(change: Change): void {
    if (this.editor.page) qz_main.rtc?.changeSync(change, this.editor.page);
  },

  identity(): { firstName: string; profileImage: string; clientid: string } {
    const { firstName, username, company } = QZ_UserSession.getUser();
    return { firstName, profileImage: avatarURL(username, 32), clientid: qz_main.videoChatController?.clientid ?? company };
  },

  /** The present position of the pointer on the page, in page units. */
  get lastCanvasPoint(): { left: number; top: number } | undefined {
    if (!this.lastPagePoint) return undefined;
    const { x, y } = this.editor.canvas.toPage(this.lastPagePoint, this.editor.SCALE);
    return { left: x, top: y };
  },

  get isPresenter(): boolean {
    return Boolean(qz_main.PRESENTER_MODE && qz_main.PRESENTER_OWNER);
  },

  get isBoard(): boolean {
    return this.editor.projectObj?.drawingType === 'mindcove';
  },

  /** A frame keeps the pointer's events to itself. One of our own origin is listened to; a beat keeps the cursor alive in any. */
  enterFrame(frame: HTMLIFrameElement, { clientX, clientY }: ScreenPoint): void {
    this.stopFrameBeat();
    const inner = frame.contentDocument;
    const measure = () => {
      const { left, top, width } = frame.getBoundingClientRect();
      const scale = width / (frame.offsetWidth || 1);
      return { x: left + frame.clientLeft * scale, y: top + frame.clientTop * scale, scale };
    };
    const { x, y, scale } = measure();
    const entered = scale > 0 ? inner?.elementFromPoint((clientX - x) / scale, (clientY - y) / scale) : null;
    const beat = { end: new AbortController(), isOpaque: !inner || entered?.localName === 'iframe' };
    const signal = AbortSignal.any([beat.end.signal, this.editor.lifetime]);
    this.frameBeat = beat;
    const timer = setInterval(() => this.queueSend(), frameBeatInterval);
    signal.addEventListener('abort', () => clearInterval(timer));
    const move = (event: PointerEvent) => {
      const { x, y, scale } = measure();
      beat.isOpaque = (event.target as Element).localName === 'iframe';
      this.moveTo({ clientX: x + event.clientX * scale, clientY: y + event.clientY * scale });
    };
    for (const type of ['pointermove', 'pointerover'] as const) inner?.addEventListener(type, move, { signal, capture: true });
  },

  stopFrameBeat(): void {
    this.frameBeat?.end.abort();
    this.frameBeat = null;
  },
} satisfies ThisType<CursorController>;
