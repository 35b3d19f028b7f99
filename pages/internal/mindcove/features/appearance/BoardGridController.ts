import type { Point } from '#common/utils/geometry.ts';
import { keysWaitFor } from '#common/utils/keys.ts';
import { clipAround } from '#editor/canvas/view/drawn-area.ts';
import { GridController } from '#editor/features/grid/GridController.ts';
import { QZ_MeshGrid, readPageGrid } from '#editor/features/grid/grids.ts';
import { renderSoon } from '#editor/model/render-queue.ts';
import { attributesOf } from '#editor/model/saved/markup.ts';
import type { BoardController } from '../../canvas/BoardController.ts';

export type BoardPattern = 'plain' | 'dotted' | 'line';

/** The least distance of two lines, in screen pixels: of a finer mesh only every second or fourth line shows. */
const closest = 16;
const thinned = (size: number) => size * 2 ** Math.max(0, Math.ceil(Math.log2(closest / size)));
/** Dots that come closer than so many screen pixels as one zooms out fade, and are gone at a quarter of it. */
const calm = 40;
const strengthOfDots = (size: number, scale: number) => Math.min(1, Math.max(0, ((size * scale) / Math.min(calm, size) - 0.25) / 0.75));
/** How far the pattern reaches beyond the view, in screen pixels. */
const reach = 1500;

/** `qz_main.gridController` of a board, whose pattern has no end. */
export class BoardGridController extends GridController {
  declare readonly editor: BoardController;
  backgroundType = 'color';
  /** The drawing type of a window in design mode. */
  dtype = '';
  private readonly mesh = Object.assign(document.createElement('div'), { className: 'board-pattern' });

  constructor(editor: BoardController) {
    super(editor);
    let shown: Point;
    const pattern = { renderNow: () => this.drawPattern(shown) };
    // Drawn before others have asked where the view lies, it would make the browser lay out the board once more for them.
    const follow = () => {
      shown = editor.areaAround(0);
      renderSoon(pattern);
    };
    editor.canvas.holder.addEventListener('scroll', follow, { signal: editor.lifetime });
    addEventListener('resize', follow, { signal: editor.lifetime });
  }

  protected override attributes(): Record<string, unknown> {
    const { snapToGrid, snapToComponents, ...others } = super.attributes();
    return {
      snapToGrid,
      snapToComponents,
      ...(qz_main.DESIGNMODE && { dtype: this.dtype }),
      ...others,
      backgroundType: this.backgroundType,
    };
  }

  /** A picture is no longer offered as the background: a stored one is dropped. */
  override setXML(element: Element | null): void {
    super.setXML(element);
    const { backgroundtype = 'color' } = element ? attributesOf(element) : {};
    this.backgroundType = backgroundtype === 'image' ? 'color' : backgroundtype;
  }

  get gridType(): BoardPattern {
    const { grid } = this.editor;
    return grid?.type === 'mesh' ? grid.meshType : 'plain';
  }

  selectGridPattern(meshType: BoardPattern): void {
    const mesh = { type: 'mesh', meshType, size: meshType === 'dotted' ? 50 : 100, lineColor: '#cccccc', showInViewer: true };
    this.saveGrid(meshType === 'plain' ? null : readPageGrid(mesh));
    this.editor.saveUnasked();
  }

  selectBGColor(color: string): void {
    this.backgroundType = 'color';
    this.setBackground(color);
    this.dropPageColor();
    this.editor.saveUnasked();
  }

  setTransparent(isTransparent: boolean): void {
    this.setBackground(isTransparent ? 'transparent' : '#ffffff');
    this.dropPageColor();
  }

  override apply(): void {
    this.editor.changeBackgroundColor();
    this.drawPattern();
  }

  override async openGridDialog(): Promise<void> {
    await (await keysWaitFor(import('./board-dialog.ts'))).openBoardDialog(this);
  }

  /** A colour that the one page has of its own would hide the board's. */
  private dropPageColor(): void {
    const { page } = this.editor;
    if (!page?.overrideBackground) return;
    Object.assign(page, { overrideBackground: false, changed: true });
    qz_main.rtc?.bgSync(this.backgroundColor, page.eid, false, page.backgroundColor, this.backgroundColorGlobalTransparent);
    this.apply();
  }

  /** Draws the pattern. It scrolls with the board, and moves on by whole meshes when the view comes near its edge. */
  private drawPattern({ x, y }: Point = this.editor.areaAround(0)): void {
    const { mesh, editor } = this;
    const { grid, SCALE, canvas } = editor;
    if (grid?.type !== 'mesh') {
      mesh.remove();
      return;
    }
    const isDotted = grid.meshType === 'dotted';
    const size = isDotted ? thinned(grid.size) * SCALE : thinned(grid.size * SCALE);
    const strength = isDotted ? strengthOfDots(thinned(grid.size), SCALE) : 1;
    const step = Math.ceil(reach / size) * size;
    const before = (place: number) => (Math.round((place * SCALE) / step) - 1) * step;
    const [left, top] = [before(x), before(y)];
    const lineColor = `color-mix(in srgb, ${grid.lineColor} calc(${strength} * var(--board-pattern, 100%)), transparent)`;
    Object.assign(mesh.style, {
      left: `${left / SCALE}px`,
      top: `${top / SCALE}px`,
      scale: String(1 / SCALE),
      width: `${innerWidth + 2 * step}px`,
      height: `${innerHeight + 2 * step}px`,
      background: strength > 0 ? Object.assign(new QZ_MeshGrid(), grid, { size, lineColor }).pattern(1) : 'none',
    });
    mesh.classList.toggle('is-dotted', isDotted);
    if (editor.paintedArea) {
      const { x, y, width, height } = editor.paintedArea;
      const painted = { x: x * SCALE - left, y: y * SCALE - top, width: width * SCALE, height: height * SCALE };
      mesh.style.setProperty('--painted', clipAround(painted));
    }
    // On the ground that the things of the board have: it lies above the area.
    if (!mesh.isConnected) canvas.pages.prepend(mesh);
  }
}

declare global {
  interface QZ_Main {
    /** The window holds a design project rather than a board. */
    DESIGNMODE?: boolean;
  }
}
