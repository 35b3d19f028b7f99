/*
 * Lets the user pick one UI pack in a dialog and resolves with its record, or with undefined when
 * none is picked. Search text, category buttons and scrolling all drive a single listing, which
 * asks the dialog to redraw; the body then reads the listing's items and query afresh.
 */
import { html } from 'lit';
import type { QZ_StoreTemplate } from '#common/records/stored-components.ts';
import { searchField } from '#common/widgets/controls.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { suitsBoards } from '#contract/store.ts';
import { storeCard } from './cards.ts';
import { StoreTemplateListing } from './StoreTemplateListing.ts';

const typingPause = 300;

/** The store's UI packs as cards, the newest first; those that the palette has are marked. */
export const QZ_UIKitModal = {
  /** Answers the one that the user picks. */
  open(): Promise<QZ_StoreTemplate | undefined> {
    // Filled by the first draw of the body. The listing starts before that, and its early redraws
    // do nothing.
    let shown: Dialog<QZ_StoreTemplate> | undefined;
    let [typed, pause] = ['', 0];
    const listing = new StoreTemplateListing('uipack', () => shown?.redraw());
    const write = (text: string) => {
      typed = text;
      clearTimeout(pause);
      // Letters typed 100 ms apart keep replacing the timer, so one request goes out, 300 ms after
      // the last.
      pause = window.setTimeout(() => listing.restart({ searchText: text.trim() }), typingPause);
    };
    const pill = ([category, name]: [string, string]) =>
      html`<button aria-pressed=${category === listing.query.category} @click=${() => listing.restart({ category })}>${name}</button>`;
    void listing.restart();
    return openDialog<QZ_StoreTemplate>({
      title: 'UI kits',
      width: 900,
      closesOutside: true,
      body(dialog) {
        shown = dialog;
        // A kit without a packId is left out, since installing goes by that id.
        const kits = listing.items.filter((kit) => kit.packId && (!qz_main.IDEAMODE || suitsBoards(kit)));
        return html`<div class="qz-form">
          ${searchField('Search UI kits', { value: typed, write })}
          <div class="qz-seg" role="group" aria-label="Category">${Object.entries(listing.categories).map(pill)}</div>
          <div class="qz-scroll store-kits" @scroll=${listing.followScroll}>
            <div class="qz-cards">${kits.map((kit) => storeCard(kit, () => dialog.close(kit)))}</div>
            ${listing.status()}
          </div>
        </div>`;
      },
    });
  },
};
