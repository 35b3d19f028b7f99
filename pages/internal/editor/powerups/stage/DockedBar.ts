import { html, render } from 'lit';
import { BOTTOM_BAR_FADE, dockCanvasBottomBar, undockCanvasBottomBar } from '#common/utils/canvas-layout.ts';

/** A double click leads from one drawing to the next: this is how long the bar waits for that, in milliseconds. */
const patience = 300;

/** The bar of a drawing that was just left. */
let leaving: DockedBar | undefined;

/** The tools of a component that is worked on, in the place of the pill. */
export class DockedBar {
  private readonly element = document.createElement('div');
  private timer = 0;

  constructor(label: string, floats: HTMLElement) {
    Object.assign(this.element, { className: 'qz-float is-dock stage-toolbar', role: 'toolbar', ariaLabel: label });
    this.element.dataset.stage = '';
    floats.append(this.element);
    dockCanvasBottomBar(this.element);
    leaving?.remove();
  }

  draw(tools: unknown): void {
    render(html`${tools}`, this.element);
  }

  /** Fades the bar out while the canvas's own one comes back. */
  leave(): void {
    leaving = this;
    this.element.inert = true;
    this.timer = window.setTimeout(() => {
      if (undockCanvasBottomBar(this.element)) this.element.classList.add('is-leaving');
      this.timer = window.setTimeout(() => this.remove(), BOTTOM_BAR_FADE);
    }, patience);
  }

  /** Removes the bar at once. */
  remove(): void {
    clearTimeout(this.timer);
    undockCanvasBottomBar(this.element);
    this.element.remove();
    if (leaving === this) leaving = undefined;
  }
}
