import { comesFrom } from '#common/utils/focus.ts';
import type { Point } from '#common/utils/geometry.ts';
import type { ScreenPoint } from '#stage/run-gesture.ts';
import type { EditorController } from '../EditorController.ts';
import type { WritableEditor } from '../WritableEditor.ts';
import { allowedScale } from './zoom.ts';

/** Zooms and pans the page with two fingers. */
export const touchPinchOperations = {
  /** Follows two fingers on the canvas, or in the window of a frame on it. */
  listenTouchPinch(win: Window, frame?: HTMLIFrameElement): void {
    const touch = (event: Event) => this.touchPinchEvent(event as TouchEvent, frame);
    // Components keep touches to themselves, so this comes first.
    const options = { capture: true, passive: false, signal: this.lifetime };
    for (const type of ['touchstart', 'touchmove', 'touchend', 'touchcancel'])
      (frame ? win : this.canvas.holder).addEventListener(type, touch, options);
    if (frame) win.addEventListener('gesturestart', (event) => event.preventDefault(), options);
  },

  touchPinchEvent(event: TouchEvent, frame?: HTMLIFrameElement): void {
    // A frame that was taken away tells of no end.
    if (this.touchPinch?.frame?.isConnected === false) this.endTouchPinch();
    const fingers = new Map(Array.from(event.touches, (touch) => [touch.identifier, fromFrame(touch, frame)]));
    if (event.type === 'touchstart' && fingers.size > 1 && this.pageloaded && !isOfContent(event))
      this.touchPinch ??= new TouchPinch(this, fingers, frame);
    const { touchPinch } = this;
    if (!touchPinch || touchPinch.frame !== frame) return;
    if (event.cancelable) event.preventDefault();
    if (event.type === 'touchmove') event.stopPropagation();
    if (!touchPinch.follow(fingers)) this.endTouchPinch();
  },

  endTouchPinch(): void {
    const { touchPinch } = this;
    this.touchPinch = null;
    touchPinch?.end();
  },
} satisfies ThisType<WritableEditor>;

/** Whether the fingers are in a map or a 3D model that the user has entered: that zooms what it shows. */
const isOfContent = (event: TouchEvent): boolean => comesFrom(event, '[data-own-pinch]') && comesFrom(event, '.powerup.is-open');

/** A place in the window of a frame, which is drawn at the scale of the page, as a place in this window. */
export function fromFrame({ clientX, clientY }: ScreenPoint, frame?: HTMLIFrameElement): ScreenPoint {
  if (!frame) return { clientX, clientY };
  const { left, top, width } = frame.getBoundingClientRect();
  const scale = frame.offsetWidth ? width / frame.offsetWidth : 1;
  return { clientX: left + clientX * scale, clientY: top + clientY * scale };
}

type Fingers = ReadonlyMap<number, ScreenPoint>;

/** A pinch by two fingers. While it lasts, only a transform changes, once a frame; the page is laid out at its end. */
export class TouchPinch {
  private readonly ids: readonly number[];
  /** The place on the page that stays between the fingers. */
  private readonly anchor: Point;
  private readonly startDistance: number;
  private now: ScreenPoint & { distance: number };
  private request = 0;

  constructor(
    private readonly editor: EditorController,
    fingers: Fingers,
    readonly frame?: HTMLIFrameElement,
  ) {
    // The first finger may have begun to drag something, which goes back to its place.
    dispatchEvent(new PointerEvent('pointercancel'));
    this.ids = [...fingers.keys()].slice(0, 2);
    this.now = this.measure(fingers) as typeof this.now;
    this.startDistance = this.now.distance;
    this.anchor = editor.canvas.toPage(this.now, editor.SCALE);
    editor.canvas.area.classList.add('qzTouchPinching');
  }

  /** False when one of its two fingers has lifted. */
  follow(fingers: Fingers): boolean {
    const now = this.measure(fingers);
    if (!now) return false;
    this.now = now;
    this.request ||= requestAnimationFrame(() => this.draw());
    return true;
  }

  end(): void {
    const { editor, now, anchor } = this;
    const { area, holder } = editor.canvas;
    cancelAnimationFrame(this.request);
    area.classList.remove('qzTouchPinching');
    area.style.transform = '';
    editor.zoomTo(Math.round(this.scale * 1000) / 1000, now);
    const { x, y } = editor.canvas.toPage(now, editor.SCALE);
    holder.scrollBy({ left: (anchor.x - x) * editor.SCALE, top: (anchor.y - y) * editor.SCALE, behavior: 'instant' });
  }

  private get scale(): number {
    return allowedScale((this.editor.SCALE * this.now.distance) / this.startDistance);
  }

  private measure(fingers: Fingers): typeof this.now | undefined {
    const [a, b] = this.ids.map((id) => fingers.get(id));
    if (!a || !b) return undefined;
    const distance = Math.max(1, Math.hypot(a.clientX - b.clientX, a.clientY - b.clientY));
    return { clientX: (a.clientX + b.clientX) / 2, clientY: (a.clientY + b.clientY) / 2, distance };
  }

  private draw(): void {
    this.request = 0;
    const { editor, now, anchor, scale } = this;
    const { area, holder } = editor.canvas;
    const { left, top } = holder.getBoundingClientRect();
    const x = now.clientX - anchor.x * scale - (left + area.offsetLeft - holder.scrollLeft);
    const y = now.clientY - anchor.y * scale - (top + area.offsetTop - holder.scrollTop);
    area.style.transform = `translate(${x}px, ${y}px) scale(${scale / editor.SCALE})`;
  }
}
