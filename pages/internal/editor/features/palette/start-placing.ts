/*
 * A preview element follows the pointer while the components may still be loading. Pointer moves
 * and the end of the loading both call show, which centres the box on the pointer, snaps it and
 * keeps the place in the shared box. The release then adds the components at that same place, so
 * they land where the preview last was.
 */
import type { Box } from '../../../common/utils/geometry.ts';
import type { Gesture, ScreenPoint } from '../../../stage/run-gesture.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { boxAround } from '../../model/box-around.ts';
import type { Placeable } from './Placeable.ts';

/** Drags new components onto the page, where they line up like all that is dragged. Released beside the canvas they are gone. */
export function startPlacing(editor: EditorController, loading: Promise<Placeable | null>): Gesture {
  const { canvas } = editor;
  const guides = editor.startGuides();
  const preview = Object.assign(document.createElement('div'), { className: 'editor-placing' });
  preview.dataset.theme = 'light';
  document.body.append(preview);
  let pointer: PointerEvent | undefined;
  let box: Box | undefined;

  const show = () => {
    // The pointer and the box can arrive in either order, and nothing can be placed before both
    // are there.
    if (!pointer || !box) return;
    const { x, y } = canvas.toPage(pointer, editor.SCALE);
    const free = { ...box, x: x - box.width / 2, y: y - box.height / 2 };
    const snap = guides.snap(free, pointer, isOver(canvas.holder, pointer) ? undefined : { x: [], y: [] });
    // Without a snap the place is rounded to whole page units: a box 101 wide under a pointer at
    // 200 starts at 149.5 and goes to 150. A snapped place keeps its fraction, as rounding would
    // move it off the guide.
    box.x = snap.x === null ? Math.round(free.x) : free.x + snap.x;
    box.y = snap.y === null ? Math.round(free.y) : free.y + snap.y;
    const { left, top } = canvas.area.getBoundingClientRect();
    preview.style.transform = `translate(${left + box.x * editor.SCALE}px, ${top + box.y * editor.SCALE}px) scale(${editor.SCALE})`;
  };
  const finish = () => {
    guides.remove();
    preview.remove();
  };

  // The code of the kind may still be on its way.
  void loading.then((placeable) => {
    if (!placeable) return;
    const start = boxAround(placeable.components);
    const content = document.createElement('div');
    // Brings the corner of the box to the origin of the preview, from which the transform in show
    // counts.
    content.style.translate = `${-start.x}px ${-start.y}px`;
    content.append(...placeable.components.map(({ element }) => element));
    preview.append(content);
    box = start;
    show();
  });
  return {
    cursor: 'grabbing',
    move(event) {
      pointer = event;
      show();
    },
    async end() {
      finish();
      // The handler above was attached to this promise earlier and so runs first: box is set by
      // now, even when the pointer was released before the loading ended.
      const placeable = await loading;
      if (placeable && box && pointer && isOver(canvas.holder, pointer)) placeable.add(box.x, box.y);
    },
    cancel: finish,
  };
}

function isOver(element: Element, { clientX, clientY }: ScreenPoint): boolean {
  const { left, top, right, bottom } = element.getBoundingClientRect();
  return clientX >= left && clientX <= right && clientY >= top && clientY <= bottom;
}
