import { SharedWork } from '../managers/sharing/SharedWork.ts';
import type { Service } from '../Service.ts';
import type { UserRow } from './Accounts.ts';
import type { Tables } from './Database.ts';
import { Trash } from './Trash.ts';

/** An address that is given up can be registered by anybody: nothing may stay behind under it. */
export class AccountChanges {
  constructor(private readonly service: Service) {}

  /** Renames a user, within `rooms.changeRights`: open windows know the user by the former address, and their sign-ins hold under it. */
  rename(username: string, newUsername: string): void {
    const { database } = this.service;
    database.run("UPDATE credentials SET signedInAs = concat_ws(' ', signedInAs, username) WHERE username = ?", username);
    database.run('UPDATE users SET username = ? WHERE username = ?', newUsername, username);
  }

  /**
   * Erases the account with all that it owns, but for that in which others of the team work: this goes on with them. What it has made in
   * the workspaces of others is theirs.
   */
  async remove(user: UserRow): Promise<void> {
    await this.service.use(SharedWork).handOver(user, () => this.#eraseAll(user));
  }

  async #eraseAll({ username }: UserRow): Promise<void> {
    const { database, rooms } = this.service;
    const trash = this.service.use(Trash);
    const isOwner = "userid = ? AND type = 'Owner'";
    const spaces = database.all<{ id: string; clientid: string }>(
      `SELECT id, clientid FROM spaces JOIN spaceMembers ON spaceid = id WHERE ${isOwner}`,
      username,
    );
    const projects = database.all<{ id: string; company: string }>(
      `SELECT id, company FROM projects JOIN projectMembers ON projectid = id WHERE spaceId IS NULL AND ${isOwner}`,
      username,
    );
    // The account goes last: should something fail, it is still there to try again.
    for (const space of spaces) trash.deleteSpace(space);
    for (const project of projects) trash.deleteProject(project);
    await rooms.changeRights(() => database.run('DELETE FROM users WHERE username = ?', username));
  }
}

/** What becomes of the tables when an account is deleted. `mayRun` says who of the others can run its team. */
const deleting = (mayRun: string) => `
    CREATE TRIGGER accountDeleted AFTER DELETE ON users BEGIN
      DELETE FROM spaceMembers WHERE userid = old.username;
      DELETE FROM projectMembers WHERE userid = old.username;
      DELETE FROM builtInSpaces WHERE userid = old.username;
      UPDATE companies SET owner = coalesce((SELECT username FROM users WHERE company = companies.id AND ${mayRun} ORDER BY createDate), '')
        WHERE owner = old.username;
      UPDATE spaces SET creator = '' WHERE creator = old.username;
      UPDATE projects SET creator = coalesce((SELECT creator FROM spaces WHERE spaces.id = spaceId), '') WHERE creator = old.username;
      UPDATE pages SET deletedBy = '' WHERE deletedBy = old.username;
    END;`;

/** The triggers that let the first tables follow their accounts. Their columns are no `userColumn`. */
export const accountChangeTables: Tables = {
  'memberships follow their account': `
    CREATE TRIGGER accountRenamed AFTER UPDATE OF username ON users BEGIN
      UPDATE OR REPLACE spaceMembers SET userid = new.username WHERE userid = old.username;
      UPDATE OR REPLACE projectMembers SET userid = new.username WHERE userid = old.username;
      UPDATE OR REPLACE builtInSpaces SET userid = new.username WHERE userid = old.username;
      UPDATE companies SET owner = new.username WHERE owner = old.username;
      UPDATE spaces SET creator = new.username WHERE creator = old.username;
      UPDATE projects SET creator = new.username WHERE creator = old.username;
      UPDATE pages SET deletedBy = new.username WHERE deletedBy = old.username;
    END;
    ${deleting('true')}`,
  // Whoever was shut out runs no team.
  'a team goes on under somebody who can sign in': `
    DROP TRIGGER accountDeleted;
    ${deleting('isActive')}`,
};
