import { type Box, getCorner, type Point } from '#common/utils/geometry.ts';
import type { Enterable } from './Enterable.ts';

/** A place in the window, such as a pointer event, in the component's own pixels: whatever the zoom, and however it is turned. */
export function placeInside({ element, ground, editor, angle, presence }: Enterable, at: { clientX: number; clientY: number }): Point {
  const { x, y, width, height } = element.getBoundingClientRect();
  const turn = presence.isFocused ? 0 : (-angle * Math.PI) / 180;
  const fromMiddle = getCorner(0, 0, at.clientX - x - width / 2, at.clientY - y - height / 2, turn);
  return { x: fromMiddle.x / editor.SCALE + ground.offsetWidth / 2, y: fromMiddle.y / editor.SCALE + ground.offsetHeight / 2 };
}

/** What an event is over, of those that match. */
export const elementAt = ({ clientX, clientY }: MouseEvent, selector: string): HTMLElement | null | undefined =>
  document.elementFromPoint(clientX, clientY)?.closest<HTMLElement>(selector);

/** The box of an element of the content, in the same pixels. Transforms do not count. */
export function boxInside({ ground }: Enterable, element: HTMLElement): Box {
  const box = { x: 0, y: 0, width: element.offsetWidth, height: element.offsetHeight };
  for (let at: Element | null = element; at instanceof HTMLElement && at !== ground; at = at.offsetParent) {
    box.x += at.offsetLeft;
    box.y += at.offsetTop;
  }
  for (let at = element.parentElement; at && at !== ground; at = at.parentElement) {
    box.x -= at.scrollLeft;
    box.y -= at.scrollTop;
  }
  return box;
}
