import { isGestureUnderWay } from '../../../stage/run-gesture.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import type { EditorController } from '../EditorController.ts';

const retryTime = 5000;
/** How long after a gesture the timers still wait, at least. */
const pause = 500;

/** Saving by timer, and again after an outage. */
export const autoSaveOperations = {
  /** Starts the timers once. */
  startAutoSave(): void {
    if (this.autoSaveStarted || this.RENDER || qz_main.REVISION) return;
    this.autoSaveStarted = true;
    repeatAtRest(this.revisionTime, () => this.autoSaveRevisionFunc(), this.lifetime);
    repeatAtRest(this.autoSaveTime, () => this.autoSaveFunc(), this.lifetime);
    addEventListener('online', () => this.failedSaves > 0 && this.saveProject(), { signal: this.lifetime });
  },

  /** Every second tick with unsaved changes asks for a lasting revision. */
  autoSaveRevisionFunc(): void {
    if (!this.EDITOR || qz_main.SUGGESTMODE || !QZ_ChangeManager.getCHANGED()) return;
    this.autoSaveCounter = (this.autoSaveCounter + 1) % 2;
    const isLasting = this.autoSaveCounter === 0;
    void this.use('revisionController').then((revisions) => revisions?.saveRevision(isLasting));
    void this.keepDrafts();
  },

  /** A project without a file waits until the user saves it: a timer asks for no file name. */
  autoSaveFunc(): void {
    if (QZ_ChangeManager.getCHANGED() && !qz_main.fileController?.isUnsavedProject) void this.saveProject();
  },

  /** Puts the unsaved pages aside on this machine; they are back when the project opens again. */
  async keepDrafts(): Promise<void> {
    const keep = (page: QZ_Page) => {
      // What was put aside before the service had it is old now.
      if (qz_main.rtc?.isKept(page.eid)) return this.drafts?.forget(page.eid);
      return this.drafts?.keep(page, page.formXML());
    };
    await Promise.all(this.changedPages.map(keep));
  },

  /** After the user chose to lose what is not saved. */
  async dropDrafts(): Promise<void> {
    await Promise.all(this.changedPages.map((page) => this.drafts?.forget(page.eid)));
  },

  /** Saves again soon, and later each time that it fails. */
  retrySaving(): void {
    clearTimeout(this.retryTimer);
    const wait = Math.min(this.failedSaves, 12) * retryTime;
    this.retryTimer = window.setTimeout(() => this.failedSaves > 0 && this.saveProject(), wait);
  },
} satisfies ThisType<EditorController>;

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
