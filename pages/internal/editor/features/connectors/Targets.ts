import type { Box, Point } from '#common/utils/geometry.ts';
import { clamp } from '#contract/clamp.ts';
import type { ScreenPoint } from '#stage/run-gesture.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { QZ_Selector } from '../../canvas/selection/QZ_Selector.ts';
import {
  attachTo,
  type ConnectorAttachment,
  endOf,
  joinableBox,
  seenFrom,
  shapeOf,
  sideTowards,
  unattached,
} from '../../components/paths/attachment.ts';
import type { TurnedBox } from '../../model/box-around.ts';
import { isGroup, isPresent, type Owner } from '../../model/PropertyStore.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';

/** How near to a side the pointer chooses a place on it, in screen pixels. */
const reach = 14;

/** The items to which the loose end of a connector can be joined. The shape under the pointer is marked. */
export class Targets {
  /** The topmost first. */
  private readonly shapes: { readonly shape: Owner; readonly box: TurnedBox }[];
  private outline: QZ_Selector | null = null;

  constructor(
    private readonly editor: EditorController,
    private readonly page: QZ_Page,
    private readonly fixed: ConnectorAttachment,
  ) {
    const from = endOf(fixed, page)?.box;
    const own = shapeOf(fixed, page);
    this.shapes = editor.shownItems.toReversed().flatMap((shape) => {
      const box = joinableBox(shape);
      // What the fixed end lies on is its ground, and nothing to point at.
      return box && (shape === own || !from || !isGroundOf(shape, box, from)) ? { shape, box } : [];
    });
    editor.canvas.outlines.classList.add('is-connecting');
  }

  get isJoined(): boolean {
    return this.outline !== null && isPresent(this.outline.item);
  }

  /** Near a side it is that place; deeper within a shape, the middle of the side that faces the fixed end. */
  at(pointer: ScreenPoint): ConnectorAttachment {
    const { canvas, SCALE } = this.editor;
    const point = canvas.toPage(pointer, SCALE);
    const near = reach / SCALE;
    const found = this.shapes.find(({ box }) => sideTowards(box, point).beyond <= near);
    const attachment = found && attachTo(found.shape, this.sideAt(found.box, point, near));
    const isBackAtStart = attachment?.compid === this.fixed.compid && wordOf(attachment.side) === wordOf(this.fixed.side);
    this.mark(isBackAtStart ? undefined : found?.shape);
    return attachment && !isBackAtStart ? attachment : { ...unattached, temp: true, ...point };
  }

  remove(): void {
    this.outline?.element.remove();
    this.editor.canvas.outlines.classList.remove('is-connecting');
  }

  private sideAt(box: TurnedBox, point: Point, near: number): string {
    const { side, beyond } = sideTowards(box, point);
    const isDeep = beyond < -Math.min(near, box.width / 4, box.height / 4);
    if (isDeep) return sideTowards(box, endOf(this.fixed, this.page)?.point ?? point).side;
    const { x, y } = seenFrom(box, point);
    const [offset, length] = side === 'left' || side === 'right' ? [y, box.height] : [x, box.width];
    return Math.abs(offset) <= near ? side : `${side}_${Math.round(clamp(50 + (offset / length) * 100, 0, 100))}%`;
  }

  private mark(shape?: Owner): void {
    if (shape === this.outline?.item) return;
    this.outline?.element.remove();
    this.outline = shape ? new QZ_Selector([shape]) : null;
    if (!this.outline) return;
    this.outline.element.classList.add('selectConnectMode');
    this.outline.draw(this.editor.SCALE);
    this.editor.canvas.outlines.append(this.outline.element);
  }
}

const wordOf = (side: string) => side.split('_')[0];

/** A section holds whatever has its corner in it. */
function isGroundOf(shape: Owner, box: TurnedBox, { x, y, width, height }: Readonly<Box>): boolean {
  const holds = (corner: Point) => sideTowards(box, corner).beyond <= 0;
  return holds({ x, y }) && ((!isGroup(shape) && shape.NAME === 'QZ_Section') || holds({ x: x + width, y: y + height }));
}
