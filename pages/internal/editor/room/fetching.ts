import type { NumberedEdit, SavedPosition, Unsaved } from '#contract/rooms/edits.ts';
import { longestAbsence } from '#contract/rooms/room.ts';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { QZ_PagePool } from '../model/QZ_PagePool.ts';
import { wentBack } from './keeping.ts';
import { OwnEdits } from './OwnEdits.ts';
import type { RoomController } from './RoomController.ts';
import { renewTree } from './renew-tree.ts';
import { SharedPage } from './SharedPage.ts';
import { SharedTree } from './SharedTree.ts';

const retryTime = 1000;

/** How long a save waits for the service to number what it holds, in milliseconds. */
const longestWait = 5000;

/** Fetches what the service has saved together with what was done since; and joins the two when a text is saved. */
export const roomFetchingOperations = {
  /** The project's list of pages has just been read from its saved form. */
  followTree(given?: Unsaved): void {
    const unsaved = given ?? { seq: 0, edits: [] };
    this.isNumbered = given !== undefined;
    if (!this.tree) {
      this.arrived = unsaved.seq;
      this.shown = unsaved.seq;
      this.drawn = unsaved.seq;
    }
    this.newRealtime = optionsOf(this.editor.projectObj?.options).newRealtime !== false;
    this.tree = new SharedTree(this.editor, this.own, 0);
    for (const edit of unsaved.edits) {
      this.own.confirm(edit);
      // The project itself has the newest title.
      if (edit.cmd !== 'changesync') this.tree.take(edit);
    }
    this.tree.seq = unsaved.seq;
    if (unsaved.edits.length === 0) this.tree.savedAt = unsaved.seq;
    this.tree.repeat(this.own.of(''));
    if (unsaved.edits.length > 0) QZ_ChangeManager.CHANGED(true);
  },

  /** Call it before a page is asked for: edits that arrive before the answer wait for it. */
  expectPage(eid: string): void {
    // What has come since an earlier request is still to be told apart from what this window shows.
    this.held.set(eid, this.held.get(eid) ?? []);
  },

  /** The page has just been read from its saved form. */
  followPage(page: QZ_Page, { seq, edits }: Unsaved = { seq: 0, edits: [] }): Promise<void> {
    return this.inTurn(async () => {
      const later = (this.held.get(page.eid) ?? []).filter((edit) => edit.seq > seq);
      this.held.delete(page.eid);
      // What this window has done since is not there yet, so nothing crosses it.
      const before = new SharedPage(page, new OwnEdits(''), seq);
      for (const edit of [...edits, ...later]) {
        this.own.confirm(edit);
        await before.take(edit);
      }
      const shared = new SharedPage(page, this.own, Math.max(before.seq, seq));
      shared.changedAt = before.changedAt;
      shared.joined = before.joined;
      const own = this.own.of(page.eid);
      this.noteTaken(page, own);
      await shared.repeat(own);
      this.pages.set(page, shared);
      this.settleSoon();
      this.dropped.delete(page);
      if (edits.length + later.length + own.length > 0 && this.editor.EDITOR) {
        page.changed = true;
        QZ_ChangeManager.CHANGED(true);
      }
      if (later.some(isReplaced)) void this.fetchPage(page);
      this.takeRefusedBack();
    });
  },

  /**
   * Fetches a page anew; what shows of it stays until the answer is there. What this window has done to it and the service does not
   * know yet is done again.
   */
  async fetchPage(page: QZ_Page): Promise<void> {
    const { editor, renewing } = this;
    if (!editor.loadedPages.includes(page)) {
      this.unloadPage(page);
      return;
    }
    const isUnderWay = renewing.has(page);
    renewing.set(page, isUnderWay);
    if (isUnderWay) return;
    const answer = await editor.store?.loadPage(page.eid).catch(() => undefined);
    const isOutdated = renewing.get(page);
    renewing.delete(page);
    // The user has gone to another page meanwhile.
    if (!editor.loadedPages.includes(page)) {
      this.held.delete(page.eid);
      this.takeRefusedBack();
      return this.fetchPage(page);
    }
    if (answer !== undefined && !isOutdated) {
      const keepMissing = this.watchWork(page, this.knownByOthers(page, answer?.unsaved?.edits));
      // Nobody has deleted what an earlier state lacks.
      const reason = this.setBack.delete(page) ? wentBack : undefined;
      await editor.renewPage(page, answer);
      keepMissing?.(reason);
    }
    // The service may be gone again.
    if (isOutdated || !page.loaded || answer === undefined) setTimeout(() => this.fetchPage(page), isOutdated ? 0 : retryTime);
  },

  /** The last edit that all knew who have changed a page since it was last in step here. These changes come with its next text. */
  knownByOthers(page: QZ_Page, edits: readonly NumberedEdit[] = []): number {
    const { seq = Number.POSITIVE_INFINITY } = this.pages.get(page) ?? {};
    const coming = [...edits, ...(this.held.get(page.eid) ?? [])].filter((edit) => edit.seq > seq && !this.own.has(edit));
    return coming.reduce((known, edit) => Math.min(known, edit.seen ?? known), seq);
  },

  /** Fetches the project's own text. Of several requests the last one counts. */
  async fetchTree(): Promise<void> {
    const { editor } = this;
    const later: NumberedEdit[] = [];
    if (!this.sinceAsked) this.askedAt = this.tree?.seq ?? 0;
    this.sinceAsked = later;
    const project = await editor.store?.open().catch(() => null);
    if (this.sinceAsked !== later) return;
    if (project === null) {
      setTimeout(() => this.sinceAsked === later && this.fetchTree(), retryTime);
      return;
    }
    this.sinceAsked = null;
    if (!project || !editor.projectObj) return;
    renewTree(editor, project, () => {
      this.followTree(project.unsaved);
      // The answer may be older than what has come meanwhile.
      for (const edit of later) if (this.tree && this.isNumbered && edit.seq > this.tree.seq) this.tree.take(edit);
    });
    this.leaveDeletedPage();
    editor.followMasters();
    editor.resizePage();
    qz_main.pageController?.setGridChanged();
    editor.redraw();
  },

  /** The pages of which this window knows something, whichever of them shows. */
  get knownPages(): QZ_Page[] {
    return [...new Set([...this.pages.keys(), ...this.dropped.keys()])];
  },

  /** Too much was missed: all is fetched again, other pages than the open one when they are next shown. */
  fetchAll(seq: number): void {
    const isSetBack = seq < this.arrived || seq - this.arrived > longestAbsence;
    if (isSetBack) this.offerShown(this.knownPages);
    this.arrived = seq;
    this.shown = seq;
    this.drawn = seq;
    for (const early of this.early.keys()) if (early <= seq) this.early.delete(early);
    this.takeRefusedBack();
    for (const page of isSetBack ? this.knownPages : [...this.pages.keys()]) {
      if (this.editor.loadedPages.includes(page)) {
        if (isSetBack) this.setBack.add(page);
        void this.fetchPage(page);
        continue;
      }
      if (!isSetBack) {
        this.leavePage(page, this.knownByOthers(page));
        continue;
      }
      this.dropPage(page);
      // What it showed is compared with what the service has.
      void this.editor.loadPage(page).catch(() => {});
    }
    void this.fetchTree();
  },

  /**
   * A text that is to be saved must hold nothing that the service has not numbered, or nobody else may be there. False when it may
   * not be saved yet: it would take the place of what others are about to send.
   */
  async settled(document: string, patience = longestWait): Promise<boolean> {
    const start = performance.now();
    const isWaiting = () => this.own.of(document).length > 0;
    // What is being fetched anew is saved when it is there.
    while (this.isSending && (isWaiting() || this.isBehind(document)) && performance.now() - start < patience) {
      await new Promise((resolve) => setTimeout(resolve, 10));
    }
    return !(this.isNumbered && this.hadCompany && isWaiting());
  },

  /** Whether a page, or the list of pages, is being fetched anew: what shows until then may lack what others have done. */
  isBehind(document: string): boolean {
    return document ? this.held.has(document) : this.sinceAsked !== null;
  },

  /** The last edit that the user can have seen in a document: others have only just come, or wait until it is fetched. */
  seenIn(document: string): number {
    const page = QZ_PagePool.getPage(document);
    const { seq = 0 } = (page ? this.pages.get(page) : this.tree) ?? {};
    const [next = Number.POSITIVE_INFINITY] = this.unread;
    const read = Math.min(this.drawn, next - 1);
    return this.isBehind(document) ? Math.min(seq, read) : read;
  },

  /** What a text holds that is taken now. */
  positionOf(document: string): SavedPosition {
    const { own, shown } = this;
    const page = QZ_PagePool.getPage(document);
    const { seq = 0 } = (page ? this.pages.get(page) : this.tree) ?? {};
    const certain = document ? seq : this.askedAt;
    // While whole pages are locked and saved, the others hear of nothing else.
    const replaces = page !== null && (!this.newRealtime || this.replacing.has(document));
    const number = replaces ? own.takeNumber(document) : own.lastNumber(document);
    return { seq: this.isBehind(document) ? certain : Math.max(shown, seq), writer: own.writer, number, replaces };
  },

  /** Other content than what the service has is on the page now. What others have done since `seq`, while it was read, belongs on it too. */
  async replace(page: QZ_Page, seq = 0): Promise<void> {
    this.replacing.add(page.eid);
    await this.inTurn(async () => {
      const later = (this.held.get(page.eid) ?? []).filter((edit) => edit.seq > seq && !this.own.has(edit));
      this.held.delete(page.eid);
      const shared = new SharedPage(page, this.own, this.shown);
      for (const edit of later) await shared.take(edit);
      // What is saved now says that it has them.
      if (later.length > 0) page.changed = true;
      shared.seq = this.shown;
      this.pages.set(page, shared);
    });
    this.takeRefusedBack();
    if (this.sessionCount > 1) void this.editor.saveProject();
  },
} satisfies ThisType<RoomController>;

/** A project that was made for page locks says so among its options, so that all its windows agree. */
function optionsOf(text = ''): { newRealtime?: boolean } {
  try {
    return JSON.parse(text) ?? {};
  } catch {
    return {};
  }
}

const isReplaced = ({ cmd }: NumberedEdit) => cmd === 'replaced';
