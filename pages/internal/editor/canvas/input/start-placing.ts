import './start-placing.css';
import type { Box, Point } from '#common/utils/geometry.ts';
import { keysWaitFor } from '#common/utils/keys.ts';
import { leaveControl } from '#common/widgets/canvas-focus.ts';
import { Chip } from '#stage/Chip.ts';
import type { Gesture, ScreenPoint } from '#stage/run-gesture.ts';
import { boxAround } from '../../model/box-around.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { EditorController } from '../EditorController.ts';
import { startGuides } from '../selection/guiding.ts';

/** New components that are on no page yet. */
export interface Placeable {
  readonly components: readonly QZ_Component[];
  /** Puts them on the open page with the corner of the box around them at this place, and selects them. */
  add(x: number, y: number): void;
}

export interface PlacingGesture extends Gesture {
  move(event: MouseEvent): void;
  /** The present corner of the box around the components; nothing while they are loaded. */
  readonly place: Readonly<Point> | undefined;
}

/** Drags new components onto the page, where they line up like all that is dragged. Released beside the canvas they are gone. */
export function startPlacing(editor: EditorController, loading: Promise<Placeable | null>): PlacingGesture {
  const { canvas } = editor;
  editor.stopEditingText();
  const guides = startGuides(editor);
  const preview = Object.assign(document.createElement('div'), { className: 'editor-placing' });
  preview.dataset.theme = 'light';
  document.body.append(preview);
  const chip = new Chip();
  let pointer: MouseEvent | undefined;
  let box: Box | undefined;

  const show = () => {
    if (!pointer || !box) return;
    const { x, y } = canvas.toPage(pointer, editor.SCALE);
    const free = { ...box, x: x - box.width / 2, y: y - box.height / 2 };
    const snap = guides.snap(free, pointer, isOver(canvas.holder, pointer) ? undefined : { x: [], y: [] });
    box.x = snap.x === null ? Math.round(free.x) : free.x + snap.x;
    box.y = snap.y === null ? Math.round(free.y) : free.y + snap.y;
    const { left, top } = canvas.area.getBoundingClientRect();
    preview.style.transform = `translate(${left + box.x * editor.SCALE}px, ${top + box.y * editor.SCALE}px) scale(${editor.SCALE})`;
  };
  const finish = () => {
    guides.remove();
    preview.remove();
    chip.hide();
  };

  // The code of the kind may still be on its way.
  void loading.then((placeable) => {
    if (!placeable) return;
    const start = boxAround(placeable.components);
    const content = document.createElement('div');
    content.style.translate = `${-start.x}px ${-start.y}px`;
    content.append(...placeable.components.map(({ element }) => element));
    preview.append(content);
    box = start;
    show();
  });
  return {
    cursor: 'grabbing',
    get place() {
      return box;
    },
    move(event) {
      pointer = event;
      chip.show('Drop me on this Page', event);
      show();
    },
    async end() {
      finish();
      const placeable = await keysWaitFor(loading);
      if (!placeable || !box || !pointer || !isOver(canvas.holder, pointer)) return;
      placeable.add(box.x, box.y);
      // The press has given the keys to the tile that it came from.
      leaveControl(document.activeElement);
    },
    cancel: finish,
  };
}

function isOver(element: Element, { clientX, clientY }: ScreenPoint): boolean {
  const { left, top, right, bottom } = element.getBoundingClientRect();
  return clientX >= left && clientX <= right && clientY >= top && clientY <= bottom;
}
