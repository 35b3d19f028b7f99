/*
 * Drives real application windows through two ways of sharing: with members, and by a public link.
 * The first test runs two applications against one service, so that a change made in one window
 * has to reach the other while that stays open. The second prepares a space and its boards through
 * the service's managers, publishes them in the window, and then visits them as a stranger. In
 * both, the order of steps matters, since later ones use the members, links and key that earlier
 * ones made.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { glimpse } from './harness/glimpse.ts';
import { joinTeam } from './harness/join-team.ts';
import { openDashboard } from './harness/open-dashboard.ts';
import { openEditor, openProject, pageXML, rectangles } from './harness/open-project.ts';
import { openStranger } from './harness/open-stranger.ts';
import { photograph } from './harness/photograph.ts';
import { shareApplication } from './harness/share-application.ts';
import { startApplication } from './harness/start-application.ts';

/**
 * A confirmation can open over another dialog, so the last one in the document is meant. The exact
 * name keeps "Share" from matching a longer label.
 */
const press = (page: Page, name: string) => page.locator('dialog').last().getByRole('button', { name, exact: true }).click();
/**
 * The text matches any part of a row, without regard to case: "grace@" picks one row, "@" every
 * row that shows an address. As a locator it is looked up anew at each use, so it also serves
 * after the list has changed.
 */
const member = (page: Page, text: string) => page.getByRole('list', { name: 'Members' }).getByRole('listitem').filter({ hasText: text });

/**
 * The text must fit a single row with a single button, or the click fails. The menu is sought on
 * the whole page, not inside the row.
 */
async function manage(page: Page, text: string, entry: string): Promise<void> {
  await member(page, text).getByRole('button').click();
  await page.getByRole('menu').getByText(entry, { exact: true }).click();
}

test('members are invited, restricted and removed, and an open editor follows at once', async () => {
  const app = await shareApplication();
  const { editor, project, user } = await openProject(app, rectangles(1));
  const grace = await (await app.service()).signUp('grace@example.com');
  await editor.getByRole('button', { name: 'Share' }).click();
  const emails = editor.getByRole('textbox', { name: 'Emails' });
  // Split at its comma, this leaves nothing but blanks, which has to count as no address at all.
  await emails.fill(' , ');
  await emails.press('Enter');
  await editor.getByText('Enter a valid email to add a collaborator').waitFor();
  // Grace stands here in two spellings and the user's own address is refused, so four entries
  // bring two new members. Together with the row that is there already, that makes the three
  // polled for below.
  await emails.fill(`grace@example.com, ${user.username}, GRACE@example.com,new@example.com`);
  await glimpse(editor, 'Copy a link to hand over', () => emails.press('Enter'));
  await editor.getByText('You cannot share it with yourself').waitFor();
  await expect.poll(() => member(editor, '@').count()).toBe(3);

  const stranger = await openStranger();
  const invitation = () => app.lastMail('To: new@example.com');
  // Kept for comparison: resending has to produce another mail, and the poll below waits until the
  // latest one differs from this.
  const first = await invitation();
  await glimpse(editor, 'No mail leaves this computer', () => manage(editor, 'new@', 'Resend invitation'));
  // The new link replaces that of the first invitation.
  await expect.poll(invitation).not.toBe(first);
  await stranger.goto(/http\S+/.exec(await invitation())?.[0] ?? '');
  await stranger.getByLabel('First name').fill('Newton');
  await stranger.getByLabel('Password').fill('correct horse');
  await stranger.getByRole('button', { name: 'Join' }).click();
  await stranger.getByText('You have joined').waitFor();
  await member(editor, 'Newton').waitFor();

  // A second application on the service of the first, so whatever passes between the two windows
  // goes through that service.
  const other = await shareApplication({ serviceUrl: await app.serviceUrl() });
  const hers = await openEditor(other, grace, project);
  // Without a live connection before the change, the test could not tell following at once from
  // merely loading the new state.
  await hers.waitForFunction(() => qz_main.dashboardRtcController?.socket?.connected);
  await manage(editor, 'grace@', 'Permissions');
  await editor.getByRole('switch', { name: 'Upload images' }).click();
  // Compared with false itself, because the chain gives undefined as long as a part of it is not
  // there, and that must not pass.
  await hers.waitForFunction(() => qz_main.editorController?.projectObj?.sharePerm?.canUploadImage === false);
  await photograph(editor, 'members');
  // She is just pressing on something.
  await hers.locator('.qzWFCompCls').hover();
  await hers.mouse.down();
  await manage(editor, 'grace@', 'Reviewer');
  // The button is still held down while the editor is taken away. Its release afterwards falls on
  // a page without an editor, and must not bring up the properties.
  await hers.waitForFunction(() => !qz_main.editorController?.EDITOR);
  await hers.mouse.up();
  await expect.poll(() => hers.getByRole('complementary', { name: 'Properties' }).count()).toBe(0);
  // Read before and after the role changes back: the same id shows that the page went on with its
  // connection instead of opening another.
  const connection = () => hers.evaluate(() => qz_main.rtc?.socket?.id);
  const before = await connection();
  await glimpse(hers, 'You can edit this project now.', () => manage(editor, 'grace@', 'Editor'));
  await expect.poll(connection).toBe(before);
  await manage(editor, 'grace@', 'Remove');
  await press(editor, 'Remove');
  await hers.getByText('You have no access to this project.').first().waitFor();

  // Grace was removed above, so the row awaited at the end, with its role, has to come from
  // sharing a second time through the team list.
  await emails.fill('gra');
  await editor.getByRole('list', { name: 'Suggestions' }).waitFor();
  await photograph(editor, 'suggestions');
  await press(editor, 'Team list');
  await editor.getByRole('checkbox', { name: 'Select all' }).check();
  await photograph(editor, 'team');
  await press(editor, 'Share');
  await member(editor, 'grace@').getByText('Editor').waitFor();
});

test('a stranger opens a link with its key and plays the prototype, also after a change of owner and a restart, until it is removed', async () => {
  const app = await startApplication();
  const service = await app.service();
  const user = await service.signUp('ada@example.com');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  await service.manager<QZ_AtelionManager>('QZ_AtelionManager').create('', { id: 'research', title: 'Research' }, user);
  const grace = await service.signUp('grace@example.com');
  await joinTeam(service, user, 'research', grace);
  // Both pages start empty. Their eids are what savePage and the hotspot's link refer to further
  // down.
  const data = '<qzproject><page eid="first" pageName="First"></page><page eid="second" pageName="Second"></page></qzproject>';
  // Each title is also the id, which is why the links made later can be awaited as "id=Ideas" and
  // "id=Checkout". "Secret" is not published and must be missing from the stranger's list.
  for (const [title, drawingType] of [
    ['Secret', ''],
    ['Ideas', 'mindcove'],
    ['Checkout', 'wireframe'],
  ] as const)
    await projects.create(user, { id: title, title, drawingType, data, projectType: 'uidrawing', spaceId: 'research' });
  // Points at the page with the eid "second". That page gets nine rectangles, so seeing #r8 after
  // a click on the hotspot proves the jump, as the first page has no such element.
  const link = '<property name="link" type="String">onclick:--:page:--:second</property>';
  const hotspot = `<component type="QZ_Hotspot" eid="spot" cid="spot" x="40" y="40" w="100" h="100"><settings>${link}</settings></component>`;
  await projects.savePage(user, { projectid: 'Checkout', eid: 'first', name: 'First', data: pageXML([hotspot]) });
  await projects.savePage(user, { projectid: 'Checkout', eid: 'second', name: 'Second', data: pageXML(rectangles(9)) });
  await projects.savePage(user, { projectid: 'Ideas', eid: 'first', name: 'First', data: pageXML(rectangles(3)) });

  const ada = await openDashboard(app, user);
  await ada.getByRole('navigation', { name: 'Spaces' }).getByRole('button', { name: 'Research' }).click();
  await ada.getByRole('button', { name: 'Share', exact: true }).click();
  await ada.getByRole('switch', { name: 'Public link' }).click();
  const slug = ada.getByRole('textbox', { name: 'URL slug' });
  // Three characters, two short of the minimum. The field stays open for a longer one.
  await slug.fill('our');
  await slug.press('Enter');
  await ada.getByText('URL slug should be minimum of 5 characters').waitFor();
  await slug.fill('our-research');
  await slug.press('Enter');
  await press(ada, 'Manage');
  for (const name of ['Ideas', 'Checkout']) {
    await ada.getByRole('switch', { name }).click();
    await ada.getByRole('alertdialog').getByRole('button', { name: 'Create' }).click();
    await ada.getByText(`id=${name}`).waitFor();
  }
  // Still finds the row once its link reads "new-checkout", since the filter ignores case and
  // accepts a part of the text.
  const row = ada.getByRole('list', { name: 'Items' }).getByRole('listitem').filter({ hasText: 'Checkout' });
  await row.getByRole('button', { name: 'Edit link' }).click();
  await slug.fill('new-checkout');
  await ada.getByLabel('Protect with key').check();
  // The first attempt has the key switched on but left empty. It must be refused with the dialog
  // still open, so that the key can be filled in and the same button pressed again.
  await press(ada, 'Update link');
  await ada.getByText('Enter a key, or turn off Protect with key.').waitFor();
  await ada.getByRole('textbox', { name: 'Key' }).fill('sesame');
  await photograph(ada, 'link');
  await press(ada, 'Update link');
  await ada.getByText('id=new-checkout').waitFor();
  await row.getByRole('button', { name: 'Embed code' }).click();
  // Takes what stands between the quotes of src, up to the first closing one. The address is kept
  // for the stranger, who opens it after the hand-over and the restart.
  const [, embed = ''] = /src="(.*?)"/.exec(await row.locator('code').innerText()) ?? [];
  await photograph(ada, 'embed');
  await press(ada, 'Done');
  // Counted from zero, so this waits for the second mark: two boards are public by now.
  await ada.getByRole('img', { name: 'Public' }).nth(1).waitFor();
  await ada.getByRole('main').getByRole('button', { name: 'Options' }).first().click();
  await ada.getByRole('menuitem', { name: 'Settings' }).click();
  await ada.getByRole('tab', { name: 'Activity' }).click();
  // A run that passes midnight finds its earlier entries under "Yesterday".
  await ada
    .getByRole('heading', { name: /Today|Yesterday/ })
    .first()
    .waitFor();
  await photograph(ada, 'settings');

  await ada.getByRole('tab', { name: 'Ownership' }).click();
  await ada.getByRole('radio', { name: 'grace@' }).check();
  await press(ada, 'Next');
  await press(ada, 'Hand over');
  // The hand-over is complete when the space has left the former owner's navigation. The restart
  // must not come before that.
  await ada.getByRole('navigation', { name: 'Spaces' }).getByRole('button', { name: 'Research' }).waitFor({ state: 'detached' });

  const url = await app.serviceUrl();
  await app.restart();
  // Links that were handed out contain this address, so the service has to come back at the same
  // one.
  expect(await app.serviceUrl()).toBe(url);
  const stranger = await openStranger();
  await stranger.goto(`${url}space/our-research#Ideas`);
  // Resolved at each use, so it goes on working when another link puts another board into the
  // frame.
  const frame = stranger.frameLocator('iframe');
  await frame.locator('#r2').waitFor();
  await photograph(stranger, 'public-board');
  await expect.poll(() => stranger.getByRole('link').allInnerTexts()).toEqual(['Checkout', 'Ideas']);
  await stranger.getByRole('link', { name: 'Checkout' }).click();
  await frame.getByLabel('Key').fill('sesame');
  await frame.getByRole('button', { name: 'Open' }).click();
  await frame.locator('#spot').click();
  await frame.locator('#r8').waitFor();
  await photograph(stranger, 'public-space');
  await frame.getByRole('button', { name: 'Docs' }).click();
  await frame.getByRole('region', { name: 'Docs' }).waitFor();
  await frame.getByRole('button', { name: 'Comment', exact: true }).click();
  await frame.getByRole('button', { name: 'Add a comment' }).click();
  await frame.getByLabel('Your name').fill('Vera');
  await frame.getByRole('textbox', { name: 'Add a comment' }).fill('Looks good');
  await photograph(stranger, 'public-comments');
  await frame.getByRole('button', { name: 'Post' }).click();
  await frame.getByText('Vera (visitor)').waitFor();
  // The hotspot shows without the key being typed again, in the same browser that gave it before.
  await stranger.goto(embed);
  await stranger.locator('#spot').waitFor();
  await stranger.getByRole('button', { name: 'All pages' }).click();
  await stranger.getByRole('dialog').getByText('Second').waitFor();
  await photograph(stranger, 'public-pages');

  // Called as the new owner, since the space has changed hands.
  await service.manager<QZ_ProjectManager>('QZ_ProjectManager', grace).updateProjectPublic(grace, { id: 'Checkout', share: false }, null);
  // The open page notices by itself.
  await stranger.getByText('This link leads nowhere').waitFor();
});
