import { isDark, lightenAllInk, lightenInk } from '#editor/canvas/view/ink.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import type { BoardController } from './BoardController.ts';

/** How often the board is looked over while things move, in milliseconds. */
const pause = 120;

/** Lightens dark ink that lies directly on a dark board. Only the screen changes: nothing is stored or sent. */
export class InkOnDark {
  private isOn = false;
  private timer = 0;
  private isDue = false;
  private readonly changes = new MutationObserver(() => this.markSoon());

  constructor(private readonly editor: BoardController) {}

  /** The theme and the board's own colour both show on the root element. */
  follow(): void {
    const { canvas, lifetime: signal } = this.editor;
    const root = new MutationObserver(() => this.readBoard());
    root.observe(document.documentElement, { attributeFilter: ['style', 'data-theme'] });
    matchMedia('(prefers-color-scheme: dark)').addEventListener('change', () => this.readBoard(), { signal });
    canvas.pages.addEventListener('load', () => this.isOn && this.markSoon(), { signal, capture: true });
    signal.addEventListener('abort', () => {
      for (const observer of [root, this.changes]) observer.disconnect();
      clearTimeout(this.timer);
    });
    this.readBoard();
  }

  /** Lightens the ink of a component, also of one that is on its way to the board. */
  mark(component: QZ_Component): void {
    lightenInk(component, this.isOn);
  }

  readBoard(): void {
    const { holder, pages } = this.editor.canvas;
    const isOn = isDark(getComputedStyle(holder).backgroundColor);
    if (isOn === this.isOn) return;
    this.isOn = isOn;
    document.body.classList.toggle('has-dark-board', isOn);
    if (isOn) this.changes.observe(pages, { subtree: true, childList: true, attributeFilter: ['style'] });
    else this.changes.disconnect();
    this.markSoon();
  }

  /** Lightens the strokes that are being drawn, those of co-editors too. */
  private markStrokes(): void {
    for (const stroke of this.editor.canvas.pages.querySelectorAll('.editor-stroke')) {
      stroke.classList.toggle('is-lightened', isDark(stroke.firstElementChild?.getAttribute('stroke') ?? ''));
    }
  }

  /** The first change is followed before it is painted. */
  private markSoon(): void {
    this.isDue = this.timer !== 0;
    if (this.isDue) return;
    this.markAll();
    this.timer = window.setTimeout(() => {
      this.timer = 0;
      if (this.isDue) this.markSoon();
    }, pause);
  }

  private markAll(): void {
    lightenAllInk(this.editor.page?.childComponents ?? [], this.isOn);
    this.markStrokes();
  }
}
