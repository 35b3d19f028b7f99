import { areOverlapping, type Box } from '#common/utils/geometry.ts';
import { boxAround, uprightBox } from '../../model/box-around.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { renderSoon } from '../../model/render-queue.ts';
import { rootGroupOf } from '../../model/riding.ts';
import { regionClipPath } from './clip-path.ts';
import { isFrame, ownerFinder, StackingOrder } from './holding.ts';

/** Lines, strokes of the pen and pins lead from one frame to another, or stand on its edge. */
const reachesOver = ({ TRANSFORM, LINE_PATH, isMark }: QZ_Component) => TRANSFORM || LINE_PATH || isMark;

/** Cuts off what sticks out of the frames of a page. Only the screen knows: nothing is stored or sent. */
export class FrameClip {
  private readonly marked = new Set<QZ_Component>();
  /** Null when all has to be looked at anew. */
  private order: StackingOrder | null = null;
  /** The box of each frame at the last flush. */
  private readonly places = new WeakMap<QZ_Component, Box>();

  constructor(private readonly page: QZ_Page) {}

  /** Has the component clipped anew with the next drawing. */
  mark(component: QZ_Component): void {
    this.marked.add(component);
    renderSoon(this);
  }

  /** Something has come, gone, or lies in another group or at another level. */
  markAll(): void {
    this.order = null;
    if (this.page.layer) renderSoon(this);
  }

  renderNow(): void {
    const all = this.page.childComponents.data;
    const due = this.order ? this.withAffected() : all;
    this.order ??= new StackingOrder(all);
    const ownerOf = ownerFinder(this.order);
    for (const component of due) {
      const owner = ownerOf(component);
      component.clipTo(owner && !reachesOver(component) ? regionClipPath(component, owner.getClipRect()) : '');
      if (!isFrame(component)) continue;
      this.places.set(component, boxAround([component]));
      if (this.page.layer) component.element.classList.toggle('is-nested', owner !== undefined);
    }
    this.marked.clear();
  }

  /** The marked components, with what lies in the old or new box of a marked frame, and with the other members of their groups. */
  private withAffected(): Set<QZ_Component> {
    const due = new Set(this.marked);
    const areas = [...due].filter(isFrame).map((frame) => boxAround([frame, this.places.get(frame) ?? frame]));
    for (const component of areas.length > 0 ? this.page.childComponents : []) {
      if (due.has(component)) continue;
      const box = uprightBox(component);
      if (component.GROUPID || areas.some((area) => areOverlapping(box, area))) due.add(component);
    }
    for (const group of new Set([...due].map(rootGroupOf))) for (const member of group?.components ?? []) due.add(member);
    return due;
  }
}
