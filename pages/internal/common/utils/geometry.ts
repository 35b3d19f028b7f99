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

export const holds = (outer: Readonly<Box>, inner: Readonly<Box>): boolean =>
  outer.x <= inner.x &&
  outer.y <= inner.y &&
  outer.x + outer.width >= inner.x + inner.width &&
  outer.y + outer.height >= inner.y + inner.height;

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

/** The area that both cover. A straight line counts by its length. */
export function overlapOf(box: Readonly<Box>, clip: Readonly<Box>): number {
  const shared = (start: 'x' | 'y', size: 'width' | 'height') =>
    Math.max(0, Math.min(box[start] + (box[size] || 1), clip[start] + clip[size]) - Math.max(box[start], clip[start]));
  return shared('x', 'width') * shared('y', 'height');
}
