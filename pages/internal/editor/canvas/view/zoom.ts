import { areOverlapping, type Point } from '#common/utils/geometry.ts';
import { clamp } from '#contract/clamp.ts';
import { type Gesture, runGesture, type ScreenPoint } from '#stage/run-gesture.ts';
import { boxAround, outerBox } from '../../model/box-around.ts';
import { followers, renderSoon } from '../../model/render-queue.ts';
import type { EditorController } from '../EditorController.ts';
import { still } from '../modes/focusing.ts';
import type { WritableEditor } from '../WritableEditor.ts';
import { paintShown } from './drawn-area.ts';

export const smallestScale = 0.1;
export const largestScale = 3;
const step = 0.1;
/** What a unit of the wheel changes. A pinch comes in units of a few, a notch of a mouse wheel in a hundred or more. */
const [perPinch, perNotch] = [0.01, 0.001];

export const allowedScale = (scale: number): number => clamp(scale, smallestScale, largestScale);

/** Zooming and scrolling the canvas. */
export const zoomOperations = {
  /** What lies `at` a place stays there; when it is left out, what is in the middle of the canvas. */
  zoomTo(scale: number, at?: ScreenPoint): void {
    const next = allowedScale(scale);
    if (next === this.SCALE || this.focusMode) return;
    this.viewportStateController.untouched = null;
    const { holder } = this.canvas;
    const held = at ?? middleOf(holder);
    const { x, y } = heldPlace(held, this.canvas.toPage(held, this.SCALE), this.SCALE);
    this.showAtScale(next);
    const now = this.canvas.toPage(held, next);
    holder.scrollBy({ left: (x - now.x) * next, top: (y - now.y) * next, behavior: 'instant' });
    paintShown(this);
  },

  /** Shows the page at this scale, also in focus mode. The caller then scrolls to what the user shall see. */
  showAtScale(scale: number): void {
    this.SCALE = scale;
    this.zoomPage();
  },

  /** Shows the page at the scale that `SCALE` has been set to. */
  zoomPage(): void {
    this.resizeEditor();
    // The caller still scrolls the view to its place, and only then is known what lies near it.
    queueMicrotask(() => {
      this.showNear();
      for (const page of this.loadedPages) page.followScale();
    });
    for (const follower of followers) renderSoon(follower);
    this.redraw();
  },

  zoomPlus(at?: ScreenPoint): void {
    this.zoomTo(exact(this.SCALE + step), at ?? selectedPlace(this));
  },

  zoomMinus(at?: ScreenPoint): void {
    this.zoomTo(exact(this.SCALE - step), at ?? selectedPlace(this));
  },

  viewFullSize(): void {
    this.zoomTo(1, selectedPlace(this));
  },

  /** The place in the middle of the canvas, in page units. */
  get viewCenter(): Point {
    const { x, y, width, height } = this.areaAround(0);
    return { x: x + width / 2, y: y + height / 2 };
  },

  /** The position of the pointer, in page units; while it is elsewhere, the middle of the canvas. */
  get placeAtPointer(): Point {
    return this.currentMousePosition ? this.canvas.toPage(this.currentMousePosition, this.SCALE) : this.viewCenter;
  },

  centerOn({ x, y }: Point, behavior: ScrollBehavior = 'instant'): void {
    this.viewportStateController.untouched = null;
    this.resizePageIfWaiting();
    const now = this.viewCenter;
    this.canvas.holder.scrollBy({ left: (x - now.x) * this.SCALE, top: (y - now.y) * this.SCALE, behavior });
  },

  /** Ctrl with the wheel zooms around the pointer; a pinch on a trackpad comes as the same event. */
  pinchToZoom(event: WheelEvent): void {
    if (!event.ctrlKey && !event.metaKey) return;
    event.preventDefault();
    this.wheelZoomBy(event.deltaY, event);
  },

  wheelZoomBy(deltaY: number, at?: ScreenPoint): void {
    const factor = Math.abs(deltaY) < 50 ? perPinch : perNotch;
    if (this.pageloaded || this.glimpse) this.zoomTo(Math.round((this.SCALE - deltaY * factor) * 1000) / 1000, at);
  },
} satisfies ThisType<WritableEditor>;

/** The middle of what is selected and in sight: whoever points at nothing comes nearer to that. */
export function selectedPlace(editor: EditorController): ScreenPoint | undefined {
  const { selectedItems, canvas, SCALE } = editor;
  const { x, y, width, height } = boxAround(selectedItems.map(outerBox));
  const middle = { x: x + width / 2, y: y + height / 2 };
  const isInSight = selectedItems.length > 0 && areOverlapping({ ...middle, width: 1, height: 1 }, editor.areaAround(0));
  return isInSight ? canvas.toWindow(middle, SCALE) : undefined;
}

export function followWheel(editor: WritableEditor): void {
  const turn = (event: WheelEvent) => {
    // What lies over the canvas, such as the site map, has used the wheel for itself.
    if (event.defaultPrevented) return;
    const isDragging = (event.target as Element).matches('.editor-shield');
    if (isDragging && !event.ctrlKey && !event.metaKey)
      editor.canvas.holder.scrollBy({ left: event.deltaX, top: event.deltaY, behavior: 'instant' });
    else editor.pinchToZoom(event);
  };
  addEventListener('wheel', turn, { signal: editor.lifetime, passive: false });
  const track = (place?: ScreenPoint) => {
    editor.currentMousePosition = place;
  };
  editor.canvas.holder.addEventListener('pointermove', track, { signal: editor.lifetime });
  editor.canvas.holder.addEventListener('pointerleave', () => track(), { signal: editor.lifetime });
}

/** Whether a step in, with -1 out, changes anything. */
export function canZoom(editor: EditorController, direction: 1 | -1): boolean {
  return direction > 0 ? editor.SCALE < largestScale : editor.SCALE > smallestScale;
}

/** Lets dragging scroll the page until the key is released. */
export function takeHand(editor: EditorController): void {
  const hand = Object.assign(document.createElement('div'), { className: 'editor-hand' });
  const release = new AbortController();
  const signal = AbortSignal.any([release.signal, editor.lifetime]);
  const drop = () => {
    hand.remove();
    release.abort();
  };
  const press = (event: PointerEvent) => {
    // A tool that waits to draw goes on waiting.
    event.stopPropagation();
    runGesture(event, editor.lifetime, (from) => startPanning(editor, from));
  };
  const repeat = (event: KeyboardEvent) => {
    if (event.key !== ' ') return;
    // The browser would scroll by a page each time that a held space key repeats.
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  hand.addEventListener('pointerdown', press, { signal });
  addEventListener('keydown', repeat, { signal, capture: true });
  addEventListener('keyup', drop, { signal, capture: true });
  addEventListener('blur', drop, { signal });
  editor.canvas.floats.append(hand);
}

/** Drags the page along with the pointer. */
export function startPanning(editor: EditorController, from: ScreenPoint): Gesture {
  if (editor.focusMode) return still;
  const { holder } = editor.canvas;
  const start = { left: holder.scrollLeft + from.clientX, top: holder.scrollTop + from.clientY };
  const move = ({ clientX, clientY }: ScreenPoint) =>
    holder.scrollTo({ left: start.left - clientX, top: start.top - clientY, behavior: 'instant' });
  return { cursor: 'grabbing', move, end: () => {}, cancel: () => {} };
}

/** Tenths do not add up in binary: without this, the smallest scale would take a step more. */
const exact = (scale: number) => Math.round(scale * 1e6) / 1e6;

/** The place that the last zoom held, and where on the screen. */
let last = { clientX: 0, clientY: 0, x: 0, y: 0 };

/** Scrolling goes by whole pixels. While the pointer rests, the place it was on first counts, so that what is lost does not add up. */
function heldPlace({ clientX, clientY }: ScreenPoint, now: Point, scale: number): Point {
  const isResting = clientX === last.clientX && clientY === last.clientY && Math.hypot(now.x - last.x, now.y - last.y) * scale < 2;
  if (!isResting) last = { clientX, clientY, ...now };
  return last;
}

function middleOf(element: Element): ScreenPoint {
  const { left, top, width, height } = element.getBoundingClientRect();
  return { clientX: left + width / 2, clientY: top + height / 2 };
}
