/*
 * Keeps the comment threads of design files in two tables, one row for a marker and one for each
 * of its messages. Reading joins the two and folds the flat rows back into threads; writing
 * touches single rows by id. Which message is the parent is not stored: it is the first by rowid,
 * so the order of insertion carries meaning. The picture that may belong to a marker lies among
 * the service's files, outside the tables. None of the methods checks who is asking, so a caller
 * settles that first.
 */
import type { MarkerRecord, MessageRecord } from '#contract/records/DesignFileRecord.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';
import { authorColumn, type Tables, userColumn } from '../../store/Database.ts';
import { projectFolder } from '../../store/Files.ts';

/**
 * A row as the join returns it: the date is still a number, the version and the position are
 * repeated on every message of a marker, and "isparent" is absent because it is worked out later.
 */
type MessageRow = Omit<MessageRecord, 'createDate' | 'isparent'> & { createDate: number; designfileversionid: string; marker: string };
type Written = Pick<MessageRecord, 'id' | 'message'>;

export const framePath = (project: ProjectRecord, markerId: string): string => `${projectFolder(project)}/feedback/${markerId}`;

/** The threads of comments on the versions of design files. A marker is there for as long as it has a message. */
export class Markers {
  constructor(private readonly service: Service) {}

  /** The oldest first. */
  list(project: ProjectRecord): MarkerRecord[] {
    // The inner join leaves out a marker without messages. The left join keeps a message whose
    // author has no account any more: the joined name is then null, and the stored "creatorName"
    // takes its place.
    const rows = this.service.database.all<MessageRow>(
      `SELECT designMessages.id, markerid, coalesce(creator, '') AS creator,
         coalesce(trim(firstName || ' ' || lastName), creatorName) AS creatorName, message, designMessages.createDate,
         versionid AS designfileversionid, marker
       FROM designMarkers JOIN designMessages ON markerid = designMarkers.id LEFT JOIN users ON username = creator
       WHERE projectid = ? ORDER BY designMessages.rowid`,
      project.id,
    );
    // A Map keeps the order of insertion, so messages A1, B1, A2 give the thread A with A1 and A2,
    // then B with B1.
    const markers = new Map<string, MarkerRecord>();
    for (const { designfileversionid, marker, ...row } of rows) {
      const [id, createDate] = [row.markerid, new Date(row.createDate)];
      const thread = markers.get(id) ?? {
        id,
        designfileid: project.id,
        designfileversionid,
        marker,
        createDate,
        frameURL: this.#frameOf(project, id),
        messages: [],
      };
      // Only the first message meets an empty list, and so becomes the parent. The date of the
      // thread comes from the same row.
      thread.messages.push({ ...row, createDate, isparent: thread.messages.length === 0 });
      markers.set(id, thread);
    }
    return [...markers.values()];
  }

  /**
   * Searches the threads of this project alone, so the id of another project's marker is refused
   * just like a deleted one.
   */
  get(project: ProjectRecord, id: string): MarkerRecord {
    const marker = this.list(project).find((each) => each.id === id);
    if (!marker) throw new Refusal('This comment is gone.');
    return marker;
  }

  /**
   * Marker and first message go in together, since a marker without a message would not be listed.
   * The message follows only if "run" reports a new row, so saving the same marker id again adds
   * nothing.
   */
  add(project: ProjectRecord, user: UserRow, marker: Pick<MarkerRecord, 'id' | 'designfileversionid' | 'marker'>, first: Written): void {
    const { database } = this.service;
    const sql = 'INSERT INTO designMarkers (id, projectid, versionid, marker) VALUES (?, ?, ?, ?) ON CONFLICT DO NOTHING';
    database.transaction(() => {
      if (database.run(sql, marker.id, project.id, marker.designfileversionid, marker.marker)) this.reply(marker.id, user, first);
    });
  }

  /**
   * The author's name is copied into the row, to be there when the account is not. A message sent
   * twice under one id is kept once.
   */
  reply(markerId: string, { username, firstName, lastName }: UserRow, { id, message }: Written): void {
    this.service.database.run(
      `INSERT INTO designMessages (id, markerid, creator, creatorName, message, createDate) VALUES (?, ?, ?, ?, ?, ?) ON CONFLICT DO NOTHING`,
      id,
      markerId,
      username,
      `${firstName} ${lastName}`.trim(),
      message,
      Date.now(),
    );
  }

  move(id: string, marker: string): void {
    this.service.database.run('UPDATE designMarkers SET marker = ? WHERE id = ?', marker, id);
  }

  rewrite({ id, message }: Written): void {
    this.service.database.run('UPDATE designMessages SET message = ? WHERE id = ?', message, id);
  }

  /**
   * Without its parent a thread would make the next reply the parent at the next reading, so the
   * whole marker goes instead. Deleting a reply leaves at least the parent.
   */
  deleteMessage(project: ProjectRecord, { id, markerid, isparent }: MessageRecord): void {
    if (isparent) this.delete(project, markerid);
    else this.service.database.run('DELETE FROM designMessages WHERE id = ?', id);
  }

  /**
   * The messages go by the cascade of their foreign key, but the frame is a file and has to be
   * deleted by itself.
   */
  delete(project: ProjectRecord, id: string): void {
    this.service.database.run('DELETE FROM designMarkers WHERE id = ?', id);
    this.service.files.delete(framePath(project, id));
  }

  /**
   * The date in the query gives a replaced frame a new address, so that a browser does not show
   * the old one from its cache. A marker without a frame gets an empty address.
   */
  #frameOf(project: ProjectRecord, id: string): string {
    const path = framePath(project, id);
    const frame = this.service.files.find(path);
    return frame ? `${this.service.url}files/${path}?${frame.updateDate}` : '';
  }
}

/**
 * The second entry rebuilds the table that the first creates, so their order matters. It copies by
 * rowid to keep each parent first, and makes the index again because dropping a table drops its
 * indexes.
 */
export const markerTables: Tables = {
  designMarkers: `
    CREATE TABLE designMarkers (
      id TEXT PRIMARY KEY,
      projectid TEXT NOT NULL,
      versionid TEXT NOT NULL REFERENCES designVersions (id) ON DELETE CASCADE,
      marker TEXT NOT NULL
    );
    CREATE INDEX markersOfFile ON designMarkers (projectid);
    CREATE INDEX markersOfVersion ON designMarkers (versionid);
    CREATE TABLE designMessages (
      id TEXT PRIMARY KEY,
      markerid TEXT NOT NULL REFERENCES designMarkers (id) ON DELETE CASCADE,
      creator ${userColumn},
      message TEXT NOT NULL,
      createDate INTEGER NOT NULL
    );
    CREATE INDEX messagesOfMarker ON designMessages (markerid);`,
  'comments on files stay without their author': `
    CREATE TABLE keptMessages (
      id TEXT PRIMARY KEY,
      markerid TEXT NOT NULL REFERENCES designMarkers (id) ON DELETE CASCADE,
      creator ${authorColumn},
      creatorName TEXT NOT NULL,
      message TEXT NOT NULL,
      createDate INTEGER NOT NULL
    );
    INSERT INTO keptMessages
      SELECT id, markerid, creator, trim(firstName || ' ' || lastName), message, designMessages.createDate
      FROM designMessages JOIN users ON username = creator ORDER BY designMessages.rowid;
    DROP TABLE designMessages;
    ALTER TABLE keptMessages RENAME TO designMessages;
    CREATE INDEX messagesOfMarker ON designMessages (markerid);`,
};
