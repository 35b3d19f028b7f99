/*
 * Keeps one compressed document per project and the templates that users save beside the built-in
 * ones. `find` turns a row into a record for reading and for saving; `expand` unpacks text, and on
 * saving it serves as the check that the text can be unpacked at all. A save compares versions,
 * checks the text, asks for room, writes and then tells the visitors, in that order.
 */
import { gunzipSync } from 'node:zlib';
import { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { type DocumentRecord, largestDocument, type TemplateRecord } from '#contract/records/DocumentRecord.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import { answer, countingGrowth, inProject, inProjectOrPublic, type Manager, signedIn } from '../../base/manager.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import { builtInTemplates } from './templates.ts';

/**
 * Used by both tables: names match whatever their case, follow a renamed user and become null when
 * the user is deleted, so the document or template outlives its creator.
 */
const creator = 'creator TEXT COLLATE NOCASE REFERENCES users (username) ON UPDATE CASCADE ON DELETE SET NULL';

/** The one document of each project, and the templates of each company. */
export default {
  tables: {
    documents: `
      CREATE TABLE documents (
        projectid TEXT PRIMARY KEY REFERENCES projects (id) ON DELETE CASCADE,
        compressedData TEXT NOT NULL,
        version INTEGER NOT NULL,
        createDate INTEGER NOT NULL,
        updateDate INTEGER NOT NULL,
        ${creator}
      );
      CREATE TABLE documentTemplates (
        id TEXT PRIMARY KEY,
        clientid TEXT NOT NULL,
        title TEXT NOT NULL,
        tags TEXT NOT NULL,
        compressedData TEXT NOT NULL,
        ${creator}
      );`,
  },

  calls: {
    QZ_ProjectManager: answer(QZ_ProjectManager, {
      getDocs: inProjectOrPublic(
        ({ service }, project) => find(service, project),
        (service, project) => {
          // A link without documents gets the same null as a project that has none.
          const document = project.enableDocs ? find(service, project) : null;
          return document && { ...document, creator: null };
        },
      ),
      saveDocs: countingGrowth(
        inProject('Editor', (caller, project, { document: { compressedData, version } }) => {
          const { service, user } = caller;
          const stored = find(service, project);
          // A save based on version 3 while 4 is stored writes nothing and gets the stored
          // document back. Without a version in the call, the save overwrites.
          if (stored && version !== undefined && version !== stored.version) return { newer: stored };
          expand(compressedData);
          // Only the difference counts: 1200 characters in place of 1000 ask for room for 200, and
          // a shorter text gives a negative number.
          service.gate.keepRoomForText(service.folder, caller, compressedData.length - (stored?.compressedData.length ?? 0));
          service.database.run(
            `INSERT INTO documents VALUES ($id, $compressedData, 1, $now, $now, $creator)
             ON CONFLICT DO UPDATE SET compressedData = $compressedData, version = version + 1, updateDate = $now`,
            { id: project.id, compressedData, now: Date.now(), creator: user.username },
          );
          service.rooms.visitors.tellSaved(project.id, { cmd: 'docSaved' });
          // Nothing is awaited since `find`, so this is the number the statement has just written:
          // 1 for a first save, 5 after a stored 4.
          return { version: (stored?.version ?? 0) + 1 };
        }),
      ),

      listAllDocTemplates: signedIn(({ service, user }) => {
        const own = service.database.all<TemplateRecord>(`SELECT id, title, tags, clientid, creator ${visible} ORDER BY title`, user);
        return [...builtInTemplates.map(({ data: _, ...record }) => record), ...own.map((record) => ({ ...record, approved: false }))];
      }),
      getDocTemplate: signedIn(({ service, user }, { template: { id } }) => {
        const builtIn = builtInTemplates.find((template) => template.id === id);
        const own = service.database.get<{ compressedData: string }>(`SELECT compressedData ${visible} AND id = $id`, { ...user, id });
        if (!builtIn && !own) throw new Refusal('There is no such template.');
        // A built-in template wins over a stored one with the same id. Its data is plain JSON
        // already, so only stored ones are unpacked.
        return { data: builtIn?.data ?? expand(own?.compressedData ?? '') };
      }),
      saveDocTemplate: signedIn(({ service, user }, { template }) => {
        // The unpacked text is dropped; the call is here to throw before the insert.
        expand(template.compressedData);
        // A guest of another company must not put templates before all its members.
        service.database.run(
          'INSERT INTO documentTemplates VALUES ($id, $company, $title, $tags, $compressedData, $username) ON CONFLICT DO NOTHING',
          { ...user, ...template, tags: template.tags ?? '' },
        );
      }),
    }),
  },

  // The copy starts again at version 1 but keeps dates and creator. A project without a document
  // selects no row, so nothing is inserted.
  copyProject({ database }, from, to) {
    database.run(
      'INSERT INTO documents SELECT ?, compressedData, 1, createDate, updateDate, creator FROM documents WHERE projectid = ?',
      to.id,
      from.id,
    );
  },
} satisfies Manager;

/**
 * The brackets matter: without them, an `AND id = $id` added behind would bind to the creator
 * alone, and every template of the company would match.
 */
const visible = 'FROM documentTemplates WHERE (clientid = $company OR creator = $username)';

/**
 * The row is spread first so that the fields after it win, such as the dates, which are stored as
 * milliseconds.
 */
function find({ database }: Service, { id, company }: ProjectRecord): DocumentRecord | null {
  const row = database.get<DocumentRecord>('SELECT * FROM documents WHERE projectid = ?', id);
  return row
    ? { ...row, id, clientid: company, data: '', createDate: new Date(row.createDate), updateDate: new Date(row.updateDate) }
    : null;
}

/** Refuses what no window could open again. */
function expand(compressedData: string): string {
  try {
    // The limit stops the unpacking itself, so a short text that would grow huge does not fill the
    // memory first.
    return gunzipSync(Buffer.from(compressedData, 'base64'), { maxOutputLength: largestDocument }).toString();
  } catch {
    throw new Refusal('This document is too large or damaged.');
  }
}
