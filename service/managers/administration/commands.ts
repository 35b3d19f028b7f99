/*
 * Holds the commands that can be run by name while the service works, as functions that take the
 * typed words and give back text to be read. They look an account up first and throw a Refusal
 * where the words make no sense, so a refused command has changed nothing by then. Closing is the
 * longest: it checks both people, shuts the account, hands over what it owned if an heir is named,
 * and builds its answer from what is left afterwards. The helpers below read accounts, invitations
 * and ownership from the service that is passed in, and keep no state.
 */
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';
import { handOverProjects, handOverSpace, handOverTeam } from '../sharing/handing-over.ts';
import { stands } from '../sharing/Members.ts';
import { SharedWork } from '../sharing/SharedWork.ts';

/**
 * A word that was not typed is undefined at run time, although the type says string. That is why
 * find has a default address and close tests its address before using it.
 */
type Command = (service: Service, ...words: string[]) => string | Promise<string>;

/** Each takes the words that follow its name, and answers what whoever wrote it reads. */
export const commands: Record<string, Command> = {
  members(service) {
    // lastUse is the newest createDate among a user's credentials, and null for a user without
    // credentials, who is then listed as signed out.
    const users = service.database.all<UserRow & { lastUse: number | null }>(
      `SELECT users.*, (SELECT max(createDate) FROM credentials WHERE credentials.username = users.username) AS lastUse
       FROM users ORDER BY isActive DESC, username`,
    );
    const rows = users.map(({ username, firstName, lastName, isActive, isVerified, lastUse }) => [
      username,
      `${firstName} ${lastName}`.trim(),
      isActive ? (isVerified ? 'member' : 'not confirmed') : 'closed',
      lastUse ? `here ${new Date(lastUse).toISOString().slice(0, 10)}` : 'signed out',
    ]);
    // With the link in their mail they can make one at any time.
    const invited = listInvited(service, 'userid NOT IN (SELECT username FROM users)');
    // Four cells here too, so that the invited share the columns of the accounts.
    rows.push(...invited.map((userid) => [userid, '', 'invited', '']));
    // The longest cell of each column so far. With "ada" and "grace" in the first column its width
    // is 5, so "ada" gets two spaces of padding before the two that part the columns. Padding
    // after the last words of a row is trimmed again.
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
    // Tried before find, which would refuse an address without an account. If no invitation was
    // deleted, the command goes on to find and is refused there.
    if (address && withdrawInvitations(service, address)) return `${address} has no account, and is no longer invited to make one.`;
    const user = find(service, address);
    const heir = heirAddress === undefined ? undefined : find(service, heirAddress);
    // Checked before anything changes, so a wrong heir leaves the account open.
    if (heir && (heir.username === user.username || !heir.isActive)) throw new Refusal(`${heir.username} cannot take over what is left.`);
    await service.rooms.changeRights(() => service.accounts.setActive(user, false));
    const shared = service.use(SharedWork);
    // Collected before the handover, but the heir is alerted after it. Without an heir this is
    // undefined, and so is the notice below.
    const codes = heir && shared.keepCodes(user, new Map([[heir.username, heir]]))[0]?.[1];
    // The ids are read before the handover and looked up after it, so the answer names the
    // invitations that still stand by then.
    const invited = sentBy(service, user);
    const next = heir && (await handOverAll(service, user, heir));
    if (codes) shared.alertOfTeam(user, heir.username, `Has left: ${codes}`);
    // Asked again after the handover, so it counts what the user still owns. The advice built from
    // it is shown where no heir was named.
    const { spaces, projects } = ownedBy(service, user);
    const left = spaces.length + projects.length;
    const advice = left ? ` What it owns stays as it is shared; "quazel close ${user.username} HEIR" gives it to somebody.` : '';
    const given = heir && ` ${heir.username} has its spaces and boards, and what it has made for its team.`;
    // Whoever has left may know the one, and have chosen the other.
    const team = next && ` ${next.username} runs that team now: its SCIM token has ended, and its single sign-on is worth a look.`;
    const notice = codes && ` ${heir.username} finds among the alerts: “${codes}.”`;
    const coming = listInvited(service, 'id IN (SELECT value FROM json_each(?))', invited);
    const guests = coming.length > 0 && ` Whom it has invited can still come: ${coming.join(', ')}. "quazel close" ends that, too.`;
    // Without an heir, given is undefined and the advice takes its place. guests is false when
    // nobody can still come, hence the || instead of ??.
    return `${user.username} is closed.${given ?? advice}${guests || ''}${team ?? ''}${notice ?? ''}`;
  },

  async reopen(service, address) {
    const user = find(service, address);
    await service.rooms.changeRights(() => service.accounts.setActive(user, true));
    return `${user.username} can sign in again.`;
  },

  confirm(service, ...addresses) {
    // All addresses are looked up before the first is marked, so one unknown address among several
    // confirms nobody. Without addresses, find is called with none and refuses with its hint.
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

/**
 * Whoever has joined and left since a backup was made has no account after the way back, but still the mail that had invited them. False for
 * who has an account, or is not invited.
 */
function withdrawInvitations({ accounts, database }: Service, address: string): boolean {
  // The order matters: invitations are deleted only once it is known that the address has no
  // account.
  return !accounts.find(address) && database.run('DELETE FROM invitations WHERE userid = ?', address.trim()) > 0;
}

/** The ids of the invitations, as a JSON list. */
function sentBy({ database }: Service, { username }: UserRow): string | undefined {
  // An aggregate gives one row even when nothing matches, here an empty list, so who has invited
  // nobody yields no addresses later.
  const sql = 'SELECT json_group_array(invitation) AS ids FROM inviters WHERE username = ?';
  return database.get<{ ids: string }>(sql, username)?.ids;
}

/** The addresses that can still come. */
function listInvited({ database }: Service, condition: string, ...values: unknown[]): string[] {
  // The condition becomes part of the SQL itself, so it has to be fixed text from the code, and
  // what varies goes into values. Two invitations that differ in capitals alone count as one
  // address.
  const sql = `SELECT DISTINCT lower(userid) AS userid FROM invitations WHERE ${condition} AND ${stands} ORDER BY userid`;
  return database.all<{ userid: string }>(sql, ...values).map(({ userid }) => userid);
}

/** Private boards stay with their owner. */
function ownedBy({ spaces, database }: Service, user: UserRow) {
  // Boards that lie in a space are left out by spaceId IS NULL, so the second list holds loose
  // boards alone.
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
  // The steps run one after the other, and an error in one keeps the later ones from starting.
  const { spaces, projects } = ownedBy(service, user);
  for (const space of spaces) await handOverSpace(service, space, user, heir);
  await handOverProjects(service, projects, user, heir);
  return handOverTeam(service, user, heir, { isVouchedFor: true });
}
