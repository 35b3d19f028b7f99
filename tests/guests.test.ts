import { gzipSync } from 'node:zlib';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_FeedbackManager } from '#contract/managers/QZ_FeedbackManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { boxOf } from './harness/box-of.ts';
import { openDashboard } from './harness/open-dashboard.ts';
import { makeProject, openProject, rectangles } from './harness/open-project.ts';
import { openStranger } from './harness/open-stranger.ts';
import { photograph } from './harness/photograph.ts';
import { shareApplication } from './harness/share-application.ts';

const phone = { viewport: { width: 390, height: 760 }, hasTouch: true, isMobile: true };

test('a link shows a client what its owner has chosen, and the team hears what the client says', async () => {
  const app = await shareApplication();
  const service = await app.service();
  const { editor, project, user } = await openProject(app, rectangles(3));
  const comments = service.manager<QZ_FeedbackManager>('QZ_FeedbackManager', user);
  for (const id of ['one', 'two'])
    await comments.addFeedback(user, { id, projectid: project.id, pageid: 'first', message: 'This client never pays on time' });

  await editor.getByRole('button', { name: 'Share' }).click();
  await editor.getByRole('switch', { name: 'Public link & embed' }).click();
  const question = editor.getByRole('alertdialog', { name: 'Create public link for this project?' });
  await question.getByText('with 2 comments of your team').waitFor();
  await photograph(editor, 'link-question');
  await question.getByRole('button', { name: 'Choose what it shows…' }).click();
  await editor.getByLabel('Allow export').uncheck();
  await editor.getByLabel('URL slug').fill('for-client');
  await editor.getByRole('button', { name: 'Create link' }).click();
  await editor.getByText('for-client').waitFor();
  await editor.getByRole('button', { name: 'Edit link' }).click();
  await editor.getByLabel('URL slug').fill('for-client-2');
  await editor.getByText('The address until now stops working.').waitFor();
  await photograph(editor, 'link-address');
  await editor.getByRole('button', { name: 'Cancel' }).click();
  await editor.getByRole('button', { name: 'Done' }).click();

  const client = await openStranger(phone);
  await client.goto(`${await app.serviceUrl()}view/for-client`);
  await client.getByRole('button', { name: 'Show the bars' }).click();
  expect(await client.getByRole('button', { name: 'Export' }).count()).toBe(0);
  const comment = client.getByRole('textbox', { name: 'Add a comment' });
  const begin = async () => {
    await client.getByRole('button', { name: 'Comment', exact: true }).click();
    await client.getByRole('button', { name: 'Add a comment' }).click();
  };
  const write = async (message: string) => {
    await begin();
    await comment.fill(message);
  };
  const dashboard = await openDashboard(app, user);
  await write('The logo is old');
  await client.getByLabel('Your name').fill('Vera');
  await client.getByRole('button', { name: 'Post' }).click();
  await dashboard.getByRole('button', { name: 'Notifications' }).and(dashboard.locator('[aria-description="1 unread"]')).click();
  await dashboard.getByRole('dialog', { name: 'Notifications' }).getByText('The logo is old').waitFor();
  await photograph(dashboard, 'bell');

  await comments.addFeedback(user, { id: 'three', projectid: project.id, pageid: 'first', message: 'The new one comes today' });
  await client.getByText('The new one comes today').waitFor();
  await client.reload();
  await client.getByRole('button', { name: 'Show the bars' }).click();
  await write('And so is this');
  expect(await client.getByLabel('Your name').inputValue()).toBe('Vera');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  await projects.updateProjectPublic(user, { id: project.id, share: false }, null);
  await client.getByText('This link leads nowhere').waitFor();

  // The next link to the same project gives the words back, until they are posted.
  await projects.updateProjectPublic(user, { id: project.id, share: true }, 'for-client-3');
  for (const words of ['And so is this', '']) {
    await client.goto(`${await app.serviceUrl()}view/for-client-3`);
    await client.getByRole('button', { name: 'Show the bars' }).click();
    await begin();
    expect(await comment.inputValue()).toBe(words);
    if (!words) break;
    await client.getByRole('button', { name: 'Post' }).click();
    await comment.waitFor({ state: 'detached' });
  }
});

test('on a phone a client reads a document, sees a picture and picks from a space, with a sign before the code is there', async () => {
  const app = await shareApplication();
  const service = await app.service();
  const user = await service.signUp('ada@example.com');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  const spaces = service.manager<QZ_AtelionManager>('QZ_AtelionManager');
  await spaces.create('', { id: 'client', title: 'Client' }, user);
  const data = '<qzproject><page eid="first" pageName="First"></page></qzproject>';
  const offer = { id: 'Offer', title: 'Offer', drawingType: 'doc', data, projectType: 'uidrawing', spaceId: 'client' };
  await projects.create(user, offer);
  const text = { title: 'Offer', blocks: [{ quilljs_editor: JSON.stringify({ ops: [{ insert: 'Three prices\n' }] }) }] };
  await projects.saveDocs(user, 'Offer', { id: 'Offer', compressedData: gzipSync(JSON.stringify(text)).toString('base64') } as never);
  const png = sharp({ create: { width: 900, height: 600, channels: 3, background: '#2f6b4f' } }).png();
  const uploaded = await service.upload(user, 'designfileupload', { spaceid: 'client' }, new Uint8Array(await png.toBuffer()));
  const { designfileid: picture } = JSON.parse(uploaded[1]);
  for (const id of ['Offer', picture]) await projects.updateProjectPublic(user, { id, share: true }, null);
  await spaces.updatePublic(user, 'client', 'our-client', true, user.company);

  const url = await app.serviceUrl();
  const client = await openStranger(phone);
  let goOn = () => {};
  const line = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  await client.route(/\/assets\/.*\.js$/, (route) => line.then(() => route.continue()));
  await client.goto(`${url}view/Offer`, { waitUntil: 'commit' });
  await client.locator('.qz-spinner').waitFor();
  goOn();
  await client.getByText('Three prices').waitFor();
  await expect.poll(async () => (await boxOf(client.getByRole('region', { name: 'Docs' }))).height).toBeGreaterThan(650);
  await client.locator('.qz-starting').waitFor({ state: 'detached' });
  await photograph(client, 'phone-document');

  await client.goto(`${url}file/${picture}`);
  await expect.poll(async () => (await boxOf(client.locator('.design-picture'))).width).toBeGreaterThan(340);
  await client.locator('.qz-starting').waitFor({ state: 'detached' });
  await client.getByRole('button', { name: 'Side panel' }).click();
  await client.getByRole('heading', { name: 'Versions' }).waitFor();
  expect(await client.getByRole('textbox', { name: 'Notes' }).count()).toBe(0);
  await projects.updateProjectPublic(user, { id: picture, share: false }, null);
  await client.getByText('This link leads nowhere').waitFor();

  await client.goto(`${url}space/our-client`);
  await client.getByRole('link', { name: 'Offer' }).click();
  await client.getByRole('link', { name: 'Offer' }).waitFor({ state: 'hidden' });
  await client.frameLocator('iframe').getByText('Three prices').waitFor();
  await photograph(client, 'phone-space');
  await spaces.updatePublic(user, 'client', null, false, user.company);
  await client.getByText('This link leads nowhere').waitFor();
  expect(await client.locator('iframe').count()).toBe(0);
});

test('an embed shows on a site without TLS, to whose frames the browser gives less, and asks there for a new key', async () => {
  const app = await shareApplication();
  const { user, project } = await makeProject(app, rectangles(3), 'mindcove');
  const projects = (await app.service()).manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  await projects.updateProjectPublic(user, { id: project.id, share: true }, null);
  const site = await openStranger();
  await site.setContent(`<iframe width="700" height="500" src="${await app.serviceUrl()}get/iembed/${project.id}"></iframe>`);
  const embed = site.frameLocator('iframe');
  await embed.locator('#r2').waitFor();
  await embed.locator('.qz-starting').waitFor({ state: 'detached' });
  expect(await embed.locator('body').evaluate(() => isSecureContext)).toBe(false);

  const link = { slug: project.id, urlview: 'page', key: 'sesame', enableExport: true, enableComments: true, enableDocs: true };
  await projects.savePublicLink(user, project.id, link);
  await embed.getByLabel('Key').fill('sesame');
  await photograph(site, 'embed-key');
  await embed.getByLabel('Key').press('Enter');
  await embed.locator('#r2').waitFor();
  await projects.updateProjectPublic(user, { id: project.id, share: false }, null);
  await embed.getByText('This link leads nowhere').waitFor();
  await photograph(site, 'embed-closed');
});
