import { isDark, lightenInk, lightenInTurns } from '#editor/canvas/view/ink.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import type { BoardController } from './BoardController.ts';

/** While things move, looking over the board takes a twentieth of the time; it follows after so many milliseconds at the latest. */
const [share, longestPause] = [1 / 20, 120];

/** Lightens dark ink that lies directly on a dark board. Only the screen changes: nothing is stored or sent. */
export class InkOnDark {
  private isOn = false;
  private timer = 0;
  private isMarking = false;
  /** When the board may be looked over again. */
  private next = 0;
  private readonly changes = new MutationObserver(() => this.markSoon());

  constructor(private readonly editor: BoardController) {}

  /** The theme shows on the body, and the board's own colour on the root element. */
  follow(): void {
    const { canvas, lifetime: signal } = this.editor;
    const looks = new MutationObserver(() => this.readBoard());
    looks.observe(document.documentElement, { attributeFilter: ['style'] });
    looks.observe(document.body, { attributeFilter: ['data-theme'] });
    matchMedia('(prefers-color-scheme: dark)').addEventListener('change', () => this.readBoard(), { signal });
    canvas.pages.addEventListener('load', () => this.isOn && this.markSoon(), { signal, capture: true });
    signal.addEventListener('abort', () => {
      for (const observer of [looks, this.changes]) observer.disconnect();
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

  /**
   * The first change is followed before it is painted, and on most boards each other one, as what comes into view with a zoom. A page that is on
   * its way is not seen yet, and a print has marks of its own.
   */
  private markSoon(): void {
    clearTimeout(this.timer);
    const pause = this.isMarking || !this.editor.pageloaded || this.editor.isPrinting ? longestPause : this.next - performance.now();
    if (pause > 0) this.timer = window.setTimeout(() => this.markSoon(), pause);
    else void this.markAll();
  }

  private async markAll(): Promise<void> {
    const { page } = this.editor;
    this.isMarking = true;
    try {
      this.markStrokes();
      const time = page ? await lightenInTurns(page, () => this.isOn && this.editor.page === page) : 0;
      this.next = performance.now() + Math.min(longestPause, time / share);
    } finally {
      this.isMarking = false;
    }
  }
}
