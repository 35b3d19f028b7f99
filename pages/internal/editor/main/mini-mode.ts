import { getCookie, setCookie } from '#common/utils/cookies.ts';
import { addressPart } from '../canvas/view/address.ts';
import type { QZ_Main } from './QZ_Main.ts';

/** Mini mode, which gives the canvas all the room: panels of the rail float over it, and the quick toolbar replaces the full panel. */
export const miniModeOperations = {
  /** Other modes have their own use for the sides. */
  get canSwitchMiniMode(): boolean {
    const { hasMiniMode, DOCMODE_SELECT, CURRENTMODE, SPECMODE, SELECTMODE } = this.editorController;
    const isBusy = DOCMODE_SELECT || CURRENTMODE || SPECMODE || SELECTMODE;
    return hasMiniMode && !this.RENDER && !isBusy;
  },

  openMiniMode(): void {
    if (!this.canSwitchMiniMode) return;
    this.setMiniMode(true);
    this.editorController.hideNavBar();
  },

  closeMiniMode(): void {
    this.setMiniMode(false);
    this.editorController.showNavBar();
  },

  setMiniMode(isOn: boolean): void {
    const editor = this.editorController;
    this.closeDialog();
    editor.clearSelection();
    editor.hideAdvancedSettings();
    this.noSidebarMode = isOn;
    editor.setQuickSettings();
  },

  /** What the user chooses here holds for the next windows too. */
  toggleMiniMode(): void {
    if (!this.canSwitchMiniMode) return;
    if (this.noSidebarMode) this.closeMiniMode();
    else this.openMiniMode();
    setCookie('minimode', String(this.noSidebarMode));
  },

  restoreMiniMode(): void {
    const editor = this.editorController;
    editor.isSidebarPinned = getCookie('mindcovepinsidebar') === 'true';
    if (getCookie('minimode') === 'true') this.openMiniMode();
    if (!editor.isSideFloating && addressPart('sidebar') !== 'off') editor.showNavBar();
  },
} satisfies ThisType<QZ_Main>;
