import { clamp } from '#contract/clamp.ts';
import type { DesignPage, DesignRect } from '#contract/powerups/design.ts';

/** The distance between two places that are tried, as a part of the page. */
const step = 0.05;

/**
 * Finds the free place for a box that is nearest to its own: it covers no words and nothing else that one reads. Without one it is the
 * box's own place on the page.
 */
export function freePlaceOnPage({ w, h, els }: Pick<DesignPage, 'w' | 'h' | 'els'>, box: DesignRect): { x: number; y: number } {
  const others = els.filter(({ type, hidden }) => !hidden && type !== 'shape' && type !== 'image');
  const isFree = ({ x, y }: { x: number; y: number }) =>
    others.every((other) => x >= other.x + other.w || x + box.w <= other.x || y >= other.y + other.h || y + box.h <= other.y);
  const [right, bottom] = [Math.max(0, w - box.w), Math.max(0, h - box.h)];
  const near = { x: Math.round(clamp(box.x, 0, right)), y: Math.round(clamp(box.y, 0, bottom)) };
  // Not against the edge of the page.
  const along = (size: number, most: number) =>
    Array.from({ length: Math.floor(1 / step) }, (_, index) => Math.round((index + 1) * step * size)).filter(
      (at) => at <= most - step * size,
    );
  const places = along(w, right).flatMap((x) => along(h, bottom).map((y) => ({ x, y })));
  const farness = ({ x, y }: { x: number; y: number }) => Math.hypot(x - near.x, y - near.y);
  return [near, ...places.sort((one, other) => farness(one) - farness(other))].find(isFree) ?? near;
}
