import { QZ_AccountManager } from '#contract/managers/QZ_AccountManager.ts';
import { email, text } from '#contract/shapes.ts';
import type { Caller } from '../../base/Caller.ts';
import { answer, anybody, formPath, type Manager, signedIn } from '../../base/manager.ts';
import { publicAddress } from '../../base/origins.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import { AccountChanges } from '../../store/AccountChanges.ts';
import { userColumn } from '../../store/Database.ts';
import { tooManyAttempts } from '../../store/GuessLimit.ts';
import { createSecret, hashPassword, hashSecret } from '../../store/secrets.ts';

const linkLifetime = 60 * 60_000;
const largestPhoto = 2 ** 20;

/** What users change about their own account. */
export default {
  tables: {
    photos: `CREATE TABLE photos (username ${userColumn} PRIMARY KEY, type TEXT NOT NULL, content BLOB NOT NULL);`,
    // A link holds only as long as the password that it was asked for with.
    addressChanges: `
      CREATE TABLE addressChanges (
        username ${userColumn} PRIMARY KEY,
        hash TEXT NOT NULL UNIQUE,
        newUsername TEXT NOT NULL,
        passwordHash TEXT NOT NULL,
        createDate INTEGER NOT NULL
      );`,
  },

  calls: {
    QZ_AccountManager: answer(QZ_AccountManager, {
      changeProfileName: signedIn(({ service, user }, { firstName, lastName }) => service.accounts.rename(user, firstName, lastName)),
      changePassword: signedIn(async ({ service: { accounts, database }, user, credentials }, { password, newPassword }) => {
        // The slow work comes first: after the check nobody may take the account over unnoticed.
        const passwordHash = await hashPassword(newPassword, user.username);
        if (!(await accounts.checkPassword(user.username, password, hashSecret(credentials.password)))) return false;
        database.run('UPDATE users SET passwordHash = ? WHERE username = ?', passwordHash, user.username);
        database.run('DELETE FROM passwordResets WHERE username = ?', user.username);
        accounts.revokeCredentials(user.username, credentials);
        return true;
      }),
      changeID: signedIn((caller, { newUsername, password }) =>
        mailAddressLink(caller, newUsername, password).catch((error) =>
          error.message === tooManyAttempts ? 'limit' : Promise.reject(error),
        ),
      ),
      deleteAccount: signedIn(async ({ service, user, credentials }, { key }) => {
        const isVouchedFor = key === credentials.password && service.accounts.isFromProvider(credentials);
        if (!isVouchedFor && !(await service.accounts.checkPassword(user.username, key, hashSecret(credentials.password)))) return 'fail';
        await service.use(AccountChanges).remove(user.username);
        return 'success';
      }),
      uploadProfilePhoto: signedIn(async ({ service, user }, { picture }) => {
        const content = Buffer.from(picture.slice(picture.indexOf(',') + 1), 'base64');
        if (content.length > largestPhoto) throw new Refusal('This picture is too large.');
        const { fileTypeFromBuffer } = await import('file-type');
        const { mime = '' } = (await fileTypeFromBuffer(content)) ?? {};
        if (!/^image\/(jpeg|png|webp|gif)$/.test(mime)) throw new Refusal('This is not a picture.');
        service.database.run('REPLACE INTO photos (username, type, content) VALUES (?, ?, ?)', user.username, mime, content);
      }),
      removeProfileImage: signedIn(
        ({ service, user }) => void service.database.run('DELETE FROM photos WHERE username = ?', user.username),
      ),
      updateCommentAlert: signedIn(({ service, user }, { isOn, application }) => {
        const change = JSON.stringify({ flag: { [application]: isOn } });
        service.database.run('UPDATE users SET emailAlert = json_patch(emailAlert, ?) WHERE username = ?', change, user.username);
      }),
    }),
  },

  paths: {
    /**
     * Sends the photo of an account. On one machine whoever knows the address may see it; from other computers only who is signed in, or
     * strangers would learn who has an account. Without a photo there is no content, and pages show initials.
     */
    'GET /userProfileImage.jsp': formPath(
      { email },
      anybody(({ database }, { email, reply }, caller) => {
        // The address comes unencoded, so that its plus signs have become blanks.
        const username = email.replaceAll(' ', '+');
        const photo = database.get<{ type: string; content: Uint8Array }>('SELECT type, content FROM photos WHERE username = ?', username);
        reply.header('Cache-Control', 'no-cache').header('X-Content-Type-Options', 'nosniff');
        if (!photo || (publicAddress && !caller)) return undefined;
        reply.type(photo.type);
        return photo.content;
      }),
    ),

    'POST /address': formPath(
      { key: text },
      anybody((service, { key }) => changeAddress(service, key)),
    ),
  },
} satisfies Manager;

async function mailAddressLink({ service, user, credentials }: Caller, newUsername: string, password: string): Promise<string> {
  const { accounts, database, mails, url } = service;
  if (!(await accounts.checkPassword(user.username, password, hashSecret(credentials.password)))) return 'wrongpass';
  if (accounts.find(newUsername)) return 'exists';
  const key = createSecret();
  database.run(
    'REPLACE INTO addressChanges (username, hash, newUsername, passwordHash, createDate) VALUES (?, ?, ?, ?, ?)',
    user.username,
    hashSecret(key),
    newUsername,
    user.passwordHash,
    Date.now(),
  );
  const text = `Open this page within one hour to sign in to Quazel with this address:\n\n${url}address?key=${key}\n\nIf you did not ask for it, do nothing.`;
  mails.send({ to: newUsername, subject: 'Confirm your new Quazel ID', text });
  return 'verify';
}

async function changeAddress(service: Service, key: string): Promise<void> {
  const { accounts, database, mails, notices, rooms } = service;
  const { username, newUsername } = await rooms.changeRights(() => {
    const change = database.get<{ username: string; newUsername: string }>(
      'SELECT username, newUsername FROM addressChanges JOIN users USING (username, passwordHash) WHERE hash = ? AND addressChanges.createDate > ?',
      hashSecret(key),
      Date.now() - linkLifetime,
    );
    if (!change) throw new Refusal('This link was used or is older than one hour: ask for a new one in the account settings.');
    if (accounts.find(change.newUsername)) throw new Refusal('A Quazel account already exists with this Email ID');
    // Links that went to the former address open nothing any more.
    database.run('DELETE FROM passwordResets WHERE username = ?', change.username);
    database.run('DELETE FROM addressChanges WHERE username = ?', change.username);
    accounts.markVerified(change.username);
    service.use(AccountChanges).rename(change.username, change.newUsername);
    return change;
  });
  notices.reconnect(username);
  mails.send({ to: username, subject: 'Your Quazel ID has been changed', text: `From now on you sign in to Quazel as ${newUsername}.` });
}
