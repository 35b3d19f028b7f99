import { keepsItsSize } from '../../model/fit.ts';
import type { QZ_Selector } from './QZ_Selector.ts';

/** The handles of an outline by their compass points, clockwise from the top. */
export const sides = ['NN', 'NE', 'EE', 'SE', 'SS', 'SW', 'WW', 'NW'] as const;
export type Side = (typeof sides)[number];

/** Where a side lies, from the middle of the outline: -1 for left and top, 1 for right and bottom. */
export function directionOf(side: Side): { readonly across: number; readonly down: number } {
  const across = side.includes('E') ? 1 : side.includes('W') ? -1 : 0;
  const down = side.includes('S') ? 1 : side.includes('N') ? -1 : 0;
  return { across, down };
}

/** The handles that the outline has room for on the screen, and that its component allows. */
export function shownSides(selector: QZ_Selector, scale: number, box = selector.box): Side[] {
  if (keepsItsSize(selector.items)) return [];
  const { HRESIZE, VRESIZE } = selector.component ?? {};
  const [width, height] = [box.width * scale, box.height * scale];
  return sides.filter((side) => {
    const { across, down } = directionOf(side);
    if ((HRESIZE && down !== 0) || (VRESIZE && across !== 0)) return false;
    return across === 0 ? width >= 20 : down !== 0 || height >= 20;
  });
}

export function isRotatable(selector: QZ_Selector, scale: number): boolean {
  return selector.component !== null && !selector.component.CANNOT_ROTATE && selector.box.width * scale >= 24;
}

const cursors = ['ns-resize', 'nesw-resize', 'ew-resize', 'nwse-resize'];

/** The arrow that shows where a handle can go, when its outline is turned. */
export function cursorOf(side: Side, angle: number): string {
  const turned = sides.indexOf(side) + Math.round(angle / 45);
  return cursors[((turned % 4) + 4) % 4] as string;
}
