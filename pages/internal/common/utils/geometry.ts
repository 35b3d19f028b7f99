export interface Point {
  x: number;
  y: number;
}

export interface Box extends Point {
  width: number;
  height: number;
}

/** Boxes that only touch do not overlap. */
export const boxBetween = (one: Point, other: Point): Box => ({
  x: Math.min(one.x, other.x),
  y: Math.min(one.y, other.y),
  width: Math.abs(one.x - other.x),
  height: Math.abs(one.y - other.y),
});

export const areOverlapping = (one: Readonly<Box>, other: Readonly<Box>): boolean =>
  one.x < other.x + other.width && one.x + one.width > other.x && one.y < other.y + other.height && one.y + one.height > other.y;

/** The corner of its box at which a line starts; it ends at the opposite one. */
export type StartType = 'topLeft' | 'topRight' | 'bottomLeft' | 'bottomRight';

export interface LinePoints {
  startx: number;
  starty: number;
  endx: number;
  endy: number;
}

/** The corner turned about the pivot; `angle` in radians. */
export function getCorner(pivotX: number, pivotY: number, cornerX: number, cornerY: number, angle: number): Point {
  const [dx, dy] = [cornerX - pivotX, cornerY - pivotY];
  const distance = Math.sqrt(dx * dx + dy * dy);
  const turned = angle + Math.atan2(dy, dx);
  return { x: pivotX + distance * Math.cos(turned), y: pivotY + distance * Math.sin(turned) };
}

/** The bounding box of a box turned about its centre; `angle` in degrees. */
export function getRotatedSize(x: number, y: number, width: number, height: number, angle: number): Box {
  const radians = (angle * Math.PI) / 180;
  const [cos, sin] = [Math.abs(Math.cos(radians)), Math.abs(Math.sin(radians))];
  const rotatedWidth = width * cos + height * sin;
  const rotatedHeight = height * cos + width * sin;
  return { x: x + (width - rotatedWidth) / 2, y: y + (height - rotatedHeight) / 2, width: rotatedWidth, height: rotatedHeight };
}

/** `getRotatedSize` with the size before the place. */
export function getRotatedDimensions(width: number, height: number, x: number, y: number, angle: number): Box {
  return getRotatedSize(x, y, width, height, angle);
}

/** Where a line from corner to corner of the box starts and ends; an unknown corner gives no points. */
export function computePoints(startType: string, x: number, y: number, width: number, height: number): Partial<LinePoints> {
  const [left, top, right, bottom] = [x, y, x + width, y + height];
  if (startType === 'topLeft') return { startx: left, starty: top, endx: right, endy: bottom };
  if (startType === 'topRight') return { startx: right, starty: top, endx: left, endy: bottom };
  if (startType === 'bottomLeft') return { startx: left, starty: bottom, endx: right, endy: top };
  if (startType === 'bottomRight') return { startx: right, starty: bottom, endx: left, endy: top };
  return {};
}

/** The box of a line between two points, and the points inside it, `delta` being the margin around the line. */
export function calculateDimensions(
  startx: number,
  starty: number,
  endx: number,
  endy: number,
  delta: number,
): Box & LinePoints & { startType: StartType } {
  const [width, height] = [Math.abs(endx - startx), Math.abs(endy - starty)];
  // A line without width starts at the right, one without height at the bottom.
  const side = endx > startx ? 'Left' : 'Right';
  const edge = endy > starty ? 'top' : 'bottom';
  const [near, farX, farY] = [Math.round(delta), Math.round(width + delta), Math.round(height + delta)];
  return {
    x: Math.min(startx, endx),
    y: Math.min(starty, endy),
    width,
    height,
    startx: side === 'Left' ? near : farX,
    starty: edge === 'top' ? near : farY,
    endx: side === 'Left' ? farX : near,
    endy: edge === 'top' ? farY : near,
    startType: `${edge}${side}`,
  };
}
