import { type MediaType, mediaFormats } from '#contract/records/PinEntry.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import type { Database } from '../../store/Database.ts';

/** Where the file of a recorded comment lies in the folder of its project. */
export const recordingPath = (commentid: string, type: MediaType): string => `recordings/${commentid}/${type}.${mediaFormats[type]}`;

/** Whether a file can be one, by what it contains. */
export const isRecording = (type: MediaType, contentType: string): boolean =>
  (type === 'thumbnail' ? /^image\/jpeg$/ : /^(audio|video)\//).test(contentType);

/**
 * Notes a recording that has come from elsewhere; false when the project has it already. Nobody tells when such a comment is deleted, so it
 * counts as deleted from the start: it stays as long as a page shows it.
 */
export function addBroughtRecording(
  database: Database,
  project: Pick<ProjectRecord, 'id'>,
  { commentid, pageid, cid }: Record<'commentid' | 'pageid' | 'cid', string>,
): boolean {
  const sql = 'INSERT OR IGNORE INTO recordings (projectid, commentid, pageid, cid, deletedon) VALUES (?, ?, ?, ?, ?)';
  return database.run(sql, project.id, commentid, pageid, cid, Date.now()) > 0;
}
