import { QZ_AccountManager } from '#contract/managers/QZ_AccountManager.ts';
import type { AddressChangeRecord } from '#contract/records/UserRecord.ts';
import { text } from '#contract/shapes.ts';
import type { Caller } from '../../base/Caller.ts';
import { guestOf } from '../../base/guest.ts';
import { answer, anybody, formPath, type Manager, signedIn } from '../../base/manager.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import { AccountChanges } from '../../store/AccountChanges.ts';
import { userColumn } from '../../store/Database.ts';
import { TooManyAttempts } from '../../store/GuessLimit.ts';
import { createSecret, hashSecret } from '../../store/secrets.ts';

const linkLifetime = 60 * 60_000;

/**
 * How an account gets another address: its user asks in the settings, a mail goes to the new address, and the page of its link wants the
 * password of the account. So nobody gives their address to an account that is not theirs, whoever has asked for it.
 */
export default {
  tables: {
    // A link holds only as long as the password that it was asked for with. With a closed account it would free the address for a new one.
    addressChanges: `
      CREATE TABLE addressChanges (
        username ${userColumn} PRIMARY KEY,
        hash TEXT NOT NULL UNIQUE,
        newUsername TEXT NOT NULL,
        passwordHash TEXT NOT NULL,
        createDate INTEGER NOT NULL
      );`,
    'several links to a new address': `
      CREATE TABLE newAddresses (
        hash TEXT PRIMARY KEY REFERENCES mailedKeys (hash) ON DELETE CASCADE,
        username ${userColumn},
        newUsername TEXT NOT NULL,
        passwordHash TEXT NOT NULL
      );
      CREATE INDEX newAddressesOfUser ON newAddresses (username);
      INSERT INTO mailedKeys (hash, opens, endDate)
        SELECT hash, 'address ' || accountId, addressChanges.createDate + ${linkLifetime} FROM addressChanges JOIN users USING (username);
      INSERT INTO newAddresses SELECT hash, username, newUsername, passwordHash FROM addressChanges;
      DROP TABLE addressChanges;`,
  },

  calls: {
    QZ_AccountManager: answer(QZ_AccountManager, {
      changeID: signedIn((caller, { newUsername, password }) =>
        mailLink(caller, newUsername, password).catch((error) => (error instanceof TooManyAttempts ? 'limit' : Promise.reject(error))),
      ),
    }),
  },

  paths: {
    /** Says who asks for the address, for the page that the link opens. */
    'GET /newaddress': formPath(
      { key: text },
      anybody((service, { key }): AddressChangeRecord => {
        const { username, newUsername, firstName, lastName } = changeOf(service, key);
        return { username, newUsername, name: `${firstName} ${lastName}`.trim() };
      }),
    ),

    'POST /address': formPath(
      { key: text, password: text },
      anybody(async (service, { key, password }, _caller, cookies) => {
        const { accounts, gate } = service;
        const [{ username }, guest] = [changeOf(service, key), guestOf(cookies)];
        if (!(await gate.guess(accounts.knows(username, guest), () => accounts.checkPassword(username, password, guest))))
          throw new Refusal('Wrong password!', 403);
        await changeAddress(service, key);
      }),
    ),
  },
} satisfies Manager;

async function mailLink({ service, user, credentials }: Caller, newUsername: string, password: string): Promise<string> {
  const { accounts, database, mails, mailedKeys, url } = service;
  if (!(await accounts.checkPassword(user.username, password, hashSecret(credentials.password)))) return 'wrongpass';
  if (accounts.find(newUsername)) return 'exists';
  const key = createSecret();
  const text = `${user.username} wants to sign in to Quazel with this address. If that is you, open this page within one hour:\n\n${url}address?key=${key}\n\nIf you did not ask for it, do nothing.`;
  const mail = mails.send({ to: newUsername, subject: 'Confirm your new Quazel ID', text }, user);
  const hash = hashSecret(key);
  database.transaction(() => {
    mailedKeys.add(`address ${user.accountId}`, hash, linkLifetime, mail);
    const sql = 'INSERT INTO newAddresses (hash, username, newUsername, passwordHash) VALUES (?, ?, ?, ?)';
    database.run(sql, hash, user.username, newUsername, user.passwordHash);
  });
  return 'verify';
}

interface Change {
  readonly username: string;
  readonly newUsername: string;
  readonly firstName: string;
  readonly lastName: string;
}

function changeOf({ database, mailedKeys }: Service, key: string): Change {
  const hash = hashSecret(key);
  const sql = `SELECT username, newUsername, firstName, lastName FROM newAddresses JOIN users USING (username, passwordHash)
    WHERE hash = ? AND isActive`;
  const change = mailedKeys.find(hash) && database.get<Change>(sql, hash);
  if (!change) throw new Refusal('This link was used or is older than one hour: ask for a new one in the account settings.');
  return change;
}

async function changeAddress(service: Service, key: string): Promise<void> {
  const { accounts, database, gate, mails, notices, rooms } = service;
  const { username, newUsername } = await rooms.changeRights(() => {
    const change = changeOf(service, key);
    if (accounts.find(change.newUsername)) throw new Refusal('A Quazel account already exists with this Email ID');
    // Links that went to the former address open nothing any more.
    accounts.endResets(change.username);
    database.run('DELETE FROM newAddresses WHERE username = ?', change.username);
    service.use(AccountChanges).rename(change.username, change.newUsername);
    // The link has proved the new address, and nothing about the former one: what waits there is not this user's.
    accounts.markVerified(change.newUsername);
    return change;
  });
  // Nobody gets a new share with each address.
  gate.rename(username, newUsername);
  notices.reconnect(username);
  mails.send({ to: username, subject: 'Your Quazel ID has been changed', text: `From now on you sign in to Quazel as ${newUsername}.` });
}
