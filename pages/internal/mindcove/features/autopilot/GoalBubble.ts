/*
 * Shows a one-line input near a point of the board and hands the typed text to `submit`. The
 * constructor renders it, appends it to the body and focuses it a frame later; Enter, Escape or a
 * lost focus removes it.
 */
import { html, render } from 'lit';
import type { Point } from '#common/utils/geometry.ts';
import { inNextFrame } from '#common/utils/next-frame.ts';
import { focusCanvas } from '#common/widgets/canvas-focus.ts';

interface Options {
  /** What lies around the place. */
  readonly context: string;
  /** A run is under way, which hears what is written here. */
  readonly isBusy: boolean;
  readonly submit: (words: string) => unknown;
}

/** A field at a place of the board, for what the autopilot is to do there. */
export class GoalBubble {
  readonly element = Object.assign(document.createElement('div'), { className: 'qz-popover autopilot-bubble' });

  constructor({ x, y }: Point, { context, isBusy, submit }: Options) {
    const { element } = this;
    element.dataset.qzAutopilotIgnore = '';
    // Keeps the left edge 330px or more from the window's right: x = 900 in a width of 1000 gives
    // 670, not 914.
    element.style.left = `${Math.min(x + 14, innerWidth - 330)}px`;
    element.style.top = `${Math.min(y + 14, innerHeight - 120)}px`;
    const press = (event: KeyboardEvent) => {
      const { value } = event.currentTarget as HTMLInputElement;
      // Keeps typed keys from bubbling to handlers further up the page.
      event.stopPropagation();
      if (event.key !== 'Escape' && (event.key !== 'Enter' || event.shiftKey)) return;
      event.preventDefault();
      this.close();
      focusCanvas(document.body);
      // Blank text only closes the bubble; other text goes on untrimmed.
      if (event.key === 'Enter' && value.trim()) submit(value);
    };
    const hint = isBusy ? 'Add a remark' : 'What shall Veka do here?';
    // May fire after a key has already closed the bubble; removing a detached element does
    // nothing.
    const leave = () => setTimeout(() => this.close(), 150);
    render(
      html`<small class="qz-quiet">${context}</small>
        <span class="qz-field"><input class="qzAutopilotBubbleInput" aria-label=${hint} placeholder=${hint} @keydown=${press} @blur=${leave} /></span>`,
      element,
    );
    document.body.append(element);
    inNextFrame(() => element.querySelector('input')?.focus({ preventScroll: true }));
  }

  close(): void {
    this.element.remove();
  }
}
