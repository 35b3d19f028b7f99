import { getCanvasBottomLimit, getTopBarInset } from '../../../common/utils/canvas-layout.ts';

const margin = 10;
const leastHeight = 200;

/** Where the panel begins, and how high it is: between the bars at the top and the foot of the canvas. */
export function placePanel(panel: HTMLElement): void {
  const top = getTopBarInset() + margin;
  const bottom = Math.max(getCanvasBottomLimit() - margin, top + leastHeight);
  Object.assign(panel.style, { top: `${top}px`, height: `${bottom - top}px` });
}
