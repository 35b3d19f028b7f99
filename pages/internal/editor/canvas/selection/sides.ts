import { directionOf, type Side, sidesWithRoom } from '#stage/sides.ts';
import { isFree, keepsItsSize } from '../../model/fit.ts';
import type { QZ_Selector } from './QZ_Selector.ts';

/** The handles that the outline has room for on the screen, and that its component allows. */
export function shownSides(selector: QZ_Selector, scale: number, box = selector.box): Side[] {
  if (keepsItsSize(selector.items)) return [];
  const { resizes = 'both' } = selector.component ?? {};
  const isAllowed = (side: Side) => {
    const { across, down } = directionOf(side);
    return (down === 0 || isFree(resizes, 'height')) && (across === 0 || isFree(resizes, 'width'));
  };
  return sidesWithRoom(box.width * scale, box.height * scale).filter(isAllowed);
}

export function isRotatable(selector: QZ_Selector, scale: number): boolean {
  return selector.component !== null && !selector.component.CANNOT_ROTATE && selector.box.width * scale >= 24;
}
