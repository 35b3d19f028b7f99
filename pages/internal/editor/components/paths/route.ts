import type { Box, Point } from '#common/utils/geometry.ts';

export type Axis = 'x' | 'y';

/** The end of a connector at a shape: it leaves `point` along `axis`, in the direction of `way`, and keeps out of `box`. */
export interface End {
  readonly point: Point;
  readonly axis: Axis;
  readonly way: 1 | -1;
  readonly box: Readonly<Box>;
}

export const otherAxis = (axis: Axis): Axis => (axis === 'x' ? 'y' : 'x');

/** The distance at which a route goes round a shape. */
export const routeMargin = 20;

/** What a route is charged besides its length. */
const costs = { bend: 30, grazing: 100, crossing: 1e6 };
const mostBends = 5;

/**
 * The cheapest right-angled route between two ends. Its lines run in lanes: along the sides of the two shapes, and through the
 * middle between them, which wins among equals when `prefersMiddle`.
 */
export function elbowRoute(start: End, end: End, prefersMiddle = true): Point[] {
  const lanes = { x: lanesOf('x', start, end, prefersMiddle), y: lanesOf('y', start, end, prefersMiddle) };
  let best = { cost: Number.POSITIVE_INFINITY, points: [start.point, end.point] };

  const costOf = (from: Point, to: Point): number => {
    if (from === start.point && !leaves(start, to)) return Number.POSITIVE_INFINITY;
    if (to === end.point && !leaves(end, from)) return Number.POSITIVE_INFINITY;
    const tolls = (from === start.point ? 0 : toll(from, to, start.box)) + (to === end.point ? 0 : toll(from, to, end.box));
    return stepsBetween(from, to) + costs.bend + tolls;
  };
  const extend = (points: Point[], axis: Axis, cost: number): void => {
    const last = points.at(-1) as Point;
    if (axis !== end.axis) {
      const corner = moved(last, axis, end.point[axis]);
      const whole = cost + costOf(last, corner) + costOf(corner, end.point);
      if (whole < best.cost - 0.01) best = { cost: whole, points: [...points, corner, end.point] };
    }
    if (points.length === mostBends) return;
    for (const lane of lanes[axis]) {
      const next = moved(last, axis, lane);
      const soFar = cost + costOf(last, next);
      const atLeast = soFar + stepsBetween(next, end.point) + costs.bend * (axis === end.axis ? 2 : 3);
      if (lane !== last[axis] && atLeast < best.cost - 0.01) extend([...points, next], otherAxis(axis), soFar);
    }
  };
  extend([start.point], start.axis, 0);
  return simplifyPath(best.points);
}

/**
 * A route that the user has shaped, between the ends as they are now. Its middle goes along as far as both ends have gone the same
 * way. Nothing when it can no longer leave a shape by its side.
 */
export function keptRoute(shaped: readonly Point[], start: End, end: End): Point[] | undefined {
  const [first, last] = [shaped[0], shaped.at(-1)];
  if (!first || !last || shaped.length < 3) return undefined;
  const shift = (axis: Axis) => common(start.point[axis] - first[axis], end.point[axis] - last[axis]);
  const inner = shaped.slice(1, -1).map(({ x, y }) => ({ x: x + shift('x'), y: y + shift('y') }));
  const [second, lastButOne] = [inner[0] as Point, inner.at(-1) as Point];
  second[otherAxis(start.axis)] = start.point[otherAxis(start.axis)];
  lastButOne[otherAxis(end.axis)] = end.point[otherAxis(end.axis)];
  const points = [start.point, ...inner, end.point];
  const isSquare = points.slice(1).every(({ x, y }, index) => x === points[index]?.x || y === points[index]?.y);
  return isSquare && leaves(start, second) && leaves(end, lastButOne) ? simplifyPath(points) : undefined;
}

/** Removes the points of a path that lie on a horizontal or vertical line with their neighbours. */
export function simplifyPath(points: readonly Point[]): Point[] {
  const kept: Point[] = [];
  for (const point of points) {
    const [before, last] = [kept.at(-2), kept.at(-1)];
    if (before && last && (['x', 'y'] as const).some((axis) => before[axis] === last[axis] && last[axis] === point[axis])) kept.pop();
    kept.push(point);
  }
  return kept;
}

export const moved = ({ x, y }: Point, axis: Axis, to: number): Point => (axis === 'x' ? { x: to, y } : { x, y: to });

const stepsBetween = (one: Point, other: Point) => Math.abs(one.x - other.x) + Math.abs(one.y - other.y);

const farSide = (box: Readonly<Box>, axis: Axis) => box[axis] + (axis === 'x' ? box.width : box.height);

const leaves = ({ point, axis, way }: End, to: Point) => (to[axis] - point[axis]) * way > 0;

const common = (one: number, other: number) => (one * other <= 0 ? 0 : Math.abs(one) < Math.abs(other) ? one : other);

function lanesOf(axis: Axis, start: End, end: End, prefersMiddle: boolean): number[] {
  const boxes = [start.box, end.box];
  const sides = boxes.flatMap((box) => [box[axis] - routeMargin, farSide(box, axis) + routeMargin]);
  const [gapStart, gapEnd] = [Math.min(...boxes.map((box) => farSide(box, axis))), Math.max(...boxes.map((box) => box[axis]))];
  const middle = gapStart < gapEnd ? (gapStart + gapEnd) / 2 : (start.point[axis] + end.point[axis]) / 2;
  return prefersMiddle ? [middle, ...sides] : [...sides, middle];
}

/** What it costs a level or upright line to run through a box, or close to it. */
function toll(from: Point, to: Point, { x, y, width, height }: Readonly<Box>): number {
  const beside = Math.max(x - Math.max(from.x, to.x), Math.min(from.x, to.x) - x - width);
  const away = Math.max(beside, y - Math.max(from.y, to.y), Math.min(from.y, to.y) - y - height);
  return away <= 0 ? costs.crossing : away < routeMargin / 2 ? costs.grazing : 0;
}
