/*
 * Draws the start screen of a design without a page. A card or the menu of all sizes hands a
 * format to the design, which begins with it; templates and the design's own start tools are
 * offered below.
 */
import { html, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import type { SizePreset } from '#contract/powerups/design.ts';
import { templatesButton } from '../../components/base/library-frame.ts';
import type { Design } from './Design.ts';
import { formatGlyph, openSizeMenu, type PageFormat, pageSizeText } from './formats.ts';

/** What a design shows that has no page yet: the sizes that it may have. A viewer sees an empty one. */
export function picker(design: Design): TemplateResult {
  // Returns before any button is made, so a reader has nothing here that could start a design.
  if (design.isReadonly) return html`<div class="design-blank">${icon(design.kindIcon, 'large')}</div>`;
  const start = (format: PageFormat) => design.beginWith(format);
  // Passes the key along with the width and height, so that the format is known by its preset and
  // not just by its measures.
  const card = ({ key, label, short, w, h }: SizePreset) =>
    html`<button title=${label} @click=${() => start({ w, h, preset: key })}>
      ${formatGlyph({ w, h })}<b>${short}</b><span>${pageSizeText({ w, h })}</span>
    </button>`;
  // There is no present size to mark, hence undefined.
  const more = ({ currentTarget }: Event) => openSizeMenu(currentTarget as HTMLElement, undefined, start, design.presets);
  return html`<div class="design-picker">
    <h3>Pick a size</h3>
    <div role="group" aria-label="Sizes">
      ${design.presets.filter(({ pick }) => pick).map(card)}
      <button aria-haspopup="dialog" @click=${more}>${icon('dots', 'large')}<b>More</b><span>All sizes</span></button>
    </div>
    ${templatesButton(design)}
    ${design.startTools()}
  </div>`;
}
