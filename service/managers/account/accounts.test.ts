import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import type { QZ_AccountManager } from '#contract/managers/QZ_AccountManager.ts';
import type { QZ_Authentication } from '#contract/managers/QZ_Authentication.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { LocalAgents } from '../../automations/LocalAgents.ts';
import { cookieName, publicAddress } from '../../base/origins.ts';
import { startTestService } from '../../startTestService.ts';
import type { UserRow } from '../../store/Accounts.ts';
import { ClipBox } from '../clips/ClipBox.ts';
import { Pushes } from '../push/Pushes.ts';

let service: Awaited<ReturnType<typeof startTestService>>;
let authentication: QZ_Authentication;

beforeAll(async () => {
  service = await startTestService();
  authentication = service.manager('QZ_Authentication');
});
afterAll(() => service.close());

const post = (path: string, fields: Record<string, string>) =>
  fetch(service.url + path, { method: 'POST', body: new URLSearchParams(fields) });

test('a new account signs in with its password, and later with its credential', async () => {
  const user = await service.signUp('ada@example.com');
  expect(user).toMatchObject({ username: 'ada@example.com', firstName: 'Ada', auth2fa: false, createDate: expect.any(Date) });
  expect(await authentication.checkUser('ada@example.com', user.password, false, false)).toEqual(user);
  expect(await authentication.checkUser('ada@example.com', 'wrong horse')).toBeNull();
  expect(await authentication.checkUser('somebody@example.com', user.password, false, false)).toBeNull();
});

const rowOf = ({ username }: { username: string }) => service.inside.accounts.find(username) as UserRow;

/** Elsewhere `newcomers.test.ts` says who may. */
const testOnOneMachine = test.skipIf(publicAddress);

testOnOneMachine('sign-up refuses what cannot be an account', async () => {
  const account = { username: 'bert@example.com', firstName: 'Bert', password: 'long enough' };
  const refusals = [
    [{ username: 'bert' }, 'Invalid E-mail address'],
    [{ firstName: ' ' }, 'First name is required'],
    [{ firstName: 'B'.repeat(101) }, 'This name is too long'],
    [{ password: 'short' }, 'A password needs at least 8 characters'],
  ] as const;
  for (const [change, message] of refusals) {
    const response = await post('signup', { ...account, ...change });
    expect([response.status, await response.text()]).toEqual([422, message]);
  }
  await post('signup', account);
  expect((await post('signup', { ...account, username: 'BERT@example.com' })).status).toBe(422);
});

test('a mailed link sets a new password once and ends the old sign-ins', async () => {
  const user = await service.signUp('cleo@example.com');
  expect(await (await post('forgotPassword.jsp', { uname: 'nobody@example.com' })).text()).toBe(publicAddress ? 'success' : 'fail');
  expect(await (await post('forgotPassword.jsp', { uname: user.username })).text()).toBe('success');
  const key = service.lastMail().match(/key=(\S+)/)?.[1] ?? '';
  expect((await post('password', { key, password: 'new password' })).status).toBe(204);
  expect((await post('password', { key, password: 'other password' })).status).toBe(422);
  expect(await authentication.checkUser(user.username, user.password, false, false)).toBeNull();
  expect(await authentication.checkUser(user.username, 'new password')).not.toBeNull();
});

testOnOneMachine('where no mail leaves the computer, its link sets a new password only with the code that was shown', async () => {
  const { username } = await service.signUp('olga@example.com');
  expect((await post('recovery', { username, password: 'wrong' })).status).toBe(403);
  const code = await (await post('recovery', { username, password: 'correct horse' })).text();
  await post('forgotPassword.jsp', { uname: username });
  const key = service.lastMail().match(/key=(\S+)/)?.[1] ?? '';
  const set = async (recovery: object) => (await post('password', { key, password: 'new password', ...recovery })).status;
  expect([await set({}), await set({ recovery: 'AAAA-AAAA-AAAA' }), await set({ recovery: code })]).toEqual([403, 403, 204]);
  expect(await authentication.checkUser(username, 'new password')).not.toBeNull();
});

test('a log-out ends one sign-in, and only with its own credential', async () => {
  const first = await service.signUp('finn@example.com');
  const second = (await authentication.checkUserDesktop(first.username, 'correct horse', true)) as UserRecord;
  const logOut = ({ username, password }: UserRecord) => post('checkFirstLogin.jsp?logout=yes', { username, password });
  const holds = async (user: UserRecord) => (await authentication.checkUser(user.username, user.password, false, false)) !== null;
  await logOut({ ...first, username: 'ada@example.com' });
  expect([await holds(first), await holds(second)]).toEqual([true, true]);
  await logOut(first);
  expect([await holds(first), await holds(second)]).toEqual([false, true]);
});

test('a team that asks for a code gets one by mail before anything opens', async () => {
  const accounts = service.manager<QZ_AccountManager>('QZ_AccountManager');
  const signedIn = await service.signUp('emil@example.com');
  expect(await accounts.update2FA(signedIn, true)).toBe(true);
  const waiting = (await authentication.checkUserDesktop(signedIn.username, 'correct horse', true)) as UserRecord;
  expect(waiting.auth2fa).toBe(true);
  await expect(accounts.get2FA(waiting)).rejects.toThrow('Please sign in again.');

  // Codes have a share of their own, and one that was refused leaves the last one as it is.
  const { mails } = service.inside;
  for (let sent = 0; sent < 400; sent++) mails.send({ to: 'grace@example.com', subject: 'Hello', text: '' }, rowOf(waiting));
  for (let sent = 0; sent < 40; sent++) await authentication.send2faOTP(waiting);
  await expect(authentication.send2faOTP(waiting)).rejects.toThrow('very many login codes');
  await authentication.addSecureKeyHash(waiting, 'public', 'private');
  const code = service.lastMail().match(/code is (\d{6})/)?.[1] ?? '';
  expect(await authentication.verifyOTP(waiting.username, 'other', code)).toBeNull();
  expect(
    await authentication.verifyOTP(
      waiting.username,
      'public',
      code.replace(/./, (digit) => `${9 - Number(digit)}`),
    ),
  ).toBeNull();
  const user = (await authentication.verifyOTP(waiting.username, 'public', code)) as UserRecord;
  expect(await accounts.get2FA(user)).toBe(true);
  expect(await authentication.verifyOTP(waiting.username, 'public', code)).toBeNull();
});

test('a sign-in from before the team asked for codes waits for one at its next start, and only once', async () => {
  const accounts = service.manager<QZ_AccountManager>('QZ_AccountManager');
  const resume = (user: UserRecord) => authentication.checkUser(user.username, user.password, false, false);
  const old = await service.signUp('gus@example.com');
  await accounts.update2FA(old, true);
  expect([(await resume(old))?.auth2fa, (await resume(old))?.auth2fa]).toEqual([true, true]);
  await authentication.send2faOTP(old);
  await authentication.addSecureKeyHash(old, 'gus', 'private');
  const user = await authentication.verifyOTP(old.username, 'gus', service.lastMail().match(/code is (\d{6})/)?.[1] ?? '');
  expect((await resume(user as UserRecord))?.auth2fa).toBe(false);
});

test('a sign-in goes on waiting for its code when the team has ceased to ask, without a word of guessed passwords', async () => {
  const accounts = service.manager<QZ_AccountManager>('QZ_AccountManager');
  const resume = (user: UserRecord) => authentication.checkUser(user.username, user.password, false, false);
  const owner = await service.signUp('ines@example.com');
  await accounts.update2FA(owner, true);
  const waiting = (await authentication.checkUserDesktop(owner.username, 'correct horse', true)) as UserRecord;
  await accounts.update2FA(owner, false);
  const resumed = await resume(waiting);
  expect(resumed).toMatchObject({ username: owner.username, auth2fa: true });
  expect(resumed).not.toHaveProperty('isGuessed');
});

test('a new password needs the old one, and ends the other sign-ins with all that has a key of its own', async () => {
  const accounts = service.manager<QZ_AccountManager>('QZ_AccountManager');
  const here = await service.signUp('hana@example.com');
  const { inside } = service;
  const subscribe = (endpoint: string) => inside.use(Pushes).subscribe(here.username, { endpoint, keys: { p256dh: '', auth: '' } });
  for (const place of ['lost', 'kept']) subscribe(`https://push.example/${place}`);
  const [token, browser] = [inside.use(LocalAgents).issue(here.username), inside.use(ClipBox).connect(here as never)];
  const keys = async () => (await accounts.listKeys(here)).map(({ kind }) => kind);
  expect(await keys()).toEqual(['agent', 'notifications', 'notifications']);
  const [, lost] = await accounts.listKeys(here);
  await accounts.endKey(await service.signUp('mallory@example.com'), 'notifications', lost?.id ?? 0);
  await accounts.endKey(here, 'notifications', lost?.id ?? 0);
  expect(await keys()).toEqual(['agent', 'notifications']);
  const elsewhere = (await authentication.checkUser(here.username, 'correct horse')) as UserRecord;
  await accounts.changeID(elsewhere, 'thief@example.com', 'correct horse');
  expect(await accounts.changePassword(here, 'wrong', 'new password')).toBe(false);
  expect(await accounts.changePassword(here, 'correct horse', 'new password')).toBe(true);
  expect(await keys()).toEqual([]);
  await expect(inside.use(LocalAgents).next(token, undefined, () => true)).rejects.toThrow('connected again');
  expect(() => inside.use(ClipBox).ownerOf(browser)).toThrow('no longer knows');
  expect(await accounts.get2FA(here)).toBe(false);
  await expect(accounts.get2FA(elsewhere)).rejects.toThrow('Please sign in again.');
  const key = service.lastMail().match(/key=(\S+)/)?.[1] ?? '';
  expect((await post('address', { key, password: 'new password' })).status).toBe(422);
});

test('an address changes by its mailed link, once, and open windows go on', async () => {
  const accounts = service.manager<QZ_AccountManager>('QZ_AccountManager');
  const [user] = [await service.signUp('ida@example.com'), await service.signUp('taken@example.com')];
  expect(await accounts.changeID(user, 'ida@new.example', 'wrong')).toBe('wrongpass');
  expect(await accounts.changeID(user, 'Taken@example.com', 'correct horse')).toBe('exists');
  expect(await accounts.changeID(user, 'ida@new.example', 'correct horse')).toBe('verify');
  expect(await authentication.checkUser('ida@new.example', 'correct horse')).toBeNull();
  const key = service.lastMail().match(/^To: ida@new.*key=(\S+)/s)?.[1] ?? '';
  expect(await (await fetch(`${service.url}newaddress?key=${key}`)).json()).toMatchObject({
    username: 'ida@example.com',
    name: 'Ada Byron',
  });
  const open = async (password: string) => (await post('address', { key, password })).status;
  const { mails } = service.inside;
  const write = (username: string) => mails.send({ to: 'grace@example.com', subject: 'Hello', text: '' }, rowOf({ username }));
  for (let sent = 1; sent < 400; sent++) write('ida@example.com');
  // Whoever has the mail may be somebody else than who has asked.
  expect([await open('guess'), await open('correct horse'), await open('correct horse')]).toEqual([403, 204, 422]);
  expect(() => write('ida@new.example')).toThrow('very many mails');
  expect(await accounts.update2FA(user, false)).toBe(true);
  const { accountId } = user;
  expect(await authentication.checkUser(user.username, user.password, false, false)).toMatchObject({
    username: 'ida@new.example',
    accountId,
  });
  expect(await authentication.checkUser(user.username, 'correct horse')).toBeNull();
  expect((await service.signUp('ida@example.com')).accountId).not.toBe(accountId);
});

test('a credential does not delete a password account, and a photo must be a picture', async () => {
  const accounts = service.manager<QZ_AccountManager>('QZ_AccountManager');
  const user = await service.signUp('jo@example.com');
  expect(await accounts.deleteAccount(user, user.password)).toBe('fail');
  await expect(accounts.uploadProfilePhoto(user, '', `data:image/png;base64,${btoa('<script>')}`)).rejects.toThrow('not a picture');
});

test('who knows an address sees its photo, from other computers only when signed in', async () => {
  const user = await service.signUp('ida@example.com');
  const dot = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';
  await service.manager<QZ_AccountManager>('QZ_AccountManager').uploadProfilePhoto(user, '', `data:image/png;base64,${dot}`);
  const sees = async (headers = {}) =>
    (await (await fetch(`${service.url}userProfileImage.jsp?email=ida@example.com`, { headers })).text()) !== '';
  const shown = { cookie: `${cookieName('fileKey')}=${service.inside.accounts.fileKeyOf(user)}`, referer: 'http://app.localhost/' };
  expect([await sees(shown), await sees()]).toEqual([true, !publicAddress]);
});

test('guessing a password is stopped for who guesses, and for nobody else', async () => {
  await service.signUp('dora@example.com');
  const { accounts } = service.inside;
  const guesses = Array.from({ length: 10 }, () => accounts.signIn('dora@example.com', 'guess', 'eve'));
  expect(await Promise.all(guesses)).toEqual(guesses.map(() => null));
  await expect(accounts.signIn('dora@example.com', 'correct horse', 'eve')).rejects.toThrow('Too many attempts');
  expect(await accounts.signIn('dora@example.com', 'correct horse', 'dora')).toBeTruthy();
});

testOnOneMachine('whoever signs up again and again, each time as somebody new, keeps no newcomer waiting', async () => {
  vi.stubEnv('QZ_QUICK_PASSWORDS', undefined);
  onTestFinished(() => void vi.unstubAllEnvs());
  let others = 0;
  const signUp = (username: string) => post('signup', { username, firstName: 'A', password: 'correct horse' });
  const many = Array.from({ length: 16 }, (_, number) => signUp(`eve${number}@example.com`).then(() => others++));
  await expect.poll(() => others).toBeGreaterThan(0);
  expect((await signUp('newcomer@example.com')).status).toBe(204);
  expect(others).toBeLessThan(10);
  await Promise.all(many);
});

test('a password that is replaced while it is being checked signs nobody in', async () => {
  const { username } = await service.signUp('robbed@example.com');
  const signingIn = service.inside.accounts.signIn(username, 'correct horse');
  service.inside.database.run("UPDATE users SET passwordHash = 'another' WHERE username = ?", username);
  expect(await signingIn).toBeNull();
});
