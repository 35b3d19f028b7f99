import { resolutionId } from '#contract/records/PinEntry.ts';
import type { Caller } from '../../base/Caller.ts';
import { projectFolder } from '../../store/Files.ts';
import { visible } from '../../store/Projects.ts';
import { withFolders } from '../packs/assets.ts';

/**
 * Gives a project that the caller edits what the service has of the comments and reactions in a copy: who has written them, and their
 * recordings. It comes from projects that the caller may read, and what the project has already stays.
 */
export function bringThreads(caller: Caller, copy: string, projectId: string): void {
  const { service, user } = caller;
  const { database, files } = service;
  const named = [...copy.matchAll(pinText)].flatMap(([text]) => [...text.matchAll(ownId)]);
  if (named.length === 0) return;
  const project = caller.project(projectId, 'Editor');
  const ids = JSON.stringify(named.map(([, name, id = '']) => (name === 'cid' ? resolutionId(id) : id)));
  const find = <Row extends { projectid: string }>(table: string, id: string) => {
    const sql = `SELECT * FROM ${table} WHERE projectid IN (${visible}) AND projectid <> $project AND ${id} IN (SELECT value FROM json_each($ids))`;
    return withFolders(caller, database.all<Row>(sql, { user: user.username, project: project.id, ids }));
  };
  type Entry = Record<'projectid' | 'id' | 'entry', string> & { creator: string | null };
  type Recording = Record<'projectid' | 'commentid' | 'pageid' | 'cid', string>;
  database.transaction(() => {
    for (const { id, creator, entry } of find<Entry>('pinEntries', 'id')) {
      database.run(sqlOfEntry, project.id, id, creator, entry);
    }
    for (const { commentid, pageid, cid, folder } of find<Recording>('recordings', 'commentid')) {
      // As if it were deleted: it stays as long as a page shows it.
      const sql = 'INSERT OR IGNORE INTO recordings (projectid, commentid, pageid, cid, deletedon) VALUES (?, ?, ?, ?, ?)';
      const isNew = database.run(sql, project.id, commentid, pageid, cid, Date.now()) > 0;
      const path = `recordings/${commentid}`;
      if (isNew) files.copyFolder(`${folder}/${path}`, `${projectFolder(project)}/${path}`);
    }
  });
}

/** A thread that comes back may have been resolved anew where it was. */
const sqlOfEntry = `
  INSERT INTO pinEntries (projectid, id, creator, entry) VALUES (?, ?, ?, ?)
  ON CONFLICT DO UPDATE SET creator = excluded.creator, entry = excluded.entry
  WHERE id LIKE '${resolutionId('%')}' AND entry ->> 'createDate' < excluded.entry ->> 'createDate'`;

const pinText = /<property name="(?:comment|reaction)Json"[^<]*/g;
/** A text with characters that no XML may hold is written with a backslash before each quote. */
const ownId = /&quot;(c?id)\\?&quot;:\\?&quot;([\w-]+)\\?&quot;/g;
