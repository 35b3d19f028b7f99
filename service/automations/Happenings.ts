import type { QuazelEventName } from '#contract/automations/quazel-events.ts';
import { type ProjectRecord, unnamedBoards } from '#contract/records/ProjectRecord.ts';
import { Comments } from '../managers/comments/Comments.ts';
import { findThread } from '../managers/pins/find-pin.ts';
import type { Service } from '../Service.ts';
import type { UserRow } from '../store/Accounts.ts';
import type { Tables } from '../store/Database.ts';
import type { ReadItem } from './apps.ts';
import type { Cause } from './Runs.ts';

/** Something that has happened in Quazel. */
interface Happening {
  readonly event: QuazelEventName;
  readonly projectId: string | null;
  readonly spaceId: string | null;
  /** The comment, the user name or the words of the meeting that it is about. */
  readonly subject: string;
}

/** What has happened since somebody last asked, for the automations that wait for it. */
export class Happenings {
  constructor(private readonly service: Service) {}

  /** Notes an event that no table tells by itself: the end of a meeting, and what is said in the pins of a board. */
  note(event: 'meeting' | 'comment' | 'resolved', projectId: string, subject: string): void {
    this.service.database.run(
      `INSERT INTO happenings (event, projectId, subject) SELECT ?, ?, ? WHERE ${isAwaited(event)}`,
      event,
      projectId,
      subject,
    );
  }

  /** Each is handed out once, with the automations that it starts. It is a part of the caller's transaction. */
  take(): { readonly automation: string; readonly cause: Cause }[] {
    const { database, accounts } = this.service;
    const begun = `DELETE FROM happenings WHERE event <> 'board' OR NOT EXISTS (${unbegun}) RETURNING event, projectId, spaceId, subject`;
    return database.all<Happening>(begun).flatMap((happening) => {
      const sql =
        "SELECT id, username FROM automations WHERE active AND record ->> '$.when.kind' = 'quazel' AND record ->> '$.when.event' = ?";
      return database.all<{ id: string; username: string }>(sql, happening.event).flatMap(({ id, username }) => {
        const cause = this.causeFor(accounts.find(username) as UserRow, happening);
        return cause ? [{ automation: id, cause }] : [];
      });
    });
  }

  /** Nothing for somebody who cannot see it. */
  private causeFor(user: UserRow, { event, projectId, spaceId, subject }: Happening): Cause | undefined {
    const { projects, spaces } = this.service;
    const project = projectId ? projects.find(user, projectId) : undefined;
    const space = spaces.find(user, spaceId ?? project?.spaceId ?? '');
    const isThere = projectId ? project?.drawingType === 'mindcove' && !projects.isInTrash(project) : space?.isdeleted === false;
    if (!isThere) return undefined;
    const words = this.wordsOf(event, subject, project);
    if (words === undefined) return undefined;
    const text = [project ? `The board: ${project.title}` : `The space: ${space?.title}`, words].filter(Boolean).join('\n');
    const items: ReadItem[] = [{ text, fields: {} }];
    return { items, ...(project && { boardId: project.id }), ...(space && { spaceId: space.id }) };
  }

  /** Nothing where it is gone. Of a new board only its title is told: the AI would write about whoever has made it. */
  private wordsOf(event: QuazelEventName, subject: string, project?: ProjectRecord): string | undefined {
    const { accounts } = this.service;
    if (event === 'meeting') return subject;
    if (event === 'board') return '';
    if (event === 'member') return accounts.find(subject) ? `${this.nameOf(subject)} has joined this space.` : undefined;
    // Ids are given by windows, so another project may have a thread with the same one.
    const comments = this.service.use(Comments);
    const about = project && comments.find(project, subject);
    const thread = about ? comments.thread(project, about.reply ?? about.id) : [];
    const pinned = thread.length === 0 && project ? findThread(this.service, project, subject) : [];
    const said = [
      ...thread.map(({ creatorName, message }) => `${creatorName}: ${message}`),
      ...pinned.map(({ firstName = '', lastName = '', message }) => `${`${firstName} ${lastName}`.trim()}: ${message || 'a recording'}`),
    ].join('\n');
    return said ? `${event === 'resolved' ? 'This was resolved' : 'Comment'}:\n${said}` : undefined;
  }

  private nameOf(username: string): string {
    const { firstName = '', lastName = '' } = this.service.accounts.find(username) ?? {};
    return `${firstName} ${lastName}`.trim() || 'Somebody';
  }
}

/** A new board that still waits for its name, and has nothing on it. */
const unbegun = `SELECT 1 FROM projects WHERE id = happenings.projectId AND title IN ('${unnamedBoards.join("', '")}')
  AND NOT EXISTS (SELECT 1 FROM pages WHERE projectid = projects.id AND (compressedData <> '' OR data LIKE '%<children>%<component%'))`;

const isAwaited = (event: QuazelEventName) =>
  `EXISTS (SELECT 1 FROM automations WHERE active AND record ->> '$.when.kind' = 'quazel' AND record ->> '$.when.event' = '${event}')`;

/** What runs of automations make must not start others without end. */
const isByHand = 'NOT EXISTS (SELECT 1 FROM automationRuns WHERE boardId = new.id)';

export const happeningTables: Tables = {
  happenings: `
    CREATE TABLE happenings (event TEXT NOT NULL, projectId TEXT, spaceId TEXT, subject TEXT NOT NULL);
    CREATE TRIGGER boardHappened AFTER INSERT ON projects
    WHEN new.spaceId IS NOT NULL AND new.drawingType = 'mindcove' AND ${isAwaited('board')} AND ${isByHand} BEGIN
      INSERT INTO happenings (event, projectId, subject) VALUES ('board', new.id, new.creator);
    END;
    CREATE TRIGGER joiningHappened AFTER INSERT ON spaceMembers WHEN new.type <> 'Owner' AND ${isAwaited('member')} BEGIN
      INSERT INTO happenings (event, spaceId, subject) VALUES ('member', new.spaceid, new.userid);
    END;`,
};

/** The triggers that note events of comments for automations. They are created after the table of the comments. */
export const commentHappenings: Tables = {
  'comments start automations': `
    CREATE TRIGGER commentHappened AFTER INSERT ON comments WHEN ${isAwaited('comment')} BEGIN
      INSERT INTO happenings (event, projectId, subject) VALUES ('comment', new.projectid, new.id);
    END;
    CREATE TRIGGER resolvingHappened AFTER UPDATE OF resolved ON comments
    WHEN new.resolved AND NOT old.resolved AND ${isAwaited('resolved')} BEGIN
      INSERT INTO happenings (event, projectId, subject) VALUES ('resolved', new.projectid, new.id);
    END;`,
};
