/** A page's data record. */
export interface PageRecord {
  eid: string;
  name: string;
  projectid: string;
  /** The project's company. */
  clientid: string;
  /** The page XML. */
  data: string;
  updateDate: Date;
  /** Set for a page in the trash. */
  deletedBy: string | null;
  deleteDate: Date | null;
}

export type NewPage = Pick<PageRecord, 'eid' | 'name' | 'projectid' | 'data'>;
