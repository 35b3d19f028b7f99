/*
 * Stores the comments of a project in one table and reads them back as threads. Reading goes
 * through `select`, which joins each comment to the first of its thread, apart from the counts and
 * the design, which have queries of their own. A reply points at the first comment and never at
 * another reply; `add` sees to that, and `resolve`, `thread` and `delete` depend on it. After a
 * change is written, visitors are told of it.
 */
import type { FeedbackFilter, NewFeedback } from '#contract/managers/QZ_FeedbackManager.ts';
import type { FeedbackRecord } from '#contract/records/FeedbackRecord.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';
import type { Tables } from '../../store/Database.ts';
import { projectFolder } from '../../store/Files.ts';

/**
 * The table keeps the date in milliseconds and `resolved` as 0 or 1; `select` turns both into what
 * the record promises.
 */
type Row = Omit<FeedbackRecord, 'createDate' | 'resolved'> & { createDate: number; resolved: number };

/** Threads are one level deep, and resolved as a whole. */
export class Comments {
  constructor(private readonly service: Service) {}

  ofPage({ id: project }: ProjectRecord, page: string): FeedbackRecord[] {
    return this.select(`AND own.pageid = $page ${order}`, { project, page });
  }

  /** A part of the list of comments, without those of pages in the trash. */
  slice({ id: project }: ProjectRecord, filter: FeedbackFilter, start: number, length: number): FeedbackRecord[] {
    // The inner comparison gives 1 for 'resolved' and 0 for 'unresolved', which is then compared
    // with the state of the thread's first comment. A reply is therefore listed by the state of
    // its thread, not by its own column.
    return this.select(
      `AND ($filter = 'all' OR first.resolved = ($filter = 'resolved'))
       AND own.pageid NOT IN (SELECT eid FROM pages WHERE projectid = $project AND deleteDate IS NOT NULL)
       ${order} LIMIT $length OFFSET $start`,
      { project, filter, start, length },
    );
  }

  /** Without those of pages in the trash. */
  countShown({ id }: ProjectRecord): number {
    const sql = `SELECT count(*) AS count FROM comments WHERE projectid = $id
      AND pageid NOT IN (SELECT eid FROM pages WHERE projectid = $id AND deleteDate IS NOT NULL)`;
    return this.service.database.get<{ count: number }>(sql, { id })?.count ?? 0;
  }

  /**
   * Counts comments of pages in the trash too, unlike `countShown`. A page without comments has no
   * entry instead of a 0.
   */
  count({ id }: ProjectRecord): Record<string, number> {
    const sql = 'SELECT pageid, count(*) AS count FROM comments WHERE projectid = ? GROUP BY pageid';
    return Object.fromEntries(
      this.service.database.all<{ pageid: string; count: number }>(sql, id).map(({ pageid, count }) => [pageid, count]),
    );
  }

  find({ id: project }: ProjectRecord, id: string): FeedbackRecord | undefined {
    return this.select('AND own.id = $id', { project, id })[0];
  }

  get(project: ProjectRecord, id: string): FeedbackRecord {
    const comment = this.find(project, id);
    if (!comment) throw new Refusal('This comment has been deleted.');
    return comment;
  }

  /**
   * Takes the id of the first comment. The id of a reply finds nothing, so callers pass `reply ??
   * id`.
   */
  thread(project: ProjectRecord, id: string): FeedbackRecord[] {
    return this.select('AND first.id = $id ORDER BY own.rowid', { project: project.id, id });
  }

  add(
    project: ProjectRecord,
    user: Pick<UserRow, 'firstName' | 'lastName'> & { username: string | null },
    given: NewFeedback,
    design: string | null,
  ): FeedbackRecord {
    const { id, message, pos = null, arrow = null, attached = null } = given;
    const answered = given.reply ? this.get(project, given.reply) : undefined;
    // A reply to a reply is hung on the first comment: if 'deeper' answers 'answer', which answers
    // 'old', it is stored with `reply` 'old'. It also takes its page from the comment it answers
    // and has no position of its own.
    const place = answered
      ? { pageid: answered.pageid, reply: answered.reply ?? answered.id, pos: null }
      : { pageid: given.pageid, reply: null, pos };
    const author = { creator: user.username, creatorName: `${user.firstName} ${user.lastName}`.trim() };
    // The values follow the order of `columns`, so a column added there needs its place here as
    // well. The last one, 0, is `resolved`.
    this.service.database.run(
      `INSERT INTO comments (projectid, ${columns})
       VALUES ($projectid, $id, $pageid, $reply, $message, $pos, $arrow, $attached, $design, $creator, $creatorName, $createDate, 0)`,
      { projectid: project.id, id, message, arrow, attached, design, createDate: Date.now(), ...place, ...author },
    );
    this.tellVisitors(project.id);
    return this.get(project, id);
  }

  update(project: ProjectRecord, before: FeedbackRecord, { message, attached = null, arrow = null }: Partial<NewFeedback>): void {
    // A suggestion stays one, and nothing else becomes one.
    const kept = before.attached === 'suggest' || attached === 'suggest' ? before.attached : attached;
    // An arrow that is not given is cleared, while position and page stay as they were. For the
    // attachment, 'suggest' before and nothing now stays 'suggest', and nothing before and
    // 'suggest' now stays nothing.
    const sql = 'UPDATE comments SET message = ?, attached = ?, arrow = ? WHERE projectid = ? AND id = ?';
    this.service.database.run(sql, message, kept, arrow, project.id, before.id);
    this.tellVisitors(project.id);
    // Needs `before`, because the file's name is made from the old kind of attachment.
    if (kept !== before.attached) this.deleteAttachment(project, before);
  }

  /**
   * Writes to the first comment even when a reply is given, since `select` reads the state of the
   * whole thread from there.
   */
  resolve({ projectid, id, reply }: FeedbackRecord, resolved: boolean): void {
    this.service.database.run('UPDATE comments SET resolved = ? WHERE projectid = ? AND id = ?', Number(resolved), projectid, reply ?? id);
    this.tellVisitors(projectid);
  }

  delete(project: ProjectRecord, comment: FeedbackRecord): void {
    // Has to come before the rows are deleted, because the thread is read from them.
    for (const each of comment.reply ? [comment] : this.thread(project, comment.id)) this.deleteAttachment(project, each);
    // The id of a first comment matches its own row and those of its replies. The id of a reply
    // matches its own row alone, as no comment points at a reply.
    this.service.database.run('DELETE FROM comments WHERE projectid = $project AND $id IN (id, reply)', {
      project: project.id,
      id: comment.id,
    });
    this.tellVisitors(project.id);
  }

  design({ id: project }: ProjectRecord, id: string): string | null {
    return (
      this.service.database.get<{ design: string }>('SELECT design FROM comments WHERE projectid = ? AND id = ?', project, id)?.design ??
      null
    );
  }

  /** Members tell each other. */
  private tellVisitors(projectId: string): void {
    this.service.rooms.visitors.tellSaved(projectId, { cmd: 'addComment' });
  }

  private deleteAttachment(project: ProjectRecord, { id, pageid, attached }: FeedbackRecord): void {
    // A suggestion's picture is a PNG; for other attachments the stored value is itself the file's
    // extension.
    if (attached)
      this.service.files.delete(`${projectFolder(project)}/pages/${pageid}/feedback/${id}.${attached === 'suggest' ? 'png' : attached}`);
  }

  /**
   * `rest` becomes part of the SQL as it stands, so anything a caller supplies belongs in
   * `values`, which must include `project`. A first comment is joined to itself through
   * `coalesce`. The join drops a reply whose first comment is gone.
   */
  private select(rest: string, values: object): FeedbackRecord[] {
    const rows = this.service.database.all<Row>(
      `SELECT own.id, own.projectid, own.pageid, own.reply, own.message, own.pos, own.arrow, own.attached, own.creator, own.creatorName,
         own.createDate, first.resolved
       FROM comments AS own JOIN comments AS first ON first.projectid = own.projectid AND first.id = coalesce(own.reply, own.id)
       WHERE own.projectid = $project ${rest}`,
      values,
    );
    return rows.map((row) => ({ ...row, createDate: new Date(row.createDate), resolved: row.resolved === 1 }));
  }
}

/**
 * The newest thread comes first, but within a thread the oldest comment does, which puts the first
 * comment before its replies.
 */
const order = 'ORDER BY first.rowid DESC, own.rowid';
const columns = 'id, pageid, reply, message, pos, arrow, attached, design, creator, creatorName, createDate, resolved';

/**
 * Ids are unique within a project, not across projects, so queries by id name the project too. No
 * foreign key covers `reply`, which is why `delete` removes the replies itself. `creatorName` is
 * stored beside `creator` so that a name remains when the user's row is deleted and the reference
 * becomes null.
 */
export const commentTables: Tables = {
  comments: `
    CREATE TABLE comments (
      projectid TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
      id TEXT NOT NULL,
      pageid TEXT NOT NULL,
      reply TEXT,
      message TEXT NOT NULL,
      pos TEXT,
      arrow TEXT,
      attached TEXT,
      design TEXT,
      creator TEXT COLLATE NOCASE REFERENCES users (username) ON UPDATE CASCADE ON DELETE SET NULL,
      creatorName TEXT NOT NULL,
      createDate INTEGER NOT NULL,
      resolved INTEGER NOT NULL,
      PRIMARY KEY (projectid, id)
    );
    CREATE INDEX commentsOfPage ON comments (projectid, pageid);`,
};
