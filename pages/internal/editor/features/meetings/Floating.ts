import { getCanvasBottomLimit, getLeftStackRight, getTopBarInset, getVisibleEditorWidth } from '#common/utils/canvas-layout.ts';
import { areOverlapping, type Box } from '#common/utils/geometry.ts';
import { dragFloating } from '#common/widgets/drag-floating.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';

const margin = 20;

/** The position of something that floats over the editor: a default spot until the user drags it, and always within the window. */
export class Floating {
  /** The top right corner, which stays when the window grows or shrinks. */
  private corner: { right: number; top: number } | undefined;
  private across: number | undefined;

  /** The default spots are so far across the free room, and so far below its top: the first is taken that covers nothing of the page. */
  constructor(
    private readonly editor: EditorController,
    private readonly spots: readonly [number, ...number[]],
    private readonly below: number,
  ) {}

  place(element: HTMLElement): void {
    const { offsetWidth: width, offsetHeight: height } = element;
    const room = freeRoom();
    const top = room.y + this.below;
    const leftAt = (across: number) => room.x + margin + (room.width - width - 2 * margin) * across;
    // Before it shows, it has no size and covers nothing anywhere.
    if (width > 0) this.across ??= this.spots.find((across) => this.isFree({ x: leftAt(across), y: top, width, height })) ?? this.spots[0];
    const corner = this.corner ?? { right: leftAt(this.across ?? this.spots[0]) + width, top };
    const within = (start: number, size: number, least: number, most: number) =>
      start + size > most ? Math.max(least, most - margin - size) : start < least ? least + margin : start;
    const left = within(corner.right - width, width, room.x, getVisibleEditorWidth());
    Object.assign(element.style, { left: `${Math.round(left)}px`, top: `${within(corner.top, height, room.y, room.y + room.height)}px` });
  }

  drag(press: PointerEvent, element: HTMLElement, moved?: () => void): void {
    if ((press.target as Element).closest('button')) return;
    dragFloating(press, element, ({ x, y }) => {
      this.corner = { right: x + element.offsetWidth, top: y };
      this.place(element);
      moved?.();
    });
  }

  /** Nothing of the page or its masters lies there, but for lines between things. On a full board, the browser would take long to tell. */
  private isFree({ x, y, width, height }: Box): boolean {
    const { canvas, SCALE, loadedPages } = this.editor;
    const spot = { ...canvas.toPage({ clientX: x, clientY: y }, SCALE), width: width / SCALE, height: height / SCALE };
    const isInTheWay = ({ CONNECTOR, isShown, outerBox }: QZ_Component) => !CONNECTOR && isShown && areOverlapping(outerBox, spot);
    return !loadedPages.some(({ childComponents }) => childComponents.data.some(isInTheWay));
  }
}

/** The part of the window that no bar or panel covers. */
export function freeRoom(): Box {
  const well = document.querySelector('.qz-well.is-canvas')?.getBoundingClientRect();
  const [x, y] = [Math.max(getLeftStackRight(), well?.left ?? 0), getTopBarInset()];
  const [right, bottom] = [
    Math.min(getVisibleEditorWidth(), well?.right ?? innerWidth),
    Math.min(getCanvasBottomLimit(), well?.bottom ?? innerHeight),
  ];
  return { x, y, width: right - x, height: bottom - y };
}
