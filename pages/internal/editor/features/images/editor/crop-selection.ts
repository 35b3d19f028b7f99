import { clamp } from '../../../../../../contract/clamp.ts';
import type { Box, Point } from '../../../../common/utils/geometry.ts';

type Size = Readonly<Pick<Box, 'width' | 'height'>>;

/** Width by height; "Original" leaves the selection free. */
export const cropRatios = { Original: 0, '1:1': 1, '4:3': 4 / 3, '3:4': 3 / 4, '16:9': 16 / 9, '9:16': 9 / 16 };
export type CropRatio = keyof typeof cropRatios;

/** By the points of the compass. */
export const handlesOf = (ratio: number): string[] => (ratio ? ['se'] : ['nw', 'n', 'ne', 'e', 'se', 's', 'sw', 'w']);

/** Free, a small square in the corner; with a ratio, as large as the picture allows. */
export function firstSelection({ width, height }: Size, ratio: number): Box {
  if (!ratio) return { x: 0, y: 0, width: Math.min(100, width), height: Math.min(100, height) };
  return inRatio({ x: 0, y: 0 }, Math.min(width, height * ratio), ratio);
}

/** The selection after a handle was pulled, or without one the whole of it. It never leaves the picture. */
export function pulled(from: Box, handle: string, pull: Point, picture: Size, ratio: number): Box {
  if (!handle) {
    const x = between(0, from.x + pull.x, picture.width - from.width);
    return { ...from, x, y: between(0, from.y + pull.y, picture.height - from.height) };
  }
  if (ratio) {
    const widest = Math.min(picture.width - from.x, (picture.height - from.y) * ratio);
    return inRatio(from, between(2, from.width + (pull.x + pull.y * ratio) / 2, widest), ratio);
  }
  let [left, top, right, bottom] = [from.x, from.y, from.x + from.width, from.y + from.height];
  if (handle.includes('w')) left = between(0, left + pull.x, right - 1);
  if (handle.includes('n')) top = between(0, top + pull.y, bottom - 1);
  if (handle.includes('e')) right = between(left + 1, right + pull.x, picture.width);
  if (handle.includes('s')) bottom = between(top + 1, bottom + pull.y, picture.height);
  return { x: left, y: top, width: right - left, height: bottom - top };
}

const between = (least: number, value: number, most: number) => clamp(Math.round(value), least, most);

const inRatio = ({ x, y }: Point, width: number, ratio: number): Box => ({
  x,
  y,
  width: Math.max(1, Math.floor(width)),
  height: Math.max(1, Math.floor(width / ratio)),
});
