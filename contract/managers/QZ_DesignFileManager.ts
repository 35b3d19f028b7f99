import { z } from 'zod';
import { type DesignFileRecord, statusList } from '../records/DesignFileRecord.ts';
import { longestTitle } from '../records/ProjectRecord.ts';
import { type Calls, call, comment, company, id, jsonOf, projectId, unread, user, words } from '../shapes.ts';

/** The service knows where an item lies. */
export const place = unread<string>();
export const status = z
  .string()
  .refine((given) => !given || statusList.some(({ title }) => title === given))
  .meta({ examples: [''] });

const file = z.object({ id: projectId });
const version = z.object({ id, designfileid: projectId });
const title = z.string().trim().min(1, 'A title cannot be empty').max(longestTitle);
const thread = z.object({ id, designfileid: projectId });
const position = z.string().regex(/^\d{1,7}(,\d{1,7})?$/);
const message = z.object({ id, message: comment });

/** Files and versions arrive by "/designfileupload" and "/designversionupload". */
export const QZ_DesignFileManager = {
  /** Answers the file with its versions and, for members, their comments. */
  getDesignFile: call({ user }, { projectId }).answers<DesignFileRecord>(),
  updateStatus: call({ user }, { place }, { file: file.extend({ status }) }).answers<'success'>(),
  updateOptions: call({ user }, { place }, { file: file.extend({ options: jsonOf(z.object({})).max(2000) }) }).answers<'success'>(),
  updateNotes: call({ user }, { place }, { version: version.extend({ notes: words }) }).answers<'success'>(),
  updateVersionTitle: call({ user }, { place }, { version: version.extend({ version: title }) }).answers<'success'>(),
  /** Versions that the list lacks come after it. */
  updateVersionSortingOrder: call({ user }, { place }, { versions: z.array(version).min(1).max(5000) }).answers<'success'>(),
  updateMasterVersion: call({ user }, { place }, { version }).answers<'success'>(),
  /** Any but the master. */
  deleteVersion: call({ user }, { place }, { version }).answers<'success'>(),
  /** Out of the trash, for good. */
  deleteProject: call({ user }, { company }, { projectId }, { place }).answers<boolean>(),

  /** A new marker with its first message. Posting the same id again changes nothing, here and for a reply. */
  saveComments: call({ user }, { marker: thread.extend({ designfileversionid: id, marker: position }) }, { message }).answers(),
  saveReplyComments: call({ user }, { marker: thread }, { message }).answers(),
  /** Only its author may. */
  updateComment: call({ user }, { marker: thread }, { message }).answers(),
  /** The author and editors may. */
  updateCommentMarker: call({ user }, { marker: thread.extend({ marker: position }) }).answers(),
  /** The author and administrators may; the first message takes its thread along. */
  deleteComments: call({ user }, { marker: thread }, { message: z.object({ id }) }).answers(),
};
export type QZ_DesignFileManager = Calls<typeof QZ_DesignFileManager>;
