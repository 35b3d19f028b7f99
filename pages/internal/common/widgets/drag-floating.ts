import { clamp } from '#contract/clamp.ts';
import type { Point } from '../utils/geometry.ts';

/**
 * Follows a press on a floating element, or on its grip, until the release. `place` hears where its corner would lie in its offset parent,
 * which it never leaves.
 */
export function dragFloating(press: PointerEvent, element: HTMLElement, place: (corner: Point) => void): void {
  const room = element.offsetParent?.getBoundingClientRect() ?? new DOMRect(0, 0, innerWidth, innerHeight);
  const start = element.getBoundingClientRect();
  if (press.button !== 0) return;
  press.preventDefault();
  const over = new AbortController();
  const { signal } = over;
  const within = (value: number, most: number) => Math.round(clamp(value, 0, most));
  const move = ({ clientX, clientY }: PointerEvent) =>
    place({
      x: within(start.left - room.left + clientX - press.clientX, room.width - start.width),
      y: within(start.top - room.top + clientY - press.clientY, room.height - start.height),
    });
  addEventListener('pointermove', move, { signal });
  for (const type of ['pointerup', 'pointercancel']) addEventListener(type, () => over.abort(), { signal });
}
