/*
 * Draws the profile tab: the person with their photo, and sections for the name, the Quazel ID and
 * deleting the account. Each draw reads the user record afresh, so a changed record shows after a
 * redraw. The name is saved here, while photo, ID and deletion are handed to their own modules.
 * Names and ID are trimmed before they go on.
 */
import { html } from 'lit';
import { QZ_AccountManager } from '#common/managers.ts';
import { alert } from '#common/widgets/questions.ts';
import { ownAvatar } from '../window/own-avatar.ts';
import type { AccountController, AccountTab } from './AccountController.ts';
import { deleteAccountHandler } from './deleting.ts';
import { accountField, form, section } from './parts.ts';
import { openPhotoMenu } from './photo.ts';
import { changeAccountUsernameHandler } from './username.ts';

export const profileTab: AccountTab = {
  title: 'Profile',
  icon: 'user',
  open: (account) => () => {
    const { firstName, lastName, username, createDateStr } = account.user;
    const names = [
      accountField('First name', 'first', { value: firstName, longest: 100 }),
      accountField('Last name', 'last', { value: lastName, longest: 100 }),
    ];
    const address = accountField('Email', 'username', { value: username, longest: 254 });
    return html`<div class="account-person">
        ${ownAvatar(account.main)}
        <div class="qz-grow"><b class="qz-clip">${firstName} ${lastName}</b><span class="qz-quiet">${username} · Joined ${createDateStr}</span></div>
        <button class="qz-btn is-large" aria-haspopup="menu" @click=${(event: Event) => openPhotoMenu(account, event)}>Change photo</button>
      </div>
      ${section(
        'Name',
        'The people you work with see it.',
        form<'first' | 'last'>(names, 'Save name', ({ first, last }) => changeProfileName(account, first.trim(), last.trim())),
      )}
      ${section(
        'Quazel ID',
        'The address that you sign in with. A new one gets a link to confirm it.',
        form<'username'>(address, 'Change ID', ({ username }) => changeAccountUsernameHandler(account, username.trim())),
      )}
      ${section(
        'Delete account',
        'Erases your account and what you own, for good. Spaces in which your team works go on without you, and what you have said and done there keeps your name.',
        html`<button class="qz-btn is-large account-delete" @click=${() => deleteAccountHandler(account)}>Delete account…</button>`,
      )}`;
  },
};

async function changeProfileName(account: AccountController, firstName: string, lastName: string): Promise<void> {
  // Only the first name is required; an empty last name goes through. As the caller trims, a name
  // of spaces counts as blank too.
  if (!firstName) return alert('Error! First name cannot be blank');
  const { user } = account;
  // The service comes first. If it rejects, the lines below do not run, the record keeps the old
  // name and `form` tells the problem.
  await QZ_AccountManager.changeProfileName(firstName, lastName, user.username, user.password);
  // Changes the shared user object in place, so that `keepUser` keeps the new name and others who
  // hold the object see it.
  Object.assign(user, { firstName, lastName });
  await account.keepUser();
  account.closeQuietly();
  await alert('Profile Name has been updated');
  account.close();
}
