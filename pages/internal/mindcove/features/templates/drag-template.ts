import type { QZ_StoreTemplate } from '#common/records/stored-components.ts';
import type { Point } from '#common/utils/geometry.ts';
import type { Gesture } from '#stage/run-gesture.ts';
import type { BoardController } from '../../canvas/BoardController.ts';

/** The point at which the pointer holds the picture, in screen pixels. */
const grip = { x: 65, y: 12 };

/** The picture of a template follows the pointer. `drop` hears the point of the board at which it is released. */
export function dragTemplate(editor: BoardController, { name, thumbnailURL }: QZ_StoreTemplate, drop: (at: Point) => unknown): Gesture {
  const picture = Object.assign(new Image(), { src: thumbnailURL, alt: name, className: 'board-template-dragged' });
  let pointer: PointerEvent | undefined;
  document.body.append(picture);
  return {
    cursor: 'move',
    move(event) {
      pointer = event;
      picture.style.translate = `${event.clientX - grip.x}px ${event.clientY - grip.y}px`;
    },
    end() {
      picture.remove();
      if (!pointer || !editor.canvas.holder.contains(document.elementFromPoint(pointer.clientX, pointer.clientY))) return;
      const { x, y } = editor.canvas.toPage(pointer, editor.SCALE);
      drop({ x: Math.round(x), y: Math.round(y) });
    },
    cancel: () => picture.remove(),
  };
}
