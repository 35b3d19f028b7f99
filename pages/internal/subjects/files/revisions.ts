import { QZ_Revision } from '#common/records/QZ_Revision.ts';
import { shell } from '#common/shell.ts';
import { htmlEncode, htmlUnescape } from '#common/utils/escaping.ts';
import { isFileName, ProjectListFile, storedDate } from './ProjectListFile.ts';

/** The revisions of the pages of the open file: a folder for each page, with a listing and a text for each revision. */
export const fileRevisions = {
  list: (pageid: string): Promise<QZ_Revision[]> => listingOf(pageid).read(),

  read: (revision: QZ_Revision): Promise<string | undefined> => shell.readProjectText(fileOf(revision)),

  /** Adds a revision, which is listed only once its text is stored. */
  async add(revision: QZ_Revision, text: string): Promise<void> {
    await shell.writeProjectText(fileOf(revision), text);
    let surplus: QZ_Revision[] = [];
    await listingOf(revision.pageid).change((known) => {
      const all = [revision, ...known];
      surplus = surplusOf(all, new Date());
      return all.filter((each) => !surplus.includes(each));
    });
    await Promise.allSettled(surplus.map((each) => shell.removeFromProject(fileOf(each))));
  },

  async changeNote({ id, pageid, note }: QZ_Revision): Promise<void> {
    await listingOf(pageid).change((known) => known.map((each) => (each.id === id ? Object.assign(each, { note, auto: false }) : each)));
  },

  async delete(revision: QZ_Revision): Promise<void> {
    await listingOf(revision.pageid).change((known) => known.filter(({ id }) => id !== revision.id));
    await shell.removeFromProject(fileOf(revision));
  },
};

/** The revisions to remove: of today's automatic ones only the two newest stay. */
function surplusOf(revisions: readonly QZ_Revision[], today: Date): QZ_Revision[] {
  const ofToday = revisions.filter(({ auto, createDate }) => auto && createDate?.toDateString() === today.toDateString());
  return ofToday.sort((one, other) => Number(other.createDate) - Number(one.createDate)).slice(2);
}

const fileOf = ({ pageid, id }: QZ_Revision) => `revisions/${pageid}/${id}.xml` as const;

/** The format escapes its texts twice. */
const listingOf = (pageid: string) =>
  new ProjectListFile<QZ_Revision>(`revisions/${pageid}/revisions.xml`, {
    root: 'revisions',
    element: 'revision',
    read(attribute) {
      const [id, note, creator] = [attribute('id'), htmlUnescape(attribute('note')), htmlUnescape(attribute('creator'))];
      const made = { auto: attribute('auto') === 'true', createDate: storedDate(attribute('createDate')) };
      return isFileName(id) ? Object.assign(new QZ_Revision(), { id, pageid, note, creator }, made) : undefined;
    },
    write: ({ id, note, creator, auto, createDate }) => ({
      id,
      note: htmlEncode(note),
      creator: htmlEncode(creator),
      auto: String(auto),
      createDate: (createDate ?? new Date()).toISOString(),
      pageid,
    }),
  });
