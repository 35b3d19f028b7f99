/*
 * Follows several people through one long story of sharing boards, with two instances of the
 * application and a plain browser visitor all working against one service. The boards and shares
 * are made directly through the service's managers, while the invited people act through the pages
 * as they would by hand. The second instance is given the address of the first one's service,
 * which is how a share made on one side turns up on the other. The steps lean on each other: later
 * ones need the boards, the account and the last mail that earlier ones left behind.
 */
import { once } from 'node:events';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { QZ_UserManager } from '#contract/managers/QZ_UserManager.ts';
import { openStranger } from './harness/open-stranger.ts';
import { photograph } from './harness/photograph.ts';
import { startApplication } from './harness/start-application.ts';

/**
 * Polls because a board opens some time after the click or link that asked for it. While there is
 * no editor or project yet the id is undefined, which simply counts as not there yet.
 */
const shows = (page: Page, id: string) => expect.poll(() => page.evaluate(() => qz_main.editorController?.projectObj?.id)).toBe(id);

test('who was invited before having an account joins in their own window, and links lead members to what is shared', async () => {
  const app = await startApplication({ signedIn: true, settings: { QZ_TRUSTED_MAIL_DOMAINS: '' } });
  const [service, ada, url] = [await app.service(), app.user, await app.serviceUrl()];
  if (!ada) throw new Error('Nobody is signed in');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
  await service.manager<QZ_AtelionManager>('QZ_AtelionManager').create('', { id: 'Research', title: 'Research' }, ada);
  // The eid `first` is what the link ending in `#/page/first` names at the end of the test.
  const data = '<qzproject><page eid="first" pageName="First"></page></qzproject>';
  for (const [id, drawingType] of Object.entries({ Plan: 'mindcove', Screens: 'wireframe' }))
    await projects.create(ada, { id, title: id, drawingType, data, projectType: 'uidrawing' });
  // Shared before anybody has an account with this address. Grace signs up below with exactly the
  // same one, and that is how the invitation finds her.
  await projects.addCollaborator(ada, 'Plan', 'grace@elsewhere.net', 'Editor');

  const hers = await startApplication({ serviceUrl: url });
  const grace = await hers.page('signin');
  await grace.getByRole('link', { name: 'Create Account' }).click();
  await grace.getByLabel('First name').fill('Grace');
  await grace.getByLabel('Email').fill('grace@elsewhere.net');
  await grace.getByLabel('Password').fill('correct horse');
  await grace.keyboard.press('Enter');
  await grace.getByRole('button', { name: 'Continue' }).click();
  // A locator looks the dialog up anew at each use, so this one serves for each time the
  // invitation comes back.
  const invitation = grace.getByRole('alertdialog', { name: /invites you to “Plan”/ });
  await invitation.waitFor();
  await photograph(grace, 'invitation');
  await invitation.getByRole('button', { name: 'Not now' }).click();
  await invitation.waitFor({ state: 'detached' });
  // It waits in the bell.
  await grace.getByRole('button', { name: 'Notifications' }).click();
  await photograph(grace, 'waiting');
  await grace.getByRole('button', { name: 'invites you to “Plan”' }).click();
  await invitation.getByRole('button', { name: 'Not now' }).click();
  // Her window stays in front.
  await service.manager<QZ_UserManager>('QZ_UserManager', ada).sendInvite('', ada, { id: 'Plan' }, 'grace@elsewhere.net', 'Editor', false);
  // The bell is not opened this time: the invite sent just above has to bring the dialog up by
  // itself, or this click finds nothing to press.
  await invitation.getByRole('button', { name: 'Join' }).click();
  await shows(grace, 'Plan');

  await projects.addCollaborator(ada, 'Screens', 'grace@elsewhere.net', 'Reviewer');
  // Filling in the link is enough, no Enter follows.
  await grace.getByPlaceholder('Search by name').fill(`${url}editor.jsp?projectid=Screens`);
  await shows(grace, 'Screens');
  // The second start has to end by itself with code 0 and no signal, and the window already open,
  // which showed Screens, has to change to Plan.
  expect(await once(hers.startAgain(['quazel://board/Plan']), 'exit')).toEqual([0, null]);
  await shows(grace, 'Plan');

  const dashboard = await app.page('dashboard');
  const search = dashboard.getByPlaceholder('Search everything');
  await search.fill(`${url}#/space/Research`);
  await dashboard.getByRole('heading', { name: 'Research' }).waitFor();
  // A link to a space stays within the dashboard, one to a board opens a page of its own.
  await search.fill(`${url}#/board/Plan`);
  await shows(await app.page('mindcove-editorview'), 'Plan');

  await projects.addCollaborator(ada, 'Plan', 'new@elsewhere.net', 'Editor');
  const stranger = await openStranger();
  // Takes the first unbroken run that starts with http and has `join` further on. It reads the
  // last mail, so nothing that sends another may come between the share and this line.
  await stranger.goto(/http\S+join\S+/.exec(await app.lastMail())?.[0] ?? '');
  await stranger.getByText('new@elsewhere.net').waitFor();
  await photograph(stranger, 'join');
  await stranger.getByLabel('First name').fill('Newton');
  await stranger.getByLabel('Password').fill('correct horse');
  await stranger.getByRole('button', { name: 'Join' }).click();
  const open = stranger.getByRole('link', { name: 'Open Quazel' });
  await expect.poll(() => open.getAttribute('href')).toBe('quazel://board/Plan');
  await photograph(stranger, 'joined');
  await stranger.goto(`${url}editor.jsp?projectid=Screens#/page/first`);
  // The id moves from the query into the path and the part after the hash is kept as it was:
  // `projectid=Screens#/page/first` becomes `board/Screens#/page/first`.
  await expect.poll(() => open.getAttribute('href')).toBe('quazel://board/Screens#/page/first');
  await photograph(stranger, 'link');
});
