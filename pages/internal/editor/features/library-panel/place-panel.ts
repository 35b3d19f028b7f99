import { getCanvasBottomLimit, getTopBarInset } from '#common/utils/canvas-layout.ts';

const margin = 10;
const leastHeight = 200;

/** In milliseconds: the bars at the foot change places when the user goes into a frame. */
const settling = 500;
let timer = 0;

/** Places a panel between the bars at the top and the foot of the canvas. */
export function placePanel(panel: HTMLElement): void {
  clearTimeout(timer);
  timer = window.setTimeout(() => place(panel), settling);
  place(panel);
}

function place(panel: HTMLElement): void {
  const top = getTopBarInset() + margin;
  const bottom = Math.max(getCanvasBottomLimit() - margin, top + leastHeight);
  Object.assign(panel.style, { top: `${top}px`, height: `${bottom - top}px` });
}

/** Moves a frame out from beneath the panel that covers it on a board, if there is room. */
export function uncover(frame: HTMLElement, panel: HTMLElement, canvas: HTMLElement): void {
  const [covered, cover, room] = [frame, panel, canvas].map((each) => each.getBoundingClientRect()) as [DOMRect, DOMRect, DOMRect];
  const way = cover.right + margin - covered.left;
  if (way > 0 && covered.right > room.left && covered.right + way <= room.right) canvas.scrollBy({ left: -way, behavior: 'instant' });
}
