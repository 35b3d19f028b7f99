import type { Box } from '../../common/utils/geometry.ts';

/** The smallest box that holds all of them. */
export function boxAround(boxes: readonly Readonly<Box>[]): Box {
  const x = Math.min(...boxes.map((box) => box.x));
  const y = Math.min(...boxes.map((box) => box.y));
  const right = Math.max(...boxes.map((box) => box.x + box.width));
  const bottom = Math.max(...boxes.map((box) => box.y + box.height));
  return { x, y, width: right - x, height: bottom - y };
}
