/*
 * Keeps the log of who did what in workspaces and projects and reads it back as feeds. An entry
 * from a window first passes checkActivity, which tests the role of the caller and fills in
 * author, time and place; the class then stores it. The feeds share one query and differ in the
 * condition that selects entries. An entry outside of workspaces has the spaceid "default" in
 * records but NULL in the table, so writing and reading must both translate.
 */
import type { NewActivity } from '#contract/managers/QZ_ProjectManager.ts';
import type { ActivityRecord } from '#contract/records/LogRecord.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import type { Caller } from '../base/Caller.ts';
import type { Service } from '../Service.ts';
import type { UserRow } from '../store/Accounts.ts';
import { authorColumn, type Database, type Tables, userColumn } from '../store/Database.ts';
import { reachesRole } from '../store/members.ts';
import { inVisible } from '../store/Projects.ts';
import { Subject } from './Subject.ts';

/** The entry with its author, time and place as the service knows them; nothing when the caller cannot have done it. */
export function checkActivity({ service, user }: Caller, given: NewActivity): ActivityRecord | undefined {
  const { id, type, operation, label, action, projectid = '', projectType = '', thumb } = given;
  const subject = new Subject(service.database, given.spaceid ?? '', projectid);
  // A former role counts only where there is no present one and the operation begins with "owner",
  // so that somebody who has just lost the project by that very act can still log it.
  const role = subject.roleOf(user.username) ?? (operation.startsWith('owner') ? subject.formerRoleOf(user.username) : undefined);
  // Either sign is enough: an operation that begins with addcomment counts as a comment whatever
  // its type says. Comments need a Reviewer, everything else an Editor.
  const isComment = type === 'comment' || /^(addcomment|deletecomment|updatedrevisionnote)/.test(operation);
  if (subject.isGone || !reachesRole(role, isComment ? 'Reviewer' : 'Editor')) return undefined;
  // Only what describes the act is taken from the caller. Author, time and clientid are set here,
  // and the spaceid is that of the space found, not the one given.
  return {
    id,
    type,
    operation,
    label,
    action,
    projectid,
    projectType,
    thumb: thumb ?? '',
    createDate: new Date(),
    creator: user.username,
    creatorName: `${user.firstName} ${user.lastName}`.trim(),
    spaceid: subject.space?.id ?? 'default',
    clientid: subject.space?.clientid ?? subject.project?.company ?? '',
  };
}

/** A page is named after it was added: an entry about one has the name that it has now, for whoever may open its project. */
const presentName = `coalesce((
  SELECT nullif(name, '') FROM pages
  WHERE type = 'page' AND pages.projectid = activities.projectid AND eid = substr(operation, instr(operation, '--__--') + 6) AND ${inVisible}
), label)`;

/** An SQL condition on the memberships of the user: a Reviewer sees the activity only where an administrator allows it. */
const showsActivity = "userid = $user AND (type <> 'Reviewer' OR sharePerm ->> '$.canViewLog')";

/**
 * A Reviewer whose permissions lack canViewLog gets NULL from the JSON lookup, which does not
 * count as true, so those projects stay out.
 */
const inOwnProjects = `projectid IN (SELECT projectid FROM projectMembers WHERE ${showsActivity})`;

/**
 * The limit is cut to 200 by the query, start is the number of entries to skip, and category is
 * either "all" or a type.
 */
export interface ActivityQuery {
  limit: number;
  start: number;
  search: string;
  category: string;
}

/** The feeds of workspaces and projects. */
export class Activities {
  private readonly database: Database;

  constructor({ database }: Service) {
    this.database = database;
  }

  /**
   * An id that is already there leaves the first entry as it is, so sending one twice does no
   * harm. "default" becomes NULL because the column refers to a row in spaces. Date and flag are
   * stored as numbers, which select turns back.
   */
  add(activity: ActivityRecord): void {
    this.database.run(
      `INSERT INTO activities (id, spaceid, projectid, creator, creatorName, createDate, type, operation, label, action, projectType, thumb)
       VALUES ($id, nullif($spaceid, 'default'), $projectid, $creator, $creatorName, $createDate, $type, $operation, $label, $action, $projectType, $thumb)
       ON CONFLICT DO NOTHING`,
      { ...activity, createDate: Number(activity.createDate), action: Number(activity.action) },
    );
  }

  /** The newest first. The feed of "default" is that of the user's projects outside of workspaces. */
  list(user: UserRow, spaceid: string, clientid: string, query: ActivityQuery): ActivityRecord[] {
    // Members of the workspace see all its entries; somebody who is only in some of its projects
    // sees just those of these projects.
    const inSpace = `spaceid = $spaceid AND ($spaceid IN (SELECT spaceid FROM spaceMembers WHERE ${showsActivity}) OR ${inOwnProjects})`;
    return this.select(user, spaceid === 'default' ? `spaceid IS NULL AND ${inOwnProjects}` : inSpace, { spaceid, clientid }, query);
  }

  /** Whether the entry stands in what `list` gives this user. */
  isListedFor({ username }: UserRow, { spaceid, projectid }: ActivityRecord): boolean {
    // A SELECT without a table gives one row when the condition holds and none otherwise, hence
    // the comparison with undefined. It must be kept in step with the conditions of list.
    const sql = `SELECT 1 WHERE $spaceid IN (SELECT spaceid FROM spaceMembers WHERE ${showsActivity})
      OR $projectid IN (SELECT projectid FROM projectMembers WHERE ${showsActivity})`;
    return this.database.get(sql, { user: username, spaceid, projectid }) !== undefined;
  }

  /**
   * Unlike in list, the condition does not look at memberships: whether the user may see this feed
   * is for the caller to decide.
   */
  listOfProject(user: UserRow, { id, spaceId, company }: ProjectRecord, query: ActivityQuery): ActivityRecord[] {
    return this.select(user, 'projectid = $id', { spaceid: spaceId || 'default', clientid: company }, { ...query, id });
  }

  /**
   * The condition is SQL text and must come from this class; values go in as parameters. The inner
   * SELECT works out the present name first, so that the search can use it: for "addpage--__--p1"
   * the mark starts at 8, and the page id is read from 14 on, "p1". Without a named page the label
   * stands. Entries whose author has no account remain, under the name kept with them. The order
   * is that of insertion, not of createDate.
   */
  private select({ username }: UserRow, condition: string, place: { spaceid: string; clientid: string }, values: object): ActivityRecord[] {
    const rows = this.database.all<Omit<ActivityRecord, 'createDate' | 'action'> & { createDate: number; action: number }>(
      `SELECT id, projectid, coalesce(creator, '') AS creator, entries.createDate, type, operation, name AS label, action, projectType, thumb,
         coalesce(trim(firstName || ' ' || lastName), formerName) AS creatorName
       FROM (SELECT activities.rowid AS place, *, creatorName AS formerName, ${presentName} AS name FROM activities) AS entries
         LEFT JOIN users ON username = creator
       WHERE ${condition} AND $category IN ('all', type)
         AND isFound(concat_ws(char(10), name, coalesce(firstName || ' ' || lastName, formerName), creator), $search)
       ORDER BY place DESC LIMIT min($limit, 200) OFFSET $start`,
      { ...values, ...place, user: username },
    );
    // The place asked for fills spaceid and clientid, which the query does not return.
    return rows.map((row) => ({ ...row, ...place, createDate: new Date(row.createDate), action: row.action === 1 }));
  }

  /**
   * The start belongs to the period and the end does not, so an entry made exactly at midnight
   * counts for the new day only and adjoining periods never count it twice. Without until the
   * period is open.
   */
  count(spaceid: string, from: Date, until?: Date): number {
    const sql = 'SELECT count(*) AS count FROM activities WHERE spaceid = ? AND createDate >= ? AND createDate < ?';
    return this.database.get<{ count: number }>(sql, spaceid, Number(from), Number(until ?? Number.MAX_SAFE_INTEGER))?.count ?? 0;
  }
}

/**
 * The second step rebuilds the table of the first, so their order matters. It copies the names of
 * the authors while the accounts can still be joined, and by rowid, because the feeds sort by
 * that. The trigger on projects names the table and is dropped before it, then made again after
 * the renaming; the indexes vanish with the old table and have to be created anew too.
 */
export const activityTables: Tables = {
  activities: `
    CREATE TABLE activities (
      id TEXT PRIMARY KEY,
      spaceid TEXT REFERENCES spaces (id) ON DELETE CASCADE,
      projectid TEXT NOT NULL,
      creator ${userColumn},
      createDate INTEGER NOT NULL,
      type TEXT NOT NULL,
      operation TEXT NOT NULL,
      label TEXT NOT NULL,
      action INTEGER NOT NULL,
      projectType TEXT NOT NULL,
      thumb TEXT NOT NULL
    );
    CREATE INDEX activitiesOfSpace ON activities (spaceid, createDate);
    CREATE INDEX activitiesOfProject ON activities (projectid);
    -- The feed of a workspace outlives its items.
    CREATE TRIGGER activitiesOfDeletedProject AFTER DELETE ON projects BEGIN
      DELETE FROM activities WHERE projectid = old.id AND spaceid IS NULL;
    END;`,
  'activities stay without who did them': `
    CREATE TABLE keptActivities (
      id TEXT PRIMARY KEY,
      spaceid TEXT REFERENCES spaces (id) ON DELETE CASCADE,
      projectid TEXT NOT NULL,
      creator ${authorColumn},
      creatorName TEXT NOT NULL,
      createDate INTEGER NOT NULL,
      type TEXT NOT NULL,
      operation TEXT NOT NULL,
      label TEXT NOT NULL,
      action INTEGER NOT NULL,
      projectType TEXT NOT NULL,
      thumb TEXT NOT NULL
    );
    INSERT INTO keptActivities
      SELECT id, spaceid, projectid, creator, trim(firstName || ' ' || lastName), activities.createDate, activities.type, operation, label, action,
        projectType, thumb
      FROM activities JOIN users ON username = creator ORDER BY activities.rowid;
    DROP TRIGGER activitiesOfDeletedProject;
    DROP TABLE activities;
    ALTER TABLE keptActivities RENAME TO activities;
    CREATE INDEX activitiesOfSpace ON activities (spaceid, createDate);
    CREATE INDEX activitiesOfProject ON activities (projectid);
    CREATE TRIGGER activitiesOfDeletedProject AFTER DELETE ON projects BEGIN
      DELETE FROM activities WHERE projectid = old.id AND spaceid IS NULL;
    END;`,
};
