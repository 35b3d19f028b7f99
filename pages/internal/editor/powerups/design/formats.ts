/*
 * Offers page sizes in a popover and hands the chosen one to a callback. A click on a row, Enter
 * in the search field and the form for an own size all end in the same step, which closes the
 * popover before it calls back. The search text and the own size live in the closure of one opened
 * menu, and each search draws the whole content again from them.
 */
import { html, nothing, render, type TemplateResult } from 'lit';
import { numberBox, searchField } from '#common/widgets/controls.ts';
import { closePopover, openPopover, popoverElement } from '#common/widgets/popover.ts';
import {
  type DesignPage,
  FORMAT_GROUPS,
  joinSizes,
  MAX_SIDE,
  MIN_SIDE,
  type PaperSize,
  PRESETS,
  type SizePreset,
  sizeCalled,
  wordsOfSize,
} from '#contract/powerups/design.ts';

/** The size of a page, with the key of the format that it was picked by. */
export type PageFormat = Pick<DesignPage, 'w' | 'h'> & { readonly preset?: string };

/** A page in its proportions. */
export const formatGlyph = ({ w, h }: Pick<DesignPage, 'w' | 'h'>): TemplateResult =>
  html`<i class="design-format"><i style="aspect-ratio: ${w} / ${h}; ${w > h ? 'width' : 'height'}: 100%"></i></i>`;

export const pageSizeText = ({ w, h }: Pick<DesignPage, 'w' | 'h'>): string => `${w} × ${h}`;

/**
 * Rounded, so 215.9 by 279.4 reads "216 × 279 mm". The search looks through this text too, and so
 * finds the rounded numbers.
 */
export const paperText = ({ width, height }: PaperSize): string => `${Math.round(width)} × ${Math.round(height)} mm`;

/** All formats, found by their words, and any other size. */
export function openSizeMenu(
  anchor: HTMLElement,
  present: PageFormat | undefined,
  pick: (format: PageFormat) => void,
  presets = PRESETS,
): void {
  const menu = popoverElement('Page size', 'design-sizes');
  // The number boxes write into this object, which starts with the present size or a square of
  // 1080.
  const own = { w: present?.w ?? 1080, h: present?.h ?? 1080 };
  let search = '';
  const take = (format: PageFormat) => {
    closePopover(anchor);
    pick(format);
  };
  // Each typed word must occur somewhere, in any order. Both sides go through joinSizes, so that
  // sizes are compared in one form. An empty search gives one empty word, which every format
  // contains.
  const isFound = (size: SizePreset) => {
    const words = joinSizes(search.toLowerCase()).split(/[\s,]+/);
    const key = `${wordsOfSize(size)} ${size.group.toLowerCase()} ${size.paper ? joinSizes(paperText(size.paper)) : ''}`;
    return words.every((word) => key.includes(word));
  };
  const found = () => presets.filter(isFound);
  const row = ({ key, label, w, h, paper }: SizePreset) =>
    html`<button class="qz-row" aria-current=${key === present?.preset} @click=${() => take({ w, h, preset: key })}>
      ${formatGlyph({ w, h })}<span class="qz-grow qz-clip">${label}</span><span class="qz-quiet">${paper ? paperText(paper) : pageSizeText({ w, h })}</span>
    </button>`;
  const useKey = (event: KeyboardEvent) => {
    const shown = found();
    // A format that the search names outright goes before the first one that merely contains its
    // words.
    const first = sizeCalled(search, presets) ?? shown[0];
    // Escape clears a search first; with nothing typed it is left to whatever else handles it.
    if (event.key === 'Escape' ? !search : event.key !== 'Enter') return;
    // The button has the focus again, and the same key would open the menu anew.
    event.preventDefault();
    if (event.key === 'Escape') find('');
    else if (first) take({ w: first.w, h: first.h, preset: first.key });
  };
  const find = (text: string) => {
    // Only the search is trimmed. The field gets its text back as typed, or a space between two
    // words would vanish while typing.
    search = text.trim();
    draw(text);
  };
  const side = (label: string, name: 'w' | 'h') =>
    numberBox(
      label,
      { value: own[name], write: (value) => Object.assign(own, { [name]: value }) },
      { min: MIN_SIDE, max: MAX_SIDE, decimals: 0 },
    );
  const draw = (text = '') => {
    const shown = found();
    const group = (name: SizePreset['group']) => {
      const rows = shown.filter((each) => each.group === name);
      return rows.length > 0 ? [html`<h3 class="qz-quiet">${name}</h3>`, rows.map(row)] : nothing;
    };
    render(
      html`<div @keydown=${useKey}>${searchField('Search sizes', { value: text, write: find })}</div>
        <div class="qz-scroll">
          ${FORMAT_GROUPS.map(group)}${shown.length === 0 ? html`<p class="qz-quiet" role="status">No size found.</p>` : nothing}
        </div>
        <form class="design-own-size" @submit=${(event: Event) => submit(event)}>
          ${side('W', 'w')}${side('H', 'h')}<button class="qz-btn">Use</button>
        </form>`,
      menu,
    );
  };
  const submit = (event: Event) => {
    // Without this the browser would send the form and load a page.
    event.preventDefault();
    // What is typed is written when the field is left.
    (document.activeElement as HTMLElement | null)?.blur();
    take({ ...own });
  };
  // The field must exist before the popover opens, since it then takes the focus.
  draw();
  if (openPopover(anchor, menu)) menu.querySelector('input')?.focus();
}
