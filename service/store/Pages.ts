import { cutText } from '#contract/cut-text.ts';
import type { NewPage } from '#contract/managers/QZ_ProjectManager.ts';
import type { PageRecord } from '#contract/records/PageRecord.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import type { Database, Tables } from './Database.ts';

/** In bytes: a longer text is packed. */
export const longestPlain = 2 ** 25;

/** In bytes: what a list of pages holds of their texts. */
const mostListed = longestPlain;

/** A very long text: it is stored as windows send and take it. The thread that answers everybody unpacks it only to look for a word at once. */
export interface PackedText {
  readonly compressedData: string;
  /** In bytes, unpacked. */
  readonly size: number;
}

/** SQL for the size of a text, in bytes. */
const textSize = 'coalesce(size, octet_length(data))';

/** As much of a name as is stored: a search of each member goes through the names of all their pages. */
const storedName = (name: string) => cutText(name, 2000);

/** The saved pages of projects that `Caller.project` has allowed. */
export class Pages {
  constructor(readonly database: Database) {}

  /** Of a very long page `data` is empty, and `compressedData` holds its text. */
  find(project: ProjectRecord, eid: string): PageRecord | null {
    return this.#list(project, 'eid = ? AND deleteDate IS NULL', eid)[0] ?? null;
  }

  findWithoutText(project: ProjectRecord, eid: string): PageRecord | null {
    return this.#listWithoutText(project, 'eid = ? AND deleteDate IS NULL', [], eid)[0] ?? null;
  }

  list(project: ProjectRecord): PageRecord[] {
    return this.#list(project, 'deleteDate IS NULL');
  }

  /** Without their texts: windows fetch these once they show the pages. */
  listOrphaned(project: ProjectRecord, knownIds: string[]): PageRecord[] {
    return this.#listWithoutText(project, 'deleteDate IS NULL', knownIds);
  }

  /** Where they are very long, only the newest come with their texts, which have so many bytes together; never one that is packed. */
  listDeleted(project: ProjectRecord, most = mostListed): PageRecord[] {
    const sql = `SELECT eid, ${textSize} AS size, compressedData <> '' AS isPacked FROM pages
      WHERE projectid = ? AND deleteDate IS NOT NULL ORDER BY deleteDate DESC`;
    let size = 0;
    const newest: string[] = [];
    for (const row of this.database.all<{ eid: string; size: number; isPacked: number }>(sql, project.id)) {
      size += row.size;
      if (size <= most && !row.isPacked) newest.push(row.eid);
    }
    const others = this.#listWithoutText(project, 'deleteDate IS NOT NULL', newest);
    return [
      ...this.#list(project, 'eid IN (SELECT value FROM json_each(?))', JSON.stringify(newest)),
      ...others.map((page) => ({ ...page, isWithoutText: true })),
    ];
  }

  /** In bytes: the text of a page, or of all pages with those in the trash. */
  sizeOf({ id }: ProjectRecord, eid: string | null = null): number {
    const sql = `SELECT coalesce(sum(${textSize}), 0) AS size FROM pages WHERE projectid = ? AND eid = coalesce(?, eid)`;
    return this.database.get<{ size: number }>(sql, id, eid)?.size ?? 0;
  }

  /** In bytes: what of the text is not packed. */
  sizeOfPlain({ id }: ProjectRecord, eid: string): number {
    const sql = 'SELECT octet_length(data) AS size FROM pages WHERE projectid = ? AND eid = ?';
    return this.database.get<{ size: number }>(sql, id, eid)?.size ?? 0;
  }

  /** In bytes: the texts of all pages but those in the trash. */
  sizeOfShown({ id }: ProjectRecord): number {
    const sql = `SELECT coalesce(sum(${textSize}), 0) AS size FROM pages WHERE projectid = ? AND deleteDate IS NULL`;
    return this.database.get<{ size: number }>(sql, id)?.size ?? 0;
  }

  /** A page that comes back from the trash by undo is saved like any other. `packed` takes the place of its text. */
  save(project: ProjectRecord, { eid, name, data }: NewPage, username: string | null = null, packed?: PackedText): Date {
    const now = Date.now();
    this.database.transaction(() => {
      this.database.run(
        `INSERT INTO pages (projectid, eid, name, data, compressedData, size, updateDate, updatedBy) VALUES (?, ?, ?, ?, ?, ?, ?, ?)
         ON CONFLICT DO UPDATE SET name = excluded.name, data = excluded.data, compressedData = excluded.compressedData, size = excluded.size, updateDate = excluded.updateDate,
           updatedBy = excluded.updatedBy, deletedBy = NULL, deleteDate = NULL`,
        project.id,
        eid,
        storedName(name),
        packed ? '' : data,
        packed?.compressedData ?? '',
        packed?.size ?? null,
        now,
        username,
      );
      this.database.run('UPDATE projects SET updateDate = ? WHERE id = ?', now, project.id);
    });
    return new Date(now);
  }

  /** Keeps the text that was stored at that time as it is packed, unless there is a newer one. */
  pack({ id }: ProjectRecord, eid: string, { compressedData, size, updateDate }: PackedText & { updateDate: number }): void {
    const sql =
      "UPDATE pages SET data = '', compressedData = ?, size = ? WHERE projectid = ? AND eid = ? AND updateDate = ? AND data <> ''";
    this.database.run(sql, compressedData, size, id, eid, updateDate);
  }

  /** `names` are by the ids of the pages. */
  rename({ id }: ProjectRecord, names: Record<string, string>): void {
    const stored = Object.fromEntries(Object.entries(names).map(([eid, name]) => [eid, storedName(name)]));
    const sql = 'UPDATE pages SET name = value FROM json_each(?) WHERE projectid = ? AND eid = key AND name <> value';
    this.database.run(sql, JSON.stringify(stored), id);
  }

  /** When it was saved last, without reading the whole of it. */
  dateOf(project: ProjectRecord, eid: string): Date | null {
    const sql = 'SELECT updateDate FROM pages WHERE projectid = ? AND eid = ? AND deleteDate IS NULL';
    const row = this.database.get<{ updateDate: number }>(sql, project.id, eid);
    return row ? new Date(row.updateDate) : null;
  }

  /** The user who has saved the page; nothing when that is not known. */
  writerOf(project: ProjectRecord, eid: string): string | undefined {
    const sql = 'SELECT updatedBy FROM pages WHERE projectid = ? AND eid = ?';
    return this.database.get<{ updatedBy: string | null }>(sql, project.id, eid)?.updatedBy ?? undefined;
  }

  copy(from: ProjectRecord, to: ProjectRecord): void {
    this.database.run(
      `INSERT INTO pages (projectid, eid, name, updateDate, pictureDate, data, compressedData, size)
       SELECT ?, eid, name, updateDate, pictureDate, data, compressedData, size FROM pages WHERE projectid = ? AND deleteDate IS NULL ORDER BY rowid`,
      to.id,
      from.id,
    );
  }

  delete(project: ProjectRecord, eid: string, username: string, name?: string): void {
    this.database.run(
      `INSERT INTO pages (projectid, eid, name, data, updateDate, deletedBy, deleteDate) VALUES ($id, $eid, coalesce($name, ''), '', $now, $username, $now)
       ON CONFLICT DO UPDATE SET name = coalesce($name, name), deletedBy = $username, deleteDate = $now`,
      { id: project.id, eid, name: name === undefined ? null : storedName(name), username, now: Date.now() },
    );
  }

  restore(project: ProjectRecord, eid: string): void {
    this.database.run('UPDATE pages SET deletedBy = NULL, deleteDate = NULL WHERE projectid = ? AND eid = ?', project.id, eid);
  }

  /** Only what is in the trash can go for good. Answers what has gone. */
  deleteForever(project: ProjectRecord, eids: string[]): string[] {
    const rows = this.database.all<{ eid: string }>(
      'DELETE FROM pages WHERE projectid = ? AND deleteDate IS NOT NULL AND eid IN (SELECT value FROM json_each(?)) RETURNING eid',
      project.id,
      JSON.stringify(eids),
    );
    return rows.map(({ eid }) => eid);
  }

  /** The pages that were saved since their last picture. */
  listOutdatedPictures({ id }: ProjectRecord): string[] {
    const sql = 'SELECT eid FROM pages WHERE projectid = ? AND deleteDate IS NULL AND pictureDate < updateDate ORDER BY rowid';
    return this.database.all<{ eid: string }>(sql, id).map(({ eid }) => eid);
  }

  /** The picture itself is a file. */
  notePicture(project: ProjectRecord, eid: string): void {
    this.database.run('UPDATE pages SET pictureDate = ? WHERE projectid = ? AND eid = ?', Date.now(), project.id, eid);
  }

  /** All but those with the given ids. */
  #listWithoutText(project: ProjectRecord, condition: string, ids: string[], ...values: unknown[]): PageRecord[] {
    const sql = `SELECT eid, name, '' AS data, updateDate, deletedBy, deleteDate FROM pages
      WHERE projectid = ? AND ${condition} AND eid NOT IN (SELECT value FROM json_each(?)) ORDER BY rowid`;
    return this.database.all<PageRow>(sql, project.id, ...values, JSON.stringify(ids)).map((row) => recordOf(project, row));
  }

  #list(project: ProjectRecord, condition: string, ...values: unknown[]): PageRecord[] {
    const rows = this.database.all<PageRow>(
      `SELECT eid, name, data, nullif(compressedData, '') AS compressedData, updateDate, deletedBy, deleteDate FROM pages WHERE projectid = ? AND ${condition} ORDER BY rowid`,
      project.id,
      ...values,
    );
    return rows.map((row) => recordOf(project, row));
  }
}

const recordOf = ({ id, company }: ProjectRecord, { compressedData, ...row }: PageRow): PageRecord => ({
  ...row,
  ...(compressedData && { compressedData }),
  projectid: id,
  clientid: company,
  updateDate: new Date(row.updateDate),
  deleteDate: row.deleteDate === null ? null : new Date(row.deleteDate),
});

type PageRow = Pick<PageRecord, 'eid' | 'name' | 'data' | 'deletedBy'> & {
  compressedData?: string | null;
  updateDate: number;
  deleteDate: number | null;
};

export const pageTables: Tables = {
  pages: `
    CREATE TABLE pages (
      projectid TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
      eid TEXT NOT NULL,
      name TEXT NOT NULL,
      updateDate INTEGER NOT NULL,
      pictureDate INTEGER,
      deletedBy TEXT,
      deleteDate INTEGER,
      data TEXT NOT NULL,
      PRIMARY KEY (projectid, eid)
    );`,
  'pages know who has saved them': `
    ALTER TABLE pages ADD updatedBy TEXT COLLATE NOCASE REFERENCES users (username) ON UPDATE CASCADE ON DELETE SET NULL;`,
  'very long pages are compressed': `
    ALTER TABLE pages ADD compressedData TEXT NOT NULL DEFAULT '';
    -- In bytes, of a text that is compressed.
    ALTER TABLE pages ADD size INTEGER;`,
};
