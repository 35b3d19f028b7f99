import { guidGenerator } from '#common/utils/ids.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import type { EditorController } from '../EditorController.ts';

/** Drawing that is neither saved nor sent: a suggestion for a comment, or a saved component on a page of its own. */
export const suggestingOperations = {
  /** Features that say `notInSuggestMode` rest, and the mode bar shows the parts that features have for it. */
  setSuggestMode(): void {
    qz_main.SUGGESTMODE = true;
    if (this.sidebarShow) this.openNavBarContent('qzNavElementBtn');
    this.redraw();
  },

  closeSuggestMode(): void {
    qz_main.SUGGESTMODE = false;
    this.EDITCOMPMODE = false;
    this.EDITCOMPLASTPAGE = null;
    this.EDITCOMPMODEID = null;
    this.redraw();
  },

  /** Shows an empty `editCompPage` for `EDITCOMPMODEOBJ`. It is no page of the project, so no tree lists it and no save stores it. */
  async startEditCompMode(): Promise<void> {
    if (qz_main.SUGGESTMODE || !this.EDITOR) return;
    await this.switchMode();
    await this.saveProject();
    if (qz_main.SUGGESTMODE) return;
    const look = { overrideSize: true, autoResize: true, overrideBackground: true, backgroundColor: 'transparent' };
    const page = Object.assign(new QZ_Page(), { eid: guidGenerator(), loaded: true }, look);
    Object.assign(this, { EDITCOMPMODE: true, EDITCOMPLASTPAGE: this.page, editCompPage: page });
    this.setSuggestMode();
    await this.viewPage(page);
  },

  async closeEditCompMode(): Promise<void> {
    const { editCompPage, EDITCOMPLASTPAGE: last } = this;
    if (!editCompPage) return;
    // A text that is still being written is stored as it is left, and must not reach the room.
    this.putToolsDown();
    this.EDITCOMPMODEOBJ = null;
    this.editCompPage = null;
    this.closeSuggestMode();
    // A co-editor may have deleted the page meanwhile.
    const shown = this.viewPage(QZ_PagePool.getPage(last?.eid ?? '') ?? this.get1stPage());
    editCompPage.remove();
    if (this.changedPages.length === 0 && this.failedSaves === 0) QZ_ChangeManager.CHANGED(false);
    await shown;
  },
} satisfies ThisType<EditorController>;
