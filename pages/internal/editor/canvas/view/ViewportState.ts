import { writeStored } from '#common/utils/storage.ts';
import { clamp } from '#contract/clamp.ts';
import { outerBox } from '../../model/box-around.ts';
import { inRows } from '../../model/in-rows.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { lastViewKey, lastViewOf, type ViewportPlace } from '../../store/last-view.ts';
import type { EditorController } from '../EditorController.ts';

const settleTime = 300;

/** The least scale at which most texts can be read, and the room beside what a phone begins with, in pixels. */
const [readable, edge] = [0.6, 12];

/** The zoom and scroll position. This machine remembers how each board, and each page with a size, was seen last. */
export class ViewportState {
  private shown: QZ_Page | null = null;
  private timer = 0;
  /** The page with a size that shows whole, as at first sight, or as it was left, if nobody has done anything in the window since. */
  untouched: QZ_Page | null = null;

  constructor(private readonly editor: EditorController) {}

  follow(): void {
    const options = { signal: this.editor.lifetime };
    this.editor.canvas.holder.addEventListener('scroll', () => this.saveDebounced(), options);
    this.editor.lifetime.addEventListener('abort', () => clearTimeout(this.timer));
    addEventListener('pagehide', () => this.save(), options);
    const touch = () => {
      this.untouched = null;
    };
    for (const type of ['pointerdown', 'keydown', 'wheel']) addEventListener(type, touch, { ...options, capture: true, passive: true });
  }

  saveDebounced(): void {
    clearTimeout(this.timer);
    this.timer = window.setTimeout(() => this.save(), settleTime);
  }

  save(): void {
    const { page, editCompPage, canvas, keepsView } = this.editor;
    if (!page || !keepsView || page === this.untouched || this.editor.focusMode) return;
    if (page !== this.shown || page === editCompPage || !canvas.holder.isConnected) return;
    writeStored(lastViewKey(this.editor.projectObj?.id, page.eid), this.view);
  }

  get view(): ViewportPlace {
    const { x, y, width, height } = this.editor.areaAround(0);
    const part = heldPart();
    return [this.editor.SCALE, x + width * part, y + height * part];
  }

  show([scale, x, y]: ViewportPlace): void {
    const { editor } = this;
    editor.zoomTo(scale);
    const { width, height } = editor.areaAround(0);
    const toMiddle = 0.5 - heldPart();
    editor.centerOn({ x: x + width * toMiddle, y: y + height * toMiddle }, 'instant');
  }

  /** One that was never seen here shows as a whole, which this answers. What is fetched again, as after an outage, stays where it is. */
  restore(isAnew = false): boolean {
    const { editor } = this;
    // The page for editing a symbol is shown twice: empty at first, and again when the symbol has come.
    if (!isAnew && editor.page === this.shown && editor.page !== editor.editCompPage) return false;
    this.shown = editor.page;
    editor.view?.renderNow();
    return this.showKept();
  }

  /** Shows an untouched page so again in a canvas of another size: the sides take their room while the window opens. */
  followCanvas(): boolean {
    if (!this.untouched || this.untouched !== this.editor.page) return false;
    this.showKept();
    return true;
  }

  private showKept(): boolean {
    const { editor } = this;
    const view = lastViewOf(editor.projectObj?.id, this.shown?.eid);
    if (view) this.show(view);
    else editor.zoomFit();
    this.untouched = qz_main.IDEAMODE ? null : editor.page;
    return !view;
  }

  /** What one reads first, as wide as the window where that can be read; the rest is a swipe away. For a phone on which the whole is too small. */
  showBeginning(): void {
    const { editor } = this;
    if (!editor.isOnPhone || editor.SCALE >= readable) return;
    const frames = editor.page?.frames?.childrenByFrame();
    const inside = new Set([...(frames?.values() ?? [])].flat());
    const shown = editor.page?.childComponents.data.filter((each) => each.isShown && !each.CONNECTOR && !inside.has(each)) ?? [];
    const [first] = inRows(shown.map(outerBox));
    if (!first) return;
    editor.zoomTo(clamp((editor.canvas.holder.clientWidth - 2 * edge) / first.width, readable, 1));
    const room = edge / editor.SCALE;
    this.show([editor.SCALE, first.x - room, first.y - room]);
  }
}

const heldPart = () => (qz_main.IDEAMODE ? 0 : 0.5);
