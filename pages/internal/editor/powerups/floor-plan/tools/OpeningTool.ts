import { type SVGTemplateResult, svg } from 'lit';
import type { Point } from '#common/utils/geometry.ts';
import {
  type floorPlanChanges,
  isOpening,
  nearestWall,
  openingOnWall,
  type PlanPoint,
  type Stamp,
  U,
} from '#contract/powerups/floor-plan.ts';
import type { Press } from '#stage/Scene.ts';
import { type PlanStage, PlanTool, planPlace } from './PlanTool.ts';

/** How thick the bar is that shows where it would lie, in grid units. */
const thick = 0.5;

/** Puts doors or windows into the walls that light up under the pointer. */
export class OpeningTool extends PlanTool {
  constructor(
    stage: PlanStage,
    private readonly stamp: () => Stamp,
  ) {
    super(stage);
  }

  press(_event: PointerEvent, at: Point): Press {
    const place = (at: Point) => this.place(planPlace(at));
    return { start: () => this.drop(place), click: () => (this.isTaken(at) ? this.leaveFor(at) : place(at)) };
  }

  /** Puts the opening where the pointer is; without one, into the lower wall of the selected or the last room. */
  confirm(): void {
    const { pointed, plan, stage } = this;
    const room = plan.rooms.find(({ id }) => stage.selection.ids.includes(id)) ?? plan.rooms.at(-1);
    if (pointed) this.place(pointed);
    else if (room) this.place({ x: room.x + room.w / 2, y: room.y + room.h });
  }

  override marks(): SVGTemplateResult {
    const { pointed: at, plan } = this;
    const wall = at && nearestWall(plan, at);
    if (!wall || this.isTaken({ x: at.x * U, y: at.y * U })) return svg``;
    const { w } = this.stamp();
    const { x, y, r } = openingOnWall(wall, at, w);
    const [from, to, pos] = [wall.from * U, wall.to * U, wall.pos * U];
    const [left, top, width, height] = r === 90 ? [x - thick / 2, y, thick, w] : [x, y - thick / 2, w, thick];
    return svg`${
      wall.axis === 'h'
        ? svg`<line class="plan-wall-mark" x1=${from} y1=${pos} x2=${to} y2=${pos} />`
        : svg`<line class="plan-wall-mark" x1=${pos} y1=${from} x2=${pos} y2=${to} />`
    }<rect class="plan-ghost" x=${left * U} y=${top * U} width=${width * U} height=${height * U} />`;
  }

  /** A second click is about what the first one has placed. */
  private isTaken(at: Point): boolean {
    const [thing] = this.stage.scene.pick(at, 0);
    const item = this.plan.items.find(({ id }) => id === thing?.id);
    return item !== undefined && isOpening(item.asset);
  }

  private place(at: PlanPoint): void {
    this.keep(this.stage.change<typeof floorPlanChanges, 'additem'>('additem', { stamp: this.stamp(), ...at }));
  }
}
