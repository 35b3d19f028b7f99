import { html, nothing, render } from 'lit';
import { icon } from '#common/icons.ts';
import { toolButton } from '#common/widgets/controls.ts';
import type { PowerUpEditor } from '../base/PowerUpEditor.ts';

export interface DescribedSelection {
  /** What is selected, and more about it. */
  readonly title: readonly [title: string, more?: string];
  readonly tools?: unknown;
  readonly content: unknown;
  /** Closes what has only taken the place of the properties. */
  readonly close?: () => void;
}

/** What is selected inside a component, in the panel at the right. The name of the component at its top brings its own panel back. */
export class SideProperties {
  private readonly element = Object.assign(document.createElement('div'), { className: 'editor-settings' });

  constructor(
    private readonly editor: PowerUpEditor,
    private readonly frameName: () => string,
    private readonly showFrame: () => void,
  ) {
    this.element.dataset.stage = '';
  }

  /** Shows what is selected inside; without that, the component's own panel shows. */
  draw(described: DescribedSelection | undefined): void {
    if (described) {
      const { title, tools = nothing, content, close } = described;
      const [name, more] = title;
      render(
        html`<header class="qz-side-head">
            <button class="qz-btn is-plain is-flush stage-frame-name" title="Settings of the whole" @click=${this.showFrame}>
              <span class="qz-clip">${this.frameName()}</span>${icon('chevron-right')}
            </button>
            <h2 class="qz-heading qz-grow qz-clip" title=${[name, more].filter(Boolean).join(' ')}>${name}</h2>${tools}${close ? toolButton('Close', 'x', close) : nothing}
          </header>
          ${content}`,
        this.element,
      );
    }
    this.editor.showInsidePanel(described ? this.element : null);
  }

  end(): void {
    if (this.editor.insidePanel === this.element) this.editor.showInsidePanel(null);
  }
}
