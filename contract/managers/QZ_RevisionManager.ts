import { z } from 'zod';
import type { RevisionRecord } from '../records/PageRecord.ts';
import { type Calls, call, company, flag, id, longText, projectId, text, user } from '../shapes.ts';

const revision = z.object({ id, pageid: id, projectid: projectId, note: text });

/** Earlier states of pages. `QZ_ProjectManager.getPageData` answers the text of one. */
export const QZ_RevisionManager = {
  /** The newest first. */
  list: call({ user }, { company }, { projectId }, { pageid: id }, { onlyByHand: flag }).answers<RevisionRecord[] | null>(),
  /** Adds a revision. If `data` is empty, the revision's `compressedData` holds it, as for `QZ_ProjectManager.savePage`. */
  addRevision: call(
    { user },
    { revision: revision.extend({ auto: flag, compressedData: longText.optional() }) },
    { data: longText },
  ).answers(),
  deleteRevision: call({ user }, { company }, { projectId }, { pageid: id }, { id }).answers(),
  /** A note makes an automatic revision one that was made by hand. */
  changeRevisionNote: call({ user }, { revision }).answers(),
};
export type QZ_RevisionManager = Calls<typeof QZ_RevisionManager>;
