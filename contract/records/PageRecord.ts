import type { Unsaved } from '../rooms/edits.ts';

/** The largest page, in bytes before it is compressed: its text still fits into one answer. */
export const largestPage = 2 ** 28;

/** A page's data record. */
export interface PageRecord {
  eid: string;
  name: string;
  projectid: string;
  /** The project's company. */
  clientid: string;
  /** The page XML. */
  data: string;
  /** Holds a long text in place of `data`, for a window that `takesCompressed`: UTF-8, compressed by gzip, in Base64. */
  compressedData?: string;
  updateDate: Date;
  /** The user who has changed it last; only members learn it. */
  updatedBy?: string;
  /** Set for a page in the trash. */
  deletedBy: string | null;
  deleteDate: Date | null;
  /** A list with all texts would be too long: this one comes with the page, once it is out of the trash. */
  isWithoutText?: boolean;
}

/** A page with the changes that co-editors have made since it was saved. A page that was never saved has no text. */
export interface OpenPageRecord extends PageRecord {
  /** The text has only what lies in the `view` that was asked for: the whole would take seconds. */
  isPart?: boolean;
  unsaved?: Unsaved;
}

/** A saved state of a page, without its text. */
export interface RevisionRecord {
  id: string;
  pageid: string;
  projectid: string;
  company: string;
  note: string;
  creator: string;
  /** Made by the timer. */
  auto: boolean;
  createDate: Date;
}
