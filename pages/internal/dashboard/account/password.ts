/*
 * Draws the password tab in one of two ways, by how the user signed in. With
 * `thirdPartyAuthAccess` it offers a mailed link; otherwise it offers a change by the old password
 * and, unless the service is Teams, a recovery code. Each way hands its work to `form`, which
 * blocks double submits and tells of rejected requests, so the handlers here deal only with the
 * answers they expect.
 */
import { html, nothing } from 'lit';
import { QZ_AccountManager } from '#common/managers.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { shared } from '#common/shell.ts';
import { notice } from '#common/widgets/notice.ts';
import { alert } from '#common/widgets/questions.ts';
import { wordsOfMail } from '#subjects/account/about-service.ts';
import { newPasswordSubject, requestNewPassword } from '#subjects/account/request-new-password.ts';
import type { AccountController, AccountTab } from './AccountController.ts';
import { accountField, form, section } from './parts.ts';

export const passwordTab: AccountTab = {
  title: 'Password',
  icon: 'lock',
  open: (account) => () => (account.main.thirdPartyAuthAccess ? byMail(account) : byOldPassword(account)),
};

function byOldPassword({ user }: AccountController) {
  const type = 'password';
  const fields = html`<div class="account-fields">
    ${accountField('Current password', 'old', { type })}${accountField('New password', 'password', { type })}${accountField('New password again', 'again', { type })}
  </div>`;
  const change = async ({ old, password, again }: Record<'old' | 'password' | 'again', string>, element: HTMLFormElement) => {
    // These checks run here because `form` switches the browser's own validation off. Every early
    // return leaves the fields filled, so the user can correct one of them.
    if (!old || !password) return alert('Error! Password cannot be blank');
    if (password !== again) return alert('The two new passwords differ');
    // A falsy answer is taken as a wrong old password, while a rejection goes to the catch in
    // `form`.
    if (!(await QZ_AccountManager.changePassword(user, old, password))) return alert('Wrong password!');
    element.reset();
    notice('Your password has been changed', { icon: 'check' });
  };
  return [
    section('Change password', 'At least 8 characters. Your other computers are signed out.', form(fields, 'Change password', change)),
    shared.service.isTeams ? nothing : recoveryCode(user.username),
  ];
}

/** The section for a recovery code, which sets a new password where no mail leaves the computer. */
function recoveryCode(username: string) {
  const make = async ({ current = '' }: Record<'current', string>, element: HTMLFormElement) => {
    const address = `${QZ_Global.serverURL()}recovery`;
    // `URLSearchParams` as the body makes the browser send the fields as an ordinary encoded form.
    // The current password goes along as proof of who asks.
    const answer = await fetch(address, { method: 'POST', body: new URLSearchParams({ username, password: current }) });
    const text = await answer.text();
    // The service's own text is shown as the reason, and the password stays in the field.
    if (!answer.ok) return alert(text);
    element.reset();
    // A good answer has two meanings: with text it is the new code, and an empty one says that no
    // code is needed.
    if (text) await alert(text, { detail: 'Write it down: it is not shown again, and the former code no longer works.' });
    else await alert('You need none: your service mails you a link.');
  };
  const fields = html`<div class="account-fields">${accountField('Your password', 'current', { type: 'password' })}</div>`;
  return section('Recovery code', 'If you forget your password, only this code sets a new one.', form(fields, 'Make a new code', make));
}

function byMail({ user }: AccountController) {
  const send = async () => {
    if (await requestNewPassword(user.username))
      notice(await wordsOfMail(`We sent a link to ${user.username}`, user.username, newPasswordSubject), { icon: 'mail', time: 5000 });
    else await alert('Some Error occurred!');
  };
  const note =
    'You signed in with an identity provider. A mailed link sets a password, and signs you out everywhere: save your work first.';
  // There is nothing to fill in, so the form has no fields and `send` ignores the values it is
  // given.
  return section('Create a password', note, form([], 'Send the link', send));
}
