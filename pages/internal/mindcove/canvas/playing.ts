/*
 * Switches a board between editing and its preview, and keeps the `mode` part of the address in
 * step. Entering stores the selection as ids, the view and the edited group on the controller;
 * leaving reads them back once the editor is shown. `syncPlayModeURL` reads `PLAYMODE`, so it has
 * to run after `showPreview` or `showEditor`.
 */
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { addressPart, writeAddress } from '#editor/canvas/view/address.ts';
import { isGroup, isPresent } from '#editor/model/PropertyStore.ts';
import type { BoardController } from './BoardController.ts';

export type HeldId = { readonly group: string } | { readonly cid: string };

/** The ways into play mode, and out again. */
export const playingOperations = {
  enterPlayMode(): void {
    if (!this.isEditing || qz_main.SUGGESTMODE || this.EDITCOMPMODE) return;
    if (!this.projectObj) {
      display_ActionIndicator('Project is loading, Please wait');
      return;
    }
    this.playModeSelectedIds = this.selectedItems.map((item) => (isGroup(item) ? { group: item.GROUPID } : { cid: item.cid }));
    this.playedFrom = this.viewportStateController.view;
    this.playedGroup = this.currentGroupEdit;
    qz_main.drawController?.hideDrawMode();
    this.closeAllSettings();
    this.showPreview();
    this.syncPlayModeURL();
  },

  /** The view is where it was before, and what was selected there and still exists is selected again, unless `noselect`. */
  exitPlayMode(noselect = false): void {
    if (!this.PLAYMODE) return;
    this.showEditor();
    this.syncPlayModeURL();
    if (this.playedFrom) this.viewportStateController.show(this.playedFrom);
    this.playedFrom = null;
    const held = noselect ? [] : this.playModeSelectedIds;
    this.playModeSelectedIds = [];
    // A lookup that finds nothing becomes an empty list, so `flatMap` drops the ids whose
    // component or group has gone in the meantime.
    const items = held.flatMap((id) => ('group' in id ? this.getLoadedGroupByID(id.group) : this.getComponentByCId(id.cid)) ?? []);
    // The view is put back even where the board can't be edited now; group editing and the
    // selection are not.
    if (!this.isEditing) return;
    if (this.playedGroup && !noselect) this.performGroupEditing(this.playedGroup);
    this.selectItems(items.filter(isPresent));
  },

  /** Older links have the mode in their query. */
  syncPlayModeURL(): void {
    const address = new URL(location.href);
    if (address.searchParams.has('mode')) {
      address.searchParams.delete('mode');
      // Replacing the entry keeps the Back button from leading to the old query.
      history.replaceState(null, '', address);
    }
    writeAddress({ mode: this.PLAYMODE ? 'play' : null });
  },

  applyPlayModeFromURL(): void {
    if (addressPart('mode') === 'play' || new URLSearchParams(location.search).get('mode') === 'play') this.enterPlayMode();
  },
} satisfies ThisType<BoardController>;
