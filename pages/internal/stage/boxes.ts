import { type Box, getCorner, getRotatedSize, type Point } from '#common/utils/geometry.ts';

/** A box turned about its middle by `angle` degrees. */
export type TurnedBox = Readonly<Box> & { readonly angle: number };

/** The smallest box that holds all of them. */
export function boxAround(boxes: readonly Readonly<Box>[]): Box {
  let [x, y, right, bottom] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (const box of boxes) {
    x = Math.min(x, box.x);
    y = Math.min(y, box.y);
    right = Math.max(right, box.x + box.width);
    bottom = Math.max(bottom, box.y + box.height);
  }
  return { x, y, width: right - x, height: bottom - y };
}

export const uprightBox = ({ x, y, width, height, angle }: TurnedBox): Box =>
  angle ? getRotatedSize(x, y, width, height, angle) : { x, y, width, height };

export const middleOf = ({ x, y, width, height }: Readonly<Box>): Point => ({ x: x + width / 2, y: y + height / 2 });

/** The point after the plane was turned about the origin, by degrees. */
export function turned({ x, y }: Point, angle: number): Point {
  if (!angle) return { x, y };
  return getCorner(0, 0, x, y, (angle * Math.PI) / 180);
}

/** The four corners of a turned box, from the first one clockwise. */
export function cornersOf(box: TurnedBox): readonly [Point, Point, Point, Point] {
  const [across, down] = [box.width / 2, box.height / 2];
  const at = (x: number, y: number) => placeIn(box, { x, y });
  return [at(-across, -down), at(across, -down), at(across, down), at(-across, down)];
}

/** Converts an offset from the middle of a turned box, along its own axes, into a point of the drawing. */
export function placeIn(box: TurnedBox, fromMiddle: Point): Point {
  const [middle, way] = [middleOf(box), turned(fromMiddle, box.angle)];
  return { x: middle.x + way.x, y: middle.y + way.y };
}

/** Whether a point lies in a turned box, or no farther than `tolerance` from its sides. */
export function holdsPoint(box: TurnedBox, point: Point, tolerance = 0): boolean {
  const middle = middleOf(box);
  const { x, y } = turned({ x: point.x - middle.x, y: point.y - middle.y }, -box.angle);
  return Math.abs(x) <= box.width / 2 + tolerance && Math.abs(y) <= box.height / 2 + tolerance;
}

const sides = ['x', 'y', 'width', 'height'] as const;

/** Moves and scales a box along with the one around it. It stays a rectangle, however that is stretched. */
export function carryBox(box: TurnedBox, from: TurnedBox, to: TurnedBox): TurnedBox {
  const angle = box.angle + to.angle - from.angle;
  // Alone in the box it comes to lie as that does, to the last digit.
  if (angle === to.angle && sides.every((side) => box[side] === from[side])) return to;
  const [across, down] = growth(from, to);
  if (across === 1 && down === 1 && to.angle === from.angle) return { ...box, x: box.x + to.x - from.x, y: box.y + to.y - from.y };
  const side = turned({ x: 1, y: 0 }, box.angle - from.angle);
  const width = box.width * Math.hypot(side.x * across, side.y * down);
  const height = box.height * Math.hypot(side.y * across, side.x * down);
  const middle = carryPoint(middleOf(box), from, to);
  return { x: middle.x - width / 2, y: middle.y - height / 2, width, height, angle };
}

/** Moves and scales a line, which runs along the middle of its box, with the box around it: both of its ends go along. */
export function carryLine(box: TurnedBox, from: TurnedBox, to: TurnedBox): TurnedBox {
  const [start, end] = [-1, 1].map((side) => carryPoint(placeIn(box, { x: (side * box.width) / 2, y: 0 }), from, to)) as [Point, Point];
  return lineBetween(start, end, box.height);
}

export function lineBetween(start: Point, end: Point, height: number): TurnedBox {
  const width = Math.hypot(end.x - start.x, end.y - start.y);
  const angle = (Math.atan2(end.y - start.y, end.x - start.x) * 180) / Math.PI;
  return { x: (start.x + end.x - width) / 2, y: (start.y + end.y - height) / 2, width, height, angle };
}

export function carryPoint({ x, y }: Point, from: TurnedBox, to: TurnedBox): Point {
  const [across, down] = growth(from, to);
  const [middle, next] = [middleOf(from), middleOf(to)];
  const own = turned({ x: x - middle.x, y: y - middle.y }, -from.angle);
  const way = turned({ x: own.x * across, y: own.y * down }, to.angle);
  return { x: next.x + way.x, y: next.y + way.y };
}

/** The factors by which a box has grown on its two axes; 1 for a side without a length. */
export const growth = (from: Readonly<Box>, to: Readonly<Box>): readonly [across: number, down: number] => [
  from.width === 0 ? 1 : to.width / from.width,
  from.height === 0 ? 1 : to.height / from.height,
];

/** Clockwise in degrees, 0 straight above the middle. */
export const directionTo = ({ x, y }: Point, middle: Point): number => (Math.atan2(x - middle.x, middle.y - y) * 180) / Math.PI;

/** Whether a selection band catches a box: one that touches its edge stays out. */
export function checkSelection(box: Readonly<Box>, band: Readonly<Box>): boolean {
  const isWithin = (start: number, length: number, from: number, size: number) => start > from && start + length < from + size;
  return isWithin(box.x, box.width, band.x, band.width) && isWithin(box.y, box.height, band.y, band.height);
}
