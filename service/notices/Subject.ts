import type { Role } from '#contract/records/ProjectRecord.ts';
import { roles } from '#contract/records/ProjectRecord.ts';
import { type Database, type Tables, userColumn } from '../store/Database.ts';

interface Row {
  id: string;
  title: string;
  deletedon: number | null;
}

/** How long somebody who has lost a workspace or project may still tell of it, and be told, in milliseconds. */
const partingTime = 5 * 60_000;

/** The workspace or item that a notice, log or activity is about, as the service knows it: also in the trash, or just gone. */
export class Subject {
  readonly project?: Row & { spaceId: string | null; company: string; projectType: string; drawingType: string };
  readonly space?: Row & { clientid: string };

  /** The database says where an item lies: `spaceId` counts only without a project. */
  constructor(
    private readonly database: Database,
    spaceId: string,
    readonly projectId = '',
  ) {
    this.project = database.get(
      'SELECT id, title, deletedon, spaceId, company, projectType, drawingType FROM projects WHERE id = ?',
      projectId,
    );
    this.spaceId = projectId ? (this.project?.spaceId ?? '') : spaceId;
    this.space = database.get('SELECT id, title, deletedon, clientid FROM spaces WHERE id = ?', this.spaceId);
  }

  readonly spaceId: string;

  /** The role in the item itself or in its workspace, whichever is better. */
  roleOf(userid: string): Role | undefined {
    return this.bestRole(
      `SELECT type FROM spaceMembers WHERE spaceid = $space AND userid = $userid
       UNION SELECT type FROM projectMembers WHERE projectid = $project AND userid = $userid`,
      { userid },
    );
  }

  /** What the user was a moment ago. */
  formerRoleOf(userid: string): Role | undefined {
    const sql =
      'SELECT type FROM formerMembers WHERE (spaceid = $space OR projectid = $project) AND userid = $userid AND leftDate > $since';
    return this.bestRole(sql, { userid, since: Date.now() - partingTime });
  }

  /** The people with whom the item itself is shared. */
  get projectMembers(): string[] {
    return this.database
      .all<{ userid: string }>('SELECT userid FROM projectMembers WHERE projectid = ?', this.projectId)
      .map(({ userid }) => userid);
  }

  /** All who can open the item, with a role of their own or of its workspace. */
  get everybody(): string[] {
    const sql = 'SELECT userid FROM projectMembers WHERE projectid = ? UNION SELECT userid FROM spaceMembers WHERE spaceid = ?';
    return this.database.all<{ userid: string }>(sql, this.projectId, this.spaceId).map(({ userid }) => userid);
  }

  get isInTrash(): boolean {
    return Boolean((this.projectId ? this.project : this.space)?.deletedon);
  }

  get isGone(): boolean {
    return !(this.projectId ? this.project : this.space);
  }

  private bestRole(sql: string, values: object): Role | undefined {
    const rows = this.database.all<{ type: Role }>(sql, { ...values, space: this.spaceId, project: this.projectId });
    return roles.findLast((role) => rows.some(({ type }) => type === role));
  }
}

const now = "unixepoch('subsec') * 1000";

/** `members` is a query of `userid` and `type`. */
const remember = (column: 'spaceid' | 'projectid', subject: string, members: string) => `
  DELETE FROM formerMembers WHERE leftDate < ${now} - ${partingTime};
  INSERT INTO formerMembers (${column}, userid, type, leftDate) SELECT ${subject}, userid, type, ${now} FROM (${members}) WHERE userid IN (SELECT username FROM users);`;

const oneMember = 'SELECT old.userid AS userid, old.type AS type';
const ofOldSpace = 'SELECT userid, type FROM spaceMembers WHERE spaceid = old.spaceId';

/** However a membership ends, the database notes it. */
export const formerMemberTables: Tables = {
  formerMembers: `
    CREATE TABLE formerMembers (spaceid TEXT, projectid TEXT, userid ${userColumn}, type TEXT NOT NULL, leftDate INTEGER NOT NULL);
    CREATE INDEX formerMembersOfUser ON formerMembers (userid);
    CREATE INDEX formerMembersByDate ON formerMembers (leftDate);
    CREATE TRIGGER leftSpace AFTER DELETE ON spaceMembers BEGIN ${remember('spaceid', 'old.spaceid', oneMember)} END;
    CREATE TRIGGER leftProject AFTER DELETE ON projectMembers BEGIN ${remember('projectid', 'old.projectid', oneMember)} END;
    CREATE TRIGGER projectMoved AFTER UPDATE OF spaceId ON projects BEGIN ${remember('projectid', 'old.id', ofOldSpace)} END;
    CREATE TRIGGER projectDeleted AFTER DELETE ON projects BEGIN ${remember('projectid', 'old.id', ofOldSpace)} END;`,
};
