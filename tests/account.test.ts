/*
 * Changes an account through its settings as a person would, and then asks the service itself what
 * has been kept. `start` signs in a user and hands out small helpers that press, open and read in
 * that one window, while its `signIn` goes past the window to the authentication manager. The
 * first test changes the settings, the second moves the account to another address and deletes it,
 * and the third embeds the settings in a frame and collects the messages it sends.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_AtelionShareManager } from '#contract/managers/QZ_AtelionShareManager.ts';
import type { QZ_Authentication } from '#contract/managers/QZ_Authentication.ts';
import { glimpse } from './harness/glimpse.ts';
import { joinTeam } from './harness/join-team.ts';
import { openStranger } from './harness/open-stranger.ts';
import { shareApplication } from './harness/share-application.ts';

async function start() {
  const app = await shareApplication({ signedIn: true });
  const page = await app.page('dashboard');
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  const open = async (tab = 'Profile') => {
    await press('Account');
    await page.getByRole('menuitem', { name: 'Account settings' }).click();
    await page.getByRole('tab', { name: tab }).click();
  };
  // Waits for the alert with this text and closes it, so that the next step finds the window free.
  const read = async (text: string) => {
    await page.getByRole('alertdialog').getByText(text).waitFor();
    await press('OK');
  };
  const authentication = (await app.service()).manager<QZ_Authentication>('QZ_Authentication');
  // By default it tries the password and name that the user started with. The name is looked up at
  // each call, and an address given explicitly takes its place.
  const signIn = (password = 'correct horse', username = app.user?.username ?? '') => authentication.checkUser(username, password);
  return { app, page, press, open, read, signIn };
}

test('name, photo, alerts, password and two-factor sign-in are changed for good', async () => {
  const { app, page, press, open, read, signIn } = await start();
  await open();
  // A lone space has a length but must still count as blank.
  await page.getByLabel('First name').fill(' ');
  await press('Save name');
  await read('Error! First name cannot be blank');
  // An apostrophe, an ampersand and angle brackets show whether the name is escaped or cut on its
  // way: it has to come back letter for letter.
  await page.getByLabel('First name').fill("D'Arcy & <Co>");
  await press('Save name');
  await read('Profile Name has been updated');
  await expect.poll(async () => (await app.ask(page, 'signedInUser'))?.firstName).toBe("D'Arcy & <Co>");

  await open();
  await choosePhoto(page);
  await press('Save photo');
  // A picture that fails to load has a natural width of 0, so two times 240 means that both
  // avatars were really decoded. After the removal no image element is left, hence the empty list.
  const widths = () => page.locator('.qz-avatar img').evaluateAll((all: HTMLImageElement[]) => all.map((each) => each.naturalWidth));
  await expect.poll(widths).toEqual([240, 240]);
  await press('Change photo');
  await page.getByRole('menuitem', { name: 'Remove photo' }).click();
  await press('Remove');
  await expect.poll(widths).toEqual([]);

  await page.getByRole('tab', { name: 'Notifications' }).click();
  await page.getByLabel('Comments on boards').uncheck();
  await page.getByRole('tab', { name: 'Connected apps' }).click();
  await page.getByText('No connected apps').waitFor();
  await page.getByRole('tab', { name: 'Team sign-in' }).click();
  await page.getByLabel('Ask for a login code').click();
  await read('2FA successfully enabled for all Team members');
  await page.getByRole('tab', { name: 'Password' }).click();
  await page.getByLabel('Current password').fill('correct horse');
  for (const name of ['New password', 'New password again']) await page.getByLabel(name, { exact: true }).fill('battery staple');
  await glimpse(page, 'Your password has been changed', () => press('Change password'));
  // Only the box for boards was unchecked, so `mindcove` is false and the other flag stays true.
  const emailAlert = { flag: { lattico: true, mindcove: false } };
  // One answer proves the new password, the name, the login code and the alerts together. Polling
  // goes on while the old state still answers.
  await expect.poll(() => signIn('battery staple')).toMatchObject({ firstName: "D'Arcy & <Co>", auth2fa: true, emailAlert });
});

test('the address changes through the mailed link, and the account is deleted with its password', async () => {
  const { app, page, press, open, read, signIn } = await start();
  await open();
  // The user's own address in capitals is refused as the same one, so case makes no difference;
  // `ada` has no domain.
  for (const [address, refusal] of [
    [app.user?.username.toUpperCase() ?? '', 'The new ID is same as the old one'],
    ['ada', 'Invalid email'],
  ] as const) {
    await page.getByLabel('Email', { exact: true }).fill(address);
    await press('Change ID');
    await read(refusal);
  }
  await page.getByLabel('Email', { exact: true }).fill('ada@new.example');
  await press('Change ID');
  await page.getByLabel('Enter your password').fill('correct horse');
  await page.keyboard.press('Enter');
  await read('No mail leaves this computer');
  const own = await openStranger();
  // Takes the first link in the mail, up to the next white space.
  await own.goto(/http\S+/.exec(await app.lastMail())?.[0] ?? '');
  await own.getByText('wants to sign in with ada@new.example from now on').waitFor();
  await own.getByLabel('Password').fill('correct horse');
  await own.getByRole('button', { name: 'Use this address' }).click();
  await own.getByText('Your Quazel ID has been changed.').waitFor();

  // `expect.fail` throws, so from here on `ada` is a user and not null, as the managers need.
  const ada = (await signIn('correct horse', 'ada@new.example')) ?? expect.fail('The new address does not sign in');
  const service = await app.service();
  const spaces = service.manager<QZ_AtelionManager>('QZ_AtelionManager');
  const [grace, guest] = [await service.signUp('grace@example.com', 'Grace'), await service.signUp('guest@example.com')];
  // Two spaces with two kinds of company: Grace joins the team of “Plans”, while the guest is only
  // a collaborator on “Client”. The question before the deletion names Grace with her address but
  // merely counts the guest.
  for (const title of ['Plans', 'Client']) await spaces.create('', { id: title, title }, ada);
  await joinTeam(service, ada, 'Plans', grace);
  await service.manager<QZ_AtelionShareManager>('QZ_AtelionShareManager').addCollaborator(ada, 'Client', guest.username, 'Reviewer');
  await app.signIn(ada);
  await open();
  await press('Delete account…');
  const question = page.getByRole('alertdialog');
  for (const part of ['“Plans”: Grace Byron (grace@example.com)', '“Client”, which one other person has'])
    await question.getByText(part).waitFor();
  await press('Continue');
  // A wrong password deletes nothing, and the right one can be entered afterwards without pressing
  // Continue again.
  await page.getByLabel('Enter Password').fill('wrong');
  await press('Delete account');
  await read('Your Password is wrong. Try again.');
  await page.getByLabel('Enter Password').fill('correct horse');
  await press('Delete account');
  await read('Quazel Account deleted');
  await app.page('signin');
  expect(await signIn('correct horse', 'ada@new.example')).toBeNull();
  // The space outlives the account of its creator: Grace, who had joined it, now owns it.
  expect(await spaces.getAtelionData(grace, 'Plans', '', '', false, false)).toMatchObject({ permissionType: 'Owner' });
});

test('the account frame shows the settings alone, and tells the window around it', async () => {
  const { page } = await start();
  const told: string[] = [];
  // Makes a function in the page that runs in the test's own process, so the messages are gathered
  // here in the order of their arrival.
  await page.exposeFunction('tell', (cmd: string) => told.push(cmd));
  await page.evaluate(() => {
    // Listens before the frame is added, or its first message could be missed.
    addEventListener('message', ({ data }) => Reflect.get(globalThis, 'tell')(data.cmd));
    const [src, style] = [
      'dashboard.html?accountframe=account&noLogWidget=true',
      'position: fixed; inset: 0; width: 100%; height: 100%; z-index: 999',
    ];
    // A string assigned to `style` is taken as CSS text, so one `Object.assign` sets both the
    // address and the look.
    document.body.append(Object.assign(document.createElement('iframe'), { src, style }));
  });
  await expect.poll(() => told).toEqual(['accountframeloaded']);
  const frame = page.frameLocator('iframe');
  // Hidden elements count too: a navigation that is merely concealed would fail here.
  await expect.poll(() => frame.getByRole('navigation', { name: 'Spaces', includeHidden: true }).count()).toBe(0);
  await frame.getByRole('button', { name: 'Close settings' }).click();
  // Fetched by its name, the method has lost its object, so `call` gives it back.
  await frame.locator('body').evaluate(() => Reflect.get(qz_main, 'logoutSession').call(qz_main));
  await expect.poll(() => told).toEqual(['accountframeloaded', 'accountframeclose', 'accountframelogout']);
});

async function choosePhoto(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Change photo' }).click();
  // The waiting begins before the click, as the event may come before the click is done.
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    page.getByRole('menuitem', { name: 'Choose a picture…' }).click(),
  ]);
  // A screenshot of the page serves as the picture, so no image file is needed.
  await chooser.setFiles({ name: 'me.png', mimeType: 'image/png', buffer: await page.screenshot() });
}
