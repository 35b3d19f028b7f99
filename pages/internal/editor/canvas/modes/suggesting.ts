import { leaveWords } from '#common/kept/typing.ts';
import { joinUnfinished } from '#common/unfinished.ts';
import type { Point } from '#common/utils/geometry.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { mayGiveUp } from '#common/widgets/questions.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { writeCopy } from '../../model/saved/copy-document.ts';
import type { EditorController } from '../EditorController.ts';
import type { WritableEditor } from '../WritableEditor.ts';

/** A drawing that somebody makes beside the project. */
export interface Aside {
  readonly name: string;
  /** What is lost without it, as a sentence. */
  readonly loss: string;
  /** What has to be done before the user goes elsewhere. */
  readonly way: string;
  /** What Ctrl+S does. Where it is missing, the user is told the `way`. */
  readonly save?: () => unknown;
  /** The corner that the page before had in the window, in page units. */
  readonly corner?: Point;
}

const suggestion: Aside = {
  name: 'Suggested design',
  loss: 'Your suggestion is not posted.',
  way: 'Post your suggestion first, or cancel it.',
};

/** Drawing that is neither saved nor sent: a suggestion for a comment, or a saved component on a page of its own. */
export const suggestModeOperations = {
  /** Features that say `notInSuggestMode` rest, and the mode bar shows the parts that features have for it. */
  setSuggestMode(aside: Aside = suggestion): void {
    qz_main.SUGGESTMODE = true;
    const end = new AbortController();
    this.aside = { ...aside, end };
    // On its page one can undo no further than to where the drawing began.
    const putAside = () => {
      const { page } = this;
      const copied = page ? writeCopy(page.childComponents.data, page, this.copyRoot) : '';
      return leaveWords(aside.name, 'Copy it here and paste it on a page: all that you had drawn comes back.', { copied });
    };
    joinUnfinished({ loss: () => (this.page?.undo.length ? aside.loss : ''), aside: putAside }, end.signal);
    if (this.sidebarShow) this.openNavBarContent('qzNavElementBtn');
    this.redraw();
  },

  closeSuggestMode(): void {
    qz_main.SUGGESTMODE = false;
    this.aside?.end.abort();
    this.aside = null;
    this.EDITCOMPMODE = false;
    this.EDITCOMPLASTPAGE = null;
    this.EDITCOMPMODEID = null;
    this.redraw();
  },

  /** Asks before "Cancel" gives up a drawing. False when the user goes on drawing. */
  mayDropAside(): boolean | Promise<boolean> {
    this.stopEditingText();
    return mayGiveUp(Boolean(this.aside && this.page?.undo.length), 'drawn');
  },

  /**
   * Shows an empty `editCompPage` for `EDITCOMPMODEOBJ`. It is no page of the project, so no tree lists it and no save of that stores it:
   * `save` does.
   */
  async startEditCompMode(save?: () => unknown): Promise<void> {
    if (qz_main.SUGGESTMODE || !this.EDITOR) return;
    await this.switchMode();
    await this.saveProject();
    if (qz_main.SUGGESTMODE) return;
    const { x, y } = this.canvas.area.getBoundingClientRect();
    const look = { overrideSize: true, autoResize: true, overrideBackground: true, backgroundColor: 'transparent' };
    const page = Object.assign(new QZ_Page(), { eid: guidGenerator(), loaded: true }, look);
    this.EDITCOMPMODE = true;
    this.EDITCOMPLASTPAGE = this.page;
    this.editCompPage = page;
    this.setSuggestMode({
      name: 'Component',
      loss: 'The component that you are editing is not saved.',
      way: 'Save the component that you are editing first, or cancel.',
      save,
      corner: { x: x / this.SCALE, y: y / this.SCALE },
    });
    await this.viewPage(page);
  },

  /** The open `editCompPage` has the master of this symbol, which is kept in a pack. */
  noteEditedSymbol(id: string, kept: { readonly packid: string; readonly masterclient: string }): void {
    this.EDITCOMPMODEID = id;
    this.EDITCOMPMODEOBJ = { ctype: id, ...kept };
  },

  async closeEditCompMode(): Promise<void> {
    const { editCompPage, EDITCOMPLASTPAGE: last, aside } = this;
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
    if (!aside?.corner || this.page !== last) return;
    const { x, y } = this.canvas.area.getBoundingClientRect();
    const { corner } = aside;
    this.canvas.holder.scrollBy({ left: x - corner.x * this.SCALE, top: y - corner.y * this.SCALE, behavior: 'instant' });
  },
} satisfies ThisType<WritableEditor>;

/** A page of the project would end the drawing: the user does that first. A suggestion that is not begun simply gives way. */
export function keepsAside(editor: EditorController, page: QZ_Page): boolean {
  const isBegun = editor.EDITCOMPMODE || Boolean(editor.page?.undo.length);
  if (!editor.aside || !isBegun || QZ_PagePool.getPage(page.eid) !== page) return false;
  display_ActionIndicator(editor.aside.way);
  return true;
}
