import { writtenIn } from '#common/kept/typing.ts';
import { giveWay } from '#common/utils/next-frame.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { quotedWords } from '#common/utils/text.ts';
import { keepLostWords } from '#common/widgets/lost-words.ts';
import type { Change } from '#contract/rooms/changes.ts';
import type { Edit, NumberedEdit } from '#contract/rooms/edits.ts';
import { isGroup } from '../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { QZ_PagePool } from '../model/QZ_PagePool.ts';
import type { RoomController } from './RoomController.ts';
import { isProperty, subjectsOf } from './writes.ts';

/** How long an edit may be missing before the window asks for it, in milliseconds. */
const patience = 1000;
/** After an edit that took longer to show, the user has a turn before the next one, in milliseconds. */
const long = 20;
/** What the user does sooner after an edit of somebody else was not meant for that, in milliseconds. */
const readingTime = 2000;

/** The edits of all windows are shown in the order that the service gave them, each once. */
export const editFollowingOperations = {
  /** Edits may arrive twice, or before their turn. */
  receive(edit: NumberedEdit): void {
    if (edit.seq <= this.arrived) return;
    this.early.set(edit.seq, edit);
    for (let next = this.early.get(this.arrived + 1); next; next = this.early.get(this.arrived + 1)) {
      const arrived = next;
      this.early.delete(arrived.seq);
      this.arrived = arrived.seq;
      void this.inTurn(() => this.prepare(arrived));
      void this.inTurn(() => this.show(arrived));
    }
    this.takeRefusedBack();
    const awaited = this.arrived;
    if (this.early.size > 0) setTimeout(() => this.early.size > 0 && this.arrived === awaited && this.catchUp(), patience);
  },

  /** Runs `work` when all that has arrived before is shown. */
  inTurn(work: () => unknown): Promise<void> {
    this.showing = this.showing.then(work).catch(reportError) as Promise<void>;
    return this.showing;
  },

  /** Asks for what this window has missed, then sends what the others have. */
  catchUp(): void {
    const connection = this.socket?.id;
    // What others have written since the first of those that wait was made may be about to go with it.
    const known = Math.min(this.arrived, Math.max(this.own.seen, this.heard));
    this.socket?.emit('missededits', known, this.own.writer, (missed) => {
      if ('refused' in missed) return;
      const { seq, edits } = missed;
      for (const edit of edits ?? []) this.receive(edit);
      if (!edits) this.inTurn(() => this.fetchAll(seq));
      const goOn = () => {
        this.heard = seq;
        void this.inTurn(send);
      };
      const send = () => {
        // The next connection asks again. An edit that was sent before that would go out ahead of joining, and be refused.
        if (this.socket?.id !== connection) return;
        this.isInStep = true;
        this.sendOwn();
        if (this.editor.failedSaves > 0) void this.editor.saveProject();
        else if (QZ_ChangeManager.getCHANGED()) this.editor.keepSoon();
        this.editor.redraw();
      };
      const offering = this.offerWritten(edits);
      if (offering) void offering.then(goOn);
      else goOn();
    });
  },

  /** What others have done to a long text is worked out while the window answers. Until it shows, nothing that is saved claims to have it. */
  async prepare(edit: NumberedEdit): Promise<void> {
    if (edit.cmd !== 'changesync' || this.own.has(edit) || this.held.has(edit.document)) return;
    const page = QZ_PagePool.getPage(edit.document);
    const shared = page?.loaded ? this.pages.get(page) : undefined;
    // One that cannot be read is passed over when its turn comes.
    if (shared && edit.seq > shared.seq) await shared.prepare(edit.changeobj).catch(() => {});
  },

  async show(edit: NumberedEdit): Promise<void> {
    const { seq, document } = edit;
    const start = performance.now();
    this.shown = seq;
    const isOwn = this.own.has(edit);
    const confirmed = isOwn ? this.own.confirm(edit) : undefined;
    if (confirmed && this.isNumbered) this.own.remember(confirmed, seq);
    if (document === '') await this.showInTree(edit, confirmed);
    else await this.showOnPage(edit, confirmed);
    this.drawn = Math.max(this.drawn, seq);
    if (!isOwn) {
      this.unread.add(seq);
      setTimeout(() => this.unread.delete(seq), readingTime);
    }
    if (isOwn) this.sendOwn();
    // After an outage very many come at once, while the user goes on writing.
    if (performance.now() - start > long) await giveWay();
  },

  /** `confirmed` are the edits of this window that the service has numbered with this one. */
  async showInTree(edit: NumberedEdit, confirmed?: readonly Edit[]): Promise<void> {
    const { tree, editor } = this;
    if (!tree || edit.seq <= tree.seq) return;
    this.sinceAsked?.push(edit);
    if (confirmed) {
      tree.confirm(edit.seq, confirmed);
      return;
    }
    if (edit.cmd === 'replaced') {
      void this.fetchTree();
      return;
    }
    const deleted = edit.cmd === 'delPage' && QZ_PagePool.getPage(edit.eid);
    // What the user is writing there now is kept as it is left.
    const written = editor.textEditor?.component ?? editor.worked;
    const cids = deleted ? deleted.childComponents.data.flatMap((component) => (component === written ? [] : component.cid)) : [];
    const keepMissing = deleted ? this.watchWork(deleted, edit.seen, () => cids) : undefined;
    tree.take(edit);
    if (deleted) keepMissing?.(deletedPage(deleted));
    qz_main.pageController?.setGridChanged();
    this.leaveDeletedPage();
    editor.followMasters();
    if (edit.cmd === 'projectSize') editor.resizePage();
    editor.redraw();
  },

  /** When the open page is not in the project any more, another one opens. */
  leaveDeletedPage(): void {
    const { editor } = this;
    const { page } = editor;
    if (!page || page === editor.editCompPage || QZ_PagePool.getPage(page.eid)) return;
    const reason = deletedPage(page);
    // A dialog on one item, such as a card, goes with it.
    const words = writtenIn(document.activeElement?.closest('dialog [data-about]') ?? editor.canvas.holder);
    if (words === undefined) display_ActionIndicator(reason);
    else {
      // The step that stores them there is one of a page that is gone.
      editor.endWriting();
      keepLostWords(`${reason}.`, words);
    }
    void editor.viewPage(editor.get1stPage(), true);
  },

  async showOnPage(edit: NumberedEdit, confirmed?: readonly Edit[]): Promise<void> {
    const held = this.held.get(edit.document);
    if (held) {
      held.push(edit);
      return;
    }
    const page = QZ_PagePool.getPage(edit.document);
    const shared = page && this.pages.get(page);
    if (!page?.loaded || !shared) return;
    if (edit.seq <= shared.seq) {
      // The page was fetched with newer edits, and ours was applied after them: now its real place is known.
      if (confirmed?.length) void this.fetchPage(page);
      return;
    }
    if (confirmed) {
      shared.confirm(edit.seq, confirmed);
      if (edit.cmd === 'replaced') this.replacing.delete(edit.document);
      return;
    }
    // Unless the service keeps edits, unsaved work may be in this window only.
    if (!this.editor.loadedPages.includes(page) && (this.isNumbered || !page.changed)) {
      this.leavePage(page, edit.seen, () => (edit.cmd === 'changesync' ? subjectsOf(edit.changeobj) : []));
      return;
    }
    if (edit.cmd === 'replaced') {
      const isInUse = !this.newRealtime && page.changed;
      if (!isInUse) void this.fetchPage(page);
      return;
    }
    let keepMissing: (() => void) | undefined;
    const prepare = (change: Change) => {
      // A field that closes may store its last letters first.
      if (change.type === 'removeComponents') this.editor.leaveInside(change.cids);
      keepMissing = this.watchWork(page, edit.seen, () => subjectsOf(change));
      if (this.touchesDragged(change, page)) this.resetDragSelector();
    };
    if (!(await shared.take(edit, prepare))) return;
    keepMissing?.();
    this.settleSoon();
    if (edit.cmd === 'changesync') this.offerDeleted(page, edit);
    if (this.editor.page === page) this.editor.followWriting();
    if (edit.cmd === 'changesync' && !isValue(edit.changeobj)) this.keepSelection(page);
    // A save also stores what the others have done.
    page.changed = true;
    if (edit.cmd === 'bgsync' || edit.cmd === 'pageSize') this.editor.resizePage();
  },

  /** What is no longer there cannot stay selected; what has come anew, or the group that it lies in now, takes its place. */
  keepSelection(page: QZ_Page): void {
    const { editor } = this;
    const { groupManager } = page;
    if (editor.page !== page) return;
    const selected = editor.selectedItems;
    const there = selected.flatMap(
      (item) => (isGroup(item) ? groupManager.getGroupByID(item.GROUPID) : page.getComponentByCID(item.cid)) ?? [],
    );
    // A text that is being written keeps its selection.
    const isGrouped = !editor.textEditor && there.some((item) => !isGroup(item) && editor.itemOf(item) !== item);
    const isGroupGone = editor.currentGroupEdit && !groupManager.getGroupByID(editor.currentGroupEdit);
    if (isGroupGone) editor.closeGroupEditing(there);
    else if (isGrouped || selected.some((item, index) => item !== there[index])) editor.selectItems(there);
  },

  /** Others have changed a page that does not show. Where this window has written in the same, it is seen at once what has become of that. */
  leavePage(page: QZ_Page, seen?: number, subjects?: () => readonly string[]): void {
    const keepMissing = this.watchWork(page, seen, subjects, true);
    this.dropPage(page);
    if (!keepMissing) return;
    // A line that is cut for a moment says nothing about the page. What no answer comes for in the end is offered rather than lost.
    const compare = (tries: number): Promise<unknown> =>
      this.editor.loadPage(page).then(
        () => keepMissing(),
        () => (tries > 1 ? setTimeout(() => void compare(tries - 1), patience) : keepMissing()),
      );
    void compare(10);
  },

  /** A page that does not show is fetched again when it next does. */
  dropPage(page: QZ_Page): void {
    this.unloadPage(page);
    void this.editor.drafts?.forget(page.eid);
  },

  /** What this window has written there is known on: the service may go back to a state without it. */
  unloadPage(page: QZ_Page): void {
    const written = [...this.own.broughtTo(page.eid, 0).keys()].flatMap((cid) => page.getComponentByCID(cid) ?? []);
    if (written.length > 0) this.dropped.set(page, written);
    this.pages.delete(page);
    this.setBack.delete(page);
    page.remove();
  },
} satisfies ThisType<RoomController>;

const deletedPage = ({ pageName }: QZ_Page) => `Somebody else has deleted “${quotedWords(pageName)}”`;

/** A change that moves nothing on or off the page, or from one group to another. */
const isValue = (change: Change) => change.type === 'moveComponents' || (isProperty(change) && change.propName !== 'GROUPID');
