import { runsOf, type TextRun } from '#contract/powerups/design/marks.ts';
import type { ElementOf } from '#contract/powerups/design.ts';
import { runStyle } from './fonts.ts';
import { measure, vmetrics } from './measure.ts';

/** A text on an arc, and the band that it fills. */
export interface Curve {
  readonly text: string;
  readonly runs: readonly TextRun[];
  /** The radius of the circle that the letters stand on. */
  readonly radius: number;
  /** Half of what the text covers of it, in radians. */
  readonly half: number;
  readonly isArch: boolean;
  readonly w: number;
  readonly h: number;
  /** The distance from the top of the box to the centre of the circle. */
  readonly centre: number;
}

/** The curve of a text; nothing for a straight one. */
export function curveOf(element: ElementOf<'text'>): Curve | undefined {
  const { curve, size, upper } = element;
  if (!curve) return undefined;
  const text = element.text.trim();
  const runs = runsOf(upper ? text.toUpperCase() : text).map((run) => ({ ...run, t: run.t.replace(/\s*\n\s*/g, ' ') }));
  const length = runs.reduce((sum, run) => sum + measure(run.t, { ...element, ...runStyle(element, run) }), 0);
  if (!(length > 0)) return undefined;
  const { ascent, descent } = vmetrics(element);
  const [above, below, isArch] = [ascent * size, descent * size, curve > 0];
  const sweep = (Math.abs(curve) / 100) * 2 * Math.PI;
  const [radius, half] = [length / sweep, sweep / 2];
  const outer = radius + (isArch ? above : below);
  const inner = Math.max(0, radius - (isArch ? below : above));
  const side = half >= Math.PI / 2 ? outer : outer * Math.sin(half);
  const farEdge = half <= Math.PI / 2 ? inner * Math.cos(half) : outer * Math.cos(Math.min(half, Math.PI));
  return {
    text: runs.map(({ t }) => t).join(''),
    runs,
    radius,
    half,
    isArch,
    w: 2 * side,
    h: outer - farEdge,
    centre: isArch ? outer : -farEdge,
  };
}
