import { readMergedJSON } from '#editor/model/sharing/merge.ts';
import { QZ_Component, withProperties } from '../../base/kind.ts';
import { drawBoxes, type LayoutBox, layoutBoxStyle, mapBoxes, newBox, outerStyle, readBoxes } from './boxes.ts';

export { GridBuilder as QZ_GridSettings } from './GridBuilder.ts';

const firstLayout = { gridLayout: [newBox('vertical', { id: 'root' })] };

/** The layout of a page: boxes in boxes. */
export class QZ_Grid extends withProperties(QZ_Component, { gridLayout: JSON.stringify(firstLayout), esize: { width: 480, height: 320 } }) {
  override readonly kindTitle = 'Layout grid';
  override readonly mergedTexts = ['gridLayout'];
  /** The id of the box that is selected in the builder. */
  highlighted = '';

  /** A broken text is one empty box. */
  get boxes(): readonly LayoutBox[] {
    const boxes = readBoxes(Object(readMergedJSON(this.gridLayout)).gridLayout);
    return boxes.length > 0 ? boxes : firstLayout.gridLayout;
  }

  set boxes(gridLayout: readonly LayoutBox[]) {
    this.gridLayout = JSON.stringify({ gridLayout });
  }

  /** Changes a box, inside an edit. */
  changeBox(id: string, change: (box: LayoutBox) => LayoutBox | []): void {
    this.boxes = mapBoxes(this.boxes, (box) => (box.id === id ? change(box) : box));
  }

  /** The HTML of boxes, as they are drawn. */
  getLayoutCode(boxes: readonly LayoutBox[]): string {
    const codeOf = (list: readonly LayoutBox[], parent?: LayoutBox): string =>
      list.map((box) => `<div style="${layoutBoxStyle(box, parent)}">${codeOf(box.children, box)}</div>`).join('');
    return `<div style="${outerStyle}">${codeOf(boxes)}</div>`;
  }

  protected override draw() {
    return drawBoxes(this.boxes, this.highlighted);
  }
}
