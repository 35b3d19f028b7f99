import { type Box, getCorner, type Point } from '#common/utils/geometry.ts';
import type { ScreenPoint } from '#stage/run-gesture.ts';
import type { Enterable } from './Enterable.ts';

/** A place in the window, such as a pointer event, in the component's own pixels: whatever the zoom, and however it is turned. */
export function placeInside({ element, ground, editor, angle, presence }: Enterable, at: ScreenPoint): Point {
  const { x, y, width, height } = element.getBoundingClientRect();
  const turn = presence.isFocused ? 0 : (-angle * Math.PI) / 180;
  const fromMiddle = getCorner(0, 0, at.clientX - x - width / 2, at.clientY - y - height / 2, turn);
  return { x: fromMiddle.x / editor.SCALE + ground.offsetWidth / 2, y: fromMiddle.y / editor.SCALE + ground.offsetHeight / 2 };
}

/** Where such a place lies in the window now. */
export function placeInWindow({ element, ground, editor, angle, presence }: Enterable, at: Point): ScreenPoint {
  const { x, y, width, height } = element.getBoundingClientRect();
  const turn = presence.isFocused ? 0 : (angle * Math.PI) / 180;
  const fromMiddle = getCorner(0, 0, (at.x - ground.offsetWidth / 2) * editor.SCALE, (at.y - ground.offsetHeight / 2) * editor.SCALE, turn);
  return { clientX: x + width / 2 + fromMiddle.x, clientY: y + height / 2 + fromMiddle.y };
}

/** What of the content lies at a place of the window, of those that match; also while it does not take the pointer, or a panel covers it. */
export function elementAt({ ground, root }: Enterable, { clientX, clientY }: ScreenPoint, selector: string): HTMLElement | undefined {
  const wasOpen = ground.classList.contains('is-open');
  ground.classList.add('is-open');
  const met = (root instanceof ShadowRoot ? root : document).elementsFromPoint(clientX, clientY);
  ground.classList.toggle('is-open', wasOpen);
  return met.find((each) => root.contains(each))?.closest<HTMLElement>(selector) ?? undefined;
}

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
