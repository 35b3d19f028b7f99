import { svg, type TemplateResult } from 'lit';
import type { Point } from '#common/utils/geometry.ts';
import { towards, written } from '#common/utils/points.ts';

interface Head {
  readonly label: string;
  /** The path of the head, with its tip at 0 0, pointing right, and about 1 long. Arcs give their radius as `r`. */
  readonly outline: string;
  readonly isFilled?: boolean;
  /** How much of the line it takes the place of. */
  readonly covers?: number;
}

const triangle = 'M0 0L-1.3 -0.6L-1.3 0.6Z';
const diamond = 'M0 0L-0.6 -0.4L-1.2 0L-0.6 0.4Z';
const circle = 'M0 0Ar-0.8 0Ar0 0Z';

/** The arrowheads and other ends of a line. */
export const heads = {
  noArrow: { label: 'None', outline: '' },
  arrow: { label: 'Arrow', outline: 'M-0.8 -0.55L0 0L-0.8 0.55' },
  triangle: { label: 'Triangle', outline: triangle, isFilled: true, covers: 1.3 },
  hollowTriangle: { label: 'Hollow triangle', outline: triangle, covers: 1.3 },
  diamond: { label: 'Diamond', outline: diamond, isFilled: true, covers: 1.2 },
  hollowDiamond: { label: 'Hollow diamond', outline: diamond, covers: 1.2 },
  circle: { label: 'Dot', outline: circle, isFilled: true, covers: 0.8 },
  hollowCircle: { label: 'Ring', outline: circle, covers: 0.8 },
  bar: { label: 'Bar', outline: 'M0 -0.6L0 0.6' },
  one: { label: 'One', outline: 'M-0.7 -0.6L-0.7 0.6' },
  many: { label: 'Many', outline: 'M0 -0.6L-1 0L0 0.6' },
} satisfies Record<string, Head>;

export type HeadName = keyof typeof heads;

export interface DrawnHead {
  readonly path: string;
  readonly isFilled: boolean;
  /** The point at which the line now ends. */
  readonly neck: Point;
}

/** A head at the `tip` of a line of this width that comes `from` a point. */
export function placeHead(name: HeadName, tip: Point, from: Point, width: number): DrawnHead {
  const { outline, isFilled = false, covers = 0 }: Head = heads[name];
  if (!outline) return { path: '', isFilled, neck: tip };
  const size = 5 + 2.2 * width;
  const angle = Math.atan2(tip.y - from.y, tip.x - from.x);
  const [cos, sin] = [Math.cos(angle) * size, Math.sin(angle) * size];
  let path = '';
  for (const { command, x, y } of stepsOf[name] ?? []) {
    const start = command === 'Ar' ? `A${size * 0.4} ${size * 0.4} 0 0 0 ` : command;
    path += command === 'Z' ? command : start + written({ x: tip.x + x * cos - y * sin, y: tip.y + x * sin + y * cos });
  }
  return { path, isFilled, neck: towards(tip, from, covers * size) };
}

/** The outlines, read once. */
const stepsOf = Object.fromEntries(
  Object.entries(heads).map(([name, { outline }]) => [
    name,
    [...outline.matchAll(/([A-Z]r?)(?:(-?[\d.]+) (-?[\d.]+))?/g)].map(([, command, x, y]) => ({ command, x: Number(x), y: Number(y) })),
  ]),
);

export const drawHead = ({ path, isFilled }: Omit<DrawnHead, 'neck'>): TemplateResult =>
  svg`<path d=${path} fill=${isFilled ? 'currentColor' : 'none'} />`;
