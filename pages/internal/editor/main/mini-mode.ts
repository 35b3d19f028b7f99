import { getCookie, setCookie } from '../../common/utils/cookies.ts';
import { addressPart } from '../canvas/view/address.ts';
import type { QZ_Main } from './QZ_Main.ts';

/** In mini mode no panel is open: the side is folded to its rail, and the canvas has the room. */
export const miniModeOperations = {
  get noSidebarMode(): boolean {
    return this.editorController.currentNavBarEditorShown === '';
  },

  openMiniMode(): void {
    const { editorController: editor, REVISION, RENDER } = this;
    if (REVISION || RENDER || editor.SPECMODE || editor.SELECTMODE || editor.DOCMODE_SELECT || editor.CURRENTMODE) return;
    editor.hideNavBar();
  },

  closeMiniMode(): void {
    this.closeDialog();
    this.editorController.showNavBar();
  },

  /** What the user chooses here holds for the next windows too. */
  toggleMiniMode(): void {
    if (this.noSidebarMode) this.closeMiniMode();
    else this.openMiniMode();
    setCookie('minimode', String(this.noSidebarMode));
  },

  restoreMiniMode(): void {
    if (getCookie('minimode') !== 'true' && addressPart('sidebar') !== 'off') this.closeMiniMode();
  },
} satisfies ThisType<QZ_Main>;
