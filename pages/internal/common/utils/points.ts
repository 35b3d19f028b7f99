import type { Box, Point } from './geometry.ts';

export const distance = (one: Point, other: Point): number => Math.hypot(other.x - one.x, other.y - one.y);

export const halfway = (one: Point, other: Point): Point => ({ x: (one.x + other.x) / 2, y: (one.y + other.y) / 2 });

/** The point `length` away from `from` on the way to `to`. */
export function towards(from: Point, to: Point, length: number): Point {
  const share = length / (distance(from, to) || 1);
  return { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share };
}

/** The smallest box that holds all of them. */
export function boxThrough(points: readonly Point[]): Box {
  const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)];
  const [x, y] = [Math.min(...xs), Math.min(...ys)];
  return { x, y, width: Math.max(...xs) - x, height: Math.max(...ys) - y };
}

/** A point as path data has it. */
export const written = ({ x, y }: Point): string => `${Math.round(x * 100) / 100} ${Math.round(y * 100) / 100}`;

/** Path data of straight lines through the points. */
export const linesThrough = (points: readonly Point[]): string => `M${points.map(written).join('L')}`;

/** A path through these points with round corners, as far as the lines beside them have room. A point may have a radius of its own. */
export function roundedThrough(points: readonly (Point & { radius?: number })[], radius: number, ends: 'open' | 'closed' = 'open'): string {
  const corners = points.map((point, index) => {
    const isEnd = ends === 'open' && (index === 0 || index === points.length - 1);
    const [before = point, after = point] = [points.at(index - 1), points[(index + 1) % points.length]];
    const room = (other: typeof point) => distance(point, other) / (other.radius === 0 ? 1 : 2);
    const cut = isEnd ? 0 : Math.min(point.radius ?? radius, room(before), room(after));
    return cut > 0 ? `${written(towards(point, before, cut))}Q${written(point)} ${written(towards(point, after, cut))}` : written(point);
  });
  return `M${corners.join('L')}${ends === 'closed' ? 'Z' : ''}`;
}

/** A smooth curve from the first point to the last. The others draw it towards them; it passes halfway between each two of those. */
export function curveAlong(points: readonly Point[]): string {
  if (points.length < 3) return linesThrough(points);
  const bows = points.slice(1, -1).map((point, index) => {
    const next = points[index + 2] as Point;
    return `Q${written(point)} ${written(index + 3 === points.length ? next : halfway(point, next))}`;
  });
  return linesThrough(points.slice(0, 1)) + bows.join('');
}
