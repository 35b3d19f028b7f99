import { QZ_AccountManager } from '#contract/managers/QZ_AccountManager.ts';
import { email } from '#contract/shapes.ts';
import { answer, anybody, formPath, type Manager, signedIn } from '../../base/manager.ts';
import { publicAddress } from '../../base/origins.ts';
import { Refusal } from '../../Refusal.ts';
import { AccountChanges } from '../../store/AccountChanges.ts';
import { userColumn } from '../../store/Database.ts';
import { hashPassword, hashSecret } from '../../store/secrets.ts';
import { SharedWork } from '../sharing/SharedWork.ts';

const largestPhoto = 2 ** 20;

/** What users change about their own account. */
export default {
  tables: {
    photos: `CREATE TABLE photos (username ${userColumn} PRIMARY KEY, type TEXT NOT NULL, content BLOB NOT NULL);`,
  },

  calls: {
    QZ_AccountManager: answer(QZ_AccountManager, {
      changeProfileName: signedIn(({ service, user }, { firstName, lastName }) => service.accounts.rename(user, firstName, lastName)),
      changePassword: signedIn(async ({ service: { accounts, database }, user, credentials }, { password, newPassword }) => {
        // The slow work comes first: after the check nobody may take the account over unnoticed.
        const passwordHash = await hashPassword(newPassword, user.username);
        if (!(await accounts.checkPassword(user.username, password, hashSecret(credentials.password)))) return false;
        database.run('UPDATE users SET passwordHash = ? WHERE username = ?', passwordHash, user.username);
        accounts.endResets(user.username);
        accounts.revokeCredentials(user.username, credentials);
        return true;
      }),
      deleteAccount: signedIn(async ({ service, user, credentials }, { key }) => {
        const isVouchedFor = key === credentials.password && service.accounts.isFromProvider(credentials);
        if (!isVouchedFor && !(await service.accounts.checkPassword(user.username, key, hashSecret(credentials.password)))) return 'fail';
        await service.use(AccountChanges).remove(user);
        return 'success';
      }),
      listSharedWork: signedIn(({ service, user }) => service.use(SharedWork).list(user)),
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
  },
} satisfies Manager;
