import { blankFrame, bounds, type FloorPlan, type PlanRect, settleFrame } from '#contract/powerups/floor-plan.ts';
import { layoutLabels, outsideBoxes, type Plate } from './drawing/labels.ts';
import type { FloorPlanLook } from './drawing/look.ts';

/** How far a plan reaches, and where the names of its rooms stand. */
export interface Extent {
  readonly plates: readonly Plate[];
  /** Nothing for a blank plan. */
  readonly bounds: PlanRect | undefined;
  /** What the component shows. Two people may have extended the plan at two sides at once, so the stored one can be too small. */
  readonly frame: Readonly<PlanRect>;
}

/** Works out the extent of a plan. It follows from the document and its look alone, so that all windows find the same. */
export function planExtent(plan: FloorPlan, look: FloorPlanLook): Extent {
  const plates = layoutLabels(plan, look);
  const around = widened(bounds(plan, outsideBoxes(plates)));
  return { plates, bounds: around, frame: settleFrame(plan.frame, around) ?? blankFrame };
}

/** Widens a box to quarters of a grid unit, so that the component lies on whole pixels. */
function widened(box: PlanRect | undefined): PlanRect | undefined {
  if (!box) return undefined;
  const [x, y] = [Math.floor(box.x * 4) / 4, Math.floor(box.y * 4) / 4];
  return { x, y, w: Math.ceil((box.x + box.w) * 4) / 4 - x, h: Math.ceil((box.y + box.h) * 4) / 4 - y };
}
