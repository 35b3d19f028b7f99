/** The handles of a frame by their compass points, clockwise from the top. */
export const sides = ['NN', 'NE', 'EE', 'SE', 'SS', 'SW', 'WW', 'NW'] as const;
export type Side = (typeof sides)[number];

/** Where a side lies, from the middle of the frame: -1 for left and top, 1 for right and bottom. */
export function directionOf(side: Side): { readonly across: number; readonly down: number } {
  const across = side.includes('E') ? 1 : side.includes('W') ? -1 : 0;
  const down = side.includes('S') ? 1 : side.includes('N') ? -1 : 0;
  return { across, down };
}

const cursors = ['ns-resize', 'nesw-resize', 'ew-resize', 'nwse-resize'];

/** The arrow that shows where a handle can go, when its frame is turned. */
export function cursorOf(side: Side, angle: number): string {
  const turned = sides.indexOf(side) + Math.round(angle / 45);
  return cursors[((turned % 4) + 4) % 4] as string;
}
