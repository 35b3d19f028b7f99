import type { Point } from '#common/utils/geometry.ts';
import { fmtArea, fmtDims, unitOf } from '#contract/powerups/floor-plan/units.ts';
import { type FloorPlan, roomAt, U } from '#contract/powerups/floor-plan.ts';
import { pointIn } from '../stage/placing.ts';
import type { QZ_FloorPlan_ID } from './QZ_FloorPlan_ID.ts';

/** The distance between the lower wall and the chip, in screen pixels. */
const gap = 12;

/** Says at the lower wall of the room under the pointer what it is called and how large it is, also to those who only look. */
export class RoomChip {
  private readonly element = Object.assign(document.createElement('span'), { className: 'qz-measure plan-chip' });

  private about: FloorPlan | undefined;

  constructor(private readonly plan: QZ_FloorPlan_ID) {}

  readonly follow = (event: PointerEvent): void => {
    const { plan, element } = this;
    const { stage, document, canvas } = plan;
    const isAtWork = stage && (stage.mode ?? stage.held ?? stage.band ?? stage.writing.id) !== undefined;
    const at = isAtWork || event.buttons > 0 || !(stage || plan.isReadonly) ? undefined : pointIn(canvas.svg, event);
    const room = at && document && !this.isInHand(at) ? roomAt(document, { x: at.x / U, y: at.y / U }) : undefined;
    if (!room) {
      this.hide();
      return;
    }
    stage?.hover(room.id);
    this.about = document;
    const unit = unitOf(plan.units);
    element.textContent = [room.label, fmtDims(room.w, room.h, unit), fmtArea(room.w, room.h, unit)].join(' · ');
    const foot = new DOMPoint((room.x + room.w / 2) * U, (room.y + room.h) * U).matrixTransform(canvas.svg.getScreenCTM() ?? undefined);
    element.style.transform = `translate(${foot.x}px, ${foot.y - gap}px) translate(-50%, -100%)`;
    if (element.isConnected) return;
    window.document.body.append(element);
    // The room moves away from under it.
    addEventListener('scroll', this.hide, { capture: true, once: true });
  };

  /** What it says, and where, may be over with another plan. */
  readonly keepTo = (plan: FloorPlan): void => {
    if (plan !== this.about && this.element.isConnected) this.hide();
  };

  /** Whether a selected door or bed lies there, which the chip would cover. */
  private isInHand(at: Point): boolean {
    const { stage, document } = this.plan;
    const [thing] = stage?.scene.pick(at, 0) ?? [];
    return thing !== undefined && stage?.selection.ids.includes(thing.id) === true && !document?.rooms.some(({ id }) => id === thing.id);
  }

  readonly hide = (): void => {
    this.plan.stage?.hover(undefined);
    this.element.remove();
  };
}
