/*
 * Makes the gesture that drags an item out of the library: a badge with a hint trails the pointer,
 * and each move keeps the latest event. Letting go removes the badge and calls `drop` only if that
 * last event was over the frame.
 */
import type { Point } from '#common/utils/geometry.ts';
import type { Gesture } from '#stage/run-gesture.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';

/** A badge follows the pointer until it is let go. `drop` hears the point of the page when that is over the frame. */
export function carryItem(
  editor: EditorController,
  frame: QZ_Component,
  hint = 'Drop me on this board',
  drop: (at: Point) => unknown,
): Gesture {
  const badge = Object.assign(document.createElement('div'), {
    id: 'qzFramePaletteDragHelper',
    className: 'qz-float library-badge',
    textContent: hint,
  });
  document.body.append(badge);
  let pointer: PointerEvent | undefined;
  const isOver = ({ clientX, clientY }: PointerEvent) => {
    // Skipping the badge and the shield finds what really lies there. Something outside the canvas
    // holder that covers the frame makes this false, though the rectangle matches.
    const under = document.elementsFromPoint(clientX, clientY).find((element) => !element.matches('.editor-shield, .library-badge'));
    const { left, top, right, bottom } = frame.element.getBoundingClientRect();
    return editor.canvas.holder.contains(under ?? null) && clientX >= left && clientX <= right && clientY >= top && clientY <= bottom;
  };
  return {
    cursor: 'grabbing',
    move(event) {
      pointer = event;
      badge.style.translate = `${event.clientX + 12}px ${event.clientY + 12}px`;
      badge.classList.toggle('is-over', isOver(event));
    },
    end() {
      badge.remove();
      // Without a move there is no pointer, and nothing drops.
      if (pointer && isOver(pointer)) drop(editor.canvas.toPage(pointer, editor.SCALE));
    },
    cancel: () => badge.remove(),
  };
}
