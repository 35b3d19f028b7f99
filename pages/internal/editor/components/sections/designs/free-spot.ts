import type { Box, Point } from '#common/utils/geometry.ts';

/** The distance between neighbours, in board units. */
const gap = 80;
const mostTries = 60;

type Size = Readonly<Pick<Box, 'width' | 'height'>>;

/** The corner of a place of this size on the right of a box, on its top line. What lies above or below it, however near, is no obstacle. */
export function freeSpotBeside(box: Readonly<Box>, { width, height }: Size, others: readonly Readonly<Box>[]): Point {
  const obstacles = others.filter((other) => other.width > 0 && other.height > 0);
  const spot = { x: box.x + box.width + gap, y: box.y };
  const isHit = (other: Readonly<Box>) =>
    spot.x < other.x + other.width + gap && spot.x + width + gap > other.x && spot.y < other.y + other.height && spot.y + height > other.y;
  for (let tries = 0; tries < mostTries; tries++) {
    const hit = obstacles.find(isHit);
    if (!hit) break;
    spot.x = hit.x + hit.width + gap;
  }
  return spot;
}
