/*
 * Keeps the generated code files of each project, together with the tree that orders them, in two
 * tables. Code is made by a function that the caller hands to write, which marks the file as under
 * way in memory, waits for the result and stores it. Changes made here, apart from copy, end in a
 * message to the project's room that carries no content, so listeners have to ask again. Orders
 * are guarded by a version number: a save counts only when it was made for the version now stored.
 */
import type { CodeFileRecord, CodeFilesRecord } from '#contract/records/CodeFileRecord.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { Tables } from '../../store/Database.ts';

type Project = Pick<ProjectRecord, 'id' | 'company'>;

export const codeTables: Tables = {
  codeFiles: `
    CREATE TABLE codeFiles (
      projectid TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
      id TEXT NOT NULL,
      name TEXT NOT NULL,
      revid TEXT NOT NULL,
      createDate INTEGER NOT NULL,
      updateDate INTEGER NOT NULL,
      creator TEXT COLLATE NOCASE REFERENCES users (username) ON UPDATE CASCADE ON DELETE SET NULL,
      importtype TEXT NOT NULL,
      pageid TEXT,
      metadata TEXT NOT NULL,
      code TEXT NOT NULL DEFAULT '',
      PRIMARY KEY (projectid, id)
    );
    CREATE TABLE codeOrders (
      projectid TEXT PRIMARY KEY REFERENCES projects (id) ON DELETE CASCADE,
      tree TEXT NOT NULL,
      convertType TEXT,
      version INTEGER NOT NULL
    );`,
};

const gone = 'This code file was deleted.';

/** The generated code of all projects. Everybody in a room hears when that of its project has changed. */
export class CodeFiles {
  /** The ids of the files that are being written, by their projects. */
  private readonly underWay = new Map<string, Set<string>>();

  constructor(private readonly service: Service) {}

  /**
   * Newest first, with the rowid settling equal times. The code itself is not loaded, only whether
   * there is any; SQLite gives that as 0 or 1, hence the Boolean. A creator whose account is gone
   * is null in the row and becomes an empty string.
   */
  list({ id, company: clientid }: Project): CodeFileRecord[] {
    // What the code is written from can be megabytes, and only the writing needs it.
    const sql = `SELECT id, name, revid, createDate, updateDate, creator, importtype, pageid,
        json_remove(metadata, '$.pagexml', '$.compxml', '$.outline') AS metadata, code != '' AS generated
      FROM codeFiles WHERE projectid = ? ORDER BY createDate DESC, rowid DESC`;
    return this.service.database.all<CodeFileRecord>(sql, id).map((row) => ({
      ...row,
      clientid,
      projectid: id,
      generated: Boolean(row.generated),
      creator: row.creator ?? '',
      createDate: new Date(row.createDate),
      updateDate: new Date(row.updateDate),
    }));
  }

  order({ id: projectid, company: clientid }: Project): CodeFilesRecord {
    const row = this.service.database.get<CodeFilesRecord>('SELECT * FROM codeOrders WHERE projectid = ?', projectid);
    // Version 0 stands for a project with no stored order, and saveOrder takes it as the sign to
    // insert. A stored row overrides these defaults.
    return { tree: '[]', convertType: null, version: 0, ...row, projectid, clientid };
  }

  /** False when it was made for another order than the present one. */
  saveOrder({ id }: Project, tree: string, convertType: string | null, version: number): boolean {
    const { database } = this.service;
    // If two windows both loaded version 3, the first save makes it 4 and the second finds no row
    // with 3, so it changes nothing and gets false. A null convertType keeps the stored one.
    const sql = `UPDATE codeOrders SET tree = $tree, convertType = coalesce($convertType, convertType), version = version + 1
      WHERE projectid = $id AND version = $version`;
    // With version 0 the first save creates the row as version 1; a second one that also started
    // from 0 meets the conflict and is not kept.
    const isKept =
      version > 0
        ? database.run(sql, { id, tree, convertType, version })
        : database.run('INSERT INTO codeOrders VALUES (?, ?, ?, 1) ON CONFLICT DO NOTHING', id, tree, convertType);
    if (isKept) this.tell(id);
    return Boolean(isKept);
  }

  /** A file that is there already stays: the call may come twice. */
  create(
    { id: projectid }: Project,
    file: Pick<CodeFileRecord, 'id' | 'name' | 'importtype' | 'pageid' | 'metadata'>,
    creator: string,
  ): void {
    // On a repeat nothing of the existing row changes, not even its name or revid.
    this.service.database.run(
      `INSERT INTO codeFiles (projectid, id, name, revid, createDate, updateDate, creator, importtype, pageid, metadata)
        VALUES ($projectid, $id, $name, $revid, $now, $now, $creator, $importtype, $pageid, $metadata) ON CONFLICT DO NOTHING`,
      { ...file, projectid, creator, revid: crypto.randomUUID(), now: Date.now() },
    );
    this.tell(projectid);
  }

  /**
   * A copy, so that callers cannot alter the marks.
   */
  writing(projectId: string): string[] {
    return [...(this.underWay.get(projectId) ?? [])];
  }

  read(projectId: string, id: string): { code: string; metadata: string } {
    const row = this.service.database.get<{ code: string; metadata: string }>(
      'SELECT code, metadata FROM codeFiles WHERE projectid = ? AND id = ?',
      projectId,
      id,
    );
    if (!row) throw new Refusal(gone);
    return row;
  }

  /** Everybody sees that `work` is making the code of this file, and nobody else can have it written meanwhile. */
  async write(projectId: string, id: string, work: (metadata: string) => Promise<string>): Promise<void> {
    // Reading first refuses a deleted file before any mark is set.
    const { metadata } = this.read(projectId, id);
    const writing = this.underWay.get(projectId) ?? new Set();
    if (writing.has(id)) throw new Refusal('Somebody is having this file written already.');
    // Nothing is awaited between the check and this line, so two calls in this process cannot both
    // get through. The set enters the map only here, so a refused call leaves nothing behind.
    this.underWay.set(projectId, writing.add(id));
    this.tell(projectId);
    try {
      const sql = 'UPDATE codeFiles SET code = ?, revid = ?, updateDate = ? WHERE projectid = ? AND id = ?';
      // Arguments are evaluated in order, so the new revid and the time are taken after the work
      // is done. If the file was deleted meanwhile, no row matches and the finished code is
      // dropped.
      const isKept = this.service.database.run(sql, await work(metadata), crypto.randomUUID(), Date.now(), projectId, id);
      if (!isKept) throw new Refusal(gone);
    } finally {
      // Runs when the work fails too, otherwise the file would stay locked until a restart. The
      // room is told after the mark is gone, so whoever asks again sees the file free.
      writing.delete(id);
      if (writing.size === 0) this.underWay.delete(projectId);
      this.tell(projectId);
    }
  }

  rename(projectId: string, id: string, name: string): void {
    const sql = 'UPDATE codeFiles SET name = ? WHERE projectid = ? AND id = ?';
    // No changed row means no such file. The revid and updateDate stay, as they follow the code
    // and not the name.
    if (!this.service.database.run(sql, name, projectId, id)) throw new Refusal(gone);
    this.tell(projectId);
  }

  /** One that is gone already is no problem. What lay under it stays, and stands at the top. */
  delete(projectId: string, id: string): void {
    // The stored tree is not touched and may still name the id. A write under way for this file
    // ends with a refusal.
    this.service.database.run('DELETE FROM codeFiles WHERE projectid = ? AND id = ?', projectId, id);
    this.tell(projectId);
  }

  copy(from: string, to: string): void {
    const { database } = this.service;
    database.copyRows('codeFiles', from, to);
    // The copy's order starts at version 1, whatever the source had reached. The target must have
    // no order yet, since a second row for it would break the primary key; a source without one
    // adds none.
    database.run('INSERT INTO codeOrders SELECT ?, tree, convertType, 1 FROM codeOrders WHERE projectid = ?', to, from);
  }

  private tell(projectId: string): void {
    this.service.rooms.tell(projectId, { cmd: 'codefiles' });
  }
}
