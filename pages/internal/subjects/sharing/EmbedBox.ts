/*
 * Draws the size fields and the embed code of one project, with buttons that copy the code or one
 * of two addresses. Each field writes into the shared options and asks for a redraw, and every
 * text is formatted from those options when it is drawn or copied, so what shows and what is
 * copied agree.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { ref } from 'lit/directives/ref.js';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { checkBox, numberBox } from '#common/widgets/controls.ts';
import { copyText } from '#common/widgets/copy-text.ts';
import { formEmbedCode } from './addresses.ts';
import { reveal } from './parts.ts';

/** The code that shows a public project on another site; in an editor, at the page that is open. */
export class EmbedBox {
  private readonly options = { width: 700, height: 500, zoom: 100, showPages: false };

  constructor(
    private readonly item: QZ_Project,
    private readonly redraw: () => void,
    private readonly pageId?: string,
  ) {
    // Stays false for a mindcove drawing, which gets no checkbox to change it.
    this.options.showPages = this.hasPages;
  }

  draw(): TemplateResult {
    const { item, options, pageId } = this;
    // Zoom counts only together with a page. Without one its field is not drawn, and undefined
    // replaces the 100 from the options.
    const code = (type: string) => formEmbedCode(item, type, { ...options, pageId, zoom: pageId ? options.zoom : undefined });
    const copy = (text: string, type: string, look = '') =>
      html`<button class="qz-btn ${look}" @click=${() => copyText(code(type))}>${text}</button>`;
    return html`<div class="sharing-box" ${ref(reveal)}>
      <div class="qz-line sharing-size">
        ${numberBox('Width', this.edits('width'), { min: 100, max: 4000 })}${numberBox('Height', this.edits('height'), { min: 100, max: 4000 })}
        ${pageId ? numberBox('Zoom', this.edits('zoom'), { min: 10, max: 100, unit: '%' }) : nothing}
      </div>
      ${this.hasPages ? checkBox('Show pages', this.edits('showPages')) : nothing}
      <code class="sharing-code">${code('code')}</code>
      <div class="qz-line">
        <span class="qz-grow"></span>${copy('Copy oEmbed address', 'oembed')}${copy('Copy address', 'embedurl')}${copy('Copy code', 'code', 'is-main')}
      </div>
    </div>`;
  }

  private get hasPages(): boolean {
    return this.item.drawingType !== 'mindcove';
  }

  /**
   * Pairs the present value with its writer, typed by the option's name, so a width cannot receive
   * a boolean.
   */
  private edits<Name extends keyof EmbedBox['options']>(name: Name) {
    const write = (value: EmbedBox['options'][Name]) => {
      this.options[name] = value;
      this.redraw();
    };
    return { value: this.options[name], write };
  }
}
