import { areOverlapping, type Box, type Point } from '#common/utils/geometry.ts';

/** A box without a margin at its sides. */
export const shrunk = ({ x, y, width, height }: Box, by: number): Box => ({
  x: x + by,
  y: y + by,
  width: width - 2 * by,
  height: height - 2 * by,
});

/** The nearest place for a box at which it keeps its distance from all others. Beside one of them there always is one, unless it has to lie `within`. */
export function nearest(
  from: Point,
  size: Pick<Box, 'width' | 'height'>,
  others: readonly Box[],
  distance: number,
  within?: Box,
): Point | undefined {
  const isFree = ({ x, y }: Point) => {
    const box = { x: x - distance, y: y - distance, width: size.width + 2 * distance, height: size.height + 2 * distance };
    const isInside =
      !within ||
      (x >= within.x && y >= within.y && x + size.width <= within.x + within.width && y + size.height <= within.y + within.height);
    return isInside && !others.some((other) => areOverlapping(box, other));
  };
  const edges = { xs: [from.x, ...(within ? [within.x] : [])], ys: [from.y, ...(within ? [within.y] : [])] };
  const beside = others.flatMap((other) => {
    const xs = [other.x + other.width + distance + 1, other.x - size.width - distance - 1];
    const ys = [other.y + other.height + distance + 1, other.y - size.height - distance - 1];
    return [
      ...xs.flatMap((x) => [...edges.ys, other.y].map((y) => ({ x, y }))),
      ...ys.flatMap((y) => [...edges.xs, other.x].map((x) => ({ x, y }))),
    ];
  });
  const corners = edges.xs.flatMap((x) => edges.ys.map((y) => ({ x, y })));
  const farOf = ({ x, y }: Point) => Math.hypot(x - from.x, y - from.y);
  return [...corners, ...beside].sort((one, other) => farOf(one) - farOf(other)).find(isFree);
}
