import { deleteCookie, setCookie } from '#common/utils/cookies.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { windowWidth } from '#common/utils/window-width.ts';
import type { SidePanel } from '../../features/Feature.ts';
import type { EditorController } from '../EditorController.ts';
import type { WritableEditor } from '../WritableEditor.ts';
import { writeAddress } from './address.ts';

/** A wider window is none of a phone, in pixels. */
export const phoneWidth = 560;

/** How wide a window is at most that has no room for the canvas between an open panel, or a conversation too, and the properties; in pixels. */
const leastBeside = { panel: 800, conversation: 1100 };

/** The panels beside the rail, and the window's address, which names the open page. */
export const sidePanelOperations = {
  get sidebarShow(): boolean {
    return this.currentNavBarEditorShown !== '';
  },

  /** The panels that the side rail offers now. */
  get sidePanels(): SidePanel[] {
    return this.activeFeatures.flatMap(({ panel }) => (panel && (panel.isOffered?.(this) ?? true) ? panel : []));
  },

  /** The user asks for a panel. */
  openNavBar(id: string): void {
    if (this.projectObj) this.openNavBarContent(id);
    else display_ActionIndicator('Project is loading, Please wait');
  },

  /** Opens a panel by the id of its button. */
  openNavBarContent(id: string): void {
    if (id) qz_main.framePaletteController?.giveWay();
    this.currentNavBarEditorShown = id;
    this.lastNavBar = id || this.lastNavBar;
    this.formAddressHash();
    this.redraw();
  },

  /** Opens the panel that was open last. */
  showNavBar(): void {
    this.disableSelectMode();
    if (!this.RENDER) this.openNavBarContent(this.lastNavBar);
  },

  /** Only the rail stays. */
  hideNavBar(): void {
    qz_main.closeDialog?.();
    this.openNavBarContent('');
  },

  get isOnPhone(): boolean {
    return windowWidth() <= phoneWidth;
  },

  /** The open panel lies over the canvas, and gives way to it: in mini mode, and where both would have no room beside each other. */
  get isSideFloating(): boolean {
    const isNarrow = windowWidth() <= (this.dockAgent === null ? leastBeside.panel : leastBeside.conversation);
    return qz_main.noSidebarMode ? !this.isSidebarPinned : isNarrow;
  },

  foldFloatingSide(): void {
    if (this.sidebarShow && this.isSideFloating) this.openNavBarContent('');
  },

  /** The choice holds for the next windows too. */
  togglePinSidebar(): void {
    this.isSidebarPinned = !this.isSidebarPinned;
    if (this.isSidebarPinned) setCookie('mindcovepinsidebar', 'true', { days: 365 });
    else deleteCookie('mindcovepinsidebar');
    this.redraw();
  },

  /** A window that is loaded again shows the same page. */
  formAddressHash(): void {
    if (!this.view || !this.page) return;
    // Comments, documents and the preview fold the side only for a while.
    const isSideMode = this.CURRENTMODE === 'comment' || this.CURRENTMODE === 'docs';
    const isShown = isSideMode ? this.LASTNAVBAR === 'show' : this.sidebarShow || (this.PLAYMODE && this.editedView?.panel);
    writeAddress({ page: this.page.eid, sidebar: isShown ? null : 'off' });
  },
} satisfies ThisType<WritableEditor>;

/** The Tab key goes on in the panel; all other keys stay with the canvas. */
export function openPanelByKey(editor: EditorController, id: string): void {
  editor.openNavBar(id);
  editor.view?.renderNow();
  const before = document.querySelector<HTMLElement>('#qzNavBarContent > .qz-side-head > button:last-child');
  before?.focus({ preventScroll: true });
  before?.blur();
}
