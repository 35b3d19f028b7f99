import { type SVGTemplateResult, svg } from 'lit';
import type { Point } from '#common/utils/geometry.ts';
import { type FloorPlan, magnet, type PlanPoint, snap, U } from '#contract/powerups/floor-plan.ts';
import type { Gesture } from '#stage/run-gesture.ts';
import type { Press, SceneMode } from '#stage/Scene.ts';
import type { Stage } from '#stage/Stage.ts';

export type PlanStage = Stage<FloorPlan>;

/** Draws or places something, until the user takes up another tool or clicks what is there. */
export abstract class PlanTool implements SceneMode {
  readonly cursor: string = 'crosshair';

  constructor(protected readonly stage: PlanStage) {}

  abstract press(event: PointerEvent, at: Point): Press;

  /** What Enter does, for a user without a pointer. */
  abstract confirm(): void;

  marks(): SVGTemplateResult {
    return svg``;
  }

  tools(): undefined {
    return undefined;
  }

  protected get plan(): FloorPlan {
    return this.stage.work.document;
  }

  /** The position of the pointer, in grid units. */
  protected get pointed(): PlanPoint | undefined {
    const { pointer, view } = this.stage;
    return pointer && planPlace(view.toDrawing(pointer));
  }

  /** Shows what was made, and goes on. */
  protected keep(id: string | undefined): void {
    if (!id) return;
    this.stage.selection.select([id]);
    this.stage.begin(this);
  }

  /** The user is done with it, and turns to what lies there. */
  protected leaveFor({ x, y }: Point): void {
    const { stage } = this;
    const [thing] = stage.scene.pick({ x, y }, stage.view.px(3));
    stage.endMode();
    stage.selection.select(thing ? [thing.id] : []);
  }

  /** One that is let go where the pointer is. */
  protected drop(place: (at: Point) => void): Gesture {
    let at: Point | undefined;
    return {
      cursor: this.cursor,
      move: (event) => {
        this.stage.pointer = event;
        at = this.stage.view.toDrawing(event);
        this.stage.redraw();
      },
      end: () => at && place(at),
      cancel: () => this.stage.redraw(),
    };
  }
}

export const planPlace = ({ x, y }: Point): PlanPoint => ({ x: x / U, y: y / U });

/** The edge of a room that is near, or else the grid. */
export function cornerAt(plan: FloorPlan, { x, y }: Point, isFree = false): PlanPoint {
  const at = planPlace({ x, y });
  const along = (axis: 'x' | 'y') => {
    const drawn = isFree ? at[axis] : magnet(plan, at[axis], axis);
    return drawn === at[axis] ? snap(drawn) : drawn;
  };
  return { x: along('x'), y: along('y') };
}
