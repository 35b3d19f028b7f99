/*
 * Renders the start view of a design without a page: cards for common sizes, a menu with all
 * sizes, templates, and an AI button where AI is offered. The cards and the menu end in the same
 * resizePage change, which gives the design its size.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { PRESETS, type SizePreset } from '../../../../../../contract/powerups/design.ts';
import { icon } from '../../../../common/icons.ts';
import { offersAI } from '../../../../common/utils/ai.ts';
import { templatesButton } from '../../base/library-frame.ts';
import { type Format, formatGlyph, openSizeMenu, sizeText } from './formats.ts';
import type { QZ_Design_ID } from './QZ_Design_ID.ts';

/** What a design shows that has no page yet: the sizes that it may have. Who only looks sees an empty one. */
export function picker(design: QZ_Design_ID): TemplateResult {
  // Returned before any button is built, so a reader gets nothing that could change the design.
  if (design.isReadonly) return html`<div class="design-blank">${icon('palette', 'large')}</div>`;
  const start = (format: Format) => design.change('resizePage', format);
  const card = ({ key, label, short, w, h }: SizePreset) =>
    html`<button title=${label} @click=${() => start({ w, h, preset: key })}>
      ${formatGlyph({ w, h })}<b>${short}</b><span>${sizeText({ w, h })}</span>
    </button>`;
  // There is no present size to mark in the menu, hence undefined.
  const more = ({ currentTarget }: Event) => openSizeMenu(currentTarget as HTMLElement, undefined, start);
  return html`<div class="design-picker">
    <h3>Pick a size</h3>
    <div role="group" aria-label="Sizes">
      ${PRESETS.filter(({ pick }) => pick).map(card)}
      <button aria-haspopup="dialog" @click=${more}>${icon('dots', 'large')}<b>More</b><span>All sizes</span></button>
    </div>
    ${templatesButton(design)}
    ${offersAI() ? html`<button class="qz-btn" @click=${() => design.askAI()}>${icon('sparkles')}Start with AI</button>` : nothing}
  </div>`;
}
