import { QZ_ProjectManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { documentOf } from '#contract/rooms/document-of.ts';
import type { Edit, SavedPosition } from '#contract/rooms/edits.ts';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { QZ_PagePool } from '../model/QZ_PagePool.ts';
import type { RoomController } from './RoomController.ts';

/**
 * Editing together by a service that only passes messages on: the window numbers the edits itself, as they come and go. Nothing is kept for
 * it, and what it has missed it learns from saved texts.
 */
export const relayingOperations = {
  /** An edit of another window, by the name of its connection. */
  receiveRelayed(edit: Edit, name: string): void {
    this.receive({ ...edit, document: documentOf(edit), writer: name, number: 0, seq: this.arrived + 1 });
  },

  sendRelayed(edit: Edit): void {
    const { document: _document, writer: _writer, number: _number, ...message } = edit;
    this.send(edit.cmd, message);
    this.receive({ ...edit, seq: this.arrived + 1 });
  },

  /** Catches up after a join. What was done without a connection is done again to what is fetched, and only then sent. */
  async resume(wasAway: boolean): Promise<void> {
    const { editor, sessionID } = this;
    if (wasAway) {
      for (const page of [...this.pages.keys()]) if (!page.changed && !editor.loadedPages.includes(page)) this.dropPage(page);
      await this.fetchTree();
      for (const page of editor.loadedPages) await this.checkServerTimestamp(page);
    }
    const isLostAgain = !this.socket?.connected || sessionID !== this.sessionID;
    if (isLostAgain) return;
    this.isInStep = true;
    this.sendOwn();
    editor.redraw();
  },

  /** Fetches a page anew that somebody has saved since this window read or saved it. */
  async checkServerTimestamp(page: QZ_Page): Promise<void> {
    const { id = '', company = '' } = this.editor.projectObj ?? {};
    const isPublic = qz_main.PUBLIC ?? false;
    const asking = QZ_ProjectManager.getPageData(QZ_UserSession.getUser(), id, company, page.eid, isPublic, null, true, true);
    const [own, stored] = [Number(page.pagedata.updateDate), Number((await asking.catch(() => null))?.updateDate)];
    if (!(own > 0 && stored > own)) return;
    await this.fetchPage(page);
    if (this.editor.changedPages.length === 0) QZ_ChangeManager.CHANGED(false);
  },

  /** The service has stored a text of this window. */
  noteSaved(document: string, position: SavedPosition): void {
    this.saved.set(document, position);
    if (this.tree && document === '') this.tree.savedAt = position.seq;
    if (this.isNumbered) return;
    this.replacing.delete(document);
    if (!this.isInStep) return;
    // Nobody else is here, and whoever comes later finds these edits in the text.
    const page = QZ_PagePool.getPage(document);
    const follower = page ? this.pages.get(page) : this.tree;
    if (!this.isShared) follower?.confirm(follower.seq, this.own.confirm({ ...position, document }));
  },

  /** Somebody else has saved a page. Unless its edits came one by one, the saved text is how this window learns of them. */
  followSaved(page: QZ_Page, replaces: boolean): void {
    if (!page.loaded) return;
    if (!this.editor.loadedPages.includes(page)) {
      if (!page.changed) this.dropPage(page);
    } else if (this.newRealtime ? replaces : !page.changed) void this.fetchPage(page);
  },
} satisfies ThisType<RoomController>;
