import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { framePage } from './framed-page.ts';

/** Lays the sign-in over a window whose user was signed out elsewhere. False when they leave it for later; else `onSignedIn` tells all windows. */
export async function signInAgain(): Promise<boolean> {
  const fields = new URLSearchParams({ email: QZ_UserSession.getUser().username, again: 'true' });
  const { cmd } = await framePage('qzSignInAgain', 'Sign in again', `signin.html?${fields}`, ['signedin', 'signinlater']);
  return cmd === 'signedin';
}
