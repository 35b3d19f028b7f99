import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';
import { projectFolder } from '../../store/Files.ts';
import { handOver } from '../QZ_AtelionShareManager.ts';

type Command = (service: Service, ...words: string[]) => string | Promise<string>;

/** Each takes the words that follow its name, and answers what whoever wrote it reads. */
export const commands: Record<string, Command> = {
  members({ database }) {
    const users = database.all<UserRow & { lastUse: number | null }>(
      `SELECT users.*, (SELECT max(createDate) FROM credentials WHERE credentials.username = users.username) AS lastUse
       FROM users ORDER BY isActive DESC, username`,
    );
    const rows = users.map(({ username, firstName, lastName, isActive, isVerified, lastUse }) => [
      username,
      `${firstName} ${lastName}`.trim(),
      isActive ? (isVerified ? 'member' : 'not confirmed') : 'closed',
      lastUse ? `here ${new Date(lastUse).toISOString().slice(0, 10)}` : 'signed out',
    ]);
    const widths = rows.reduce((most, row) => row.map((cell, column) => Math.max(cell.length, most[column] ?? 0)), [0]);
    return rows
      .map((row) =>
        row
          .map((cell, column) => cell.padEnd(widths[column] ?? 0))
          .join('  ')
          .trimEnd(),
      )
      .join('\n');
  },

  async close(service, address, heirAddress) {
    const user = find(service, address);
    const heir = heirAddress === undefined ? undefined : find(service, heirAddress);
    if (heir && (heir.username === user.username || !heir.isActive)) throw new Refusal(`${heir.username} cannot take over what is left.`);
    await service.rooms.changeRights(() => service.accounts.setActive(user, false));
    const next = heir && (await handOverAll(service, user, heir));
    service.meetingSockets.checkRights();
    const { spaces, projects } = ownedBy(service, user);
    const left = spaces.length + projects.length;
    const advice = left ? ` What it owns stays as it is shared; "quazel close ${user.username} HEIR" gives it to somebody.` : '';
    const given = heir && ` ${heir.username} has its spaces and boards, and what it has made for its team.`;
    // Whoever has left may know the one, and have chosen the other.
    const team = next && ` ${next.username} runs that team now: its SCIM token has ended, and its single sign-on is worth a look.`;
    return `${user.username} is closed.${given ?? advice}${team ?? ''}`;
  },

  async reopen(service, address) {
    const user = find(service, address);
    await service.rooms.changeRights(() => service.accounts.setActive(user, true));
    return `${user.username} can sign in again.`;
  },

  confirm(service, ...addresses) {
    const users = addresses.length > 0 ? addresses.map((address) => find(service, address)) : [find(service)];
    for (const { username } of users) service.accounts.markVerified(username);
    service.rooms.checkRights();
    return `Confirmed: ${users.map(({ username }) => username).join(', ')}. What is shared with them opens by itself.`;
  },
};

function find({ accounts }: Service, address = ''): UserRow {
  if (!address) throw new Refusal('Say whose: the address of an account, as "quazel members" lists them.');
  const user = accounts.find(address);
  if (!user) throw new Refusal(`Nobody has an account as ${address}.`);
  return user;
}

/** Private boards stay with their owner. */
function ownedBy({ spaces, database }: Service, user: UserRow) {
  return {
    spaces: spaces.list(user).filter(({ permissionType, privateSpace }) => permissionType === 'Owner' && !privateSpace),
    projects: database.all<{ id: string; company: string }>(
      "SELECT id, company FROM projects JOIN projectMembers ON projectid = id WHERE spaceId IS NULL AND userid = ? AND type = 'Owner'",
      user.username,
    ),
  };
}

/** Answers who runs the user's team from now on, if somebody else has to. */
async function handOverAll(service: Service, user: UserRow, heir: UserRow): Promise<UserRow | undefined> {
  const { database, files, rooms } = service;
  const { spaces, projects } = ownedBy(service, user);
  for (const space of spaces) await handOver(service, space, user, heir);
  const change = () => {
    for (const { id } of projects) {
      database.run('UPDATE projects SET company = ?, creator = ? WHERE id = ?', heir.company, heir.username, id);
      database.run('DELETE FROM projectMembers WHERE projectid = ? AND userid = ?', id, user.username);
      database.run("REPLACE INTO projectMembers (projectid, userid, type) VALUES (?, ?, 'Owner')", id, heir.username);
    }
  };
  await rooms.changeRights(change, () => {
    for (const project of projects) files.moveFolder(projectFolder(project), projectFolder({ ...project, company: heir.company }));
  });
  return handOverTeam(service, user, heir);
}

/** All else that names a team is its shelves: brands, packs, templates, personas, skills and applications. */
const shelves = `
  SELECT tables.name AS "table", "from" AS team, EXISTS (SELECT 1 FROM pragma_table_info(tables.name) WHERE name = 'creator') AS hasCreator
  FROM sqlite_schema AS tables, pragma_foreign_key_list(tables.name) AS keys
  WHERE tables.type = 'table' AND keys."table" = 'companies' AND tables.name NOT IN ('users', 'spaces', 'projects', 'contacts')
  UNION ALL VALUES ('documentTemplates', 'clientid', 1), ('teamPowerupValues', 'company', 0)`;

/**
 * What a team of the user alone has on its shelves goes to the heir's team. One that has other accounts keeps it, and the heir among them
 * looks after what the user has made, or else the oldest of them after the team.
 */
function handOverTeam({ accounts, database }: Service, user: UserRow, heir: UserRow): UserRow | undefined {
  const mates = database.all<UserRow>('SELECT * FROM users WHERE company = ? AND isActive ORDER BY createDate, rowid', user.company);
  const next = mates.find(({ username }) => username === heir.username) ?? mates[0];
  const values = { from: user.company, to: heir.company, user: user.username, heir: heir.username };
  return database.transaction(() => {
    for (const { table, team, hasCreator } of database.all<{ table: string; team: string; hasCreator: number }>(shelves)) {
      if (!next) database.run(`UPDATE OR IGNORE ${table} SET ${team} = $to WHERE ${team} = $from`, values);
      if (hasCreator) database.run(`UPDATE ${table} SET creator = $heir WHERE creator = $user AND ${team} = $to`, values);
    }
    if (!next || accounts.ownerOf(user) !== user.username) return undefined;
    database.run('UPDATE companies SET owner = ?, scimHash = NULL WHERE id = ?', next.username, user.company);
    return next;
  });
}
