import { areOverlapping, type Box } from '#common/utils/geometry.ts';
import { cornersOf } from '#stage/boxes.ts';
import { outerBox } from '../../model/box-around.ts';
import type { QZ_Selector } from './QZ_Selector.ts';

/** The thin outlines of several selected items. They are one path: thousands of elements would take the browser long in each frame. */
export class MemberOutlines {
  readonly element = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
  private readonly path = document.createElementNS('http://www.w3.org/2000/svg', 'path');
  private drawn = '';

  constructor() {
    this.element.classList.add('qz-member-outlines');
    this.element.append(this.path);
  }

  /** Those that lie near the view, in screen pixels. A line has none. */
  draw(outlines: readonly QZ_Selector[], scale: number, near?: Readonly<Box> | null): void {
    const shown = outlines.filter(({ item, component }) => !component?.TRANSFORM && (!near || areOverlapping(outerBox(item), near)));
    const path = shown.map((outline) => pathAround(outline, scale)).join('');
    if (path !== this.drawn) this.path.setAttribute('d', path);
    this.drawn = path;
  }
}

/** A line of one pixel around the box. That of an upright one is sharp. */
function pathAround({ box }: QZ_Selector, scale: number): string {
  if (box.angle) return `M${cornersOf(box).map(({ x, y }) => `${x * scale} ${y * scale}`)}Z`;
  const [left, top] = [Math.round(box.x * scale) - 0.5, Math.round(box.y * scale) - 0.5];
  return `M${left} ${top}H${Math.round((box.x + box.width) * scale) + 0.5}V${Math.round((box.y + box.height) * scale) + 0.5}H${left}Z`;
}
