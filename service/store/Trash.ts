import type { AtelionRecord } from '#contract/records/AtelionRecord.ts';
import { type ProjectRecord, trashDays } from '#contract/records/ProjectRecord.ts';
import type { Service } from '../Service.ts';
import type { UserRow } from './Accounts.ts';
import type { Tables } from './Database.ts';
import { projectFolder, spaceFolder } from './Files.ts';
import { goesWithDrawing, isPinned, pinnedFrom, pinnedPage, visible } from './Projects.ts';

type Project = Pick<ProjectRecord, 'id' | 'company'>;
type Space = Pick<AtelionRecord, 'id' | 'clientid'>;

const day = 86_400_000;

/** The ids of what the user finds there. A workspace in the trash stands for what it holds. */
const trashed = `
  SELECT projects.id FROM projects LEFT JOIN spaces ON spaces.id = spaceId
  WHERE company = $company AND projects.deletedon IS NOT NULL AND spaces.deletedon IS NULL AND NOT (${goesWithDrawing})
    AND projects.id IN (${visible})`;

/** Each company has a trash for its projects and workspaces. */
export class Trash {
  constructor(private readonly service: Service) {}

  /** The last deleted first. */
  listSpaces(user: UserRow): AtelionRecord[] {
    const spaces = this.service.spaces.list(user).filter(({ isdeleted, clientid }) => isdeleted && clientid === user.company);
    return spaces.sort((one, other) => Number(other.deletedon) - Number(one.deletedon));
  }

  listProjects(user: UserRow): ProjectRecord[] {
    return this.service.projects.list(user, trashed, { company: user.company }, 'projects.deletedon DESC');
  }

  countProjects({ username, company }: UserRow): number {
    const { database } = this.service;
    return database.get<{ count: number }>(`SELECT count(*) AS count FROM (${trashed})`, { user: username, company })?.count ?? 0;
  }

  /** Puts it into the trash or takes it out, and what was pinned from a project with it. Open editors learn of it at once. */
  async mark(table: 'projects' | 'spaces', id: string, isDeleted: boolean): Promise<void> {
    const { database, rooms } = this.service;
    await rooms.changeRights(() => {
      const before = database.get<{ deletedon: number | null }>(`SELECT deletedon FROM ${table} WHERE id = ?`, id)?.deletedon ?? null;
      const now = isDeleted ? Date.now() : null;
      database.run(`UPDATE ${table} SET deletedon = ? WHERE id = ?`, now, id);
      // What the user had deleted before stays in the trash.
      if (table === 'projects') database.run(`UPDATE projects SET deletedon = ? WHERE ${pinnedFrom} AND deletedon IS ?`, now, id, before);
    });
  }

  deleteProject({ id }: Pick<ProjectRecord, 'id'>): void {
    this.#deleteProjects('SELECT $id', { id });
  }

  /** Those of a page in workspaces, which lead nowhere without it. */
  deletePins({ id }: Pick<ProjectRecord, 'id'>, eid: string): void {
    this.#deleteProjects(`SELECT id FROM projects WHERE projectType = 'pinpage' AND category = $id AND ${pinnedPage} = $eid`, { id, eid });
  }

  deleteSpace(space: Space): void {
    const { database, files } = this.service;
    database.transaction(() => {
      this.#deleteProjects('SELECT id FROM projects WHERE spaceId = $id', { id: space.id });
      database.run('DELETE FROM spaces WHERE id = ?', space.id);
      files.deleteFolder(spaceFolder(space));
    });
  }

  /** What was deleted before is gone for good. Only days on which the service ran count: a clock that is wrong at one start empties no trash. */
  get limit(): number {
    const { database } = this.service;
    const today = Math.floor(Date.now() / day);
    database.run('INSERT OR IGNORE INTO serviceDays (day) VALUES (?)', today);
    const sql = 'SELECT day FROM serviceDays ORDER BY day DESC LIMIT 1 OFFSET ?';
    const { day: last = 0 } = database.get<{ day: number }>(sql, trashDays) ?? {};
    return Math.min(Date.now() - trashDays * day, (last + 1) * day);
  }

  deleteExpired(): void {
    const { database } = this.service;
    const { limit } = this;
    for (const space of database.all<Space>('SELECT id, clientid FROM spaces WHERE deletedon < ?', limit)) this.deleteSpace(space);
    this.#deleteProjects('SELECT id FROM projects WHERE deletedon < $limit', { limit });
  }

  /** Those whose ids the query finds, and what was pinned from them. There may be thousands: one by one they would keep everybody waiting. */
  #deleteProjects(found: string, values: object): void {
    const { database, files } = this.service;
    const sql = `DELETE FROM projects WHERE id IN (${found}) OR ${isPinned} AND category IN (${found}) RETURNING id, company`;
    database.transaction(() => files.deleteFolders(database.all<Project>(sql, values).map(projectFolder)));
  }
}

export const trashTables: Tables = {
  'days on which the service ran': 'CREATE TABLE serviceDays (day INTEGER PRIMARY KEY);',
};
