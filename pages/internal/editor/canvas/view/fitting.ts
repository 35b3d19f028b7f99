import { areOverlapping, type Box } from '#common/utils/geometry.ts';
import { sizeSettingsOf } from '../../model/page-size.ts';
import type { EditorController } from '../EditorController.ts';
import type { WritableEditor } from '../WritableEditor.ts';
import { contentBox } from './canvas.ts';
import { phoneWidth } from './side-panels.ts';
import { largestScale, smallestScale } from './zoom.ts';

/** What floats below a page that is played takes so much, in pixels. */
const viewingBar = 56;
/** A phone needs its width: so little stays free beside what is fitted there. */
const phoneEdge = 16;
/** The free space around what a viewer sees, in page units. */
const viewingRoom = 20;

/** What shows of a page: fitted to the canvas, or where it opens. */
export const fittingOperations = {
  /** The page has the whole window. */
  get fillsWindow(): boolean {
    // Also while the next page is on its way.
    return !this.isBarWanted && !this.SPECMODE && !this.SELECTMODE && !this.CURRENTMODE && !this.loadingProblem;
  },

  /** How much of the canvas no bar lies on, from its top; in pixels. */
  get clearHeight(): number {
    return this.canvas.holder.clientHeight - (this.isViewing && !this.fillsWindow ? viewingBar : 0);
  },

  /** What fitting shows, in page units: the whole page. */
  get boxToFit(): Box {
    return { x: 0, y: 0, ...this.pageSize };
  },

  zoomFit(): void {
    if (this.focusMode) return;
    const { clientWidth } = this.canvas.holder;
    const box = this.boxToFit;
    const edge = clientWidth < phoneWidth ? phoneEdge : this.pageAreaPadding;
    const ratio = Math.min(this.largestFit, (clientWidth - edge) / box.width, (this.clearHeight - edge) / box.height);
    this.showAtScale(Math.max(smallestScale, Math.floor(ratio * 100) / 100));
    this.showBox(box);
  },

  /** Zooms for viewers: each page shows as it was meant, whole, or a long one in its width. On a phone it has all the room. */
  fitForViewing(): void {
    const { page, canvas, clearHeight } = this;
    const { clientWidth } = canvas.holder;
    const box = boxToView(this);
    if (!this.isViewing || this.fitted === page || this.fitted === 'all' || this.focusMode || clientWidth === 0) return;
    const isPhone = clientWidth < phoneWidth;
    const edge = this.fillsWindow ? 0 : isPhone ? phoneEdge : this.pageAreaPadding / 2;
    // What was not drawn for a size is not enlarged.
    const most = this.fillsWindow && this.isPageSized ? largestScale : this.largestFit;
    const [across, down] = [(clientWidth - edge) / box.width, (clearHeight - edge) / box.height];
    const isLong = isPhone || down < Math.min(1, across) / 2;
    this.SCALE = Math.max(smallestScale, Math.floor(Math.min(most, across, isLong ? most : down) * 100) / 100);
    this.fitted = page;
    this.fittedScale = this.SCALE;
    this.zoomPage();
    this.showBox(box);
  },

  /** A visitor with a phone has the page alone, until they ask for the bars. */
  async showBars(isWanted: boolean): Promise<void> {
    this.isBarWanted = isWanted;
    this.view?.renderNow();
    await this.whenSidesRest();
    this.fitted = null;
    this.fitForViewing();
  },

  get isPageSized(): boolean {
    return sizeSettingsOf(this.page, this.projectObj).sizeType !== 'sizeless';
  },

  /** An empty page opens as a whole, and another with the width of an empty one in view; but at no less than half its size. */
  showFirstPage(): void {
    // The user has already moved about on the page's preview.
    if (this.glimpse) return;
    if (this.isViewing) {
      // The panels have taken their room since it was loaded.
      this.fitted = null;
      this.fitForViewing();
      return;
    }
    if (this.keepsView) {
      this.viewportStateController.restore(true);
      return;
    }
    const { clientWidth, clientHeight } = this.canvas.holder;
    const { pageSize, smallestPage } = this;
    const isEmpty = this.page?.boxes.length === 0;
    const width = isEmpty ? pageSize.width : Math.min(pageSize.width, smallestPage.width);
    const edge = this.pageAreaPadding / 2;
    const ratio = Math.min(1, (clientWidth - edge) / width, isEmpty ? (clientHeight - edge) / pageSize.height : 1);
    if (clientWidth > 0) this.SCALE = Math.max(0.5, Math.floor(ratio * 100) / 100);
    this.zoomPage();
    this.showPageStart();
  },

  /** Whether the view of the page is remembered. Editors first see a page with a size whole, and later as they left it. */
  get keepsView(): boolean {
    return this.isPageSized && !this.isViewing && !this.RENDER;
  },

  /** Shows the start of a page that opens, unless all that is drawn lies elsewhere. */
  showPageStart(): void {
    if (this.keepsView) {
      this.viewportStateController.restore();
      return;
    }
    this.showBox(this.boxToFit);
    const boxes = this.page?.boxes ?? [];
    const seen = this.areaAround(0);
    if (!this.RENDER && boxes.length > 0 && !boxes.some((box) => areOverlapping(box, seen))) this.scrollToMinimumArea();
  },

  /** A part of the page in the middle of the canvas; of a larger one, its top or left. */
  showBox({ x, y, width, height }: Box): void {
    this.viewportStateController.untouched = null;
    const { holder, area } = this.canvas;
    // The panels beside the canvas take their room first.
    this.view?.renderNow();
    this.resizePageIfWaiting();
    const room = (canvas: number, length: number) => {
      const free = canvas - Math.round(length * this.SCALE);
      return free >= 0 ? free / 2 : this.fillsWindow ? 0 : this.pageAreaPadding / 2;
    };
    const left = area.offsetLeft + x * this.SCALE - room(holder.clientWidth, width);
    const top = area.offsetTop + y * this.SCALE - room(this.clearHeight, height);
    holder.scrollTo({ left, top, behavior: 'instant' });
  },
} satisfies ThisType<WritableEditor>;

/** Sets the view of a page that opens. A user who has already scrolled over its preview stays where they are. */
export function placeView(editor: EditorController): void {
  editor.changeBackgroundColor();
  editor.resizeEditor();
  if (!editor.glimpse) {
    editor.showPageStart();
    editor.fitForViewing();
  }
  editor.showNear();
}

/**
 * Fits the page again once the canvas has another size. `top` was at its upper edge, in page units. False for a user who works or has
 * zoomed.
 */
export function fitAnew(editor: WritableEditor, top: number): boolean {
  if (editor.viewportStateController.followCanvas()) return true;
  if (!editor.isViewing || !editor.page || editor.fitted !== editor.page || editor.SCALE !== editor.fittedScale) return false;
  editor.fitted = null;
  editor.fitForViewing();
  const { holder, area } = editor.canvas;
  if (top > 0) holder.scrollTo({ top: area.offsetTop + top * editor.SCALE, behavior: 'instant' });
  return true;
}

/** The box that viewers see. On a page without a size that is its content with a little room around. */
function boxToView(editor: EditorController): Box {
  const { page } = editor;
  if (!page?.boxes.length || editor.isPageSized) return editor.boxToFit;
  const { x, y, width, height } = contentBox(page);
  return { x: x - viewingRoom, y: y - viewingRoom, width: width + 2 * viewingRoom, height: height + 2 * viewingRoom };
}
