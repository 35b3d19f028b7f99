/*
 * Draws stairs and other parts of a building as markup strings. The stairs share a step depth and
 * an arrow helper: each works out its step lines, lays them over a body, then adds the arrow and a
 * disc where the way starts or turns. Painting follows the order of joining, so lines come after
 * the surface they cross. The table at the end passes the drawings to furnitureStamps.
 */
import { pointOnCircle } from '../parts.ts';
import { closedPath, type DrawFurniture, drawDisc, furnitureStamps, put, rect, repeatBetween, strokedPath } from '../pieces.ts';

/**
 * The head has its tip at 0 0 and points up at angle 0, so x and y must be the end of the path and
 * the angle its last direction, such as 90 for a path that ends rightwards.
 */
const arrow = (path: string, x: number, y: number, angle: number) => strokedPath(path) + put(strokedPath('M-6 8L0 0L6 8'), x, y, angle);

/**
 * A target depth only: the count is rounded and the steps share the length evenly. A height of 300
 * gives 11 steps of about 27.3.
 */
const tread = 27;

/** One walks up to where the arrow points. */
const stairs: DrawFurniture = (width, height) => {
  const steps = repeatBetween(Math.round(height / tread), 0, height, (y) => (y > 0 ? `M0 ${y}H${width}` : ''));
  return `${rect(0, 0, width, height, 'body')}${strokedPath(steps, 'soft')}${arrow(`M${width / 2} ${height - 14}V16`, width / 2, 16, 0)}${drawDisc(width / 2, height - 14, 3, 'detail')}`;
};

const turningStairs: DrawFurniture = (width, height) => {
  // Both flights keep this width, so width and height must exceed 95. At 220 by 250 there are 6
  // steps up and 5 across, and the diagonal splits the corner landing.
  const wide = 95;
  const outline = `M0 0H${width}V${wide}H${wide}V${height}H0`;
  const up = repeatBetween(Math.round((height - wide) / tread), wide, height, (y) => `M0 ${y}H${wide}`);
  const across = repeatBetween(Math.round((width - wide) / tread), wide, width, (x) => `M${x} 0V${wide}`);
  const middle = wide / 2;
  const way = `M${middle} ${height - 14}V${middle}H${width - 14}`;
  return `${closedPath(outline, 'body')}${strokedPath(`${up}${across}M${wide} ${wide}L0 0`, 'soft')}${arrow(way, width - 14, middle, 90)}${drawDisc(middle, height - 14, 3, 'detail')}`;
};

const spiralStairs: DrawFurniture = (width) => {
  const radius = width / 2;
  const steps = Array.from({ length: 14 }, (_, index) =>
    put(strokedPath(`M0 -10V${-radius}`, 'soft'), radius, radius, index * (360 / 14)),
  ).join('');
  // Angles count clockwise from the top, where the path starts. Reaching 290 takes more than half
  // a circle, hence the large-arc flag, and the direction there is 290 + 90 - 360 = 20, the
  // arrow's angle.
  const [x, y] = pointOnCircle(290, radius * 0.62);
  const way = `M${radius} ${radius * 0.38}A${radius * 0.62} ${radius * 0.62} 0 1 1 ${(radius + x).toFixed(1)} ${(radius + y).toFixed(1)}`;
  return `${drawDisc(radius, radius, radius, 'body')}${steps}${arrow(way, radius + x, radius + y, 20)}${drawDisc(radius, radius, 9, 'detail')}`;
};

/**
 * The door leaves meet at half the width. The cabin ends 11 units before the front edge, which
 * leaves 5 clear behind the 6-deep doors.
 */
const elevator: DrawFurniture = (width, height) => {
  const doors = rect(width * 0.14, height - 6, width * 0.36, 6, 'glass') + rect(width * 0.5, height - 6, width * 0.36, 6, 'glass');
  const way = put(strokedPath('M-7 3L0 -4L7 3'), width / 2, height * 0.34) + put(strokedPath('M-7 -3L0 4L7 -3'), width / 2, height * 0.56);
  return `${rect(0, 0, width, height, 'detail', 2)}${rect(9, 9, width - 18, height - 20, 'body', 2)}${way}${doors}`;
};

const radiator: DrawFurniture = (width, height) =>
  rect(0, 0, width, height, 'body', 2) +
  strokedPath(
    repeatBetween(Math.round(width / 9), 0, width, (x) => (x > 0 ? `M${x} 2V${height - 2}` : '')),
    'soft',
  );

export const building = furnitureStamps('building', [
  ['stairs', 'Stairs', 95, 300, 'staircase, steps', stairs],
  ['stairs-corner', 'Turning stairs', 220, 250, 'staircase, steps, l-shaped', turningStairs],
  ['stairs-spiral', 'Spiral stairs', 170, 170, 'staircase, steps, round', spiralStairs, 'fixed'],
  ['elevator', 'Elevator', 160, 160, 'lift', elevator],
  [
    'column',
    'Column',
    35,
    35,
    'pillar, post',
    (width, height) => rect(0, 0, width, height, 'detail') + strokedPath(`M0 0L${width} ${height}M${width} 0L0 ${height}`, 'soft'),
  ],
  ['radiator', 'Radiator', 110, 12, 'heating, heater', radiator],
]);
