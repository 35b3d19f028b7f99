/*
 * Shows the boxes of a single selected grid as a tree, with size and border controls for the
 * chosen box. Changes run inside `edit` and put a new list into `grid.boxes`, whose setter writes
 * it as JSON to `gridLayout`. The next drawing compares that text with `shown` and fills the tree
 * again only if they differ. Which box is chosen is kept in `grid.highlighted`, which the tree,
 * the controls and the drawn grid share.
 */
import { offerDownload } from '#common/utils/download.ts';
import { Tree, type TreeItem } from '#common/widgets/lists/tree.ts';
import type { Owner } from '#editor/model/PropertyStore.ts';
import { dropDown, html, numberBox, PropertiesPanel, type Property, switchBox, toolButton } from '../../base/kind.ts';
import { allBoxes, type LayoutBox, newBox } from './boxes.ts';
import { layoutTemplateSelectionPopup } from './layout-templates.ts';
import type { QZ_Grid } from './QZ_Grid.ts';

/**
 * Both the stored unit and its label; a stored unit other than these is drawn as per cent.
 */
const units = { '%': '%', px: 'px' };

/** The panel of a layout grid: its boxes as a tree, and the size of the selected one. Each change is one undo step. */
export class GridBuilder extends PropertiesPanel<QZ_Grid> {
  private readonly gridtreeview = new Tree<TreeItem>({
    label: 'Boxes',
    single: true,
    onSelect: (_, { id }) => this.select(id),
    // By now the tree has the new order, but its items hold no sizes or borders, so the boxes are
    // looked up by id. Assigning `boxes` runs the setter of the grid.
    onMove: () => this.edit((grid) => Object.assign(grid, { boxes: sortLayoutJSON(this.gridtreeview.items, allBoxes(grid.boxes)) })),
  });
  /** The layout that the tree shows. */
  private shown = '';

  /**
   * Undefined for none or several grids; the panel then has no sections, and `highlight` touches
   * no grid.
   */
  private get grid(): QZ_Grid | undefined {
    return this.components.length === 1 ? this.components[0] : undefined;
  }

  override show(items: readonly Owner[]): void {
    // Goes before `super.show`, while `grid` still answers the one shown until now, so that its
    // highlight is cleared. Showing the same grid again keeps the chosen box.
    if (items.length !== 1 || items[0] !== this.grid) this.highlight('');
    super.show(items);
  }

  override close(): void {
    this.highlight('');
    super.close();
  }

  override sections() {
    const { grid, gridtreeview } = this;
    if (!grid) return [];
    if (this.shown !== grid.gridLayout) gridtreeview.items = formTreeData(grid.boxes);
    this.shown = grid.gridLayout;
    // The highlighted id can outlive its box, as after a delete or a new layout. Then nothing is
    // found, the add buttons are disabled and the size controls are left out.
    const box = allBoxes(grid.boxes).find(({ id }) => id === grid.highlighted);
    const offerTemplates = ({ currentTarget }: Event) =>
      layoutTemplateSelectionPopup(currentTarget as HTMLElement, (boxes) => this.edit((grid) => Object.assign(grid, { boxes })));
    return [
      this.section('Grid builder', [
        html`<div class="qz-line is-wide">
          <button class="qz-btn qz-grow" aria-haspopup="dialog" @click=${offerTemplates}>Layouts</button>
          ${toolButton('Download as HTML', 'download', () => downloadHTML(grid))}
        </div>`,
        html`<div class="layout-tree is-wide">${gridtreeview.element}</div>`,
        html`<button class="qz-btn" ?disabled=${!box} @click=${() => box && this.add(box, 'horizontal')}>Add HBox</button>`,
        html`<button class="qz-btn" ?disabled=${!box} @click=${() => box && this.add(box, 'vertical')}>Add VBox</button>`,
        box ? this.boxControls(box, grid.boxes.length > 1 || grid.boxes[0]?.id !== box.id) : '',
      ]),
    ];
  }

  /**
   * `isRemovable` is false only for a sole top box: without it the list would be empty, and
   * `boxes` would answer the first layout instead.
   */
  private boxControls(box: LayoutBox, isRemovable: boolean): unknown[] {
    const of = <Key extends keyof LayoutBox>(key: Key): Property<LayoutBox[Key]> => ({
      value: box[key],
      // Changes the box as it is at the time of the edit, found by id, so that its other keys and
      // its children keep their present values.
      write: (value) => this.edit((grid) => grid.changeBox(box.id, (old) => ({ ...old, [key]: value }))),
    });
    // A size under 2 is not written, and the panel is only drawn again: 1 makes no edit, 2 does.
    const size = (label: string, side: 'width' | 'height') => {
      const { value, write } = of(`${side}Value`);
      return [
        numberBox(label, { value: Number(value), write: (size) => (size < 2 ? this.renderNow() : write(size)) }),
        dropDown(`${label} unit`, of(`${side}Unit`), units),
      ];
    };
    // The empty list vanishes in the `flatMap` of `mapBoxes`, and the box goes with all that it
    // contains.
    const remove = () => this.edit((grid) => grid.changeBox(box.id, () => []));
    return [
      size('Width', 'width'),
      size('Height', 'height'),
      switchBox('Border', of('border')),
      html`<button class="qz-btn" ?disabled=${!isRemovable} @click=${remove}>Delete box</button>`,
    ];
  }

  private add({ id }: LayoutBox, type: LayoutBox['type']): void {
    this.edit((grid) => grid.changeBox(id, (box) => ({ ...box, children: [...box.children, newBox(type)] })));
    this.gridtreeview.setOpen({ id, label: '' }, true);
  }

  private select(id: string): void {
    this.highlight(id);
    // `highlight` draws only the grid; the controls of this panel have to follow the chosen box
    // too.
    this.renderNow();
  }

  private highlight(id: string): void {
    const { grid } = this;
    this.gridtreeview.select(id ? [id] : []);
    // Set outside `edit`, so choosing a box is no undo step. An unchanged id draws nothing.
    if (grid && grid.highlighted !== id) Object.assign(grid, { highlighted: id }).render();
  }
}

const formTreeData = (boxes: readonly LayoutBox[]): TreeItem[] =>
  boxes.map(({ id, type, children }) => ({
    id,
    ...(type === 'horizontal' ? { label: 'HBox', icon: 'layout-columns' } : { label: 'VBox', icon: 'layout-rows' }),
    children: formTreeData(children),
  }));

/** The boxes in the order and nesting of the tree. */
const sortLayoutJSON = (nodes: readonly TreeItem[], all: readonly LayoutBox[]): LayoutBox[] =>
  nodes.flatMap(({ id, children = [] }) => {
    // The children come from the tree, as those of the stored box still have the old nesting. A
    // node without a box is left out.
    const box = all.find((box) => box.id === id);
    return box ? [{ ...box, children: sortLayoutJSON(children, all) }] : [];
  });

function downloadHTML(grid: QZ_Grid): void {
  const { width, height, eid } = grid;
  // The boxes have sizes in per cent, which need this fixed size around them. A grid of 800 by 600
  // stands in an outer box of 1000 by 700.
  const inner = `padding: 0px; background: #FFFFFF; width: ${width}px; height: ${height}px; margin: 100px`;
  const body = `<div style="width: ${width + 200}px; height: ${height + 100}px"><div style="${inner}">${grid.getLayoutCode(grid.boxes)}</div></div>`;
  const page = new Blob([`<!DOCTYPE html><head></head><body>${body}</body></html>`], { type: 'text/html' });
  offerDownload(page, `lattico-gridbuilder-${eid}.html`);
}
