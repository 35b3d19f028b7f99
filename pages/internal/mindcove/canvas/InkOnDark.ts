import { isDark, lightenAllInk, lightenInk } from '#editor/canvas/view/ink.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import type { BoardController } from './BoardController.ts';

/** While things move, looking over the board takes a twentieth of the time; it follows after so many milliseconds at the latest. */
const [share, longestPause] = [1 / 20, 120];

/** Lightens dark ink that lies directly on a dark board. Only the screen changes: nothing is stored or sent. */
export class InkOnDark {
  private isOn = false;
  private timer = 0;
  /** When the board may be looked over again. */
  private next = 0;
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
    if (isOn) {
      this.changes.observe(pages, { subtree: true, childList: true, attributeFilter: ['style'] });
      this.markSoon();
    } else {
      // What is marked shows as it is on a light board.
      this.changes.disconnect();
      clearTimeout(this.timer);
    }
  }

  /** Lightens the strokes that are being drawn, those of co-editors too. */
  private markStrokes(): void {
    for (const stroke of this.editor.canvas.pages.querySelectorAll('.editor-stroke')) {
      stroke.classList.toggle('is-lightened', isDark(stroke.firstElementChild?.getAttribute('stroke') ?? ''));
    }
  }

  /** The first change is followed before it is painted, and on most boards each other one, as what comes into view with a zoom. */
  private markSoon(): void {
    clearTimeout(this.timer);
    const start = performance.now();
    if (start < this.next) {
      this.timer = window.setTimeout(() => this.markSoon(), this.next - start);
      return;
    }
    this.markAll();
    const end = performance.now();
    this.next = end + Math.min(longestPause, (end - start) / share);
  }

  private markAll(): void {
    // What a page that is on its way has not drawn yet is marked as it is.
    lightenAllInk(this.editor.page?.childComponents.data.filter(({ hasElement }) => hasElement) ?? []);
    this.markStrokes();
  }
}
