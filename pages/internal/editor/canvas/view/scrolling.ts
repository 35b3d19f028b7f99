import type { Box } from '../../../common/utils/geometry.ts';
import { outerBox } from '../../model/box-around.ts';
import type { Owner } from '../../model/PropertyStore.ts';
import type { EditorController } from '../EditorController.ts';

/** Room for the handles around what is brought into view, in screen pixels. */
const margin = 24;

/** Bringing a part of the page into view. */
export const scrollingOperations = {
  /** A component or group that is not wholly in view comes to the middle of the canvas. */
  scrollToComponent(item: Owner): void {
    const box = outerBox(item);
    const { left, top } = wayTo(box, this.areaAround(0));
    if (left !== 0 || top !== 0) this.showBox(box);
  },

  /** To the top left corner of what the page shows. */
  scrollToMinimumArea(): void {
    const { holder, area } = this.canvas;
    const { lowestX, lowestY } = this.getLowestPositions();
    holder.scrollTo({ left: area.offsetLeft + lowestX * this.SCALE, top: area.offsetTop + lowestY * this.SCALE, behavior: 'instant' });
  },

  /** Scrolls no further than it takes. */
  reveal(box: Readonly<Box>): void {
    const { left, top } = wayTo(box, this.areaAround(-margin));
    this.canvas.holder.scrollBy({ left: left * this.SCALE, top: top * this.SCALE, behavior: 'instant' });
  },
} satisfies ThisType<EditorController>;

/** How far the view must move to hold the box; of a larger one it then shows a part and nothing else. */
function wayTo(box: Readonly<Box>, view: Readonly<Box>): { left: number; top: number } {
  const nearest = (toStart: number, toEnd: number) => (toStart * toEnd <= 0 ? 0 : Math.abs(toStart) < Math.abs(toEnd) ? toStart : toEnd);
  return {
    left: nearest(box.x - view.x, box.x + box.width - view.x - view.width),
    top: nearest(box.y - view.y, box.y + box.height - view.y - view.height),
  };
}
