/*
 * Keeps a layout, a day for the news and marks on projects for each user, and answers the
 * sidebar's calls from them. The marks carry no time: their rowid gives the order, and setting one
 * again moves it to the front. They are only pointers, so reading them goes through the user's
 * current project list and leaves out what can no longer be opened. The landing is built on the
 * same marks and falls back to recent projects, then to a private workspace made on first need.
 */
import { randomUUID } from 'node:crypto';
import { QZ_DerezManager } from '#contract/managers/QZ_DerezManager.ts';
import { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { LandingRecord } from '#contract/records/LandingRecord.ts';
import { mostRecents, type ProjectRecord } from '#contract/records/ProjectRecord.ts';
import type { Caller } from '../../base/Caller.ts';
import { answer, inProject, type Manager, signedIn } from '../../base/manager.ts';
import { Refusal } from '../../Refusal.ts';
import { userColumn } from '../../store/Database.ts';
import { Members } from '../sharing/Members.ts';
import { whatsNew } from './whats-new.ts';

/** The projects that a user has opened, or has starred. A newer mark has the higher rowid. */
type Mark = 'opened' | 'favorite';

/** What the workspace sidebar keeps for each user. */
export default {
  tables: {
    sidebar: `
      CREATE TABLE layouts (username ${userColumn} PRIMARY KEY, layout TEXT NOT NULL DEFAULT 'old', newsSince TEXT NOT NULL DEFAULT '');
      CREATE TABLE projectMarks (
        username ${userColumn},
        mark TEXT NOT NULL,
        projectid TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
        UNIQUE (username, mark, projectid)
      );
      CREATE INDEX marksOfProject ON projectMarks (projectid);`,
    // Accounts that are older than the new layout keep the classic one.
    layoutsBefore: `INSERT OR IGNORE INTO layouts (username, layout) SELECT username, 'old' FROM users;`,
  },

  calls: {
    QZ_DerezManager: answer(QZ_DerezManager, {
      getWorkspaceLanding: signedIn(findLanding),
      setWorkspaceLayout: signedIn((caller, { layout }) => {
        choose(caller, 'layout', layout);
        return true;
      }),
      setLastBoard: inProject('Reviewer', (caller, project) => setMark(caller, 'opened', project, true)),

      getSpaceList: signedIn(({ service, user }) => service.spaces.list(user).filter(({ isdeleted }) => !isdeleted)),
      getAtelionData: signedIn(({ service, user }, { spaceId }) => {
        const space = service.spaces.find(user, spaceId);
        return space ? { ...space, projects: service.projects.listOfSpace(user, spaceId) } : null;
      }),
      ensurePrivateSpace: signedIn(ensurePrivateSpace),
      isPrivateSpace: signedIn(({ service, user }, { spaceId }) => service.spaces.find(user, spaceId)?.privateSpace ?? false),

      getRecentProjects: signedIn((caller) => listMarked(caller, 'opened', mostRecents)),
      getFavoriteProjects: signedIn((caller) => listMarked(caller, 'favorite')),
      setProjectFavorite: inProject('Reviewer', (caller, project, { isFavorite }) => {
        setMark(caller, 'favorite', project, isFavorite);
        return 'updated';
      }),

      getWhatsNew: signedIn((caller) => ({ ...whatsNew, since: choicesOf(caller).newsSince })),
      closeWhatsNew: signedIn((caller, { day }) => choose(caller, 'newsSince', day)),
    }),

    QZ_ProjectManager: answer(QZ_ProjectManager, {
      setProjectIcon: inProject('Editor', ({ service }, { id }, { icon }) => {
        // json_set fails on malformed JSON, so options that are empty or unreadable start again
        // from an empty object. Valid ones keep their other keys.
        const options = "iif(json_valid(options), options, '{}')";
        service.database.run(`UPDATE projects SET options = json_set(${options}, '$.icon', ?) WHERE id = ?`, icon, id);
        return 'updated';
      }),
      deleteSharedProject: inProject('Reviewer', async ({ service, user }, { id, permissionType }) => {
        if (permissionType === 'Owner') throw new Refusal('The owner cannot leave a project.');
        // When no row was deleted, the user has no membership of their own in the project. Their
        // access then comes from the workspace and cannot be given up here.
        await service.rooms.changeRights(() => {
          if (!service.database.run('DELETE FROM projectMembers WHERE projectid = ? AND userid = ?', id, user.username))
            throw new Refusal('This project is shared with you through its workspace.');
        });
      }),
    }),
  },
} satisfies Manager;

/** The board that the user had last; else the one that changed last; else the place for a first one. */
function findLanding(caller: Caller): LandingRecord {
  const { service, user } = caller;
  const { layout } = choicesOf(caller);
  // The classic layout needs no board, so this return comes before anything is taken up or
  // created.
  if (layout !== 'new') return { layout, locked: false };
  // A user who was invited before having an account begins with what is shared with them.
  service.use(Members).takeUp(user);
  // The order decides, because the first drawing found wins: opened boards from the newest on,
  // then up to 50 recent projects. A project in both lists does no harm. This has to follow
  // takeUp, or what was shared before the account existed would be missing.
  const known = [...listMarked(caller, 'opened', mostRecents), ...service.projects.listRecent(user, 50)];
  const board = known.find(({ projectType }) => projectType === 'uidrawing');
  // Without a board the answer names a workspace instead of a project, and creates it if there is
  // none yet.
  if (!board) return { layout, locked: false, spaceId: ensurePrivateSpace(caller) };
  const { id, drawingType: stamp, readonly, spaceId, company } = board;
  return { layout, locked: false, project: { id, stamp, readonly, spaceId, company } };
}

/**
 * Gives the same workspace on every call while the user has one. Nothing is awaited between the
 * look and the insert, so two calls in one process cannot both create it.
 */
function ensurePrivateSpace({ service, user }: Caller): string {
  const { spaces, database } = service;
  const known = spaces.list(user).find(({ privateSpace }) => privateSpace);
  if (known) return known.id;
  const id = randomUUID();
  // Both statements succeed or neither does. A workspace left without its flag would not be found
  // by the next call, which would then make another.
  database.transaction(() => {
    spaces.create(user, { id, title: 'Private boards' });
    database.run('UPDATE spaces SET privateSpace = 1 WHERE id = ?', id);
  });
  return id;
}

/**
 * A user without a row counts as having the new layout and no closed news; reading writes nothing.
 */
function choicesOf({ service, user }: Caller): { layout: string; newsSince: string } {
  const sql = 'SELECT layout, newsSince FROM layouts WHERE username = ?';
  return service.database.get<{ layout: string; newsSince: string }>(sql, user.username) ?? { layout: 'new', newsSince: '' };
}

function choose({ service, user }: Caller, column: 'layout' | 'newsSince', value: string): void {
  const { database } = service;
  // The layout is spelled out because the column's default is 'old'. Otherwise a newcomer who only
  // closes the news would land in the classic layout.
  database.run("INSERT OR IGNORE INTO layouts (username, layout) VALUES (?, 'new')", user.username);
  // A column name cannot be bound as a parameter, so it is put into the text; the type allows just
  // these two names.
  database.run(`UPDATE layouts SET ${column} = ? WHERE username = ?`, value, user.username);
}

function setMark({ service: { database }, user }: Caller, mark: Mark, { id }: ProjectRecord, isSet: boolean): void {
  // REPLACE deletes the old row and inserts a new one with the highest rowid, which is what moves
  // a project opened again to the front. An update in place would leave it where it was.
  if (isSet) database.run('REPLACE INTO projectMarks VALUES (?, ?, ?)', user.username, mark, id);
  else database.run('DELETE FROM projectMarks WHERE username = ? AND mark = ? AND projectid = ?', user.username, mark, id);
}

/** The marked projects that the user can still open. */
function listMarked({ service, user }: Caller, mark: Mark, length?: number): ProjectRecord[] {
  // A negative LIMIT means no limit in SQLite, which is how the favourites are read.
  const sql = 'SELECT projectid FROM projectMarks WHERE username = ? AND mark = ? ORDER BY rowid DESC LIMIT ?';
  // Takes ten times as many marks as wanted, 50 for a length of 5, since those that the user can
  // no longer open drop out below.
  const ids = service.database.all<{ projectid: string }>(sql, user.username, mark, length ? length * 10 : -1).map((row) => row.projectid);
  const alive = new Map(service.projects.listLabelled(user, 'all', { ids }).map((project) => [project.id, project]));
  // Walks the ids, not the projects, to keep the order of the marks. An id without a project adds
  // nothing, and without a length the slice keeps the whole list.
  return ids.flatMap((id) => alive.get(id) ?? []).slice(0, length);
}
