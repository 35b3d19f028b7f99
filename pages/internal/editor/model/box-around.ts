import type { Box } from '#common/utils/geometry.ts';
import { isGroup, type Owner } from './PropertyStore.ts';

export { boxAround, type TurnedBox, uprightBox } from '#stage/boxes.ts';

/** The upright box around all that an item shows. */
export const outerBox = (item: Owner): Readonly<Box> => (isGroup(item) ? item.box : item.outerBox);
