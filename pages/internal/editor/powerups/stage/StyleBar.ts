import { html, render } from 'lit';
import { icon } from '#common/icons.ts';
import type { Box } from '#common/utils/geometry.ts';
import { ctrl } from '#common/utils/platform.ts';
import { clamp } from '#contract/clamp.ts';
import type { Stage } from '#stage/Stage.ts';

const styles = [
  ['bold', 'Bold', 'B'],
  ['italic', 'Italic', 'I'],
  ['underline', 'Underline', 'U'],
] as const;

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
    // The text keeps the focus, and what is selected in it.
    for (const type of ['pointerdown', 'mousedown']) this.element.addEventListener(type, (event) => event.preventDefault());
  }

  follow(band: Readonly<Box>): void {
    const { writing } = this.stage;
    const form = writing.words?.form;
    if (!form) {
      this.remove();
      return;
    }
    const { element } = this;
    const press = (style: (typeof styles)[number][0]) => {
      form.toggle(writing.field, style);
      this.stage.redraw();
    };
    render(
      styles.map(
        ([style, label, key]) =>
          html`<button type="button" class="qz-tool" aria-label=${label} title="${label} (${ctrl(key)})" aria-pressed=${form.has(writing.field, style)} @click=${() => press(style)}>${icon(style)}</button>`,
      ),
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
