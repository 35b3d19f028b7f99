import type { EditorController } from '../EditorController.ts';
import { writeAddress } from './address.ts';

/** The panels beside the rail, and the window's address, which names the open page. */
export const sidePanelOperations = {
  get sidebarShow(): boolean {
    return this.currentNavBarEditorShown !== '';
  },

  /** Opens a panel by the id of its button. */
  openNavBarContent(id: string): void {
    this.currentNavBarEditorShown = id;
    this.lastNavBar = id || this.lastNavBar;
    this.formAddressHash();
    this.redraw();
  },

  /** Opens the panel that was open last. */
  showNavBar(): void {
    this.disableSelectMode();
    if (!qz_main.REVISION && !this.RENDER) this.openNavBarContent(this.lastNavBar);
  },

  /** Only the rail stays. */
  hideNavBar(): void {
    qz_main.closeDialog?.();
    this.openNavBarContent('');
  },

  /** A window that is loaded again shows the same page. */
  formAddressHash(): void {
    if (!this.view || !this.page) return;
    writeAddress({ page: this.page.eid, sidebar: this.sidebarShow ? null : 'off' });
  },
} satisfies ThisType<EditorController>;
