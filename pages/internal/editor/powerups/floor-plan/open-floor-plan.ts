import type { FloorPlan } from '#contract/powerups/floor-plan.ts';
import type { Stage } from '#stage/Stage.ts';
import { openStage } from '../stage/open-stage.ts';
import { PlanScene } from './PlanScene.ts';
import type { QZ_FloorPlan_ID } from './QZ_FloorPlan_ID.ts';
import { PlanTools } from './tools/PlanTools.ts';

/** Lets the user work inside a floor plan. */
export function openFloorPlan(plan: QZ_FloorPlan_ID): { readonly stage: Stage<FloorPlan>; readonly tools: PlanTools } {
  const tools = new PlanTools(plan);
  const scene = new PlanScene(plan, tools.keys);
  const stage = openStage<FloorPlan>(plan as never, scene, tools);
  // A door shows where it would land.
  for (const type of ['pointermove', 'pointerleave'])
    stage.element.addEventListener(type, () => stage.mode && stage.redraw(), { signal: stage.lifetime });
  // An empty plan offers its beginnings while no tool is in use.
  let hadMode = false;
  const follow = () => {
    const hasMode = stage.mode !== undefined;
    if (hasMode !== hadMode) plan.redraw();
    hadMode = hasMode;
  };
  stage.events.addEventListener('drawn', follow, { signal: stage.lifetime });
  return { stage, tools };
}
