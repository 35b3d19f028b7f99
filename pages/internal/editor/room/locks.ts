import { confirm } from '#common/widgets/questions.ts';
import { userOf } from '#contract/rooms/room.ts';
import { cancelPresses } from '#stage/run-gesture.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { QZ_PagePool } from '../model/QZ_PagePool.ts';
import type { RoomController } from './RoomController.ts';
import type { Received, Receiver } from './receivers.ts';

/** The older way to work together: a page that somebody changes is locked for the others until it is saved. */
export const lockOperations = {
  editorSync(command: 'lockEditing' | 'unlockEditing', page: QZ_Page): void {
    if (!this.isSharing || (command === 'lockEditing' && this.newRealtime)) return;
    this.send(command, { pageid: page.eid, ...this.senderFields });
  },

  /** The user may take a page that somebody else holds. */
  async hideRTCMessage(): Promise<void> {
    if (qz_main.SUGGESTMODE) return;
    const { page } = this.editor;
    if (!(await confirm('Un-Lock this page to make edits?', { detail: conflictAdvice, action: 'Un-Lock' }))) return;
    page?.closeRTCEditor();
    this.editor.redraw();
  },

  /** Nobody else would free the pages of somebody who has left. */
  releaseLocks(online: ReadonlySet<string>): void {
    for (const page of QZ_PagePool.getPages()) if (page.rtcEditor && !online.has(page.rtcEditor)) page.closeRTCEditor();
  },
} satisfies ThisType<RoomController>;

const conflictAdvice =
  'Another user is editing this same page now. To avoid conflicts, this page is now locked. ' +
  'Co-Editors of a wireframe project can make changes at the same time but on different pages to avoid conflicts';

export const lockReceivers = {
  lockEditing(room, { pageid, senderName }: Received<{ pageid: string }>, name: string) {
    const page = QZ_PagePool.getPage(pageid);
    if (!page || room.newRealtime) return;
    Object.assign(page, { rtcEditor: userOf(name), rtcEditorName: senderName });
    if (room.editor.pageEditorLocked) {
      cancelPresses();
      room.editor.clearSelection();
    }
    // A preview would hide the lock.
    if (page === room.editor.page) qz_main.powerupInterface?.cleanupPowerupData();
    room.editor.redraw();
  },

  unlockEditing(room, { pageid }: Received<{ pageid: string }>) {
    const page = QZ_PagePool.getPage(pageid);
    page?.closeRTCEditor();
    room.editor.redraw();
  },

  /** Somebody has saved a page, with all that this window had done to it until then. */
  savePage(room, { eid, seq, replaces = false, dueSymbols = '' }: Received<SavedPage>) {
    void room.inTurn(() => {
      const page = QZ_PagePool.getPage(eid);
      const marked = (page?.loaded ? page.appliedSymbols : page?.updatedSymbols.split(',')) ?? [];
      page?.forgetSymbolUpdates(marked.filter((id) => !dueSymbols.split(',').includes(id)));
      if (page && !room.isNumbered) return room.followSaved(page, replaces);
      const shared = page && room.pages.get(page);
      if (!page || !shared || !seq || shared.changedAt > seq || room.own.of(eid).length > 0) return;
      page.changed = false;
      if (room.editor.changedPages.length > 0 || !room.tree?.isSaved) return;
      room.editor.noteAllSaved();
    });
  },
} satisfies Record<string, Receiver>;

interface SavedPage {
  eid: string;
  seq?: number;
  replaces?: boolean;
  /** An addition: the updated symbols that the saver could not apply. */
  dueSymbols?: string;
}
