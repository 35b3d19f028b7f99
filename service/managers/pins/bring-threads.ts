import { pinsIn } from '#contract/copied-pins.ts';
import { mediaTypes, recordingFileOf, resolutionId } from '#contract/records/PinEntry.ts';
import type { DBComponentRecord } from '#contract/records/SavedComponentRecord.ts';
import type { Caller } from '../../base/Caller.ts';
import { withFolders } from '../../base/with-folders.ts';
import { projectFolder } from '../../store/Files.ts';
import { inVisible } from '../../store/Projects.ts';
import { addBroughtRecording, recordingPath } from './recording-files.ts';

type Entry = Record<'projectid' | 'id' | 'entry', string> & { creator: string | null };
type Recording = Record<'projectid' | 'commentid' | 'pageid' | 'cid', string>;

/**
 * Gives a project that the caller edits what the service has of the comments and reactions in a copy: who has written them, and their
 * recordings. It comes from projects that the caller may read, and what the project has already stays.
 */
export function bringThreads(caller: Caller, copy: string, projectId: string): void {
  const { database, files } = caller.service;
  const ids = idsIn(copy);
  if (ids.length === 0) return;
  const project = caller.project(projectId, 'Editor');
  database.transaction(() => {
    for (const { id, creator, entry } of find<Entry>(caller, 'pinEntries', 'id', ids, project.id)) {
      database.run(sqlOfEntry, project.id, id, creator, entry);
    }
    for (const { folder, ...recording } of find<Recording>(caller, 'recordings', 'commentid', ids, project.id)) {
      const path = `recordings/${recording.commentid}`;
      if (addBroughtRecording(database, project, recording)) files.copyFolder(`${folder}/${path}`, `${projectFolder(project)}/${path}`);
    }
  });
}

/** Where the recordings of the comments in a copy lie, for a project file that is to have them itself. */
export function findRecordings(caller: Caller, copy: string): Pick<DBComponentRecord, 'recordings'> {
  const { files, url } = caller.service;
  const ids = idsIn(copy);
  const found = ids.length > 0 ? find<Recording>(caller, 'recordings', 'commentid', ids) : [];
  const recordings = found.flatMap(({ commentid, folder }) =>
    mediaTypes.flatMap((type) => {
      const path = `${folder}/${recordingPath(commentid, type)}`;
      return files.find(path) ? { id: recordingFileOf(commentid, type), url: `${url}files/${path}` } : [];
    }),
  );
  return recordings.length > 0 ? { recordings } : {};
}

function find<Row extends { projectid: string }>(caller: Caller, table: string, id: string, ids: readonly string[], except = '') {
  const sql = `SELECT * FROM ${table} WHERE ${inVisible} AND projectid <> $except AND ${id} IN (SELECT value FROM json_each($ids))`;
  const rows = caller.service.database.all<Row>(sql, { user: caller.user.username, except, ids: JSON.stringify(ids) });
  return withFolders(caller, rows);
}

/** A thread that comes back may have been resolved anew where it was. */
const sqlOfEntry = `
  INSERT INTO pinEntries (projectid, id, creator, entry) VALUES (?, ?, ?, ?)
  ON CONFLICT DO UPDATE SET creator = excluded.creator, entry = excluded.entry
  WHERE id LIKE '${resolutionId('%')}' AND entry ->> 'createDate' < excluded.entry ->> 'createDate'`;

/** Of the comments, and of who has resolved their threads. */
const idsIn = (copy: string): string[] => pinsIn(copy).flatMap(({ cid, ids }) => (cid ? [resolutionId(cid), ...ids] : ids));
