import { areOverlapping, type Box, type Point } from '#common/utils/geometry.ts';
import { giveMissingRoom } from '../../components/base/edit-letters.ts';
import { boxAround, outerBox, uprightBox } from '../../model/box-around.ts';
import type { Owner } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_UndoDAO } from '../../model/undo/QZ_UndoDAO.ts';
import type { EditorController } from '../EditorController.ts';
import type { WritableEditor } from '../WritableEditor.ts';
import { contentBox } from './canvas.ts';
import { fitAnew } from './fitting.ts';
import { noteOrigin, showUndone } from './undone-place.ts';

/** Room for the handles around what is brought into view, in screen pixels. */
const margin = 40;
/** The free space beside what is shown as a whole, in page units. */
const gapAround = 80;
/** In milliseconds. */
const doubleClickTime = 500;

/** Bringing a part of the page into view. */
export const scrollingOperations = {
  /** A component or group that is not wholly in view comes to the middle of the canvas. */
  scrollToComponent(item: Owner): void {
    const box = outerBox(item);
    const { left, top } = wayTo(box, this.areaAround(0));
    if (left === 0 && top === 0) return;
    noteOrigin(this, [item]);
    this.showBox(box);
  },

  /** What has just come to the page, in as small a scale as that takes. */
  showAll(components: readonly QZ_Component[]): void {
    noteOrigin(this, components);
    const box = boxAround(components.map(outerBox));
    const room = this.areaAround(0);
    const ratio = Math.min(room.width / (box.width + gapAround), room.height / (box.height + gapAround));
    if (ratio < 1) this.zoomTo(this.SCALE * ratio);
    const { left, top } = wayTo(box, this.areaAround(0));
    if (left !== 0 || top !== 0) this.showBox(box);
  },

  showReplayed(replayed: QZ_UndoDAO, inverse: readonly QZ_UndoDAO[]): void {
    showUndone(this, replayed, inverse);
    if (this.page) void giveMissingRoom(this.page);
  },

  /** Scrolls to the top left corner of what the page shows. */
  scrollToMinimumArea(): void {
    const { holder, area } = this.canvas;
    const { lowestX, lowestY } = this.getLowestPositions();
    holder.scrollTo({ left: area.offsetLeft + lowestX * this.SCALE, top: area.offsetTop + lowestY * this.SCALE, behavior: 'instant' });
  },

  /** The canvas has lost so many screen pixels: it scrolls no further than it takes to show what it showed of the box, and not at all while that shows. */
  keepInView(box: Readonly<Box>, lost: Point): void {
    if (!areOverlapping(box, this.areaAround(Math.max(lost.x, lost.y, 0)))) return;
    const hidden = wayTo(box, this.areaAround(0));
    const { left, top } = wayTo(box, this.areaAround(-margin));
    const within = (way: number, most: number) => (most > 0 ? Math.sign(way) * Math.min(Math.abs(way) * this.SCALE, most + margin) : 0);
    scrollAtOnce(this.canvas.holder, hidden.left && within(left, lost.x), hidden.top && within(top, lost.y));
  },
} satisfies ThisType<EditorController>;

/** Scrolling by nothing, too, would end a smooth way that the view is on. */
function scrollAtOnce(holder: HTMLElement, left: number, top: number): void {
  if (left || top) holder.scrollBy({ left, top, behavior: 'instant' });
}

/**
 * The page stays where it is on the screen when a panel opens; in a window of another size, what was in the middle of the canvas is there
 * again, and a viewer has the whole page in it. But neither takes the selection out of view, and a smaller window does not lose the
 * drawing.
 */
export function followSides(editor: EditorController): void {
  const { holder, area } = editor.canvas;
  const measure = () => ({
    window: `${innerWidth} ${innerHeight}`,
    rect: holder.getBoundingClientRect(),
    fromMiddle: { x: area.offsetLeft - holder.clientWidth / 2, y: area.offsetTop - holder.clientHeight / 2 },
  });
  let last = measure();
  const sides = new ResizeObserver(() => {
    const now = measure();
    const { x, y } = last.fromMiddle;
    // The bars of a phone's browser come and go while one scrolls: they leave the page as it is.
    const isOther = now.rect.width !== last.rect.width || (now.rect.height !== last.rect.height && !editor.isOnPhone);
    if (isOther && fitAnew(editor, (holder.scrollTop - y - last.rect.height / 2) / editor.SCALE)) {
      last = measure();
      return;
    }
    const isSameWindow = now.window === last.window;
    const [left, top] = isSameWindow ? [now.rect.left - last.rect.left, 0] : [now.fromMiddle.x - x, now.fromMiddle.y - y];
    scrollAtOnce(holder, left, top);
    const drawing = !isSameWindow && editor.page?.childComponents.size() ? contentBox(editor.page) : null;
    const kept = editor.componentSelect.length > 0 ? uprightBox(editor.selectionBox) : drawing;
    if (kept) editor.keepInView(kept, { x: last.rect.width - now.rect.width, y: last.rect.height - now.rect.height });
    last = now;
  });
  sides.observe(holder);
  editor.lifetime.addEventListener('abort', () => sides.disconnect());
}

/** Delays the right side if it would push a clicked item away, until a double click can no longer come. */
export function holdSideBack(editor: WritableEditor, item: Owner): void {
  if (editor.keepsPanelOpen || !editor.opensFullPanel || editor.lastSetting || editor.isSideHeldBack) return;
  const [box, seen] = [outerBox(item), editor.areaAround(-margin)];
  const side = (editor.splitterPosition[editor.CURRENTMODE] ?? 0) / editor.SCALE;
  if (box.x + box.width <= seen.x + seen.width - side) return;
  editor.isSideHeldBack = true;
  const release = () => {
    editor.isSideHeldBack = document.querySelector('.editor-holder:active, .editor-shield') !== null;
    if (editor.isSideHeldBack) setTimeout(release, doubleClickTime / 4);
    else editor.redraw();
  };
  setTimeout(release, doubleClickTime);
}

/** How far the view must move to hold the box; of a larger one it then shows a part and nothing else. */
function wayTo(box: Readonly<Box>, view: Readonly<Box>): { left: number; top: number } {
  const nearest = (toStart: number, toEnd: number) => (toStart * toEnd <= 0 ? 0 : Math.abs(toStart) < Math.abs(toEnd) ? toStart : toEnd);
  return {
    left: nearest(box.x - view.x, box.x + box.width - view.x - view.width),
    top: nearest(box.y - view.y, box.y + box.height - view.y - view.height),
  };
}
