import { z } from 'zod';
import { QZ_FeedbackManager } from '#contract/managers/QZ_FeedbackManager.ts';
import { type MediaType, mediaTypes } from '#contract/records/PinEntry.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import { id, projectId } from '#contract/shapes.ts';
import { answer, formPath, inProject, inProjectOrPublic, type Manager, uploadPath } from '../base/manager.ts';
import { Refusal } from '../Refusal.ts';
import type { Service } from '../Service.ts';
import { projectFolder } from '../store/Files.ts';
import { type StoredText, searched } from '../store/searched.ts';
import { Trash } from '../store/Trash.ts';
import { isRecording, recordingPath } from './pins/recording-files.ts';

const file = { projectid: projectId, commentid: id, type: z.enum(mediaTypes) };

/** The voice and camera notes of a board's pins. */
export default {
  tables: {
    recordings: `
      CREATE TABLE recordings (
        projectid TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
        commentid TEXT NOT NULL,
        pageid TEXT NOT NULL,
        cid TEXT NOT NULL,
        deletedon INTEGER,
        PRIMARY KEY (projectid, commentid)
      );`,
    'recordings are found by their comments, in whatever project': 'CREATE INDEX recordingsOfComment ON recordings (commentid);',
  },
  paths: {
    'POST /media-upload': uploadPath(
      { ...file, pageid: id, cid: id },
      inProject('Editor', ({ service, user }, project, { commentid, type, pageid, cid, file }) => {
        if (!isRecording(type, file.type)) throw new Refusal('This is no recording.');
        const path = pathOf(project, commentid, type);
        const { uploader = user.username } = service.files.find(path) ?? {};
        if (uploader !== user.username) throw new Refusal('This recording belongs to somebody else.');
        service.files.keep(path, file, user);
        const sql = 'INSERT OR IGNORE INTO recordings (projectid, commentid, pageid, cid) VALUES (?, ?, ?, ?)';
        service.database.run(sql, project.id, commentid, pageid, cid);
        return 'success';
      }),
    ),

    /** The address holds no secret: a player proves its user as it does for every file of the project. */
    'GET /media-url': formPath(
      file,
      inProjectOrPublic(
        ({ service }, project, { commentid, type }) => addressOf(service, pathOf(project, commentid, type)),
        (service, project, { commentid, type }) =>
          project.enableComments ? addressOf(service, pathOf(project, commentid, type)) : missing,
      ),
    ),
  },
  calls: {
    QZ_FeedbackManager: answer(QZ_FeedbackManager, {
      deleteBoardFeedback: inProject('Editor', ({ service }, project, { cid }) => {
        service.database.run('UPDATE recordings SET deletedon = ? WHERE projectid = ? AND cid = ?', Date.now(), project.id, cid);
      }),
    }),
  },
  copyProject: ({ database }, from, to) => database.copyRows('recordings', from.id, to.id),
  /** A recording outlasts its pin as long as the trash keeps things: an undo, a revision or a copy of the pin may still need it. */
  tidy(service) {
    const { database, files } = service;
    const due = database.all<Pick<ProjectRecord, 'id' | 'company'> & { commentid: string }>(
      'SELECT id, company, commentid FROM recordings JOIN projects ON id = projectid WHERE recordings.deletedon < ?',
      service.use(Trash).limit,
    );
    for (const id of new Set(due.map((each) => each.id))) {
      const recordings = due.filter((each) => each.id === id);
      const shown = commentsOnPages(service, id, recordings);
      for (const { commentid, ...project } of recordings) {
        if (shown.has(commentid)) {
          // Nobody tells when a copy is deleted, so the time begins anew as long as there is one.
          database.run('UPDATE recordings SET deletedon = ? WHERE projectid = ? AND commentid = ?', Date.now(), id, commentid);
          continue;
        }
        files.deleteFolder(`${projectFolder(project)}/recordings/${commentid}`);
        database.run('DELETE FROM recordings WHERE projectid = ? AND commentid = ?', id, commentid);
      }
    }
  },
} satisfies Manager;

/** The comments that a page names, also one in the trash. Each text is read once, however many are looked for. */
function commentsOnPages({ database }: Service, projectid: string, recordings: readonly { commentid: string }[]): Set<string> {
  const found = new Set<string>();
  for (const { eid } of database.all<{ eid: string }>('SELECT eid FROM pages WHERE projectid = ?', projectid)) {
    const sql = 'SELECT data, compressedData FROM pages WHERE projectid = ? AND eid = ?';
    const text = searched(database.get<StoredText>(sql, projectid, eid) ?? { data: '' });
    for (const { commentid } of recordings) if (text.includes(commentid)) found.add(commentid);
  }
  return found;
}

const pathOf = (project: Pick<ProjectRecord, 'id' | 'company'>, commentid: string, type: MediaType) =>
  `${projectFolder(project)}/${recordingPath(commentid, type)}`;

const missing = { status: 'error', message: 'There is no such recording.' };

const addressOf = ({ files }: Service, path: string) => (files.find(path) ? { status: 'success', url: `files/${path}` } : missing);
