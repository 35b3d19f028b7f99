import { countText } from '#common/utils/amounts.ts';
import type { Box, Point } from '#common/utils/geometry.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { sizeSettingsOf } from '../../model/page-size.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { renderIfWaiting, renderSoon, renderWaiting } from '../../model/render-queue.ts';
import type { EditorController } from '../EditorController.ts';
import type { EditorState } from '../EditorState.ts';
import type { WritableEditor } from '../WritableEditor.ts';

const growing = {
  editor: null as EditorController | null,
  renderNow(): void {
    if (this.editor?.pageloaded) this.editor.resizeEditor();
  },
};

/** The size and the look of the page on the canvas, and the bars and panels around it. */
export const canvasOperations = {
  /** This draws the bars and panels around the canvas. */
  showIn(view: { renderNow(): void }): void {
    this.view = view;
  },

  /** Bars and panels show the editor's state with the next frame, however often it is asked. */
  redraw(): void {
    if (this.view) renderSoon(this.view);
  },

  /** Draws at once what waits for the next frame. */
  redrawNow(): void {
    renderWaiting();
  },

  /** Gives the canvas the room that the page takes at the present zoom. */
  resizeEditor(): void {
    const { width, height } = this.pageSize;
    const { area, pages } = this.canvas;
    pages.classList.toggle('is-sized', this.isPageSized);
    Object.assign(area.style, { width: `${width * this.SCALE}px`, height: `${height * this.SCALE}px` });
    Object.assign(pages.style, { width: `${width}px`, height: `${height}px`, scale: String(this.SCALE) });
    this.updateQuickSettings();
  },

  /** Draws the canvas anew after the page, its background or the extent of its content has another size. */
  resizePage(): void {
    this.changeBackgroundColor();
    this.resizeEditor();
    this.showNear();
    this.redraw();
  },

  /** A page that grows with its content does so with the next frame, whoever has changed that. */
  resizePageSoon(): void {
    growing.editor = this;
    renderSoon(growing);
  },

  /** The same before the view goes to a place: it goes no further than the page reaches. */
  resizePageIfWaiting(): void {
    renderIfWaiting(growing);
  },

  /** What lies behind or over all pages; the feature of the grid paints it. */
  takeGrid(grid: EditorState['grid']): void {
    this.grid = grid;
  },

  /** The size in page units. A page without a fixed size grows with its content. */
  get pageSize(): { readonly width: number; readonly height: number } {
    const { page, projectObj, smallestPage } = this;
    const { sizeType, origWidth, origHeight, autoResize } = sizeSettingsOf(page, projectObj);
    const least = sizeType === 'sizeless' ? smallestPage : { width: origWidth, height: origHeight };
    if (!page || (sizeType !== 'sizeless' && !autoResize)) return least;
    const room = sizeType === 'sizeless' ? roomBeside : 0;
    const content = contentBox(page);
    return {
      width: Math.max(least.width, content.x + content.width + room),
      height: Math.max(least.height, content.y + content.height + room),
    };
  },

  /** Nothing for a page that grows. What lies beyond this size is on no picture of the page. */
  get fixedPageSize(): { readonly width: number; readonly height: number } | undefined {
    const { sizeType, autoResize } = sizeSettingsOf(this.page, this.projectObj);
    return sizeType === 'sizeless' || autoResize ? undefined : this.pageSize;
  },

  displaySizeRestiction(): void {
    display_ActionIndicator(`A page cannot be larger than ${countText(this.RESTRICT_SIZE_LIMIT)} px`);
  },

  /** The nearest place that belongs to the page: nothing is drawn or placed left of it or above it. */
  keepOnPage({ x, y }: Point): Point {
    return { x: Math.max(0, x), y: Math.max(0, y) };
  },

  /** The open page has its own, or that of the project. */
  changeBackgroundColor(): void {
    const { page } = this;
    const { holder, pages } = this.canvas;
    pages.style.background = page?.overrideBackground ? page.backgroundColor : (qz_main.gridController?.backgroundColor ?? '');
    holder.style.setProperty('--page-background', pages.style.background);
    page?.frames?.followBackground(pages.style.background);
  },
} satisfies ThisType<WritableEditor>;

const roomBeside = 100;

/** The box around all components of a page; without any it has no size. */
export function contentBox({ boxes }: Pick<QZ_Page, 'boxes'>): Box {
  let [left, top, right, bottom] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (const { x, y, width, height } of boxes) {
    left = Math.min(left, x);
    top = Math.min(top, y);
    right = Math.max(right, x + width);
    bottom = Math.max(bottom, y + height);
  }
  return boxes.length > 0 ? { x: left, y: top, width: right - left, height: bottom - top } : { x: 0, y: 0, width: 0, height: 0 };
}
