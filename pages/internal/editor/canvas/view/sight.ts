import { areOverlapping, type Box } from '../../../common/utils/geometry.ts';
import { uprightBox } from '../../model/box-around.ts';
import { renderGuarded } from '../../model/render-queue.ts';
import type { EditorController } from '../EditorController.ts';

/** How far around the canvas components still show, in screen pixels. */
const margin = 500;

/** What plays in an embed goes on while the user looks elsewhere. */
const alwaysDrawn = new Set(['QZ_Note', 'QZ_Embed']);

/** Within it the present components were chosen, in page units. */
let chosenFor: Box = { x: 0, y: 0, width: 0, height: 0 };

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

  /** Does nothing until the view has come near the edge of what shows; with `anew` the components have changed. */
  showNear(anew = false): void {
    // A picture shows the whole page.
    if (this.RENDER) return;
    if (!anew && isWithin(this.areaAround(margin / 2), chosenFor)) return;
    chosenFor = this.areaAround(margin);
    for (const page of this.loadedPages) {
      for (const component of page.childComponents) {
        const isNear = component.viewed?.offset !== undefined || areOverlapping(uprightBox(component), chosenFor);
        if (isNear === component.isDrawn) continue;
        if (isNear) renderGuarded(component);
        else if (!alwaysDrawn.has(component.NAME)) component.leaveOut();
      }
    }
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
