import { boxBetween } from '#common/utils/geometry.ts';
import { checkSelection } from '#stage/boxes.ts';
import type { Gesture, ScreenPoint } from '#stage/run-gesture.ts';
import { outerBox } from '../../model/box-around.ts';
import type { EditorController } from '../EditorController.ts';

export const rubberBandOperations = {
  /** Selects what lies wholly within the band. With a modifier key it adds to what is selected. */
  startBand(from: ScreenPoint, isAdding: boolean): Gesture {
    const start = this.canvas.toPage(from, this.SCALE);
    const before = this.selectedItems;
    const kept = isAdding ? before : [];
    const candidates = this.selectableItems.map((item) => ({ item, box: outerBox(item) }));
    const element = Object.assign(document.createElement('div'), { className: 'editor-band' });
    this.canvas.outlines.append(element);
    return {
      cursor: 'crosshair',
      move: (event) => {
        const band = boxBetween(start, this.canvas.toPage(event, this.SCALE));
        const items = candidates.flatMap(({ item, box }) => (checkSelection(box, band) ? item : []));
        const [width, height] = [`${band.width * this.SCALE}px`, `${band.height * this.SCALE}px`];
        Object.assign(element.style, { transform: `translate(${band.x * this.SCALE}px, ${band.y * this.SCALE}px)`, width, height });
        this.outlineItems([...new Set([...kept, ...items])]);
      },
      end: () => {
        element.remove();
        this.selectItems(this.selectedItems);
      },
      cancel: () => {
        element.remove();
        this.selectItems(before);
      },
    };
  },
} satisfies ThisType<EditorController>;
