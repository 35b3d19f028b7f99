import type { Point } from '#common/utils/geometry.ts';
import { type TurnedBox, turned } from './boxes.ts';

/** The handles of a frame by their compass points, clockwise from the top. */
export const sides = ['NN', 'NE', 'EE', 'SE', 'SS', 'SW', 'WW', 'NW'] as const;
export type Side = (typeof sides)[number];

/** The direction of a side from the middle of the frame: -1 for left and top, 1 for right and bottom. */
export function directionOf(side: Side): { readonly across: number; readonly down: number } {
  const across = side.includes('E') ? 1 : side.includes('W') ? -1 : 0;
  const down = side.includes('S') ? 1 : side.includes('N') ? -1 : 0;
  return { across, down };
}

/** The least length of a side that has a handle of its own, in screen pixels. */
const roomOfHandle = 20;

/** The handles that a frame of this size has room for, in screen pixels: those of its corners, and of each side that is long enough. */
export const sidesWithRoom = (width: number, height: number): readonly Side[] =>
  sides.filter((side) => {
    const { across, down } = directionOf(side);
    return (across !== 0 || width >= roomOfHandle) && (down !== 0 || height >= roomOfHandle);
  });

const cursors = ['ns-resize', 'nesw-resize', 'ew-resize', 'nwse-resize'];

/** The arrow that shows where a handle can go, when its frame is turned. */
export function cursorOf(side: Side, angle: number): string {
  const turned = sides.indexOf(side) + Math.round(angle / 45);
  return cursors[((turned % 4) + 4) % 4] as string;
}

/**
 * The box after one of its sides or corners was pulled by so much; what lies opposite keeps its place on the page. Rounded lengths
 * are no longer exactly in proportion.
 */
export function stretch(box: TurnedBox, side: Side, pull: Point, keepsProportions: boolean, round = Math.round): TurnedBox {
  const { across, down } = directionOf(side);
  const own = turned(pull, -box.angle);
  let width = Math.max(1, box.width + across * own.x);
  let height = Math.max(1, box.height + down * own.y);
  if (box.angle !== 0) [width, height] = [round(width), round(height)];
  if (keepsProportions) {
    const growth = Math.max(across === 0 ? 0 : width / box.width, down === 0 ? 0 : height / box.height);
    [width, height] = [round(box.width * growth), round(box.height * growth)];
  }
  const shift = turned({ x: ((width - box.width) * across) / 2, y: ((height - box.height) * down) / 2 }, box.angle);
  const x = box.x + shift.x + (box.width - width) / 2;
  const y = box.y + shift.y + (box.height - height) / 2;
  return { x, y, width, height, angle: box.angle };
}
