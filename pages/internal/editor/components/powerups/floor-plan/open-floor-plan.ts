/*
 * Builds the scene for the given plan first, then opens a stage on that plan with the scene, under
 * the label of the plan's tools.
 */
import type { FloorPlan } from '../../../../../../contract/powerups/floor-plan.ts';
import type { Stage } from '../../../../stage/Stage.ts';
import { openStage } from '../stage/open-stage.ts';
import { PlanScene } from './PlanScene.ts';
import type { QZ_FloorPlan_ID } from './QZ_FloorPlan_ID.ts';

/** Lets the user work inside a floor plan. */
export function openFloorPlan(plan: QZ_FloorPlan_ID): Stage<FloorPlan> {
  const scene = new PlanScene(plan);
  return openStage(plan as never, scene, { label: 'Floor plan tools' });
}
