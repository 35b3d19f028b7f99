/** A rectangle of the plan, in grid units. */
export interface PlanRect {
  x: number;
  y: number;
  w: number;
  h: number;
}

export interface PlanPoint {
  readonly x: number;
  readonly y: number;
}

/** The smallest one around all of these; nothing around none. */
export function rectAround(boxes: readonly Readonly<PlanRect>[]): PlanRect | undefined {
  if (boxes.length === 0) return undefined;
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const { x, y, w, h } of boxes) {
    [left, top] = [Math.min(left, x), Math.min(top, y)];
    [right, bottom] = [Math.max(right, x + w), Math.max(bottom, y + h)];
  }
  return { x: left, y: top, w: right - left, h: bottom - top };
}

export const middleOfRect = ({ x, y, w, h }: Readonly<PlanRect>): PlanPoint => ({ x: x + w / 2, y: y + h / 2 });

export const rectHolds = ({ x, y, w, h }: Readonly<PlanRect>, at: PlanPoint): boolean =>
  at.x >= x && at.x <= x + w && at.y >= y && at.y <= y + h;
