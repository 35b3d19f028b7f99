import type { SignedInUser } from '#contract/main/login.ts';
import { taskQueue } from '#contract/task-queue.ts';
import { teamService } from '../ServiceChoice.ts';
import { settings } from '../settings.ts';
import type { Shell } from '../shell/shell.ts';
import { checkCredential } from './check-credential.ts';
import { readCredential, removeCredential, storeCredential } from './keyring.ts';
import { revokeCredential } from './revoke-credential.ts';
import { hasSignedInBefore, readStoredLogin, removeStoredLogin, writeStoredLogin } from './stored-login.ts';

/** The signed-in user, for all windows. */
export let signedInUser: SignedInUser | undefined;
export let isProviderLogin = false;

let waitingLogin: { user: SignedInUser; isFromProvider: boolean } | undefined;
let search: Promise<string> | undefined;
let showRecalledUser = () => {};
/** Writes the login: a user who signs out while that goes on leaves nothing of it behind. */
const inTurn = taskQueue();

/** The dashboard when the stored login still holds, else the sign-in page. A store build has neither. */
export function findStartPage(shell: Shell): Promise<string> {
  search ??= resumeLogin(shell).finally(() => {
    search = undefined;
  });
  return search;
}

/** What the first window shows: the dashboard already before the service has confirmed the stored login, for which that asks by itself. */
export function findFirstPage(shell: Shell): Promise<string> {
  const recalled = new Promise<string>((resolve) => {
    showRecalledUser = () => resolve(dashboard);
  });
  return Promise.race([findStartPage(shell), recalled]);
}

/** False when the login lasts only until the application ends: then nothing of it but the user name is written. */
export function keepLogin(user: SignedInUser, isFromProvider: boolean): Promise<boolean> {
  signedInUser = user;
  isProviderLogin = isFromProvider;
  return inTurn(() => store(user, isFromProvider));
}

/** Keeps the login in a file that only the user can read, for machines without a keyring. */
export function keepLoginInFile(): Promise<boolean> {
  return inTurn(async () => signedInUser !== undefined && store(signedInUser, isProviderLogin, true));
}

async function store(
  { username: uname, password, ...record }: SignedInUser,
  isFromProvider: boolean,
  isFileWanted = false,
): Promise<boolean> {
  const { uname: former, token } = await readStoredLogin();
  if (former && former !== uname) await removeCredential(former);
  const isInKeyring = await storeCredential(uname, password);
  // A user who has agreed to the file once keeps it.
  const isInFile = !isInKeyring && (isFileWanted || (former === uname && token !== undefined));
  if (!isInKeyring && !isInFile) {
    await writeStoredLogin({ uname, ...ofService() });
    return false;
  }
  const userObj = JSON.stringify({ username: uname, ...record });
  return writeStoredLogin({
    uname,
    ...ofService(),
    glogin: isFromProvider ? 'true' : 'false',
    userObj,
    ...(isInFile && { token: password }),
  });
}

export function takeWaitingLogin(): typeof waitingLogin {
  const login = waitingLogin;
  waitingLogin = undefined;
  return login;
}

export async function forgetLogin(serviceUrl: string): Promise<void> {
  const user = signedInUser;
  signedInUser = undefined;
  await Promise.all([inTurn(removeStored), user && revokeCredential(serviceUrl, user)]);
}

async function removeStored(): Promise<void> {
  const { uname } = await readStoredLogin();
  await removeStoredLogin();
  if (uname) await removeCredential(uname);
}

async function resumeLogin(shell: Shell): Promise<string> {
  if (settings.isStoreBuild) return 'files.html';
  if (signedInUser) return dashboard;
  const { uname = '', service = '', glogin, userObj, token } = await readStoredLogin();
  // Another service never sees what proves the user to this one.
  if (uname && service !== teamService) return signInPage({ email: uname });
  const credential = uname && ((await readCredential(uname)) ?? token);
  if (!credential && uname) return signInPage({ email: uname });
  // A service on this computer that nobody has signed in to has no accounts yet.
  if (!credential) return teamService || hasSignedInBefore() ? signInPage() : 'signup.html?first=true';

  const isFromProvider = glogin === 'true';
  const recalled: SignedInUser | undefined = userObj && { ...JSON.parse(userObj), password: credential };
  signedInUser = recalled;
  isProviderLogin = isFromProvider;
  if (recalled) showRecalledUser();

  const user = await checkCredential(shell.bridge.values.service.url, uname, credential);
  // The user was quicker, and has signed out or changed the account.
  if (signedInUser !== recalled) return signedInUser ? dashboard : signInPage();
  if (user === undefined) {
    if (!recalled) return signInPage({ email: uname, because: 'offline' });
    shell.bridge.share('offline', { prop: true });
    return dashboard;
  }
  signedInUser = undefined;
  if (!user?.password) return signInPage({ email: uname, because: 'refused' });
  if (user.auth2fa) {
    waitingLogin = { user, isFromProvider };
    return signInPage({ email: uname, because: 'code' });
  }
  await keepLogin(user, isFromProvider);
  return dashboard;
}

const dashboard = 'dashboard.html';

const ofService = () => (teamService ? { service: teamService } : {});

const signInPage = (given?: Record<string, string>) => (given ? `signin.html?${new URLSearchParams(given)}` : 'signin.html');
