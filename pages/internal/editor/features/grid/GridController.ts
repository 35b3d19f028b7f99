import { hvoEscapeXMLAttr } from '#common/utils/escaping.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { attributesOf, parseMarkup } from '../../model/saved/markup.ts';
import { gridSections, openGridDialog } from './grid-dialog.ts';
import { type Grid, type QZ_960Grid, type QZ_MeshGrid, readGrid, readPageGrid, writeGrid } from './grids.ts';

export type SnapType = 'snapgrid' | 'snapcomponents' | 'snapoff';

const white = '#ffffff';

/**
 * The settings that all pages of the project have in common: the grid, what components snap to, and the colour. `qz_main.gridController`.
 */
export class GridController {
  snapToGrid = false;
  snapToComponents = true;
  /** The step of snapping to the grid, in page units. */
  snapPos = 5;
  backgroundColor = white;
  /** @public */
  backgroundColorGlobal = white;
  /** The colour that comes back when the pages are no longer transparent. */
  backgroundColorGlobalTransparent = white;
  private readonly layer = Object.assign(document.createElement('div'), {
    id: 'qzGrid',
    style: 'position: absolute; inset: 0; pointer-events: none',
  });

  constructor(readonly editor: EditorController) {
    // Lines stay one pixel wide at every zoom.
    const zoom = new ResizeObserver(() => editor.grid && this.apply());
    zoom.observe(editor.canvas.area);
    editor.lifetime.addEventListener('abort', () => zoom.disconnect());
  }

  /** The element `pageCommon` of the project XML. */
  getXML(): string {
    this.snapPos = stepOf(this.snapPos);
    const attributes = Object.entries(this.attributes()).map(([name, value]) => ` ${name}='${hvoEscapeXMLAttr(String(value))}' `);
    return `<pageCommon ${attributes.join('')} ></pageCommon>`;
  }

  protected attributes(): Record<string, unknown> {
    const { snapToGrid, snapToComponents, snapPos, backgroundColor } = this;
    return { snapToGrid, snapToComponents, snapPos, backgroundColor, backgroundColorTransparent: this.backgroundColorGlobalTransparent };
  }

  setXML(element: Element | null): void {
    const stored = element ? attributesOf(element) : {};
    this.snapToGrid = stored.snaptogrid === 'true';
    this.snapToComponents = stored.snaptocomponents !== 'false' && !this.snapToGrid;
    this.snapPos = stepOf(stored.snappos);
    this.backgroundColor = this.backgroundColorGlobal = colorOf(stored.backgroundcolor);
    this.backgroundColorGlobalTransparent = colorOf(stored.backgroundcolortransparent);
  }

  /** What was stored, or what a co-editor has changed. */
  takeCommon(xml: string): void {
    this.setXML(parseMarkup(xml).firstElementChild);
    this.apply();
    this.editor.redraw();
  }

  takeGrid(xml: string): void {
    this.editor.takeGrid(readGrid(xml));
    this.apply();
    this.editor.redraw();
  }

  get snapType(): SnapType {
    return this.snapToGrid ? 'snapgrid' : this.snapToComponents ? 'snapcomponents' : 'snapoff';
  }

  setSnapping(type: SnapType, step = this.snapPos): void {
    this.snapToGrid = type === 'snapgrid';
    this.snapToComponents = type === 'snapcomponents';
    this.snapPos = step;
    this.shareCommon();
  }

  /** Sets the colour of all pages without one of their own. */
  setBackground(color: string): void {
    const { backgroundColor: before } = this;
    QZ_ChangeManager.addUndo({ undoChange: () => this.setBackground(before) });
    this.backgroundColor = this.backgroundColorGlobal = color;
    if (color !== 'transparent') this.backgroundColorGlobalTransparent = color;
    this.editor.outdateAllPictures();
    this.shareCommon();
  }

  /** Shows the snapping and the colour as they are now, and has them saved and sent to co-editors. */
  shareCommon(): void {
    this.editor.changeSection('pagecommon', this.getXML());
    this.apply();
    this.editor.redraw();
  }

  saveMesh(keepOpen: boolean, values: Partial<QZ_MeshGrid> = {}): void {
    this.saveGrid(readPageGrid({ ...values, type: 'mesh' }), keepOpen);
  }

  /** @public */
  save960(keepOpen: boolean, values: Partial<QZ_960Grid> = {}): void {
    this.saveGrid(readPageGrid({ ...values, type: '960' }), keepOpen);
  }

  /** Shows this grid or none, saves it and sends it to co-editors. */
  saveGrid(grid: Grid | null, keepOpen = true): void {
    const { editor } = this;
    const { grid: before } = editor;
    QZ_ChangeManager.addUndo({ undoChange: () => this.saveGrid(before) });
    editor.takeGrid(grid);
    this.apply();
    editor.changeSection('grid', writeGrid(grid));
    void editor.storeTree();
    if (!keepOpen) qz_main.closeDialog?.();
  }

  /** Paints the colour and the grid. Pictures of pages have no grid. */
  apply(): void {
    const { layer, editor } = this;
    const { grid, canvas, isEditing, RENDER, SCALE } = editor;
    editor.changeBackgroundColor();
    if (!grid || RENDER || !(isEditing || grid.showInViewer)) {
      layer.remove();
      return;
    }
    Object.assign(layer.style, { background: grid.pattern(1 / SCALE), zIndex: grid.position === 'over' ? '1' : '' });
    if (!layer.isConnected) canvas.pages.prepend(layer);
  }

  panel(): unknown {
    return gridSections(this);
  }

  async openGridDialog(): Promise<void> {
    await openGridDialog(this);
  }
}

const stepOf = (given: unknown) => Math.max(0, Number.parseInt(String(given), 10)) || 5;

/** A stored text becomes a style: it must name nothing to load. */
const colorOf = (text = '') => (CSS.supports('color', text) ? text : white);

declare global {
  interface QZ_Main {
    gridController?: GridController;
  }
}
