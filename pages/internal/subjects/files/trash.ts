import { htmlEncode, htmlUnescape } from '#common/utils/escaping.ts';
import { isFileName, ProjectListFile, storedDate } from './ProjectListFile.ts';

/** A page in the trash of the open file; its text lies in `trash/`. */
export interface TrashedPage {
  eid: string;
  name: string;
  deletedBy: string;
  deleteDate: Date;
}

/** The format escapes its texts twice. */
export const trashListing = new ProjectListFile<TrashedPage>('trash.xml', {
  root: 'trash',
  element: 'page',
  read(attribute) {
    const [eid, name, deletedBy] = [attribute('eid'), htmlUnescape(attribute('name')), htmlUnescape(attribute('creator'))];
    return isFileName(eid) ? { eid, name, deletedBy, deleteDate: storedDate(attribute('createDate')) } : undefined;
  },
  write: ({ eid, name, deletedBy, deleteDate }) => ({
    eid,
    creator: htmlEncode(deletedBy),
    name: htmlEncode(name),
    createDate: deleteDate.toISOString(),
  }),
});
