/*
 * Places a single text and then gives way to writing it. Pointer and keyboard both end in `place`,
 * which adds the label, ends the mode and opens the new text for writing.
 */
import type { Point } from '#common/utils/geometry.ts';
import { type floorPlanChanges, middleOfRect, type PlanPoint } from '#contract/powerups/floor-plan.ts';
import type { Press } from '#stage/Scene.ts';
import { PlanTool, planPlace } from './PlanTool.ts';

/** Puts a text anywhere, which is written at once. */
export class LabelTool extends PlanTool {
  override readonly cursor = 'text';

  press(_event: PointerEvent, at: Point): Press {
    const place = (at: Point) => this.place(planPlace(at));
    return { start: () => this.drop(place), click: () => place(at) };
  }

  /**
   * Without a pointer it takes the middle of a selected room, else of the last room, else grid
   * position (2, 2).
   */
  confirm(): void {
    const { plan, pointed, stage } = this;
    const room = plan.rooms.find(({ id }) => stage.selection.ids.includes(id)) ?? plan.rooms.at(-1);
    this.place(pointed ?? (room ? middleOfRect(room) : { x: 2, y: 2 }));
  }

  private place(at: PlanPoint): void {
    const { stage } = this;
    const id = stage.change<typeof floorPlanChanges, 'addlabel'>('addlabel', at);
    stage.endMode();
    if (!id) return;
    stage.selection.select([id]);
    stage.writing.startNew(id);
  }
}
