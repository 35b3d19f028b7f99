/*
 * Keeps the versions of design files in two tables, and looks up and deletes their pictures in the
 * project's folder. One version is the master, and its picture serves as the project's thumbnail,
 * so each method that writes ends with `noteChange`, which sets that thumbnail anew. `#row` and
 * `version` refuse what does not exist or belongs to another project, and the writing methods lean
 * on them for that check.
 */
import type { DesignFileRecord, VersionRecord } from '#contract/records/DesignFileRecord.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { Tables } from '../../store/Database.ts';
import { projectFolder } from '../../store/Files.ts';
import { Markers } from './Markers.ts';

/**
 * A version as it is stored. `read` works out the fields left out here.
 */
type VersionRow = Omit<VersionRecord, 'previewURL' | 'thumbnailURL' | 'hasComments' | 'comments'>;

/** The paths of a version and its small picture in the folder of their item. */
export const versionPath = (id: string): string => `designs/${id}`;
export const thumbnailPath = (id: string): string => `designs/${id}.small`;

/** Design files with their versions. The card of each shows its master version. */
export class DesignFiles {
  constructor(private readonly service: Service) {}

  read(project: ProjectRecord, withComments: boolean): DesignFileRecord {
    const { id, title, creator, company: clientid, spaceId: spaceid, createDate } = project;
    // Without comments every version says `hasComments: false`, which then does not mean that
    // there are none.
    const markers = withComments ? this.service.use(Markers).list(project) : [];
    const folder = `${this.service.url}files/${projectFolder(project)}/`;
    const versions = this.#versions(project).map((row, index) => {
      const comments = markers.filter(({ designfileversionid }) => designfileversionid === row.id);
      const picture = this.#pictureOf(project, row);
      // A missing small picture leaves the address empty, instead of giving that of the bare
      // folder.
      const addresses = { previewURL: folder + versionPath(row.id), thumbnailURL: picture && folder + picture };
      // The place is counted anew, since deleting leaves gaps: stored places 1 and 3 are shown as
      // 1 and 2.
      return { ...row, ...addresses, sort: index + 1, comments, hasComments: comments.length > 0 };
    });
    return { id, title, creator, clientid, spaceid, createDate, ...this.#row(project), versions };
  }

  /**
   * Searches only the versions of this project, so an id from another one is refused. Statements
   * that name a version by its id alone depend on this.
   */
  version(project: ProjectRecord, id: string): VersionRow {
    const version = this.#versions(project).find((each) => each.id === id);
    if (!version) throw new Refusal('This version is gone.');
    return version;
  }

  /** The first version begins the design file, as its master. */
  addVersion(project: ProjectRecord, version: Pick<VersionRow, 'id' | 'filetype' | 'width' | 'height'>): void {
    const { database } = this.service;
    const values = { ...version, projectid: project.id };
    // The first version makes the row, with `versionsMade` at its default of 1. A later one raises
    // the count and leaves the master as it is. This has to run first, as the next statement reads
    // the count and its row refers to this one.
    database.run(
      `INSERT INTO designFiles (projectid, masterfileid) VALUES ($projectid, $id)
       ON CONFLICT DO UPDATE SET versionsMade = versionsMade + 1`,
      values,
    );
    // Numbers come from the count of versions ever made, not from the rows left: after three
    // versions, one of them deleted, the next is `Version 4`. As no stored place exceeds that
    // count, a new version also sorts last.
    database.run(
      `INSERT INTO designVersions (id, projectid, version, sort, filetype, width, height)
       SELECT $id, projectid, 'Version ' || versionsMade, versionsMade, $filetype, $width, $height FROM designFiles WHERE projectid = $projectid`,
      values,
    );
    // Looks for the small picture among the stored files, so a master's thumbnail is found only if
    // it was saved before this call.
    this.noteChange(project);
  }

  set(project: ProjectRecord, column: 'status' | 'options' | 'masterfileid', value: string): 'success' {
    // Called for its refusal: without a row, the update would change nothing and raise no error.
    this.#row(project);
    // A column name cannot be a bound parameter, so it goes into the text. Its type admits only
    // the three names.
    this.service.database.run(`UPDATE designFiles SET ${column} = ? WHERE projectid = ?`, value, project.id);
    return this.noteChange(project);
  }

  setOfVersion(project: ProjectRecord, id: string, column: 'version' | 'notes', value: string): 'success' {
    this.service.database.run(`UPDATE designVersions SET ${column} = ? WHERE id = ?`, value, this.version(project, id).id);
    return this.noteChange(project);
  }

  sort(project: ProjectRecord, ids: string[]): 'success' {
    const { database } = this.service;
    const known = this.#versions(project).map(({ id }) => id);
    // Unknown ids are dropped, repeated ones keep their first place, and versions not named follow
    // in their old order. With a, b and c stored, a request for c, x, c gives c, a, b.
    const order = [...new Set([...ids.filter((id) => known.includes(id)), ...known])];
    // All places change together, so a failure midway leaves the old order whole.
    database.transaction(() => {
      for (const [index, id] of order.entries()) database.run('UPDATE designVersions SET sort = ? WHERE id = ?', index + 1, id);
    });
    return this.noteChange(project);
  }

  deleteVersion(project: ProjectRecord, id: string): 'success' {
    const { database, files } = this.service;
    // As the master stays, a design file keeps at least one version, and `noteChange` below still
    // finds the master.
    if (this.version(project, id).id === this.#row(project).masterfileid) throw new Refusal('The master version cannot be deleted.');
    const markers = this.service.use(Markers);
    for (const marker of markers.list(project)) if (marker.designfileversionid === id) markers.delete(project, marker.id);
    database.run('DELETE FROM designVersions WHERE id = ?', id);
    for (const path of [versionPath(id), thumbnailPath(id)]) files.delete(`${projectFolder(project)}/${path}`);
    return this.noteChange(project);
  }

  /**
   * Returns `success` so that the writing methods can hand it on as their own answer. It throws if
   * the master is not among the versions.
   */
  noteChange(project: ProjectRecord): 'success' {
    const master = this.version(project, this.#row(project).masterfileid);
    this.service.projects.setThumbnail(project, this.#pictureOf(project, master));
    return 'success';
  }

  /** A vector picture is its own thumbnail. */
  #pictureOf(project: ProjectRecord, { id, filetype }: VersionRow): string {
    if (filetype === 'image/svg+xml') return versionPath(id);
    // Empty when no small picture is stored, which `setThumbnail` gets as it is.
    return this.service.files.find(`${projectFolder(project)}/${thumbnailPath(id)}`) ? thumbnailPath(id) : '';
  }

  #versions({ id }: ProjectRecord): VersionRow[] {
    // A design file has no id of its own: it goes by that of its project.
    const sql = `SELECT id, projectid AS designfileid, version, notes, sort, filetype, width, height
      FROM designVersions WHERE projectid = ? ORDER BY sort`;
    return this.service.database.all(sql, id);
  }

  #row({ id }: ProjectRecord) {
    const sql = 'SELECT status, options, masterfileid FROM designFiles WHERE projectid = ?';
    const row = this.service.database.get<Pick<DesignFileRecord, 'status' | 'options' | 'masterfileid'>>(sql, id);
    if (!row) throw new Refusal('This is no design file.');
    return row;
  }
}

/**
 * Deleting a project takes its design file along, and that its versions; this concerns rows, not
 * stored pictures. `masterfileid` has no reference to the versions, because `addVersion` writes
 * the design file before its first version exists.
 */
export const designFileTables: Tables = {
  designFiles: `
    CREATE TABLE designFiles (
      projectid TEXT PRIMARY KEY REFERENCES projects (id) ON DELETE CASCADE,
      status TEXT NOT NULL DEFAULT '',
      options TEXT NOT NULL DEFAULT '',
      masterfileid TEXT NOT NULL,
      versionsMade INTEGER NOT NULL DEFAULT 1
    );
    CREATE TABLE designVersions (
      id TEXT PRIMARY KEY,
      projectid TEXT NOT NULL REFERENCES designFiles (projectid) ON DELETE CASCADE,
      version TEXT NOT NULL,
      notes TEXT NOT NULL DEFAULT '',
      sort INTEGER NOT NULL,
      filetype TEXT NOT NULL,
      width INTEGER NOT NULL,
      height INTEGER NOT NULL
    );
    CREATE INDEX versionsOfFile ON designVersions (projectid);`,
};
