import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { WritableEditor } from '../WritableEditor.ts';

/** Others see pages by their pictures, which are made of what is saved. */
export const pagePictureOperations = {
  /**
   * Has the pictures of pages made anew, at once or later: while somebody draws, a page is saved more often than a picture of it is worth
   * making.
   */
  renewPictures(eids: readonly string[], isAtOnce: boolean): void {
    for (const eid of eids) this.outdatedPictures.add(eid);
    if (isAtOnce) void this.askForPictures();
    else if (eids.length > 0) this.pictureTimer ||= window.setTimeout(() => this.askForPictures(), this.pictureTime);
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
