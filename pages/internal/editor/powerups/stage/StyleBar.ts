import { render } from 'lit';
import type { Box } from '#common/utils/geometry.ts';
import { commandButton } from '#common/widgets/command.ts';
import { clamp } from '#contract/clamp.ts';
import type { Stage } from '#stage/Stage.ts';
import { styleCommands } from '#stage/style-commands.ts';

/** In pixels: between the bar and the text, and what stays free at the edges of the canvas. */
const [gap, margin] = [6, 4];

/** Makes words bold, italic or underlined while a text that can have such is written. */
export class StyleBar {
  private readonly element = Object.assign(document.createElement('div'), {
    className: 'qz-float stage-styles',
    role: 'toolbar',
    ariaLabel: 'Text style',
  });

  constructor(
    private readonly stage: Stage,
    private readonly floats: HTMLElement,
  ) {
    this.element.dataset.stage = '';
    this.element.addEventListener('click', () => this.stage.redraw());
    // The text keeps the focus, and what is selected in it.
    for (const type of ['pointerdown', 'mousedown']) this.element.addEventListener(type, (event) => event.preventDefault());
  }

  follow(band: Readonly<Box>): void {
    const { writing } = this.stage;
    if (!writing.words?.form) {
      this.remove();
      return;
    }
    const { element } = this;
    render(
      styleCommands.map((command) => commandButton(command, writing)),
      element,
    );
    if (!element.isConnected) this.floats.append(element);
    const [text, bar] = [writing.field.getBoundingClientRect(), element.getBoundingClientRect()];
    const above = text.top - bar.height - gap;
    const top = above < band.y + margin ? text.bottom + gap : above;
    const left = clamp(text.left, band.x + margin, Math.max(band.x + margin, band.x + band.width - bar.width - margin));
    Object.assign(element.style, { left: `${Math.round(left)}px`, top: `${Math.round(top)}px` });
  }

  remove(): void {
    this.element.remove();
  }
}
