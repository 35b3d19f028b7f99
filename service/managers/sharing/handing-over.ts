import type { AtelionRecord } from '#contract/records/AtelionRecord.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';
import { projectFolder, spaceFolder } from '../../store/Files.ts';

/** Hands a workspace over to an heir. Its items and their files go to the heir's company with it; its members get no seat there. */
export async function handOverSpace(
  service: Service,
  space: Pick<AtelionRecord, 'id' | 'clientid'>,
  owner: UserRow,
  { username, company }: UserRow,
): Promise<void> {
  const { database, spaces, files, rooms } = service;
  const { id } = space;
  const projects = database.all<{ id: string; company: string }>('SELECT id, company FROM projects WHERE spaceId = ?', id);
  const change = () => {
    keepInvitations(service, 'space', id, owner.username, username);
    database.run('UPDATE spaces SET clientid = ?, creator = ? WHERE id = ?', company, username, id);
    database.run('UPDATE projects SET company = ? WHERE spaceId = ?', company, id);
    database.run(
      "INSERT INTO spaceMembers (spaceid, userid, type) VALUES (?, ?, 'Owner') ON CONFLICT DO UPDATE SET type = 'Owner', sharePerm = NULL",
      id,
      username,
    );
    spaces.removeMember(space, owner.username);
  };
  await rooms.changeRights(change, () => {
    for (const project of projects) files.moveFolder(projectFolder(project), projectFolder({ ...project, company }));
    files.moveFolder(spaceFolder(space), spaceFolder({ id, clientid: company }));
  });
}

/** Hands over projects that lie in no workspace. */
export async function handOverProjects(
  service: Service,
  projects: readonly Pick<ProjectRecord, 'id' | 'company'>[],
  owner: UserRow,
  { username, company }: UserRow,
): Promise<void> {
  const { database, files, rooms } = service;
  const change = () => {
    for (const { id } of projects) {
      keepInvitations(service, 'project', id, owner.username, username);
      database.run('UPDATE projects SET company = ?, creator = ? WHERE id = ?', company, username, id);
      database.run('DELETE FROM projectMembers WHERE projectid = ? AND userid = ?', id, owner.username);
      database.run("REPLACE INTO projectMembers (projectid, userid, type) VALUES (?, ?, 'Owner')", id, username);
    }
  };
  await rooms.changeRights(change, () => {
    for (const project of projects) files.moveFolder(projectFolder(project), projectFolder({ ...project, company }));
  });
}

/**
 * Whom the owner of a workspace or project has invited, be it to a board of the workspace, can still come when somebody else owns it: by the
 * mail. A link that the owner had for them ends, as it would open to the owner, too, and the next one would answer for who has it.
 */
function keepInvitations({ database }: Service, kind: 'space' | 'project', id: string, owner: string, heir: string): void {
  const isThere = kind === 'space' ? '(spaceid = $id OR projectid IN (SELECT id FROM projects WHERE spaceId = $id))' : 'projectid = $id';
  const sql = `
    UPDATE OR IGNORE inviters SET username = $heir, handedHash = NULL
    WHERE username = $owner AND invitation IN (SELECT invitations.id FROM invitations WHERE ${isThere})`;
  database.run(sql, { id, heir, owner });
}

/** All else that names a team is its shelves: brands, packs, templates, personas, skills and applications. */
const shelves = `
  SELECT tables.name AS "table", "from" AS team, EXISTS (SELECT 1 FROM pragma_table_info(tables.name) WHERE name = 'creator') AS hasCreator
  FROM sqlite_schema AS tables, pragma_foreign_key_list(tables.name) AS keys
  WHERE tables.type = 'table' AND keys."table" = 'companies' AND tables.name NOT IN ('users', 'spaces', 'projects', 'contacts')
  UNION ALL VALUES ('documentTemplates', 'clientid', 1), ('teamPowerupValues', 'company', 0)`;

/**
 * What a team of the user alone has on its shelves goes to the heir's team. One that has other accounts keeps it, and the heir among them
 * looks after what the user has made, or else the oldest of them after the team. Answers who runs the team from now on, if somebody else
 * has to. What power-ups keep for a team steers what they do there, so it goes only by the word of whoever runs the service.
 */
export function handOverTeam(
  { accounts, database }: Service,
  user: UserRow,
  heir: UserRow,
  { isVouchedFor = false } = {},
): UserRow | undefined {
  const sql = 'SELECT * FROM users WHERE company = ? AND username <> ? AND isActive ORDER BY createDate, rowid';
  const mates = database.all<UserRow>(sql, user.company, user.username);
  const next = mates.find(({ username }) => username === heir.username) ?? mates[0];
  const hasRun = accounts.ownerOf(user) === user.username;
  const values = { from: user.company, to: heir.company, user: user.username, heir: heir.username };
  return database.transaction(() => {
    for (const { table, team, hasCreator } of database.all<{ table: string; team: string; hasCreator: number }>(shelves)) {
      if (hasRun && !next && (isVouchedFor || table !== 'teamPowerupValues'))
        database.run(`UPDATE OR IGNORE ${table} SET ${team} = $to WHERE ${team} = $from`, values);
      if (hasCreator) database.run(`UPDATE ${table} SET creator = $heir WHERE creator = $user AND ${team} = $to`, values);
    }
    if (!next || !hasRun) return undefined;
    database.run('UPDATE companies SET owner = ?, scimHash = NULL WHERE id = ?', next.username, user.company);
    return next;
  });
}
