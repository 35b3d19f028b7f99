/*
 * Turns a drag, or a confirm without one, into an `addroom` change. A press hands back a gesture;
 * each move takes the far corner from `cornerAt`, stores both corners in `draft`, sets the band of
 * the stage and redraws, and `marks` reads `draft` for its guide lines. When the gesture finishes,
 * draft and band are cleared before the room is added. Corners and boxes are in grid units and are
 * multiplied by `U` only for what is drawn.
 */
import { type SVGTemplateResult, svg } from 'lit';
import type { Point } from '#common/utils/geometry.ts';
import { fmtDims, type Unit } from '#contract/powerups/floor-plan/units.ts';
import { type floorPlanChanges, MIN_ROOM, type PlanPoint, type PlanRect, rectAround, U } from '#contract/powerups/floor-plan.ts';
import type { Gesture } from '#stage/run-gesture.ts';
import type { Press } from '#stage/Scene.ts';
import { cornerAt, type PlanStage, PlanTool } from './PlanTool.ts';

/** The size of a room that is drawn by the keys, in grid units. */
const usual = { w: 8, h: 6 };

/** Draws rooms from corner to corner. */
export class RoomTool extends PlanTool {
  /** The corners of the room that is being drawn. */
  private draft: { readonly start: PlanPoint; readonly cur: PlanPoint } | undefined;

  constructor(
    stage: PlanStage,
    private readonly options: { readonly type: () => string; readonly unit: () => Unit },
  ) {
    super(stage);
  }

  press(event: PointerEvent, at: Point): Press {
    return { start: () => this.draw(at, event.altKey), click: () => this.leaveFor(at) };
  }

  /** Adds a room beside the one that reaches farthest to the right. */
  confirm(): void {
    // What counts is the right edge, x + w, and the earlier room wins a tie. Rooms at x 0 with w 8
    // and at x 8 with w 6 put the new one at x 14, level with the top of the second.
    const { rooms } = this.plan;
    const last = rooms.reduce<PlanRect | undefined>(
      (found, room) => (found && found.x + found.w >= room.x + room.w ? found : room),
      undefined,
    );
    this.add({ x: last ? last.x + last.w : 2, y: last?.y ?? 2, ...usual });
  }

  /** The edges of rooms that the corner was drawn to. */
  override marks(): SVGTemplateResult {
    const { draft, plan } = this;
    if (!draft) return svg``;
    const { start, cur } = draft;
    const drawn = boxOf(start, cur);
    const line = (x1: number, y1: number, x2: number, y2: number) =>
      svg`<line class="stage-guide" x1=${x1 * U} y1=${y1 * U} x2=${x2 * U} y2=${y2 * U} />`;
    // Each guide spans the room and the drawn box together, plus one unit at both ends. With a
    // room at 2, 2 of 8 × 6 and a drag from 14, 9 to 10, 12, the corner meets the right edge at
    // 10, so a line runs there from y 1 to 13. The comparison is exact: a corner that is merely
    // close gets no line.
    return svg`${plan.rooms.map((room) => {
      const { x, y, w, h } = rectAround([room, drawn]) as PlanRect;
      const isOn = (axis: 'x' | 'y', length: 'w' | 'h') => cur[axis] === room[axis] || cur[axis] === room[axis] + room[length];
      return [isOn('x', 'w') ? line(cur.x, y - 1, cur.x, y + h + 1) : '', isOn('y', 'h') ? line(x - 1, cur.y, x + w + 1, cur.y) : ''];
    })}`;
  }

  private draw(from: Point, isFree: boolean): Gesture {
    const { stage, plan } = this;
    const start = cornerAt(plan, from, isFree);
    const finish = (isKept: boolean) => {
      // Read before the next line clears the draft. Without a single move there is no draft, and
      // so no room.
      const box = this.draft && boxOf(start, this.draft.cur);
      this.draft = stage.band = undefined;
      stage.letGo(false);
      if (isKept && box && box.w >= MIN_ROOM && box.h >= MIN_ROOM) this.add(box);
    };
    return {
      cursor: this.cursor,
      move: (event) => {
        // The start stays fixed, but the plan and the Alt key are read anew at each move, so Alt
        // can be pressed or let go midway.
        const cur = cornerAt(this.plan, stage.view.toDrawing(event), event.altKey);
        const { x, y, w, h } = boxOf(start, cur);
        this.draft = { start, cur };
        stage.band = { x: x * U, y: y * U, width: w * U, height: h * U };
        stage.say(fmtDims(w, h, this.options.unit()), event);
        stage.redraw();
      },
      end: () => finish(true),
      cancel: () => finish(false),
    };
  }

  private add(box: PlanRect): void {
    // The type is asked for only now, so one that was chosen since the last room counts for this
    // one.
    this.keep(this.stage.change<typeof floorPlanChanges, 'addroom'>('addroom', { ...box, type: this.options.type() }));
  }
}

/**
 * The corners may come in any order: 10, 8 and 2, 2 give x 2, y 2, w 8, h 6.
 */
const boxOf = (one: PlanPoint, other: PlanPoint): PlanRect => ({
  x: Math.min(one.x, other.x),
  y: Math.min(one.y, other.y),
  w: Math.abs(one.x - other.x),
  h: Math.abs(one.y - other.y),
});
