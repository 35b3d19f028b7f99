import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { WritableEditor } from '../WritableEditor.ts';

/** However long somebody goes on, pictures wait no longer than so many pauses. */
const mostPauses = 6;

/** Others see pages by their pictures, which are made of what is saved. */
export const pagePictureOperations = {
  /**
   * Has the pictures of pages made anew, at once or in a pause: while somebody draws, a page is saved more often than a picture of it is worth
   * making.
   */
  renewPictures(eids: readonly string[], isAtOnce: boolean): void {
    for (const eid of eids) this.outdatedPictures.add(eid);
    if (isAtOnce) void this.askForPictures();
    if (isAtOnce || eids.length === 0) return;
    const now = performance.now();
    if (!this.pictureTimer) this.picturesDue = now + mostPauses * this.pictureTime;
    clearTimeout(this.pictureTimer);
    this.pictureTimer = window.setTimeout(() => this.askForPictures(), Math.min(this.pictureTime, this.picturesDue - now));
  },

  /** Asks for those that are due, also ahead of their time: the user leaves, or looks elsewhere. */
  async askForPictures(): Promise<void> {
    const due = [...this.outdatedPictures];
    this.outdatedPictures.clear();
    clearTimeout(this.pictureTimer);
    this.pictureTimer = 0;
    if (due.length === 0) return;
    await this.store?.requestPictures?.(due).catch(reportError);
    if (!QZ_ChangeManager.getCHANGED()) this.setSaveState();
  },

  /** All pages look different: with the next save each gets a new picture. */
  outdateAllPictures(): void {
    this.arePicturesOutdated = true;
  },
} satisfies ThisType<WritableEditor>;
