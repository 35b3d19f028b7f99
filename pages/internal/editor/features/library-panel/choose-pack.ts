import { html, nothing, render } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { icon } from '#common/icons.ts';
import { searchField } from '#common/widgets/controls.ts';
import { closePopover, openPopover, popoverElement } from '#common/widgets/popover.ts';
import { matchesSearch } from '#contract/search.ts';
import type { LibraryPack } from '../../components/library/LibraryProvider.ts';
import type { LibraryBrowser } from './LibraryBrowser.ts';

/**
 * Offers the packs of the tab, which can be searched at once. A user who then does not go elsewhere goes on with the search of the panel.
 */
export function choosePack(anchor: HTMLElement, browser: LibraryBrowser, focusSearch: () => void): void {
  const element = popoverElement('Packs', 'library-packs');
  const row = (pack: LibraryPack) => {
    const { id, name } = pack;
    const choose = () => {
      closePopover(anchor);
      browser.choosePack(id);
    };
    return html`<button class="qz-row" aria-current=${id === browser.pack ? 'true' : nothing} @click=${choose}>
      ${packSign(pack)}<span class="qz-clip">${name}</span>
    </button>`;
  };
  const show = (search: string) => {
    const found = browser.tab.packs.filter(({ name }) => matchesSearch(name, search));
    const rows = found.length > 0 ? found.map(row) : html`<p class="qz-tiles-note">No pack has this name.</p>`;
    render([searchField('Search packs', { value: search, write: show }), html`<div class="qz-scroll">${rows}</div>`], element);
  };
  show('');
  const open = openPopover(anchor, element);
  if (!open) return;
  element.querySelector('input')?.focus();
  // The focus comes back to the button only after this.
  open.addEventListener('abort', () => queueMicrotask(() => document.activeElement === anchor && focusSearch()));
}

const hide = ({ currentTarget }: Event) => {
  (currentTarget as HTMLElement).hidden = true;
};

export const packSign = ({ icon: address, sign }: LibraryPack): unknown => (sign ? icon(sign) : address ? packPicture(address) : nothing);

/** The picture of a pack. One that does not load leaves the pack's name. */
export const packPicture = (address: string, motion?: string): unknown =>
  keyed(
    address,
    html`<img src=${address} data-motion=${motion ?? nothing} alt="" draggable="false" loading="lazy" decoding="async" @error=${hide} />`,
  );
