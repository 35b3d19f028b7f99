import { isGestureUnderWay } from '#stage/run-gesture.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { formOf, writeAhead } from '../../model/saved/written-page.ts';
import type { EditorController } from '../EditorController.ts';
import type { WritableEditor } from '../WritableEditor.ts';
import { dropFileDraft } from './file-drafts.ts';
import { runSavePass } from './saving.ts';

const draftTime = 1000;
/** The pause before a draft during an outage, when nobody else has what is written. */
const draftTimeAlone = 100;
const longestPause = 15_000;
const longestPauseAlone = 2000;
/** What has changed is saved when the user pauses so long, and no later than this while they go on. */
const quietTime = 1000;
/** Co-editors have each edit anyway, and hear of each save. */
const quietTimeInCompany = 4000;
const longestDelay = 10_000;
/** How long after a gesture the timers still wait, at least. */
const pause = 500;

/** Saving by timer, and again after an outage. */
export const autoSaveOperations = {
  /** Starts the timers once. */
  startAutoSave(): void {
    if (this.autoSaveStarted || this.RENDER) return;
    this.autoSaveStarted = true;
    repeatAtRest(this.revisionTime, () => this.autoSaveRevisionFunc(), this.lifetime);
    repeatAtRest(this.autoSaveTime, () => this.autoSaveFunc(), this.lifetime);
    // The user may look at the project in the window that they turn to.
    addEventListener('blur', () => this.askForPictures(), { signal: this.lifetime });
    addEventListener('online', () => this.failedSaves > 0 && this.saveProject(), { signal: this.lifetime });
  },

  /** Every second tick with unsaved changes asks for a lasting revision. */
  autoSaveRevisionFunc(): void {
    const hasChanged = QZ_PagePool.getPages().data.some((page) => page.revisionChanged && page.loaded);
    if (!this.EDITOR || qz_main.SUGGESTMODE || !hasChanged) return;
    this.autoSaveCounter = (this.autoSaveCounter + 1) % 2;
    const isLasting = this.autoSaveCounter === 0;
    void this.use('revisionController').then((revisions) => revisions?.saveRevision(isLasting));
    void this.keepDrafts();
  },

  /** A project without a file waits until the user saves it: a timer asks for no file name. */
  autoSaveFunc(): void {
    if (QZ_ChangeManager.getCHANGED() && !qz_main.fileController?.isUnsavedProject) void saveByTimer(this);
  },

  /** The service has each edit by now, or this machine keeps it. What reads the saved project, such as an export, is not to wait long either. */
  keepSoon(): void {
    this.keepDraftsSoon();
    const { rtc } = qz_main;
    if (!rtc?.isMerging || this.failedSaves > 0) return;
    const now = performance.now();
    if (!this.saveTimer) this.unsavedSince = now;
    clearTimeout(this.saveTimer);
    const due = Math.max(Math.min(now + (rtc.isShared ? quietTimeInCompany : quietTime), this.unsavedSince + longestDelay), this.nextSave);
    this.saveTimer = window.setTimeout(() => saveByItself(this), due - now);
  },

  /** Puts what is unsaved aside on this machine; it is back when the project opens again. */
  async keepDrafts(): Promise<void> {
    // A file's draft waits for running saves, one of which may be asking for a file name: so nobody waits for the draft.
    if (qz_main.FILEMODE) return void this.keepFileDraft();
    const { rtc } = qz_main;
    const isUnkept = ({ eid }: QZ_Page) => !rtc?.isKept(eid);
    if (this.drafts) await Promise.all(this.changedPages.filter(isUnkept).map(writeAhead));
    const { drafts, changedPages, projectObj } = this;
    if (!drafts) return;
    const editsOf = (eid: string) => (rtc?.isMerging && !rtc.replacing.has(eid) ? rtc.own.of(eid) : undefined);
    const keep = (page: QZ_Page) =>
      drafts.keep({ eid: page.eid, name: page.pageName, data: formOf(page), edits: editsOf(page.eid), saved: page.pagedata.data });
    // The service keeps the edits of these pages by now, so a draft on this machine would only be older.
    const isOld = (eid: string) => rtc?.isKept(eid) && !drafts.left.has(eid);
    const tree = { eid: '', name: '', data: '', edits: editsOf(''), saved: projectObj?.data ?? '' };
    await Promise.all([
      ...drafts.kept.filter(isOld).map((eid) => drafts.forget(eid)),
      ...changedPages.filter(isUnkept).map(keep),
      tree.edits?.length && drafts.keep(tree),
    ]);
  },

  /** A second after the first edit that is not there yet; where that takes long, less often. During an outage sooner. */
  keepDraftsSoon(): void {
    const keep = async () => {
      const start = performance.now();
      const isBusy = isGestureUnderWay();
      this.draftDue = 0;
      this.isDraftOutdated = isBusy;
      if (!isBusy) await (qz_main.FILEMODE ? this.keepFileDraft() : this.keepDrafts());
      this.draftTimer = 0;
      this.draftPause = Math.min(10 * (performance.now() - start), longestPause);
      // The user may have gone on while the draft was written: no later edit need come that would ask for the next one.
      if (this.isDraftOutdated) this.keepDraftsSoon();
    };
    this.isDraftOutdated = true;
    const isAlone = qz_main.rtc?.socketDisconnected;
    const wait = isAlone ? Math.max(draftTimeAlone, Math.min(this.draftPause, longestPauseAlone)) : Math.max(draftTime, this.draftPause);
    const due = performance.now() + wait;
    // One that was to come late, before the connection was lost, comes sooner.
    if (this.draftTimer && this.draftDue <= due) return;
    clearTimeout(this.draftTimer);
    this.draftDue = due;
    this.draftTimer = window.setTimeout(keep, wait);
  },

  /** Deletes the drafts of work that is not to come back. */
  async dropDrafts(): Promise<void> {
    clearTimeout(this.draftTimer);
    this.draftTimer = 0;
    this.isDraftOutdated = false;
    if (qz_main.FILEMODE) return dropFileDraft(this);
    await Promise.all(this.drafts?.kept.map((eid) => this.drafts?.forget(eid)) ?? []);
  },
} satisfies ThisType<WritableEditor>;

/** What another program has put into the file stays until the user has chosen; the draft has the rest. */
async function saveByTimer(editor: EditorController): Promise<void> {
  if ((await qz_main.fileController?.isOurs()) !== false) editor.saveUnasked();
}

async function saveByItself(editor: WritableEditor): Promise<void> {
  const { rtc } = qz_main;
  editor.saveTimer = 0;
  // After an outage the room asks for it again.
  if (!QZ_ChangeManager.getCHANGED() || !editor.EDITOR || !rtc?.isMerging || !rtc.isInStep) return;
  if (isGestureUnderWay()) return editor.keepSoon();
  const start = performance.now();
  editor.saving = editor.saving.then(() => runSavePass(editor, true));
  await editor.saving;
  const end = performance.now();
  editor.nextSave = end + Math.min(10 * (end - start), longestPause);
}

/** Writing out a large page would halt a drag, and save places that the user may yet cancel: the work waits until that is over. */
function repeatAtRest(interval: number, work: () => void, lifetime: AbortSignal): void {
  let waiting = 0;
  const attempt = (wasBusy = false) => {
    clearTimeout(waiting);
    const isBusy = isGestureUnderWay();
    if (isBusy || wasBusy) waiting = window.setTimeout(() => attempt(isBusy), pause);
    else work();
  };
  const timer = setInterval(() => attempt(), interval);
  lifetime.addEventListener('abort', () => {
    clearInterval(timer);
    clearTimeout(waiting);
  });
}
