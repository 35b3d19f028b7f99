import type { Point } from '../../../../../common/utils/geometry.ts';

/** As SVG has it: a point is drawn at (a x + c y + e, b x + d y + f). */
export type Matrix = readonly [a: number, b: number, c: number, d: number, e: number, f: number];

export const still: Matrix = [1, 0, 0, 1, 0, 0];

export const moved = (x: number, y: number): Matrix => [1, 0, 0, 1, x, y];
export const scaled = (x: number, y = x): Matrix => [x, 0, 0, y, 0, 0];

export function turned(degrees: number): Matrix {
  const [cos, sin] = [Math.cos((degrees * Math.PI) / 180), Math.sin((degrees * Math.PI) / 180)];
  return [cos, sin, -sin, cos, 0, 0];
}

/** The last one comes first, as in the attribute. */
export const together = (...steps: readonly Matrix[]): Matrix =>
  steps.reduce(([a, b, c, d, e, f], [A, B, C, D, E, F]) => [
    a * A + c * B,
    b * A + d * B,
    a * C + c * D,
    b * C + d * D,
    a * E + c * F + e,
    b * E + d * F + f,
  ]);

export const about = ({ x, y }: Readonly<Point>, ...steps: readonly Matrix[]): Matrix => together(moved(x, y), ...steps, moved(-x, -y));
