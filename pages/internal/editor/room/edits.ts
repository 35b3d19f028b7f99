import { display_ActionIndicator } from '#common/utils/notices.ts';
import { rest, restUntilPause } from '#common/widgets/lost-words.ts';
import { shownNotice } from '#common/widgets/notice.ts';
import type { CutEdit } from '#contract/managers/QZ_FeedbackManager.ts';
import { siteMapEdits } from '#contract/records/SharingRecord.ts';
import type { Change } from '#contract/rooms/changes.ts';
import { documentOf } from '#contract/rooms/document-of.ts';
import type { Edit, NumberedEdit, TreeEntry } from '#contract/rooms/edits.ts';
import { largestMessage } from '#contract/rooms/room.ts';
import { singleMoves } from '#contract/rooms/single-moves.ts';
import { isTransientChange } from '#contract/rooms/transient.ts';
import { withoutWhole } from '#contract/rooms/without-whole.ts';
import type { SizeRecord } from '../model/page-size.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { QZ_PagePool } from '../model/QZ_PagePool.ts';
import type { SidebarRecord } from '../model/saved/sidebar-personas.ts';
import { actOf, stepsLeft } from '../model/sharing/merge.ts';
import type { NewEdit } from './OwnEdits.ts';
import { pack, packedForm } from './packing.ts';
import type { RoomController } from './RoomController.ts';
import type { Receiver } from './receivers.ts';
import { onlyLooking } from './roles.ts';

type TreeCommand = 'addPage' | 'delPage' | 'renamePage' | 'masterPage' | 'navHide' | 'updatePageParent';

/**
 * How many edits are on their way at a time. Of hundreds, the others follow as the service answers: sending all at once would hold the
 * window up.
 */
const mostOnTheWay = 50;

/** The most characters of a text, which a message of the room holds in whatever script it is. */
const longestText = largestMessage / 8;

/** Sends the edits of this window to the service at once, and from there to the others. Without a connection they wait. */
export const editOperations = {
  changeSync(change: Change, page: QZ_Page): void {
    if (!this.isSharing || !this.newRealtime || page.isDraft) return;
    const moves = this.isNumbered ? undefined : singleMoves(change);
    if (moves) {
      for (const move of moves) this.changeSync(move, page);
      return;
    }
    const edit = { cmd: 'changesync', changeobj: change, pageid: page.eid, ...this.senderFields } as const;
    if (!isTransientChange(change.type)) this.share(edit);
    else if (this.isShared) this.send(edit.cmd, edit);
  },

  siteMapSync(command: TreeCommand | 'savePage', page: QZ_Page): void {
    if (!this.isSharing) return;
    const entry = entryOf(page);
    const index = QZ_PagePool.getPages().getItemIndex(page);
    if (command === 'savePage') {
      const { seq, replaces } = this.saved.get(page.eid) ?? {};
      const { data } = page.pagedata;
      const additions = {
        // Older windows read it. The room would cut the connection of a window that sends more than it carries.
        ...(!this.takePatches && data.length < longestText && { pagedata: data }),
        ...(this.isNumbered ? { seq } : replaces && { replaces }),
        ...(page.updatedSymbols && { dueSymbols: page.updatedSymbols }),
      };
      if (this.isShared) this.send('savePage', { ...entry, ...additions });
      return;
    }
    if (command !== 'masterPage') qz_main.pageController?.setGridChanged();
    if (command === 'addPage') this.share({ cmd: command, ...entry, pind: index });
    else if (command !== 'updatePageParent') this.share({ cmd: command, ...entry });
    else if (index >= 0) this.share({ cmd: command, ...entry, pos: index, places: placesBeneath(page) });
  },

  /** A section of the project XML travels whole, and the later of two holds. */
  sectionSync(section: string, xml: string): void {
    if (this.isSharing) this.share({ cmd: 'projectSection', section, xml });
  },

  /** A persona of the sidebar travels alone: two who add one at once keep both. */
  sidebarConceptBuilderSync(op: 'upsert' | 'delete', record: SidebarRecord): void {
    if (this.isSharing) this.share({ cmd: 'sidebarConceptBuilder', op, record: { ...record } });
  },

  /** `bgcolor` is the project's colour, `pagecolor` that of the page, which holds when `pageoverride` is set. */
  bgSync(bgcolor: string, pageid: string, pageoverride: boolean, pagecolor: string, bgTransparentColor: string): void {
    if (this.isSharing) this.share({ cmd: 'bgsync', bgcolor, pageid, pageoverride, pagecolor, bgTransparentColor });
  },

  /** `of` names the settings that have changed, so that the others do not overwrite what a co-editor changes meanwhile. */
  pagesizeSync(record: SizeRecord, of = { project: true, page: true }): void {
    if (!this.isSharing) return;
    const { projectWidth, projectHeight, projectSizeType, projectAutoSize, ...page } = record;
    if (of.project) this.share({ cmd: 'projectSize', projectWidth, projectHeight, projectSizeType, projectAutoSize });
    if (of.page) this.share({ cmd: 'pageSize', pageid: page.pageID, ...page });
  },

  /** Whether what happens in this window concerns others at all. */
  get isSharing(): boolean {
    return !qz_main.FILEMODE && !qz_main.SUGGESTMODE && !(qz_main.PUBLIC && !this.editor.SELECTMODE);
  },

  /** Somebody else is in the room, or may be. */
  get isShared(): boolean {
    return this.isInStep && this.sessionCount !== 1;
  },

  /** A service that keeps edits gets them also from a user who is alone: a window can end at any moment. */
  get isSending(): boolean {
    return this.isShared || (this.isInStep && this.isNumbered);
  },

  /** The service lacks a vote of somebody who only takes part: their window saves nothing, and keeps no drafts. */
  get isVoting(): boolean {
    return !this.editor.EDITOR && this.refusal === '' && this.own.hasActs;
  },

  /** Whether the service keeps the edits of all windows, and merges them. */
  get isMerging(): boolean {
    return this.isNumbered && this.newRealtime && this.isSharing;
  },

  /** Whether the service has all that this window has done to a page, or to the list of pages, though it is not saved. */
  isKept(document: string): boolean {
    return this.isNumbered && this.newRealtime && this.own.of(document).length === 0 && !this.replacing.has(document);
  },

  /** What the service will know the next edit of a page by. Nothing where it numbers none. */
  nextEdit({ eid }: QZ_Page): CutEdit | undefined {
    return this.isMerging ? this.own.next(eid) : undefined;
  },

  /** An earlier window of this user has ended before the service had these. */
  takeOverEdits(edits: readonly Edit[]): void {
    if (edits.length === 0) return;
    this.own.resume(edits);
    this.hadCompany = true;
    if (this.isInStep) {
      // They wait until it is known what others have done since.
      this.isInStep = false;
      this.catchUp();
    }
    display_ActionIndicator('Your unsaved changes are back');
  },

  share(edit: NewEdit, seen?: number): void {
    const document = documentOf(edit);
    this.own.add(edit, document, this.isNumbered ? (seen ?? this.seenIn(document)) : undefined);
    const change = edit.cmd === 'changesync' ? edit.changeobj : undefined;
    const left = change ? stepsLeft(change) : [];
    const isPacked = this.unpacks && change?.type === 'undoChange';
    if (left.length > 0) void this.sendSoon(isPacked ? [...left, () => pack(change)] : left);
    else this.sendOwn();
    if (this.socketDisconnected) this.editor.keepDraftsSoon();
  },

  /** After a step that has changed very much the window first shows what it has done, and answers between what is left to find. */
  async sendSoon(left: readonly (() => unknown)[]): Promise<void> {
    const nextTask = () => new Promise((resolve) => setTimeout(resolve));
    this.writing++;
    try {
      for (const find of left) {
        await nextTask();
        await find();
      }
      await nextTask();
    } finally {
      this.writing--;
      this.sendOwn();
    }
  },

  sendOwn(): void {
    // What is left to find for one of them goes on in steps, and all of them go out after it, in their order.
    if (this.writing > 0) return;
    if (!this.isSending && !(this.isInStep && this.isVoting)) return;
    for (const edit of this.own.takeUnsent(mostOnTheWay)) {
      if (!this.isNumbered) {
        this.sendRelayed(edit);
        continue;
      }
      const sent = (this.unpacks && packedForm(edit)) || (this.takePatches ? shortened(edit) : edit);
      this.socket?.emit('sendmsg', { ...sent, sessionID: this.sessionID }, (reply) => {
        // The connection ends, and the edit goes out again with the next one.
        if ('failed' in reply) display_ActionIndicator(reply.failed, 6000);
        else if ('seq' in reply && reply.seq) this.receive({ ...edit, seq: reply.seq });
        else if ('refused' in reply) this.refuse(edit, reply.refused);
        else void this.inTurn(() => this.takeBack(edit, ''));
      });
    }
  },

  refuse(edit: Edit, reason: string): void {
    this.own.refuse(edit);
    this.refused.push({ edit, reason });
    this.takeRefusedBack();
  },

  /** What others have done is often the reason. It may still wait for an edit before it, or for a page that is fetched anew. */
  takeRefusedBack(): void {
    if (this.refused.length === 0 || this.early.size > 0) return;
    void this.inTurn(() => {
      for (const { edit, reason } of this.refused.splice(0)) {
        if (this.held.has(edit.document)) this.refused.push({ edit, reason });
        else this.takeBack(edit, reason);
      }
    });
  },

  /** The service does not take an edit: it is not allowed, or it is in what was saved. The page shows what the others see. */
  takeBack(refused: Edit, reason: string): void {
    const { document, writer, number } = refused;
    // Edits before a refused act may have been taken, though others that are numbered before them have not arrived yet.
    const isAct = refused.cmd === 'changesync' && actOf(refused.changeobj) !== undefined;
    const isMeant = (edit: Edit) => edit.writer === writer && (isAct ? edit.number === number : edit.number <= number);
    // Those that follow are about to be refused, too, and the page is fetched without all of them.
    const hasLost = reason !== '' && this.giveUpWork(isAct ? [refused] : this.own.of(document), reason);
    const [edit, other] = reason ? this.own.withdraw(document, isMeant) : this.own.confirm(refused);
    // An earlier window may have left thousands that the service has already. Those that follow are not to wait for what the user does next.
    if (!reason) this.sendOwn();
    if (!edit) return;
    const page = QZ_PagePool.getPage(edit.document);
    if (reason) {
      if (isAct || shownNotice() !== onlyLooking) display_ActionIndicator(reason);
      if (hasLost) restUntilPause(rest);
      // What lies in the drawer now is not to come back from there, too.
      this.editor.keepDraftsSoon();
      if (page && !other && this.pages.get(page)?.withdraw(edit)) return;
      // The user may have another role than before: joining again tells.
      this.connectUser();
    }
    if (page) void this.fetchPage(page);
    else void this.fetchTree();
  },

  /**
   * The service has refused the list of pages. When the user has lost the right to change it, the pages are as the others have them
   * again. False when there is another reason.
   */
  async giveUpSiteMap(reason: string): Promise<boolean> {
    const { projectObj, store } = this.editor;
    const project = this.isNumbered && (await store?.open().catch(() => null));
    if (!project || !projectObj) return false;
    projectObj.sharePerm = project.sharePerm;
    const isOfSiteMap = ({ cmd }: Edit) => (siteMapEdits as readonly string[]).includes(cmd);
    if (this.editor.rights.mayChangeSiteMap || this.own.withdraw('', isOfSiteMap).length === 0) return false;
    display_ActionIndicator(reason);
    await this.fetchTree();
    return true;
  },
} satisfies ThisType<RoomController>;

const takeEdit: Receiver = (room, edit: NumberedEdit, name) => (room.isNumbered ? room.receive(edit) : room.receiveRelayed(edit, name));

export const editReceivers = {
  changesync(room, edit: Edit<'changesync'>, name) {
    if (!isTransientChange(edit.changeobj?.type)) takeEdit(room, edit as never, name);
  },
  bgsync: takeEdit,
  projectSize: takeEdit,
  pageSize: takeEdit,
  addPage: takeEdit,
  delPage: takeEdit,
  renamePage: takeEdit,
  masterPage: takeEdit,
  navHide: takeEdit,
  updatePageParent: takeEdit,
  projectSection: takeEdit,
  sidebarConceptBuilder: takeEdit,
  replaced: takeEdit,
} satisfies Record<string, Receiver>;

function shortened(edit: Edit): Edit {
  const changeobj = edit.cmd === 'changesync' && withoutWhole(edit.changeobj);
  return changeobj ? ({ ...edit, changeobj } as Edit) : edit;
}

function entryOf({ pageName, eid, parentPage, folder, master, masterPage, navHide }: QZ_Page): TreeEntry {
  return { pageName, eid, parentPage, folder, master, masterPage, navHide };
}

/** The places of a page and of all that lies beneath it. */
function placesBeneath(page: QZ_Page): [eid: string, index: number][] {
  const beneath = new Set([page.eid]);
  const all = QZ_PagePool.getPages().data;
  // In the list a page may come before its parent, so this is repeated until nothing is added.
  for (let size = 0; size < beneath.size; ) {
    size = beneath.size;
    for (const { eid, parentPage } of all) if (beneath.has(parentPage)) beneath.add(eid);
  }
  return all.flatMap(({ eid }, index) => (beneath.has(eid) ? [[eid, index]] : []));
}
