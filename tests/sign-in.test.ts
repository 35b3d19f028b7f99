import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { createServer as createWebServer } from 'node:http';
import { type AddressInfo, connect, createServer } from 'node:net';
import { join } from 'node:path';
import { pipeline } from 'node:stream';
import type { Page } from 'playwright';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { readCredential, storeCredential } from '#app/login/keyring.ts';
import type { QZ_AccountManager } from '#contract/managers/QZ_AccountManager.ts';
import type { QZ_Authentication } from '#contract/managers/QZ_Authentication.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { startTestProvider } from '#service/startTestProvider.ts';
import { shareApplication } from './harness/share-application.ts';
import { type Application, startApplication } from './harness/start-application.ts';
import { canHaveKeyring, startKeyring } from './harness/start-keyring.ts';
import { startSystemBrowser } from './harness/system-browser.ts';

/** The page on which a newcomer lands. */
const firstBoard = 'mindcove-editorview';

test('the first start makes an account; without a keyring its user may have the login last all the same', async () => {
  // Nobody is signed in and no account exists yet, so the application opens on the page for
  // signing up.
  const app = await startApplication({ isFirstStart: true });
  const page = await app.page('signup');
  await page.getByText('It stays on this computer').waitFor();
  await page.getByLabel('First name').fill('Ada');
  await page.getByLabel('Email').fill('ada@example.com');
  await page.getByLabel('Password').fill('correct horse');
  await page.keyboard.press('Enter');
  // Three groups of four characters. The code has to be on show before Enter is pressed again,
  // which then leads on to the board.
  await page
    .getByLabel('Recovery code')
    .getByText(/^\w{4}-\w{4}-\w{4}$/)
    .waitFor();
  await page.keyboard.press('Enter');
  await (await app.page(firstBoard)).getByText('no keyring').waitFor();
  // Read as raw text, so the comparisons cover the whole file: without a keyring, the name is
  // stored and no credential beside it.
  const readLogin = () => readFile(join(app.profileFolder, 'login.json'), 'utf8');
  expect(await readLogin()).toBe('{"uname":"ada@example.com"}');

  await app.restart();
  const signIn = await app.page('signin');
  // Waits until the remembered address is filled in. The password is then typed without a click,
  // so the focus has to be in its field by itself.
  await expect.poll(() => signIn.getByLabel('Email').inputValue()).toBe('ada@example.com');
  await signIn.keyboard.type('correct horse');
  await signIn.keyboard.press('Enter');
  await (await app.page(firstBoard)).getByRole('button', { name: 'Stay signed in' }).click();
  // The same window as before, though it shows the board by now. The page object outlives the
  // navigation.
  await signIn.getByText('You stay signed in').waitFor();
  // Twice, because a single restart would not show that the login survives being used.
  for (let start = 0; start < 2; start++) {
    await app.restart();
    await app.page(firstBoard);
  }

  // The credential held by the running application has to be the one in the file, now that the
  // user has agreed to keep it there.
  const credential = (await app.ask(await app.page(firstBoard), 'signedInUser'))?.password ?? '';
  expect(await readLogin()).toContain(credential);
  await app.ask(await app.page(firstBoard), 'forgetLogin');
  // The name goes too, not just the credential.
  expect(await readLogin()).toBe('{}');
});

/**
 * All are tried one after another on the same page. The blank before the second address is
 * deliberate: it has to be reported, and not silently trimmed. The last pair is well formed, so
 * its refusal concerns the password itself.
 */
const problems = [
  { email: '', password: '', problem: 'Email is required' },
  { email: ' ada@example.com', password: 'correct horse', problem: 'Invalid E-mail address' },
  { email: 'ada@example.com', password: '', problem: 'Password is Required' },
  { email: 'ada@example.com', password: 'wrong', problem: 'Authentication failed!. Check password' },
];

test('the sign-in page says in place what is wrong, and keeps what was typed', async () => {
  const app = await shareApplication();
  await (await app.service()).signUp('ada@example.com');
  const page = await app.page('signin');
  // The browser itself would trim the field of an email address.
  await page.getByLabel('Email').evaluate((field: HTMLInputElement) => field.setAttribute('type', 'text'));
  for (const { email, password, problem } of problems) {
    await enter(page, email, password);
    await page.getByRole('alert').getByText(problem).waitFor();
    // Compared with the exact input, the leading blank included.
    await expect.poll(() => page.getByLabel('Email').inputValue()).toBe(email);
  }
});

test('an account that asks for a code opens with the mailed one only', async () => {
  const app = await shareApplication();
  const service = await app.service();
  const account = service.manager<QZ_AccountManager>('QZ_AccountManager');
  const user = await service.signUp('ada@example.com');
  await account.update2FA(user, true);
  const page = await app.page('signin');
  // The wrong code comes first, because the right one leads away from the page. Each round signs
  // in anew and reads the mail after the notice, so the code belongs to that attempt.
  for (const { isRight, next } of [
    { isRight: false, next: () => page.getByText('Authentication failed!. Check password').waitFor() },
    { isRight: true, next: () => app.page('dashboard') },
  ]) {
    await enter(page, 'ada@example.com', 'correct horse');
    await page.getByText('No mail leaves this computer').waitFor();
    const code = /code is (\d{6})/.exec(await app.lastMail())?.[1] ?? '';
    // Raises the first digit by one, with nine turning to zero: 912345 becomes 012345. The result
    // has six digits again and always differs from the right code.
    await page
      .getByLabel('Enter 6-digit login code')
      .fill(isRight ? code : code.replace(/^./, (digit) => String((Number(digit) + 1) % 10)));
    await page.keyboard.press('Enter');
    await next();
  }
  // Puts the account back as signUp made it, since the application is shared.
  await account.update2FA(user, false);
});

test('where no mail leaves the computer, a forgotten password is replaced in the window by whoever has the code of the account', async () => {
  const app = await shareApplication();
  await (await app.service()).signUp('ada@example.com');
  const page = await app.page('signin');
  await page.getByLabel('Email').fill('ada@example.com');
  // One from before there were codes.
  await page.getByRole('button', { name: 'Forgot Password ?' }).click();
  await page.getByText('No mail leaves this computer').waitFor();
  // Gives the account a recovery code, with its password as proof. From then on the same button
  // leads to a form in the window instead of a mail.
  const body = new URLSearchParams({ username: 'ada@example.com', password: 'correct horse' });
  const code = await (await fetch(`${await app.serviceUrl()}recovery`, { method: 'POST', body })).text();
  await page.getByRole('button', { name: 'Forgot Password ?' }).click();
  // Filled in once, so it has to survive the refusal of the first code.
  await page.getByLabel('New password').fill('a new password');
  // The first code is wrong. The second is right but written carelessly: "ABCD-EFGH-JKLM" would be
  // typed as "abcd efgh jklm", and must be accepted. It leads on to the dashboard, so there is no
  // refusal to wait for and the loop ends.
  for (const typed of ['AAAA-AAAA-AAAA', code.toLowerCase().replaceAll('-', ' ')]) {
    await page.getByLabel('Recovery code').fill(typed);
    await page.keyboard.press('Enter');
    if (typed !== 'AAAA-AAAA-AAAA') break;
    await page.getByText('This is not the recovery code of your account.').waitFor();
  }
  await app.page('dashboard');
  await removeAda(app);
});

test('a forgotten password is replaced by way of a mail', async () => {
  const server = await shareApplication();
  await (await server.service()).signUp('ada@example.com');
  // By this name the application does not look into the outbox of the service.
  const app = await startApplication({ serviceUrl: (await server.serviceUrl()).replace('localhost', '127.0.0.1') });
  const page = await app.page('signin');
  await page.getByLabel('Email').fill('ada@example.com');
  await page.getByRole('button', { name: 'Forgot Password ?' }).click();
  await page.getByText('Your service sends no mail').waitFor();
  // The mail lies with the service of the other application, so its link is followed from there
  // while this window stays on its page.
  await setNewPassword(server);
  await enter(page, 'ada@example.com', 'a new password');
  await app.page('dashboard');
  await removeAda(server);
});

test("a team's service is joined by its address, stays chosen, and can be left for the own one", async () => {
  const server = await shareApplication();
  await (await server.service()).signUp('ada@example.com');
  const url = await server.serviceUrl();
  const browser = await startSystemBrowser();
  const app = await startApplication({ isFirstStart: true, settings: browser.settings });
  await (await app.page('signup')).getByRole('link', { name: 'Join a team' }).click();
  const page = await app.page('signin');
  const address = page.getByLabel("Your team's address");
  // The second is a proper address, yet plain http to another computer is refused. On localhost
  // plain http is allowed, so the third gets one step further and fails because no service answers
  // there.
  for (const [text, problem] of [
    ['not an address', 'This is no address'],
    ['http://boards.example', 'This is no address'],
    ['http://localhost:9', 'There is no Quazel service at localhost:9'],
  ] as const) {
    await address.fill(text);
    await page.keyboard.press('Enter');
    await page.getByText(problem).waitFor();
  }
  // An invitation link works as an address too. The service is taken from it, and the link as a
  // whole, key included, opens in the browser.
  await address.fill(`${url}join?key=abc`);
  await page.keyboard.press('Enter');
  expect(await browser.next()).toBe(`${url}join?key=abc`);
  await page.getByText(`At ${new URL(url).host}`).waitFor();
  await enter(page, 'ada@example.com', 'correct horse');
  await app.page('dashboard');

  await app.restart();
  // After the restart the window still asks for a login at the team's service.
  const again = await app.page('signin');
  await again.getByText(`At ${new URL(url).host}`).waitFor();
  await again.getByRole('button', { name: 'Sign in elsewhere' }).click();
  await again.getByRole('button', { name: 'Use this computer alone' }).click();
  await again.getByRole('button', { name: 'Join a team' }).waitFor();
  await again.getByRole('link', { name: 'Create Account' }).click();
  const own = await app.page('signup');
  // The same address as on the team's service. This account is separate and has a password of its
  // own, since the application now uses its own service.
  await own.getByLabel('First name').fill('Ada');
  await own.getByLabel('Email').fill('ada@example.com');
  await own.getByLabel('Password').fill('another horse');
  await own.keyboard.press('Enter');
  await own.getByRole('button', { name: 'Continue' }).click();
  const board = await app.page(firstBoard);
  expect(await app.serviceUrl()).not.toBe(url);

  // The link of another team is followed after a question, and a sign-in there.
  await board.waitForFunction(() => qz_main.editorController?.pageloaded);
  // Starts the application a second time with a link, while the first still runs and has to take
  // it up. Decoded, the service in it reads as https and the host boards.example.
  app.startAgain(['quazel://board/Plan?service=https%3A%2F%2Fboards.example']);
  const question = board.getByRole('alertdialog', { name: 'This link opens at boards.example' });
  await question.getByRole('button', { name: 'Log out' }).click();
  const next = (await app.page('signin')).getByLabel("Your team's address");
  // Logging out leads to the sign-in page with the host already in the field, without its scheme.
  await expect.poll(() => next.inputValue()).toBe('boards.example');
});

test('whoever is older than their service reads it', async () => {
  const about = { product: 'Quazel', version: '99.0.0' };
  // Answers the one path with a version far ahead of the application and everything else with
  // nothing. Port 0 lets the system pick a free one.
  const service = createWebServer((request, response) => response.end(request.url === '/about' ? JSON.stringify(about) : '')).listen(0);
  onTestFinished(() => void service.close());
  // The port is known only once the server listens, so its address must not be read earlier.
  await once(service, 'listening');
  const app = await startApplication({ serviceUrl: `http://localhost:${(service.address() as AddressInfo).port}/` });
  await (await app.page('message-box')).getByText("This Quazel is too old for your team's service.").waitFor();
});

test("an identity provider signs in through the user's own browser; cancelling, here or there, brings its button back; that of a team is found by the address", async () => {
  const [provider, browser] = await Promise.all([startTestProvider(), startSystemBrowser()]);
  onTestFinished(provider.close);
  // The test provider takes the place of Microsoft by way of its issuer and client id.
  const settings = { ...browser.settings, QZ_MICROSOFT_ISSUER: provider.issuer, QZ_MICROSOFT_CLIENT_ID: provider.clientId };
  const app = await startApplication({ settings: { ...settings, QZ_FETCH_PRIVATE: 'true' } });
  const page = await app.page('signin');
  const button = page.getByRole('button', { name: 'Sign in with Microsoft' });
  await button.click();
  // Only that one is set up.
  await expect.poll(() => page.getByRole('button', { name: /^Sign in with/ }).count()).toBe(0);
  // Takes the address of this first attempt out of the way, so that the next call returns that of
  // the second.
  await browser.next();
  await expect.poll(() => button.count()).toBe(0);
  await page.getByRole('button', { name: 'Cancel' }).click();
  // The click waits until the button is back, which shows that cancelling in the window worked.
  // The visit without an address then cancels in the browser, and the third attempt signs in.
  await button.click();
  await provider.visit(await browser.next());
  await button.click();
  await provider.visit(await browser.next(), 'grace@example.com');
  await app.page(firstBoard);
  // The name comes from the provider, as nobody typed it here. Both values are polled together.
  await expect
    .poll(async () => [(await app.ask(page, 'signedInUser'))?.firstName, await app.ask(page, 'isProviderLogin')])
    .toEqual(['Grace', true]);

  // Such an account has no password to confirm its deletion with.
  await page.getByLabel('Board name').waitFor();
  await page.getByRole('button', { name: 'Account', exact: true }).click();
  await page.getByRole('menuitem', { name: 'Account settings' }).click();
  const account = page.frameLocator('#qzWSAccountFrame iframe');
  const press = (name: string) => account.getByRole('button', { name, exact: true }).click();
  for (const name of ['Delete account…', 'Continue']) await press(name);
  // "Delete" is refused for its capital, while " delete " passes in spite of its blanks. Entries
  // keep their order, so the refusal is tried before the word that ends the account.
  for (const [word, answer] of Object.entries({ Delete: 'Error! incorrect text entered', ' delete ': 'Quazel Account deleted' })) {
    await account.getByLabel('Type delete word').fill(word);
    await press('Delete account');
    await account.getByText(answer).waitFor();
    await press('OK');
  }
  await app.page('signin');

  const service = await app.service();
  // For a team's provider, its owner stores issuer and client id with the service. The page is
  // reloaded afterwards and finds the provider by the email alone.
  const owner = await service.signUp('ada@example.com');
  await service.manager<QZ_AccountManager>('QZ_AccountManager').saveSSOSettings(owner, provider.issuer, provider.clientId);
  await page.reload();
  await page.getByLabel('Email').fill(owner.username);
  await page.getByRole('button', { name: 'Sign in with SSO' }).click();
  await page.keyboard.press('Enter');
  const address = await browser.next();
  // The address goes along to the provider, so the user need not type it again there.
  expect(new URL(address).searchParams.get('login_hint')).toBe(owner.username);
  await provider.visit(address, owner.username);
  await app.page('dashboard');
});

describe.skipIf(!canHaveKeyring)('with a keyring', () => {
  test('the login lasts, also while the service is out of reach, until the user logs out', async () => {
    const settings = await startKeyring();
    // A login belongs to its service, which goes out of reach with this line.
    const server = await shareApplication();
    const { port: far } = new URL(await server.serviceUrl());
    // Passes bytes both ways between the application and the real service. The empty callback
    // swallows the errors that come when either end breaks off.
    const line = createServer((one) => pipeline(one, connect(Number(far), '127.0.0.1'), one, () => {})).listen(0, '127.0.0.1');
    await once(line, 'listening');
    const { port } = line.address() as AddressInfo;
    const serviceUrl = `http://localhost:${port}/`;
    const app = await startApplication({ signedIn: true, settings, serviceUrl });
    // The application made the account, but it lives in the service of the shared server, whose
    // list has to know of it.
    server.newUsers.push(...app.newUsers);
    // Fetches the page anew each time, because every restart brings another one.
    const isOffline = async () => (await app.page('dashboard')).evaluate(() => Reflect.get(globalThis, 'shared').offline.prop);

    await app.restart({ settings, serviceUrl });
    await expect.poll(isOffline).toBe(false);
    // Closing takes no new connections, and the restarted application needs new ones. So the
    // service still runs, but is out of reach at this address.
    line.close();
    await app.restart({ settings, serviceUrl });
    await expect.poll(isOffline).toBe(true);
    // With a keyring, the credential must not be in the file.
    expect(await readFile(join(app.profileFolder, 'login.json'), 'utf8')).not.toContain(app.user?.password);

    // The same port as before, because the login belongs to this address.
    line.listen(port, '127.0.0.1');
    await app.restart({ settings, serviceUrl });
    const dashboard = await app.page('dashboard');
    // Until the service has confirmed the login, the page itself would leave.
    await dashboard.waitForFunction(() => Object(Reflect.get(globalThis, 'qz_main')).signInHolds);
    await app.ask(dashboard, 'forgetLogin');
    // Forgetting the login must also end it at the service: the old credential, tried directly, no
    // longer gives a user.
    const authentication = (await app.service()).manager<QZ_Authentication>('QZ_Authentication');
    expect(await authentication.checkUser(app.user?.username ?? '', app.user?.password ?? '', false, false)).toBeNull();
    await app.restart({ settings, serviceUrl });
    await expect.poll(async () => (await app.page('signin')).getByLabel('Email').inputValue()).toBe('');
  });

  test('a keyring that is busy for a while, as when the computer has just started, still gives the credential', async () => {
    const { DBUS_SESSION_BUS_ADDRESS: bus } = await startKeyring();
    // These functions run in the test's own process and not in an application, so they find the
    // bus through its environment.
    vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', bus);
    expect(await storeCredential('ada@example.com', 'secret')).toBe(true);
    // Asks the bus which process owns the name of the secret service. The reply has the form
    // "uint32 1234", from which the number is taken.
    const owner = ['--dest=org.freedesktop.DBus', '/', 'org.freedesktop.DBus.GetConnectionUnixProcessID', 'string:org.freedesktop.secrets'];
    const keyring = Number(/uint32 (\d+)/.exec(String(execFileSync('dbus-send', [`--bus=${bus}`, '--print-reply', ...owner])))?.[1]);
    // A stopped process keeps its name on the bus but answers nothing, which looks like a keyring
    // that is still busy.
    process.kill(keyring, 'SIGSTOP');
    // The first question holds this process up until it is given up.
    setTimeout(() => process.kill(keyring, 'SIGCONT'), 100);
    // The timer can fire only when the first question has been given up, so the secret has to come
    // from asking again.
    expect(await readCredential('ada@example.com')).toBe('secret');
  });

  test('a stored login that needs a code asks for it, and one that the service no longer accepts leads to the sign-in page', async () => {
    const settings = await startKeyring();
    const app = await startApplication({ signedIn: true, settings });
    if (app.user) await (await app.service()).manager<QZ_AccountManager>('QZ_AccountManager').update2FA(app.user, true);
    // The stored login supplies name and password, so the page asks for the code straight away. It
    // is typed without a click, which needs the focus in its field.
    await app.restart({ settings });
    const page = await app.page('signin');
    await page.getByText('No mail leaves this computer').waitFor();
    await page.keyboard.type(/code is (\d{6})/.exec(await app.lastMail())?.[1] ?? '');
    await page.getByRole('button', { name: 'Sign In', exact: true }).click();
    await app.page('dashboard');

    const { username = '' } = app.user ?? {};
    // Replaces the password past the window, so the login in the keyring becomes worthless without
    // the application noticing.
    await fetch(`${await app.serviceUrl()}forgotPassword.jsp`, { method: 'POST', body: new URLSearchParams({ uname: username }) });
    await setNewPassword(app);
    await app.restart({ settings });
    const next = await app.page('signin');
    // The refused login has to end on the sign-in page with its reason shown and the address
    // filled in, ready for another attempt.
    await next.getByRole('alert').getByText('Authentication failed!. Check password').waitFor();
    await expect.poll(() => next.getByLabel('Email').inputValue()).toBe(username);
  });
});

/**
 * Replaces whatever the fields held, so it can be called again and again on one page. The exact
 * label keeps "Password" from also matching one like "New password".
 */
async function enter(page: Page, email: string, password: string): Promise<void> {
  await page.getByLabel('Email').fill(email);
  await page.getByLabel('Password', { exact: true }).fill(password);
  await page.keyboard.press('Enter');
}

/** Follows the mailed link; every sign-in of the account ends. */
async function setNewPassword(app: Application): Promise<void> {
  // The whole match is the link and the group is its key: from a link that ends in "key=ab12", the
  // key is "ab12". The key is then sent once more in the form, beside the new password.
  const [link, key = ''] = /http\S+key=(\S+)/.exec(await app.lastMail()) ?? [''];
  await fetch(link, { method: 'POST', body: new URLSearchParams({ key, password: 'a new password' }) });
}

/** She has another password now, so that whoever goes on with the application cannot remove her account. */
async function removeAda(app: Application): Promise<void> {
  const { manager } = await app.service();
  // Signs in afresh, because her earlier record dates from before the password was replaced.
  const ada = await manager<QZ_Authentication>('QZ_Authentication').checkUser('ada@example.com', 'a new password');
  await manager<QZ_AccountManager>('QZ_AccountManager').deleteAccount(ada as UserRecord, 'a new password');
}
