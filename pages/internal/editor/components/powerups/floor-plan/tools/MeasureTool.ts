/*
 * Draws a line between two places of a plan with its length written beside it. A drag keeps both
 * ends in one field of the tool and asks for a redraw at each move; `marks` builds the SVG from
 * that field. A finished drag leaves the line standing, while a click or a cancelled drag empties
 * the field.
 */
import { type SVGTemplateResult, svg } from 'lit';
import { fmtLen, type Unit } from '../../../../../../../contract/powerups/floor-plan/units.ts';
import { type Place, U } from '../../../../../../../contract/powerups/floor-plan.ts';
import type { Point } from '../../../../../common/utils/geometry.ts';
import type { Gesture } from '../../../../../stage/run-gesture.ts';
import type { Press } from '../../../../../stage/Scene.ts';
import { cornerAt, type PlanStage, PlanTool } from './PlanTool.ts';

/** Tells how far it is from one place to another. Nobody else sees it, and it is gone with the tool. */
export class MeasureTool extends PlanTool {
  private measured: { readonly from: Place; readonly to: Place } | undefined;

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

  override marks(): SVGTemplateResult {
    const { measured, stage } = this;
    if (!measured) return svg``;
    const [{ x: x1, y: y1 }, { x: x2, y: y2 }] = [measured.from, measured.to];
    const length = Math.hypot(x2 - x1, y2 - y1);
    const px = stage.view.px(1);
    // It reads from left to right, whichever way it was drawn.
    const isBackwards = x2 < x1 || (x2 === x1 && y2 > y1);
    // Drawn from (4, 0) to (0, 0), the differences are swapped to (4, 0), so the angle is 0 and
    // not 180 and the text stays upright. Vertical lines give -90 either way.
    const angle = (Math.atan2(isBackwards ? y1 - y2 : y2 - y1, isBackwards ? x1 - x2 : x2 - x1) * 180) / Math.PI;
    // The group's origin is the middle of the line, hence the halves. `length` itself stays
    // unscaled for `fmtLen`.
    const half = (length * U) / 2;
    return svg`<g class="plan-measure" transform=${`translate(${((x1 + x2) / 2) * U} ${((y1 + y2) / 2) * U}) rotate(${angle})`}>
      <path d=${`M${-half} ${-6 * px}v${12 * px}M${half} ${-6 * px}v${12 * px}M${-half} 0h${2 * half}`} />
      <text y=${-8 * px} font-size=${13 * px} stroke-width=${4 * px}>${fmtLen(length, this.unit())}</text>
    </g>`;
  }

  private clear(): void {
    this.measured = undefined;
    this.stage.redraw();
  }

  /** With Shift it keeps to one direction, and with Alt no wall attracts. */
  private measure(start: Point, isFree: boolean): Gesture {
    const { stage } = this;
    const from = cornerAt(this.plan, start, isFree);
    return {
      cursor: this.cursor,
      move: (event) => {
        const to = cornerAt(this.plan, stage.view.toDrawing(event), event.altKey);
        const isAcross = Math.abs(to.x - from.x) > Math.abs(to.y - from.y);
        // The larger difference wins: from (0, 0) to (5, 2) gives (5, 0). Equal ones keep the `x`
        // of the start.
        this.measured = { from, to: event.shiftKey ? (isAcross ? { ...to, y: from.y } : { ...to, x: from.x }) : to };
        stage.redraw();
      },
      end: () => stage.redraw(),
      cancel: () => this.clear(),
    };
  }
}
