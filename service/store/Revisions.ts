import type { RevisionRecord } from '#contract/records/PageRecord.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import type { Service } from '../Service.ts';
import type { Database, Tables } from './Database.ts';

type Named = Pick<RevisionRecord, 'id' | 'pageid'>;

/** The text of a revision. Unless it is short, `data` is empty, and `compressedData` holds it. */
interface Text {
  readonly data: string;
  readonly compressedData: string;
}

const minute = 60_000;
const hour = 60 * minute;
const day = 24 * hour;

/** All automatic revisions of a page stay for this time. */
const newest = 10 * minute;
/** Of those that are younger than the first time, the last of each span of the second one stays. */
const kept = [
  [day, 5 * minute],
  [30 * day, hour],
] as const;

/** The span in which a revision was made, in SQL. Of the oldest the last of each day stays. */
const spanOf = `CASE WHEN createDate > $now - ${newest} THEN 'row ' || rowid
  ${kept.map(([age, span]) => `WHEN createDate > $now - ${age} THEN '${span} ' || (createDate / ${span})`).join(' ')} ELSE createDate / ${day} END`;

/** Earlier states of the pages of projects that `Caller.project` has allowed. */
export class Revisions {
  private readonly database: Database;

  constructor({ database }: Service) {
    this.database = database;
  }

  /** The newest first. */
  list({ id: projectid, company }: ProjectRecord, pageid: string): RevisionRecord[] {
    const rows = this.database.all<Named & { note: string; creator: string; auto: number; createDate: number }>(
      `SELECT id, pageid, note, coalesce(creator, '') AS creator, auto, createDate FROM revisions
       WHERE projectid = ? AND pageid = ? ORDER BY rowid DESC`,
      projectid,
      pageid,
    );
    return rows.map((row) => ({ ...row, projectid, company, auto: row.auto === 1, createDate: new Date(row.createDate) }));
  }

  find(project: ProjectRecord, { id, pageid }: Named): (Text & { createDate: number }) | undefined {
    return this.database.get(
      'SELECT data, compressedData, createDate FROM revisions WHERE projectid = ? AND pageid = ? AND id = ?',
      project.id,
      pageid,
      id,
    );
  }

  add(project: ProjectRecord, revision: Named & { note: string; auto: boolean }, creator: string, text: Text): void {
    const { id, pageid, note, auto } = revision;
    this.database.run(
      `INSERT INTO revisions (projectid, pageid, id, note, creator, auto, createDate, data, compressedData) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)
       ON CONFLICT DO NOTHING`,
      project.id,
      pageid,
      id,
      note,
      creator,
      Number(auto),
      Date.now(),
      text.data,
      text.compressedData,
    );
    const automatic = 'revisions WHERE projectid = $project AND pageid = $pageid AND auto';
    this.database.run(`DELETE FROM ${automatic} AND rowid NOT IN (SELECT max(rowid) FROM ${automatic} GROUP BY ${spanOf})`, {
      project: project.id,
      pageid,
      now: Date.now(),
    });
  }

  /** False when it is gone. */
  changeNote(project: ProjectRecord, { id, pageid }: Named, note: string): boolean {
    const sql = 'UPDATE revisions SET note = ?, auto = 0 WHERE projectid = ? AND pageid = ? AND id = ?';
    return this.database.run(sql, note, project.id, pageid, id) > 0;
  }

  delete(project: ProjectRecord, { id, pageid }: Named): void {
    this.database.run('DELETE FROM revisions WHERE projectid = ? AND pageid = ? AND id = ?', project.id, pageid, id);
  }
}

export const revisionTables: Tables = {
  revisions: `
    CREATE TABLE revisions (
      projectid TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
      pageid TEXT NOT NULL,
      id TEXT NOT NULL,
      note TEXT NOT NULL,
      -- The history of a page outlives the account of who wrote it.
      creator TEXT COLLATE NOCASE REFERENCES users (username) ON UPDATE CASCADE ON DELETE SET NULL,
      auto INTEGER NOT NULL,
      createDate INTEGER NOT NULL,
      data TEXT NOT NULL,
      PRIMARY KEY (projectid, pageid, id)
    );
    CREATE TRIGGER revisionsOfDeletedPage AFTER DELETE ON pages BEGIN
      DELETE FROM revisions WHERE projectid = old.projectid AND pageid = old.eid;
    END;`,
  'long revisions are compressed': `ALTER TABLE revisions ADD compressedData TEXT NOT NULL DEFAULT '';`,
};
