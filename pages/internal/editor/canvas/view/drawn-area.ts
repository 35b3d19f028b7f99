import { areOverlapping, type Box, holds } from '#common/utils/geometry.ts';
import { clamp } from '#contract/clamp.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { renderSoon } from '../../model/render-queue.ts';
import type { EditorController } from '../EditorController.ts';

/** How many components around the viewport are drawn in one frame. */
const atATime = 24;
/** How far around the canvas components still show, in screen pixels. */
const margin = 500;
/** How many screen pixels of that margin are filled with each frame, so that no frame of a zoom has to draw it all. */
const stride = 8;
/** The duration of a frame in which the browser has little to do, and that up to which a longer one takes in more, in milliseconds. */
const [frameTime, fullFrame] = [16, 60];
/** The most frames' worth of work that is done in one, and that up to which it grows while frames stay short. */
const [fastest, brisk] = [20, 6];
/** Where so many components are drawn, each frame takes the browser long: what lies around the view comes only when that moves. */
const crowd = 10_000;
let widening = 0;
/** When the last step was done that another one follows, and how many frames' worth of work it was. */
let [stepped, pace] = [Number.POSITIVE_INFINITY, 1];
/** Whether that was in a crowd. */
let wasFull = false;
/** The viewport when the drawn area last followed it. */
let before: Box | undefined;
/** How many milliseconds after its last step a zoom is at its end. */
const restTime = 100;
let resting = 0;
/** Where the pattern of a board is painted during a zoom. */
let painted: Box | undefined;
let isPrinted = false;

/** Viewport culling: components far from the view take no part in layout and painting, so moving something costs the same on a page of any size. */
export const viewportOperations = {
  followViewport(): void {
    const { holder } = this.canvas;
    const follow = () => this.showNear();
    holder.addEventListener('scroll', follow, { signal: this.lifetime });
    const size = new ResizeObserver(() => {
      // A larger canvas shows more than was painted for the last step of a zoom.
      if (painted) this.paintAll();
      follow();
      // What a larger canvas shows comes in the same frame, whose callbacks have been.
      if (widening) this.widenDrawnArea();
    });
    size.observe(holder);
    this.lifetime.addEventListener('abort', () => size.disconnect());
  },

  /** Does nothing until the view has come near the edge of what is drawn, or has become much smaller than that. */
  showNear(): void {
    // A picture shows the whole page.
    if (this.RENDER) return;
    const [least, most] = [this.areaAround(margin / 2), this.areaAround(margin * 2)];
    const isFitting = this.loadedPages.every(
      ({ drawnArea, hasDrawnAfar }) => drawnArea && !hasDrawnAfar && holds(drawnArea, least) && holds(most, drawnArea),
    );
    const shown = this.areaAround(0);
    if (painted) paintShown(this, holds(painted, shown) ? painted : this.areaAround(margin));
    if (isFitting && !widening) before = shown;
    else if (!this.loadedPages.every(({ drawnArea }) => drawnArea)) this.widenDrawnArea();
    // Once for each frame, however often the view moves before that.
    else widening ||= requestAnimationFrame(() => this.widenDrawnArea());
  },

  /** What shows is drawn at once, and what lies around it over the next frames; that moves along with the view. */
  widenDrawnArea(): void {
    cancelAnimationFrame(widening);
    widening = 0;
    if (this.lifetime.aborted || isPrinted) return;
    const [shown, least, most] = [this.areaAround(0), this.areaAround(stride), this.areaAround(margin)];
    const hasSameScale = before?.width === shown.width;
    const [right, down] = before && hasSameScale ? [shown.x - before.x, shown.y - before.y] : [0, 0];
    before = shown;
    // What leaves goes over some steps: with fewer things there, the next one would bring back what has just gone, without end.
    const staysFull = wasFull && hasSameScale && stepped < Number.POSITIVE_INFINITY;
    // Where thousands of components show, the browser takes its time for each frame, however little comes with it.
    const took = performance.now() - stepped;
    const more = took > 2 * frameTime ? Math.min(brisk, pace * (took < fullFrame ? 1.5 : 0.75)) : 1;
    pace = clamp(Math.max(took / frameTime - 1, more), 1, fastest);
    stepped = Number.POSITIVE_INFINITY;
    const isFull = staysFull || isCrowded(this.loadedPages, most);
    wasFull = isFull;
    let isBehind = false;
    const areas = this.loadedPages.map((page) => {
      const drawnArea = page.drawnArea && leading(page.drawnArea, right, down);
      const isComing = !drawnArea && page.childComponents.size() > atATime;
      const wanted =
        drawnArea && areOverlapping(drawnArea, least)
          ? widened(drawnArea, (pace * stride) / this.SCALE, least, most)
          : isComing
            ? least
            : most;
      // An area of which some is left out for good would have holes as soon as the view moves there.
      const next = isFull ? least : wanted;
      isBehind = !page.setDrawnArea(next, shown, pace * atATime) || isBehind;
      return next;
    });
    if (isBehind || (!isFull && areas.some((drawnArea) => drawnArea !== most))) {
      widening = requestAnimationFrame(() => this.widenDrawnArea());
      stepped = performance.now();
    }
    renderSoon(this.selectorResize);
  },

  /** Draws this part of the pages for the print; without one, that is over. On paper the canvas has another size, which says nothing of the view. */
  drawForPrint(area?: Box): void {
    isPrinted = area !== undefined;
    if (area) for (const page of this.loadedPages) page.setDrawnArea(area);
    else this.widenDrawnArea();
  },

  /** Whether the page is laid out for paper. */
  get isPrinting(): boolean {
    return isPrinted;
  },

  /** The part of the page on which the pattern of the board is painted while a zoom is under way. */
  get paintedArea(): Box | undefined {
    return painted;
  },

  /** The view rests. */
  paintAll(): void {
    clearTimeout(resting);
    painted = undefined;
    this.canvas.holder.classList.remove('is-zooming');
  },

  /** What the canvas shows of the page and so many screen pixels around it, in page units. */
  areaAround(pixels: number): Box {
    const { left, top, width, height } = this.canvas.holder.getBoundingClientRect();
    const { x, y } = this.canvas.toPage({ clientX: left - pixels, clientY: top - pixels }, this.SCALE);
    return { x, y, width: (width + 2 * pixels) / this.SCALE, height: (height + 2 * pixels) / this.SCALE };
  },
} satisfies ThisType<EditorController>;

/**
 * Has a step of a zoom paint the pattern only where it shows and a little around it. A moment later the rest follows. The things themselves
 * stay painted: whatever is cut off would have to be painted anew.
 */
export function paintShown(editor: EditorController, wanted?: Box): void {
  const { holder } = editor.canvas;
  const area = wanted ?? editor.areaAround(stride);
  if (editor.RENDER) return;
  if (area !== painted) {
    holder.classList.add('is-zooming');
    painted = area;
  }
  clearTimeout(resting);
  resting = window.setTimeout(() => editor.paintAll(), restTime);
}

export const clipAround = ({ x, y, width, height }: Box): string => `xywh(${x}px ${y}px ${width}px ${height}px)`;

/** What the view has left far behind is on its way out, and does not count. */
function isCrowded(pages: readonly QZ_Page[], around: Box): boolean {
  const counts = (component: QZ_Component) => component.isDrawn && areOverlapping(component.outerBox, around);
  return pages.reduce((sum, { childComponents }) => sum + childComponents.data.filter(counts).length, 0) > crowd;
}

/** Moved with the view, and as far again ahead of it: the browser scrolls on while we draw, and would show an empty page there. */
const leading = ({ x, y, width, height }: Box, right: number, down: number): Box => ({
  x: x + right + Math.min(0, right),
  y: y + down + Math.min(0, down),
  width: width + Math.abs(right),
  height: height + Math.abs(down),
});

/** A step larger on each side, but between `least` and `most`; `most` itself once that is reached. */
function widened(box: Box, step: number, least: Box, most: Box): Box {
  const x = Math.min(box.x - step, least.x);
  const y = Math.min(box.y - step, least.y);
  const right = Math.max(box.x + box.width + step, least.x + least.width);
  const bottom = Math.max(box.y + box.height + step, least.y + least.height);
  if (holds({ x, y, width: right - x, height: bottom - y }, most)) return most;
  const [left, top] = [Math.max(x, most.x), Math.max(y, most.y)];
  return { x: left, y: top, width: Math.min(right, most.x + most.width) - left, height: Math.min(bottom, most.y + most.height) - top };
}
