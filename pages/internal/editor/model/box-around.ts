import { type Box, getRotatedSize } from '../../common/utils/geometry.ts';
import { isGroup, type Owner } from './PropertyStore.ts';

/** The smallest box that holds all of them. */
export function boxAround(boxes: readonly Readonly<Box>[]): Box {
  const x = Math.min(...boxes.map((box) => box.x));
  const y = Math.min(...boxes.map((box) => box.y));
  const right = Math.max(...boxes.map((box) => box.x + box.width));
  const bottom = Math.max(...boxes.map((box) => box.y + box.height));
  return { x, y, width: right - x, height: bottom - y };
}

/** A box in page units, turned about its middle by `angle` degrees. */
export type TurnedBox = Readonly<Box> & { readonly angle: number };

/** The upright box around all that an item shows. */
export const outerBox = (item: Owner): Box => (isGroup(item) ? item.box : uprightBox(item));

export const uprightBox = ({ x, y, width, height, angle }: TurnedBox): Box =>
  angle ? getRotatedSize(x, y, width, height, angle) : { x, y, width, height };
