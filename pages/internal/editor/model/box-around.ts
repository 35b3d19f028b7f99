import { type Box, getRotatedSize } from '../../common/utils/geometry.ts';
import { isGroup, type Owner } from './PropertyStore.ts';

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

/** A box in page units, turned about its middle by `angle` degrees. */
export type TurnedBox = Readonly<Box> & { readonly angle: number };

/** The upright box around all that an item shows. */
export const outerBox = (item: Owner): Box => (isGroup(item) ? item.box : uprightBox(item));

export const uprightBox = ({ x, y, width, height, angle }: TurnedBox): Box =>
  angle ? getRotatedSize(x, y, width, height, angle) : { x, y, width, height };
