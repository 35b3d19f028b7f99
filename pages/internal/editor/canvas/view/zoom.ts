import { areOverlapping, type Box, type Point } from '#common/utils/geometry.ts';
import { clamp } from '#contract/clamp.ts';
import { type Gesture, runGesture, type ScreenPoint } from '#stage/run-gesture.ts';
import { boxAround, outerBox } from '../../model/box-around.ts';
import { sizeSettingsOf } from '../../model/page-size.ts';
import { followers, renderSoon } from '../../model/render-queue.ts';
import type { EditorController } from '../EditorController.ts';
import { still } from '../modes/focusing.ts';
import { contentBox } from './canvas.ts';
import { phoneWidth } from './side-panels.ts';
import { paintShown } from './sight.ts';

const smallest = 0.1;
const largest = 3;
const step = 0.1;
/** What floats below a page that is played takes so much, in pixels. */
const viewingBar = 56;
/** A phone needs its width: so little stays free beside what is fitted there. */
const phoneEdge = 16;
/** The free space around what a viewer sees, in page units. */
const viewingRoom = 20;
/** What a unit of the wheel changes. A pinch comes in units of a few, a notch of a mouse wheel in a hundred or more. */
const [perPinch, perNotch] = [0.01, 0.001];

export const allowedScale = (scale: number): number => clamp(scale, smallest, largest);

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
    this.SCALE = next;
    this.zoomPage();
    const now = this.canvas.toPage(held, next);
    holder.scrollBy({ left: (x - now.x) * next, top: (y - now.y) * next, behavior: 'instant' });
    paintShown(this);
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
    const now = this.viewCenter;
    this.canvas.holder.scrollBy({ left: (x - now.x) * this.SCALE, top: (y - now.y) * this.SCALE, behavior });
  },

  /** The page has the whole window. */
  get fillsWindow(): boolean {
    // Also while the next page is on its way.
    return !this.isBarWanted && !this.SPECMODE && !this.SELECTMODE && !this.CURRENTMODE && !this.loadingProblem;
  },

  /** How much of the canvas no bar lies on, from its top; in pixels. */
  get clearHeight(): number {
    return this.canvas.holder.clientHeight - (this.isViewing && !this.fillsWindow ? viewingBar : 0);
  },

  /** What fitting shows, in page units: the whole page. */
  get boxToFit(): Box {
    return { x: 0, y: 0, ...this.pageSize };
  },

  zoomFit(): void {
    if (this.focusMode) return;
    const { clientWidth } = this.canvas.holder;
    const box = this.boxToFit;
    const edge = clientWidth < phoneWidth ? phoneEdge : this.pageAreaPadding;
    const ratio = Math.min(this.largestFit, (clientWidth - edge) / box.width, (this.clearHeight - edge) / box.height);
    this.SCALE = Math.max(smallest, Math.floor(ratio * 100) / 100);
    this.zoomPage();
    this.showBox(box);
  },

  /** Zooms for viewers: each page shows as it was meant, whole, or a long one in its width. On a phone it has all the room. */
  fitForViewing(): void {
    const { page, canvas, clearHeight } = this;
    const { clientWidth } = canvas.holder;
    const box = boxToView(this);
    if (!this.isViewing || this.fitted === page || this.fitted === 'all' || this.focusMode || clientWidth === 0) return;
    const isPhone = clientWidth < phoneWidth;
    const edge = this.fillsWindow ? 0 : isPhone ? phoneEdge : this.pageAreaPadding / 2;
    // What was not drawn for a size is not enlarged.
    const most = this.fillsWindow && this.isPageSized ? largest : this.largestFit;
    const [across, down] = [(clientWidth - edge) / box.width, (clearHeight - edge) / box.height];
    const isLong = isPhone || down < Math.min(1, across) / 2;
    this.SCALE = Math.max(smallest, Math.floor(Math.min(most, across, isLong ? most : down) * 100) / 100);
    this.fitted = page;
    this.fittedScale = this.SCALE;
    this.zoomPage();
    this.showBox(box);
  },

  get isPageSized(): boolean {
    return sizeSettingsOf(this.page, this.projectObj).sizeType !== 'sizeless';
  },

  /** An empty page opens as a whole, and another with the width of an empty one in view; but at no less than half its size. */
  showFirstPage(): void {
    // The user has already moved about on the page's preview.
    if (this.glimpse) return;
    if (this.isViewing) {
      // The panels have taken their room since it was loaded.
      this.fitted = null;
      this.fitForViewing();
      return;
    }
    if (this.keepsView) {
      this.viewportStateController.restore(true);
      return;
    }
    const { clientWidth, clientHeight } = this.canvas.holder;
    const { pageSize, smallestPage } = this;
    const isEmpty = this.page?.boxes.length === 0;
    const width = isEmpty ? pageSize.width : Math.min(pageSize.width, smallestPage.width);
    const edge = this.pageAreaPadding / 2;
    const ratio = Math.min(1, (clientWidth - edge) / width, isEmpty ? (clientHeight - edge) / pageSize.height : 1);
    if (clientWidth > 0) this.SCALE = Math.max(0.5, Math.floor(ratio * 100) / 100);
    this.zoomPage();
    this.showPageStart();
  },

  /** Ctrl with the wheel zooms around the pointer; a pinch on a trackpad comes as the same event. */
  pinchToZoom(event: WheelEvent): void {
    if (!event.ctrlKey && !event.metaKey) return;
    event.preventDefault();
    this.wheelZoomBy(event.deltaY, event);
  },

  wheelZoomBy(deltaY: number, at?: ScreenPoint): void {
    const factor = Math.abs(deltaY) < 50 ? perPinch : perNotch;
    if (this.pageloaded) this.zoomTo(Math.round((this.SCALE - deltaY * factor) * 1000) / 1000, at);
  },

  /** Whether the view of the page is remembered. Editors first see a page with a size whole, and later as they left it. */
  get keepsView(): boolean {
    return this.isPageSized && !this.isViewing && !this.RENDER;
  },

  /** Shows the start of a page that opens, unless all that is drawn lies elsewhere. */
  showPageStart(): void {
    if (this.keepsView) {
      this.viewportStateController.restore();
      return;
    }
    this.showBox(this.boxToFit);
    const boxes = this.page?.boxes ?? [];
    const seen = this.areaAround(0);
    if (!this.RENDER && boxes.length > 0 && !boxes.some((box) => areOverlapping(box, seen))) this.scrollToMinimumArea();
  },

  /** A part of the page in the middle of the canvas; of a larger one, its top or left. */
  showBox({ x, y, width, height }: Box): void {
    this.viewportStateController.untouched = null;
    const { holder, area } = this.canvas;
    // The panels beside the canvas take their room first.
    this.view?.renderNow();
    const room = (canvas: number, length: number) => {
      const free = canvas - Math.round(length * this.SCALE);
      return free >= 0 ? free / 2 : this.fillsWindow ? 0 : this.pageAreaPadding / 2;
    };
    const left = area.offsetLeft + x * this.SCALE - room(holder.clientWidth, width);
    const top = area.offsetTop + y * this.SCALE - room(this.clearHeight, height);
    holder.scrollTo({ left, top, behavior: 'instant' });
  },
} satisfies ThisType<EditorController>;

/** The middle of what is selected and in sight: whoever points at nothing comes nearer to that. */
export function selectedPlace(editor: EditorController): ScreenPoint | undefined {
  const { selectedItems, canvas, SCALE } = editor;
  const { x, y, width, height } = boxAround(selectedItems.map(outerBox));
  const middle = { x: x + width / 2, y: y + height / 2 };
  const isInSight = selectedItems.length > 0 && areOverlapping({ ...middle, width: 1, height: 1 }, editor.areaAround(0));
  return isInSight ? canvas.toWindow(middle, SCALE) : undefined;
}

export function followWheel(editor: EditorController): void {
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
  return direction > 0 ? editor.SCALE < largest : editor.SCALE > smallest;
}

/**
 * Fits the page again once the canvas has another size. `top` was at its upper edge, in page units. False for a user who works or has
 * zoomed.
 */
export function fitAnew(editor: EditorController, top: number): boolean {
  if (editor.viewportStateController.followCanvas()) return true;
  if (!editor.isViewing || !editor.page || editor.fitted !== editor.page || editor.SCALE !== editor.fittedScale) return false;
  editor.fitted = null;
  editor.fitForViewing();
  const { holder, area } = editor.canvas;
  if (top > 0) holder.scrollTo({ top: area.offsetTop + top * editor.SCALE, behavior: 'instant' });
  return true;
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

/** The box that viewers see. On a page without a size that is its content with a little room around. */
function boxToView(editor: EditorController): Box {
  const { page } = editor;
  if (!page?.boxes.length || editor.isPageSized) return editor.boxToFit;
  const { x, y, width, height } = contentBox(page);
  return { x: x - viewingRoom, y: y - viewingRoom, width: width + 2 * viewingRoom, height: height + 2 * viewingRoom };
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
