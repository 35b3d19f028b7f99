import type { Box } from '../../../common/utils/geometry.ts';
import { renderSoon } from '../../model/render-queue.ts';
import type { EditorController } from '../EditorController.ts';

/** How far around the canvas components still show, in screen pixels. */
const margin = 500;

/** Components far from the view take no part in layout and painting: moving something costs the same on a page of any size. */
export const sightOperations = {
  followSight(): void {
    const { holder } = this.canvas;
    const follow = () => this.showNear();
    holder.addEventListener('scroll', follow, { signal: this.lifetime });
    const size = new ResizeObserver(follow);
    size.observe(holder);
    this.lifetime.addEventListener('abort', () => size.disconnect());
  },

  /** Does nothing until the view has come near the edge of what is drawn, or has become much smaller than that. */
  showNear(): void {
    // A picture shows the whole page.
    if (this.RENDER) return;
    const [least, most] = [this.areaAround(margin / 2), this.areaAround(margin * 2)];
    if (this.loadedPages.every(({ sight }) => sight && isWithin(least, sight) && isWithin(sight, most))) return;
    const sight = this.areaAround(margin);
    for (const page of this.loadedPages) page.setSight(sight);
    renderSoon(this.selectorResize);
  },

  /** What the canvas shows of the page and so many screen pixels around it, in page units. */
  areaAround(pixels: number): Box {
    const { left, top, width, height } = this.canvas.holder.getBoundingClientRect();
    const { x, y } = this.canvas.toPage({ clientX: left - pixels, clientY: top - pixels }, this.SCALE);
    return { x, y, width: (width + 2 * pixels) / this.SCALE, height: (height + 2 * pixels) / this.SCALE };
  },
} satisfies ThisType<EditorController>;

const isWithin = (one: Box, other: Box) =>
  one.x >= other.x && one.y >= other.y && one.x + one.width <= other.x + other.width && one.y + one.height <= other.y + other.height;
