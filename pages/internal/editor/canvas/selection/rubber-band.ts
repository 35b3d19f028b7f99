import { boxBetween } from '#common/utils/geometry.ts';
import { checkSelection } from '#stage/boxes.ts';
import type { Gesture, ScreenPoint } from '#stage/run-gesture.ts';
import { outerBox } from '../../model/box-around.ts';
import type { EditorController } from '../EditorController.ts';
import { selectableItems } from './selection.ts';

/** Selects what lies wholly within the band. With a modifier key it adds to what is selected. */
export function startBand(editor: EditorController, from: ScreenPoint, isAdding: boolean): Gesture {
  const start = editor.canvas.toPage(from, editor.SCALE);
  const before = editor.selectedItems;
  const kept = isAdding ? before : [];
  const candidates = selectableItems(editor).map((item) => ({ item, box: outerBox(item) }));
  const element = Object.assign(document.createElement('div'), { className: 'editor-band' });
  editor.canvas.outlines.append(element);
  return {
    cursor: 'crosshair',
    move: (event) => {
      const band = boxBetween(start, editor.canvas.toPage(event, editor.SCALE));
      const items = candidates.flatMap(({ item, box }) => (checkSelection(box, band) ? item : []));
      const [width, height] = [`${band.width * editor.SCALE}px`, `${band.height * editor.SCALE}px`];
      Object.assign(element.style, { transform: `translate(${band.x * editor.SCALE}px, ${band.y * editor.SCALE}px)`, width, height });
      editor.outlineItems([...new Set([...kept, ...items])]);
    },
    end: () => {
      element.remove();
      editor.selectItems(editor.selectedItems);
    },
    cancel: () => {
      element.remove();
      editor.selectItems(before);
    },
  };
}
