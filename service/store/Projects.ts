import type { NewProject } from '#contract/managers/QZ_ProjectManager.ts';
import { type BuiltInLabel, mostListed } from '#contract/records/LabelRecord.ts';
import type { MemberRecord, OpenProjectRecord, ProjectRecord, Role } from '#contract/records/ProjectRecord.ts';
import { Refusal } from '../Refusal.ts';
import { isOpen, type UserRow } from './Accounts.ts';
import type { Database, Tables } from './Database.ts';
import { projectFolder } from './Files.ts';
import { editorPermissionsOf, keepKnown, memberList, reviewerPermissionsOf, seesMembers, strongerRole } from './members.ts';
import { checkTitle } from './titles.ts';

/** Projects without their pages. What changes or opens one takes a record that `Caller.project` has allowed. */
export class Projects {
  constructor(
    readonly database: Database,
    /** The address of the files, known once the service listens. */
    readonly filesURL: () => string,
  ) {}

  /** The projects with these ids, each with the user's role in it; `ids` is an SQL query that may use `$user`. */
  list(user: Pick<UserRow, 'username'>, ids: string, values: Record<string, unknown> = {}, order = 'updateDate DESC'): ProjectRecord[] {
    const rows = this.database.all<ProjectRow>(`${select} WHERE projects.id IN (${ids}) ORDER BY ${order}`, {
      ...values,
      user: user.username,
    });
    return rows.map((row) => this.#toRecord(user, row));
  }

  /** Undefined when the user has no role in it, or can no longer sign in: mails and pushes ask here whom they may reach. */
  find(user: UserRow, id: string): ProjectRecord | undefined {
    return this.list(user, `SELECT $id WHERE ${isOpen}`, { id }).find(({ permissionType }) => permissionType);
  }

  /** All with whom the project itself is shared, whoever asks. */
  listMembers(id: string): MemberRecord[] {
    const row = this.database.get<{ members: string }>(`SELECT ${memberList('projectMembers', '$id')} AS members`, { id });
    return JSON.parse(row?.members ?? '[]');
  }

  /** Whether the project is in the trash, by itself or with its workspace. */
  isInTrash({ id, isdeleted }: ProjectRecord): boolean {
    const inDeletedSpace =
      'SELECT 1 FROM projects JOIN spaces ON spaces.id = spaceId WHERE projects.id = ? AND spaces.deletedon IS NOT NULL';
    return isdeleted || this.database.get(inDeletedSpace, id) !== undefined;
  }

  /** Lists the projects in no workspace of the user's; the last changed first. */
  listDefault(user: UserRow, start: number, length: number, search: string, label: BuiltInLabel = 'all'): ProjectRecord[] {
    const ids = `
      SELECT id FROM projects JOIN projectMembers ON projectid = id
      WHERE userid = $user AND ${placeForUser} IS NULL AND ${isAlive} AND ${labelled[label]} AND ${isFoundIn('title')}
      ORDER BY updateDate DESC LIMIT $length OFFSET $start`;
    return this.list(user, ids, { start, length, search });
  }

  /** The pin of a page counts as deleted while the page is in the trash of its project. */
  listOfSpace(user: UserRow, spaceId: string): ProjectRecord[] {
    const ids = 'SELECT id FROM projects WHERE spaceId = $spaceId AND deletedon IS NULL';
    const pinsOfDeleted = `SELECT id FROM projects WHERE spaceId = ? AND ${isPinOfDeleted}`;
    const gone = new Set(this.database.all<{ id: string }>(pinsOfDeleted, spaceId).map(({ id }) => id));
    const items = this.list(user, ids, { spaceId }, 'projects.sort, createDate DESC');
    return gone.size === 0 ? items : items.map((item) => (gone.has(item.id) ? { ...item, isdeleted: true } : item));
  }

  /** Lists projects from all places; the last changed first. */
  listRecent(user: UserRow, length: number, search = ''): ProjectRecord[] {
    const ids = `
      SELECT id FROM projects
      WHERE id IN (${visible}) AND ${isAlive} AND ${isFoundIn('title')}
      ORDER BY updateDate DESC LIMIT $length`;
    return this.list(user, ids, { length, search });
  }

  /** Boards have a single page, which nobody names. */
  listPagesNamed(user: UserRow, length: number, search: string): { projectid: string; eid: string }[] {
    const sql = `
      SELECT projectid, eid FROM pages JOIN (SELECT id FROM projects WHERE id IN (${visible}) AND ${isAlive} AND drawingType <> 'mindcove')
      ON projectid = id WHERE deleteDate IS NULL AND ${isFoundIn('name')} ORDER BY updateDate DESC LIMIT $length`;
    return this.database.all(sql, { user: user.username, length, search });
  }

  /** Lists projects from all places, or of these ids only; the last changed first. Others may have shared very many: they come in parts. */
  listLabelled(user: UserRow, label: BuiltInLabel, { ids, start = 0 }: { ids?: string[]; start?: number }): ProjectRecord[] {
    const part = `SELECT id FROM projects WHERE ${isUnder(label, ids)}
      ORDER BY updateDate DESC, id LIMIT ${mostListed} OFFSET $start`;
    return this.list(user, part, { ids: JSON.stringify(ids), start }, 'updateDate DESC, projects.id');
  }

  /** How many `listLabelled` lists in all. */
  countLabelled({ username }: UserRow, label: BuiltInLabel): number {
    const sql = `SELECT count(*) AS count FROM projects WHERE ${isUnder(label)}`;
    return this.database.get<{ count: number }>(sql, { user: username })?.count ?? 0;
  }

  /** The ids of all projects that the user can open, each with whether it is alive: `listLabelled` lists only those, unless asked for others. */
  listVisible({ username }: UserRow): Map<string, boolean> {
    const sql = `SELECT id, ${isAlive} AS isAlive FROM projects WHERE id IN (${visible})`;
    return new Map(this.database.all<{ id: string; isAlive: number }>(sql, { user: username }).map((row) => [row.id, row.isAlive === 1]));
  }

  /** How many projects the user can open, for each place and drawing type; `spaceId` is null for no workspace. */
  count(user: UserRow): { spaceId: string | null; drawingType: string; isDeleted: number; count: number }[] {
    return this.database.all(
      `SELECT ${placeForUser} AS spaceId, drawingType, NOT (${isKept}) AS isDeleted, count(*) AS count
       FROM projects WHERE id IN (${visible}) AND NOT (${goesWithDrawing}) GROUP BY 1, 2, 3`,
      { user: user.username },
    );
  }

  create(user: UserRow, project: NewProject, space: { id: string; clientid: string } | undefined): ProjectRecord {
    const { id, data = '' } = project;
    const row = {
      category: '',
      powerupId: '',
      options: '',
      ...project,
      title: checkTitle(project.title),
      spaceId: space?.id ?? null,
      company: space?.clientid ?? user.company,
      creator: user.username,
      now: Date.now(),
    };
    this.database.transaction(() => {
      if (this.database.get('SELECT 1 FROM formerIds WHERE id = ?', id)) throw new Refusal('A project with this id was deleted.');
      const isNew = this.database.run(
        `INSERT INTO projects (id, company, spaceId, creator, title, projectType, drawingType, category, powerupId, options, urlview, createDate, updateDate)
         VALUES ($id, $company, $spaceId, $creator, $title, $projectType, $drawingType, $category, $powerupId, $options, iif(${isSitemap('$options')}, 'map', ''), $now, $now)
         ON CONFLICT DO NOTHING`,
        row,
      );
      if (!isNew) throw new Refusal('There is a project with this id already.');
      this.database.run('INSERT INTO projectMembers (projectid, userid, type) VALUES (?, ?, ?)', id, user.username, 'Owner');
      this.database.run('INSERT INTO projectXML (projectid, data) VALUES (?, ?)', id, data);
    });
    return this.find(user, id) as ProjectRecord;
  }

  open(project: ProjectRecord): OpenProjectRecord {
    type Kept = Pick<OpenProjectRecord, 'data' | 'packOrder'>;
    return { ...project, ...(this.database.get<Kept>('SELECT data, packOrder FROM projectXML WHERE projectid = ?', project.id) as Kept) };
  }

  rename({ id }: ProjectRecord, title: string): void {
    this.database.run('UPDATE projects SET title = ?, updateDate = ? WHERE id = ?', checkTitle(title), Date.now(), id);
  }

  /** Sets the picture of an item without pages: a path in its folder, a whole address, or empty. */
  setThumbnail({ id }: ProjectRecord, thumbnail: string): void {
    this.database.run('UPDATE projects SET thumbnail = ?, updateDate = ? WHERE id = ?', thumbnail, Date.now(), id);
  }

  setLocked({ id }: ProjectRecord, isLocked: boolean): void {
    this.database.run('UPDATE projects SET readonly = ? WHERE id = ?', Number(isLocked), id);
  }

  setCategory({ id }: ProjectRecord, category: string, packOrder: string): void {
    this.database.transaction(() => {
      this.database.run('UPDATE projects SET category = ? WHERE id = ?', category, id);
      this.database.run('UPDATE projectXML SET packOrder = ? WHERE projectid = ?', packOrder, id);
    });
  }

  save({ id }: ProjectRecord, data: string): void {
    this.database.transaction(() => {
      this.database.run('UPDATE projectXML SET data = ? WHERE projectid = ?', data, id);
      this.database.run('UPDATE projects SET updateDate = ? WHERE id = ?', Date.now(), id);
    });
  }

  /** A project that comes into a workspace stands first there. */
  move({ id }: ProjectRecord, spaceId: string | null, company: string): void {
    this.database.run(
      `UPDATE projects SET spaceId = $spaceId, company = $company,
         sort = (SELECT coalesce(min(sort), 1) - 1 FROM projects WHERE spaceId = $spaceId) WHERE id = $id`,
      { id, spaceId, company },
    );
  }

  sort(projects: Pick<ProjectRecord, 'id' | 'sort'>[], spaceId: string): void {
    this.database.transaction(() => {
      for (const { id, sort } of projects) {
        this.database.run('UPDATE projects SET sort = ? WHERE id = ? AND spaceId = ?', sort, id, spaceId);
      }
    });
  }

  #toRecord({ username }: Pick<UserRow, 'username'>, row: ProjectRow): ProjectRecord {
    const { ownRole, spaceRole, ownPerm, spacePerm, picture, thumbnail, spaceId } = row;
    const permissionType = strongerRole(ownRole, spaceRole) as Role;
    const memberships = [...(ownRole === permissionType ? [ownPerm] : []), ...(spaceRole === permissionType ? [spacePerm] : [])];
    const isReviewer = permissionType === 'Reviewer';
    const sharePerm = isReviewer
      ? reviewerPermissionsOf(memberships)
      : permissionType === 'Editor'
        ? editorPermissionsOf(memberships)
        : undefined;
    const members: MemberRecord[] = JSON.parse(row.collaborators);
    const path = picture ? `pages/${picture}` : thumbnail;
    // Workspaces of thousands are listed at once, and a spread of so many fields takes longer than all the rest.
    return {
      id: row.id,
      company: row.company,
      creator: row.creator,
      title: row.title,
      projectType: row.projectType,
      drawingType: row.drawingType,
      category: row.category,
      powerupId: row.powerupId,
      options: row.options,
      publicURL: row.publicURL,
      urlview: row.urlview,
      sort: row.sort,
      spaceId: (spaceRole && spaceId) || 'default',
      createDate: new Date(row.createDate),
      updateDate: new Date(row.updateDate),
      collaborators: seesMembers({ sharePerm }) ? members : keepKnown(members, [username, row.creator]),
      permissionType,
      sharePerm,
      checkPermission: isReviewer,
      share: row.share === 1,
      readonly: row.readonly === 1,
      thumbnailURL: !path || URL.canParse(path) ? path : `${this.filesURL()}${projectFolder(row)}/${path}`,
      isdeleted: row.deletedon !== null,
      deletedon: row.deletedon === null ? null : new Date(row.deletedon),
    };
  }
}

/** An SQL condition: a page or power-up in a workspace, whose `category` is the project that it was pinned from. */
export const isPinned = "projectType IN ('powerup', 'pinpage')";

/** An SQL condition: the pages and power-ups that were pinned from the project with this id. */
export const pinnedFrom = `${isPinned} AND category = ?`;

/** In SQL, the page that a pin leads to. */
export const pinnedPage = "substr(projects.id, 1, instr(projects.id, '_') - 1)";

/** An SQL condition: the pin leads to a page in the trash of its project, and is listed again with that. */
export const isPinOfDeleted = `projectType = 'pinpage'
  AND EXISTS (SELECT 1 FROM pages WHERE projectid = category AND eid = ${pinnedPage} AND deleteDate IS NOT NULL)`;

/** An SQL condition: what was pinned from a project or a page in the trash, which stands for it there. */
export const goesWithDrawing = `${isPinOfDeleted} OR projects.deletedon IS NOT NULL AND ${isPinned}
  AND category IN (SELECT id FROM projects WHERE projects.deletedon IS NOT NULL)`;

interface ProjectRow
  extends Omit<ProjectRecord, 'createDate' | 'updateDate' | 'collaborators' | 'share' | 'readonly' | 'deletedon' | 'spaceId'> {
  spaceId: string | null;
  createDate: number;
  updateDate: number;
  deletedon: number | null;
  share: number;
  readonly: number;
  /** JSON text. */
  collaborators: string;
  ownRole: Role | null;
  spaceRole: Role | null;
  ownPerm: string | null;
  spacePerm: string | null;
  picture: string | null;
  thumbnail: string;
}

const select = `
  SELECT projects.id, company, projects.spaceId, creator, title, projectType, drawingType, category, powerupId, options, share, publicURL, urlview,
    projects.sort, thumbnail, readonly, createDate, updateDate, deletedon, own.type AS ownRole, shared.type AS spaceRole,
    own.sharePerm AS ownPerm, shared.sharePerm AS spacePerm,
    (
      SELECT eid || '/image/thumb/' || eid || '.png?' || pictureDate FROM pages
      WHERE projectid = projects.id AND pictureDate IS NOT NULL AND deleteDate IS NULL ORDER BY pages.rowid LIMIT 1
    ) AS picture,
    ${memberList('projectMembers', 'projects.id')} AS collaborators
  FROM projects
  LEFT JOIN projectMembers AS own ON own.projectid = projects.id AND own.userid = $user
  LEFT JOIN spaceMembers AS shared ON shared.spaceid = projects.spaceId AND shared.userid = $user`;

/** Somebody else's workspace is none to a user with whom only the project is shared. */
const placeForUser = 'CASE WHEN spaceId IN (SELECT spaceid FROM spaceMembers WHERE userid = $user) THEN spaceId END';

/** Neither the project nor its workspace is in the trash. */
const isKept = 'deletedon IS NULL AND (spaceId IS NULL OR spaceId NOT IN (SELECT id FROM spaces WHERE spaces.deletedon IS NOT NULL))';

/** Nor is the page that it leads to. */
const isAlive = `${isKept} AND NOT (${isPinOfDeleted})`;

/** The condition of a search. An empty one compares nothing, as thousands of titles take a while. */
const isFoundIn = (column: string) => `($search = '' OR isFound(${column}, $search))`;

/** A condition: the project was made for its site map, which its link opens on, too. Without a view that would open on the first page. */
const isSitemap = (options: string) => `CASE WHEN json_valid(${options}) THEN json_extract(${options}, '$.opensOn') = 'sitemap' END`;

const isOwned = 'company = (SELECT users.company FROM users WHERE username = $user)';

/** Which projects each built-in label shows. */
const labelled: Record<BuiltInLabel, string> = {
  all: isAlive,
  owner: `${isAlive} AND ${isOwned}`,
  shared: `${isAlive} AND NOT ${isOwned}`,
  public: `${isAlive} AND ${isOwned} AND share`,
  readonly: 'readonly',
  trash: `NOT (${isKept})`,
};

/** An SQL query: the ids of all projects that the user can open. */
export const visible = `
  SELECT projectid FROM projectMembers WHERE userid = $user
  UNION SELECT projects.id FROM spaceMembers JOIN projects USING (spaceId) WHERE userid = $user`;

/** An SQL condition: a label shows the project, of all or of these ids. */
const isUnder = (label: BuiltInLabel, ids?: string[]) =>
  `id IN (${visible}) AND ${labelled[label]} ${ids ? 'AND id IN (SELECT value FROM json_each($ids))' : ''}`;

/**
 * An SQL condition, beside one that names rows: the user can open their project. The sign has each row looked up by its own name, and not in
 * every project that the user has: somebody may have very many, and name very many.
 */
export const inVisible = `+projectid IN (${visible})`;

export const projectTables: Tables = {
  projects: `
    CREATE TABLE projects (
      id TEXT PRIMARY KEY,
      company TEXT NOT NULL REFERENCES companies (id),
      spaceId TEXT REFERENCES spaces (id),
      creator TEXT NOT NULL COLLATE NOCASE,
      title TEXT NOT NULL,
      projectType TEXT NOT NULL,
      drawingType TEXT NOT NULL,
      category TEXT NOT NULL,
      powerupId TEXT NOT NULL,
      options TEXT NOT NULL,
      share INTEGER NOT NULL DEFAULT 0,
      publicURL TEXT NOT NULL DEFAULT '',
      urlview TEXT NOT NULL DEFAULT '',
      sort INTEGER NOT NULL DEFAULT 0,
      createDate INTEGER NOT NULL,
      updateDate INTEGER NOT NULL,
      deletedon INTEGER
    );
    CREATE TABLE projectXML (
      projectid TEXT PRIMARY KEY REFERENCES projects (id) ON DELETE CASCADE,
      data TEXT NOT NULL
    );
    CREATE INDEX projectsOfSpace ON projects (spaceId);
    CREATE TABLE projectMembers (
      projectid TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
      userid TEXT NOT NULL COLLATE NOCASE,
      type TEXT NOT NULL,
      PRIMARY KEY (projectid, userid)
    ) WITHOUT ROWID;
    CREATE INDEX projectsOfUser ON projectMembers (userid);`,
  packOrder: `
    ALTER TABLE projectXML ADD COLUMN packOrder TEXT NOT NULL DEFAULT '';
    UPDATE projectXML SET packOrder = (SELECT category FROM projects WHERE id = projectid AND instr(category, '--||--'))
      WHERE projectid IN (SELECT id FROM projects WHERE instr(category, '--||--'));
    UPDATE projects SET category = substr(category, 1, instr(category, '--||--') - 1) WHERE instr(category, '--||--');`,
  'projects are locked and trashed': `
    ALTER TABLE projects ADD readonly INTEGER NOT NULL DEFAULT 0;
    CREATE INDEX trashedProjects ON projects (company) WHERE deletedon IS NOT NULL;`,
  // Automations and links of others still name it: whoever knew the id could have what they bring. A page is pinned again under the same.
  'ids of deleted projects and workspaces are not given again': `
    CREATE TABLE formerIds (id TEXT PRIMARY KEY) WITHOUT ROWID;
    CREATE TRIGGER projectGone AFTER DELETE ON projects WHEN old.projectType NOT IN ('powerup', 'pinpage') BEGIN
      INSERT OR IGNORE INTO formerIds (id) VALUES (old.id);
    END;
    CREATE TRIGGER spaceGone AFTER DELETE ON spaces BEGIN INSERT OR IGNORE INTO formerIds (id) VALUES (old.id); END;`,
  'items without pages have a picture': "ALTER TABLE projects ADD thumbnail TEXT NOT NULL DEFAULT '';",
  'pins are found by what they show': 'CREATE INDEX pinsOfDrawing ON projects (category, projectType);',
  'links of site maps open on them': `UPDATE projects SET urlview = 'map' WHERE urlview = '' AND NOT share AND ${isSitemap('options')};`,
};

/** Repairs projects after damage: who owned one whose row is lost finds its pages again, and none is without an owner or a text. */
export const projectRepairs = [
  `INSERT OR IGNORE INTO projects (id, company, creator, title, projectType, drawingType, category, powerupId, options, createDate, updateDate)
   SELECT projectid, company, username, 'Recovered project', 'uidrawing', 'wireframe', '', '', '', unixepoch() * 1000, unixepoch() * 1000
   FROM projectMembers JOIN users ON username = userid WHERE type = 'Owner'`,
  `INSERT OR IGNORE INTO projectMembers (projectid, userid, type)
   SELECT id, username, 'Owner' FROM projects JOIN users ON username = creator AND users.company = projects.company
   WHERE spaceId IS NULL AND id NOT IN (SELECT projectid FROM projectMembers WHERE type = 'Owner')`,
  "INSERT OR IGNORE INTO projectXML (projectid, data) SELECT id, '' FROM projects",
];
