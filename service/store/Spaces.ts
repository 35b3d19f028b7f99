import type { NewAtelion } from '#contract/managers/QZ_AtelionManager.ts';
import type { AtelionRecord } from '#contract/records/AtelionRecord.ts';
import type { MemberRecord, Role } from '#contract/records/ProjectRecord.ts';
import { Refusal } from '../Refusal.ts';
import { isOpen, type UserRow } from './Accounts.ts';
import type { Database, Tables } from './Database.ts';
import { keepKnown, memberList, reviewerPermissionsOf, seesMembers } from './members.ts';
import { isPinOfDeleted } from './Projects.ts';
import { checkTitle } from './titles.ts';

/** Why nobody else comes to a board of the private workspace. */
export const staysPrivate = 'Private boards stay yours alone. Move it to a space to share it.';

/** The workspaces of users. What changes one takes a record that `Caller.space` has allowed. */
export class Spaces {
  constructor(readonly database: Database) {}

  /** The user's own and those shared with the user, in the user's order. */
  list(user: UserRow, id?: string): AtelionRecord[] {
    const rows = this.database.all<SpaceRow>(`${select} ${id === undefined ? '' : 'AND spaces.id = $id'} ORDER BY sort, createDate DESC`, {
      ...(id === undefined ? {} : { id }),
      user: user.username,
    });
    return rows.map(toRecord);
  }

  /** Undefined when the user is no member, or can no longer sign in. */
  find(user: UserRow, id: string): AtelionRecord | undefined {
    const canSignIn = this.database.get(`SELECT 1 WHERE ${isOpen}`, { user: user.username }) !== undefined;
    return canSignIn ? this.list(user, id)[0] : undefined;
  }

  create(user: UserRow, { id, title, coverArt = 'qzcoverart1' }: NewAtelion): AtelionRecord {
    if (!/^[\w-]{1,64}$/.test(id) || isBuiltIn(id)) throw new Refusal('A workspace needs an id of letters and digits.');
    if (this.database.get('SELECT 1 FROM spaces WHERE id = $id UNION SELECT 1 FROM formerIds WHERE id = $id', { id }))
      throw new Refusal('There is a workspace with this id already, or it was deleted.');
    const now = Date.now();
    this.database.transaction(() => {
      this.database.run(
        `INSERT INTO spaces (id, clientid, creator, title, coverArt, createDate, updateDate) VALUES (?, ?, ?, ?, ?, ?, ?)`,
        id,
        user.company,
        user.username,
        checkTitle(title),
        coverArt,
        now,
        now,
      );
      this.database.run("INSERT INTO spaceMembers (spaceid, userid, type) VALUES (?, ?, 'Owner')", id, user.username);
    });
    return this.find(user, id) as AtelionRecord;
  }

  /** The members that the user may see: at least whoever has made something there. */
  listMembers({ username }: UserRow, space: AtelionRecord): (MemberRecord & { spaceid: string })[] {
    const { id } = space;
    const { members } = this.database.get<{ members: string }>(`SELECT ${memberList('spaceMembers', '$id')} AS members`, { id }) as {
      members: string;
    };
    const all = JSON.parse(members);
    if (seesMembers(space)) return all;
    const makers = this.database.all<{ creator: string }>('SELECT DISTINCT creator FROM projects WHERE spaceId = ?', id);
    return keepKnown(all, [username, ...makers.map(({ creator }) => creator)]);
  }

  /** Removes a member from the workspace and from all its projects, and what still invites them there. */
  removeMember({ id }: Pick<AtelionRecord, 'id'>, username: string): void {
    this.database.transaction(() => {
      this.database.run('DELETE FROM spaceMembers WHERE spaceid = ? AND userid = ?', id, username);
      for (const table of ['projectMembers', 'invitations'])
        this.database.run(
          `DELETE FROM ${table} WHERE userid = ? AND projectid IN (SELECT id FROM projects WHERE spaceId = ?)`,
          username,
          id,
        );
    });
  }

  rename({ id }: AtelionRecord, title: string): void {
    this.database.run('UPDATE spaces SET title = ?, updateDate = ? WHERE id = ?', checkTitle(title), Date.now(), id);
  }

  decorate({ id, coverArt, icon }: AtelionRecord): void {
    this.database.run('UPDATE spaces SET coverArt = ?, icon = ?, updateDate = ? WHERE id = ?', coverArt, Number(icon), Date.now(), id);
  }

  setSections({ id }: AtelionRecord, sections: string): void {
    this.database.run('UPDATE spaces SET sections = ? WHERE id = ?', sections, id);
  }

  /** Each member has an order of its own. */
  sort({ username }: UserRow, spaces: Pick<AtelionRecord, 'id' | 'sort'>[]): void {
    this.database.transaction(() => {
      for (const { id, sort } of spaces) {
        if (isBuiltIn(id))
          this.database.run('INSERT OR REPLACE INTO builtInSpaces (userid, id, sort) VALUES (?, ?, ?)', username, id, sort);
        else this.database.run('UPDATE spaceMembers SET sort = ? WHERE spaceid = ? AND userid = ?', sort, id, username);
      }
    });
  }

  /** The position of "default" or "trash" in the user's list; undefined before the first sorting. */
  builtInSort({ username }: UserRow, id: string): number | undefined {
    return this.database.get<{ sort: number }>('SELECT sort FROM builtInSpaces WHERE userid = ? AND id = ?', username, id)?.sort;
  }
}

const isBuiltIn = (id: string) => id === 'default' || id === 'trash';

type SpaceRow = Omit<AtelionRecord, 'createDate' | 'updateDate' | 'deletedon' | 'icon' | 'share' | 'privateSpace' | 'sharePerm'> & {
  createDate: number;
  updateDate: number;
  deletedon: number | null;
  icon: number;
  share: number;
  privateSpace: number;
  permissionType: Role;
  sharePerm: string | null;
};

const toRecord = (row: SpaceRow): AtelionRecord => ({
  ...row,
  sharePerm: row.permissionType === 'Reviewer' ? reviewerPermissionsOf([row.sharePerm]) : undefined,
  createDate: new Date(row.createDate),
  updateDate: new Date(row.updateDate),
  deletedon: row.deletedon === null ? null : new Date(row.deletedon),
  isdeleted: row.deletedon !== null,
  icon: row.icon === 1,
  share: row.share === 1,
  privateSpace: row.privateSpace === 1,
  builtIn: false,
  spaceDeletedCount: 0,
});

const select = `
  SELECT spaces.*, own.type AS permissionType, own.sharePerm, own.sort,
    (SELECT count(*) FROM spaceMembers AS members WHERE members.spaceid = spaces.id) AS membersCount,
    (SELECT count(*) FROM projects WHERE spaceId = spaces.id AND projects.deletedon IS NULL AND NOT (${isPinOfDeleted})) AS projectsCount
  FROM spaceMembers AS own JOIN spaces ON spaces.id = own.spaceid
  WHERE own.userid = $user`;

export const spaceTables: Tables = {
  spaces: `
    CREATE TABLE spaces (
      id TEXT PRIMARY KEY,
      clientid TEXT NOT NULL REFERENCES companies (id),
      creator TEXT NOT NULL COLLATE NOCASE,
      title TEXT NOT NULL,
      coverArt TEXT NOT NULL,
      icon INTEGER NOT NULL DEFAULT 0,
      privateSpace INTEGER NOT NULL DEFAULT 0,
      share INTEGER NOT NULL DEFAULT 0,
      publicURL TEXT NOT NULL DEFAULT '',
      urlslug TEXT NOT NULL DEFAULT '',
      sections TEXT NOT NULL DEFAULT '',
      createDate INTEGER NOT NULL,
      updateDate INTEGER NOT NULL,
      deletedon INTEGER
    );
    CREATE TABLE spaceMembers (
      spaceid TEXT NOT NULL REFERENCES spaces (id) ON DELETE CASCADE,
      userid TEXT NOT NULL COLLATE NOCASE,
      type TEXT NOT NULL,
      sort INTEGER NOT NULL DEFAULT 0,
      PRIMARY KEY (spaceid, userid)
    ) WITHOUT ROWID;
    CREATE INDEX spacesOfUser ON spaceMembers (userid);`,
  'a workspace that somebody makes or joins stands first in their list': `
    CREATE TRIGGER spaceJoined AFTER INSERT ON spaceMembers BEGIN
      UPDATE spaceMembers SET sort = (SELECT coalesce(min(sort), 1) - 1 FROM spaceMembers WHERE userid = new.userid AND spaceid <> new.spaceid)
      WHERE spaceid = new.spaceid AND userid = new.userid;
    END;`,
  builtInSpaces: `
    CREATE TABLE builtInSpaces (
      userid TEXT NOT NULL COLLATE NOCASE,
      id TEXT NOT NULL,
      sort INTEGER NOT NULL,
      PRIMARY KEY (userid, id)
    ) WITHOUT ROWID;`,
};

/** Repairs workspaces after damage: a project leaves one that is lost, and none is without its owner. */
export const spaceRepairs = [
  'UPDATE projects SET spaceId = NULL WHERE spaceId NOT IN (SELECT id FROM spaces)',
  `INSERT OR IGNORE INTO spaceMembers (spaceid, userid, type)
   SELECT id, username, 'Owner' FROM spaces JOIN users ON username = creator AND company = clientid
   WHERE id NOT IN (SELECT spaceid FROM spaceMembers WHERE type = 'Owner')`,
];
