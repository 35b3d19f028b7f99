import type { PlanRect } from './boxes.ts';

/** How many pixels of the board a grid unit takes. */
export const U = 24;
/** Free room that the frame keeps around the plan, in grid units. */
export const GUTTER = 1.5;
/** The smallest frame, in pixels. */
export const MIN_FRAME_W = 480;
export const MIN_FRAME_H = 360;

const epsilon = 1e-6;

/** What shows of the plane before there is anything in it. */
export const blankFrame: Readonly<PlanRect> = { x: 0, y: 0, w: MIN_FRAME_W / U, h: MIN_FRAME_H / U };

/**
 * What the component shows after an edit, where `bounds` is the box around all that the plan holds. It grows at once, and shrinks only on
 * a side where the plan has moved in since `before`. Nothing for an empty plan.
 */
export function settleFrame(
  frame: Readonly<PlanRect> | undefined,
  bounds?: Readonly<PlanRect>,
  before?: Readonly<PlanRect>,
): PlanRect | undefined {
  if (!bounds) return undefined;
  const settle = (start: 'x' | 'y', length: 'w' | 'h', least: number) => {
    const [low, high] = [bounds[start] - GUTTER, bounds[start] + bounds[length] + GUTTER];
    if (!frame) {
      const whole = Math.max(least, high - low);
      return [(low + high - whole) / 2, whole] as const;
    }
    const [from, to] = [frame[start], frame[start] + frame[length]];
    const [hasGrownLow, hasGrownHigh] = [low < from - epsilon, high > to + epsilon];
    let [first, last] = [Math.min(from, low), Math.max(to, high)];
    if (before && bounds[start] > before[start] + epsilon && !hasGrownHigh) first = Math.max(first, Math.min(low, last - least));
    const end = before && before[start] + before[length];
    if (end !== undefined && bounds[start] + bounds[length] < end - epsilon && !hasGrownLow)
      last = Math.min(last, Math.max(high, first + least));
    return [first, last - first] as const;
  };
  const [x, w] = settle('x', 'w', blankFrame.w);
  const [y, h] = settle('y', 'h', blankFrame.h);
  return { x, y, w, h };
}
