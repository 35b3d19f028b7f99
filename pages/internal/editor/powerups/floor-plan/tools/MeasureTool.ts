/*
 * Measures a distance by dragging, without changing the plan. The gesture from `measure` stores
 * both ends in `measured` and asks for a redraw, and `marks` turns them into a line with its
 * length. The result lives in this tool alone, so it lasts until a click, a cancelled drag,
 * another measurement or the end of the mode.
 */
import { type SVGTemplateResult, svg } from 'lit';
import type { Point } from '#common/utils/geometry.ts';
import { fmtLen, type Unit } from '#contract/powerups/floor-plan/units.ts';
import { type PlanPoint, U } from '#contract/powerups/floor-plan.ts';
import type { Gesture } from '#stage/run-gesture.ts';
import type { Press } from '#stage/Scene.ts';
import { cornerAt, type PlanStage, PlanTool } from './PlanTool.ts';

/** Tells how far it is from one place to another. Nobody else sees it, and it is gone with the tool. */
export class MeasureTool extends PlanTool {
  private measured: { readonly from: PlanPoint; readonly to: PlanPoint } | undefined;

  constructor(
    stage: PlanStage,
    private readonly unit: () => Unit,
  ) {
    super(stage);
  }

  press(event: PointerEvent, at: Point): Press {
    return { start: () => this.measure(at, event.altKey), click: () => this.clear() };
  }

  confirm(): void {
    this.stage.endMode();
  }

  /**
   * The group is moved to the midpoint, and only the path is turned, so the text stays level. From
   * (0, 0) to (3, 4) the length is 5 and the turn about 53 degrees.
   */
  override marks(): SVGTemplateResult {
    const { measured, stage } = this;
    if (!measured) return svg``;
    const [{ x: x1, y: y1 }, { x: x2, y: y2 }] = [measured.from, measured.to];
    const length = Math.hypot(x2 - x1, y2 - y1);
    const px = stage.view.px(1);
    const text = fmtLen(length, this.unit());
    // The width is estimated from the number of characters: six of them give 6 * 7.5 + 12 = 57,
    // before scaling by `px`.
    const plate = { width: (text.length * 7.5 + 12) * px, height: 20 * px };
    return svg`<g class="plan-measure" transform=${`translate(${((x1 + x2) / 2) * U} ${((y1 + y2) / 2) * U})`}>
      <path transform=${`rotate(${(Math.atan2(y2 - y1, x2 - x1) * 180) / Math.PI})`} d=${lineOf(length * U, 6 * px)} />
      <rect x=${-plate.width / 2} y=${-plate.height / 2} width=${plate.width} height=${plate.height} rx=${4 * px} />
      <text y=${4.5 * px} font-size=${12.5 * px}>${text}</text>
    </g>`;
  }

  private clear(): void {
    this.measured = undefined;
    this.stage.redraw();
  }

  /** Measures while the pointer is held. Shift keeps to one direction, and with Alt no wall attracts. */
  private measure(start: Point, isFree: boolean): Gesture {
    const { stage } = this;
    const from = cornerAt(this.plan, start, isFree);
    return {
      cursor: this.cursor,
      move: (event) => {
        const to = cornerAt(this.plan, stage.view.toDrawing(event), event.altKey);
        const isAcross = Math.abs(to.x - from.x) > Math.abs(to.y - from.y);
        // Shift keeps the longer direction: from (2, 3) to (7, 5) ends at (7, 3). Equal distances
        // count as vertical.
        this.measured = { from, to: event.shiftKey ? (isAcross ? { ...to, y: from.y } : { ...to, x: from.x }) : to };
        stage.redraw();
      },
      // Keeps `measured`, so the length can still be read after letting go.
      end: () => stage.redraw(),
      cancel: () => this.clear(),
    };
  }
}

/** A line of this length with a stroke across each end. */
const lineOf = (length: number, end: number) =>
  `M${-length / 2} ${-end}v${2 * end}M${length / 2} ${-end}v${2 * end}M${-length / 2} 0h${length}`;
