import { clamp } from '#contract/clamp.ts';

const back = 1.70158;

/** The curves from 0 to 1; only "bouncy" goes beyond on its way. */
const curves: Readonly<Record<string, (p: number) => number>> = {
  linear: (p) => p,
  smooth: (p) => 1 - (1 - p) ** 3,
  snappy: (p) => 1 - (1 - p) ** 5,
  bouncy: (p) => 1 + (back + 1) * (p - 1) ** 3 + back * (p - 1) ** 2,
  inout: (p) => (p < 0.5 ? 4 * p ** 3 : 1 - (2 - 2 * p) ** 3 / 2),
};

export function ease(name: string | undefined, progress: number): number {
  const curve = name !== undefined && Object.hasOwn(curves, name) ? curves[name] : curves.smooth;
  return curve?.(clamp(progress, 0, 1)) ?? progress;
}

/** How far a transition looks at a time. */
export const transK = (progress: number): number => ease('inout', progress);

/** One scene grows towards the viewer and gives way to the next, which comes from behind. */
export function zoomTrans(progress: number): { inS: number; inOp: number; outS: number } {
  const k = transK(progress);
  return { inS: 0.82 + 0.18 * k, inOp: clamp(k * 1.4, 0, 1), outS: 1 + 0.35 * k };
}
