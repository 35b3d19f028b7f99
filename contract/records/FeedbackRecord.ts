/** A comment on a page. */
export interface FeedbackRecord {
  id: string;
  projectid: string;
  pageid: string;
  message: string;
  /** Null when the account is gone. */
  creator: string | null;
  creatorName: string;
  createDate: Date;
  /** "x,y": the top left corner of its marker's box, in page units. A reply has none. */
  pos: string | null;
  /** "x,y": what its arrow points at. */
  arrow: string | null;
  /** The first comment of its thread. */
  reply: string | null;
  /** The file extension of its attachment, or "suggest". */
  attached: string | null;
  resolved: boolean;
}
