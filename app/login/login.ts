import type { SignedInUser } from '../../contract/main/login.ts';
import type { Shell } from '../shell/shell.ts';
import { checkCredential } from './check-credential.ts';
import { readCredential, removeCredential, storeCredential } from './keyring.ts';
import { revokeCredential } from './revoke-credential.ts';
import { readStoredLogin, removeStoredLogin, writeStoredLogin } from './stored-login.ts';

/** Who is signed in, for all windows and the local agent endpoints. */
export let signedInUser: SignedInUser | undefined;

let search: Promise<string> | undefined;

/** The page that the first window shows: the dashboard when the stored login still holds, else the sign-in page. */
export function findStartPage(shell: Shell): Promise<string> {
  search ??= resumeLogin(shell).finally(() => {
    search = undefined;
  });
  return search;
}

/** False when the login lasts only until the application ends: then nothing of it but the user name is written. */
export async function keepLogin(user: SignedInUser, isFromProvider: boolean): Promise<boolean> {
  signedInUser = user;
  const { username: uname, password: credential, ...record } = user;
  const { uname: former } = await readStoredLogin();
  if (former && former !== uname) await removeCredential(former);
  const isKept = await storeCredential(uname, credential);
  const userObj = JSON.stringify({ username: uname, ...record });
  const isWritten = await writeStoredLogin(isKept ? { uname, glogin: isFromProvider ? 'true' : 'false', userObj } : { uname });
  return isKept && isWritten;
}

export async function forgetLogin(serviceUrl: string): Promise<void> {
  const user = signedInUser;
  signedInUser = undefined;
  const { uname } = await readStoredLogin();
  await removeStoredLogin();
  await Promise.all([uname && removeCredential(uname), user && revokeCredential(serviceUrl, user)]);
}

async function resumeLogin(shell: Shell): Promise<string> {
  if (signedInUser) return dashboard;
  const { uname = '', glogin, userObj, token } = await readStoredLogin();
  const credential = userObj && ((await readCredential(uname)) ?? token);
  if (!credential) return uname ? signInPage({ email: uname }) : signInPage();

  const user = await checkCredential(shell.bridge.values.service.url, uname, credential);
  if (user === null || user?.auth2fa) return signInPage({ email: uname, refused: 'true' });
  if (user) {
    await keepLogin(user, glogin === 'true');
  } else {
    signedInUser = { ...JSON.parse(userObj), password: credential };
    shell.bridge.share('offline', { prop: true });
  }
  return dashboard;
}

const dashboard = 'dashboard.html';

const signInPage = (given?: Record<string, string>) => (given ? `signin.html?${new URLSearchParams(given)}` : 'signin.html');
