/*
 * Changes the address with which the user signs in. The new address is checked first, then
 * `askAndSend` asks for the password and brings back the service's answer as a word. That word
 * decides the end: a refusal is told, 'verify' leaves the change to a mailed link, and the rest
 * means that the address has changed and the session ends.
 */
import { QZ_AccountManager } from '#common/managers.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { isValidEmailAddress } from '#common/utils/text.ts';
import { alert } from '#common/widgets/questions.ts';
import { wordsOfMail } from '#subjects/account/about-service.ts';
import type { AccountController } from './AccountController.ts';
import { askAndSend, refuse } from './parts.ts';

/**
 * Answers that mean nothing was changed. 'fail' also comes from `askAndSend` itself, when the
 * request is rejected. An answer without an entry here, other than 'verify', is taken as success,
 * so a new refusal must be added.
 */
const refusals: Record<string, string> = {
  fail: 'Some Error occurred!',
  wrongpass: 'Wrong password!',
  exists: 'A Quazel account already exists with this Email ID',
  limit: 'Too many attempts. Please try again in a few minutes.',
};

/** Asks for the password, and has the service change the address or mail a link that does. */
export async function changeAccountUsernameHandler(account: AccountController, username: string): Promise<void> {
  const { user, main } = account;
  if (!username) return alert('Error! User name cannot be blank');
  if (QZ_UserSession.isUser(username)) return alert('The new ID is same as the old one');
  if (!isValidEmailAddress(username)) return alert('Invalid email');
  // Comes before the dialog, as these users are told to create a Quazel password first.
  if (main.thirdPartyAuthAccess) return explainProviderAccount();
  const answer = await askAndSend({
    title: 'Change your Quazel ID',
    label: `Enter your password to sign in as ${username} from now on`,
    type: 'password',
    action: 'Change ID',
    progress: 'Changing your Quazel ID',
    // A blank password is refused without asking the service, and the dialog stays open for
    // another try.
    accepts: (password) => password.trim() !== '' || refuse('Error! Password cannot be blank'),
    send: (password) => QZ_AccountManager.changeID(user, username, password),
  });
  // The user cancelled, so there is nothing to tell.
  if (answer === undefined) return;
  // `hasOwn` keeps inherited names such as 'toString' from passing as refusals.
  if (Object.hasOwn(refusals, answer)) return alert(refusals[answer] as string);
  account.closeQuietly();
  if (answer === 'verify') {
    const sent = `We sent a link to ${username}. Open it within one hour to finish changing your Quazel ID.`;
    await alert(await wordsOfMail(sent, username, 'Confirm your new Quazel ID'));
    return account.close();
  }
  // Reached only when the change is already in force. In the 'verify' case the record keeps the
  // old address, which is valid until the link is opened.
  user.username = username;
  await alert('Your Quazel ID has been changed, Please immediately restart the application');
  await main.logoutSession();
}

function explainProviderAccount(): Promise<void> {
  const article = `Inorder to change first create a Quazel Password by following this article : \n\n${QZ_Global.passwordHelpURL()}`;
  const detail = `${article}\n\nAnd then login directly at ${QZ_Global.webSignInURL()} to change your Quazel account ID`;
  return alert('You cannot change your Quazel username by logging in with your Google / SSO Account. ', { detail });
}
