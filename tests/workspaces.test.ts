/*
 * Follows two people on their dashboards, Ada who owns a space and Grace who is a member of it.
 * `startTeam` builds this state through the service and returns once both dashboards are
 * connected, so that a change by one can reach the other. The tests then act mostly in Ada's
 * window and poll Grace's, using small helpers that find spaces and cards by their accessible
 * names. Changes are followed through renaming, trash, restoring, membership and ownership, and
 * finally through the activity list and the analytics.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { joinTeam } from './harness/join-team.ts';
import { openDashboard } from './harness/open-dashboard.ts';
import { photograph } from './harness/photograph.ts';
import { shareApplication } from './harness/share-application.ts';

/** Ada's "Research" with two projects, open on her dashboard and on that of Grace, who is an editor there. */
async function startTeam() {
  const app = await shareApplication();
  const service = await app.service();
  const [owner, member] = await Promise.all([service.signUp('ada@example.com'), service.signUp('grace@example.com')]);
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
  for (const title of ['Archive', 'Research'])
    await service.manager<QZ_AtelionManager>('QZ_AtelionManager').create(owner.company, { id: title, title }, owner);
  await joinTeam(service, owner, 'Research', member);
  // Created one after the other, which fixes their order; the dashboards are expected to list the
  // later one, One, first.
  for (const title of ['Two', 'One'])
    await projects.create(owner, { projectType: 'uidrawing', drawingType: 'wireframe', id: title, title, spaceId: 'Research' });
  // Grace gets an application of her own on the same service, so her windows and alerts are
  // separate from Ada's.
  const other = await shareApplication({ serviceUrl: await app.serviceUrl() });
  const [ada, grace] = await Promise.all([openDashboard(app, owner), openDashboard(other, member)]);
  for (const page of [ada, grace]) {
    await space(page, 'Research').click();
    await expectCards(page).toEqual(['One', 'Two']);
    // A change made before the socket is connected would not be pushed to this window.
    await page.waitForFunction(() => qz_main.dashboardRtcController?.socket?.connected);
  }
  return { ada, grace, other, owner, projects };
}

const side = (page: Page) => page.getByRole('navigation', { name: 'Spaces' });
/**
 * A name given as a string matches any part of the accessible name. "Research" is enough to find
 * the space, and "Studies 1 member, 2 projects" checks its counts as well.
 */
const space = (page: Page, name: string) => side(page).getByRole('button', { name });
const card = (page: Page, name: string) =>
  page
    .getByRole('main')
    .getByRole('listitem')
    .filter({ has: page.getByText(name, { exact: true }) });
/**
 * Hands back an unfinished poll: the caller adds the matcher and has to await it, and the texts
 * are read again until they match.
 */
const expectCards = (page: Page) => expect.poll(() => page.getByRole('main').locator('.qz-card b').allInnerTexts());
/**
 * Takes the last dialog in the page, so a confirmation placed after another dialog is the one
 * answered.
 */
const press = (page: Page, name: string) => page.locator('dialog').last().getByRole('button', { name, exact: true }).click();

/**
 * `name` serves only to find the default target. Callers that pass a space as `target` leave it
 * empty.
 */
async function choose(page: Page, name: string, entry: string, target = card(page, name)): Promise<void> {
  await target.click({ button: 'right' });
  await page.getByRole('menuitem', { name: entry }).click();
}

async function answer(page: Page, text: string): Promise<void> {
  await page.getByRole('dialog').getByRole('textbox').fill(text);
  await page.keyboard.press('Enter');
}

test('a member sees each change at once, is alerted, and catches up after an outage', async () => {
  const { ada, grace, other } = await startTeam();
  await grace.evaluate(() => {
    globalThis.Notification = new Proxy(Notification, {
      // Keeps the latest alert where the test can reach it, since a system notification cannot be
      // clicked from here. `Reflect.set` returns true, so the expression yields the new object,
      // which `construct` must return. Static members such as the permission still come from the
      // real class.
      construct: (Class, given: [string]) => Reflect.set(globalThis, 'shown', new Class(...given)) && Reflect.get(globalThis, 'shown'),
    });
  });
  await choose(ada, 'One', 'Rename');
  await answer(ada, 'Plan');
  await expectCards(grace).toEqual(['Plan', 'Two']);
  await choose(ada, 'Two', 'Lock');
  await card(grace, 'Two').getByRole('img', { name: 'Locked' }).waitFor();
  await choose(ada, 'Plan', 'Duplicate');
  await expectCards(grace).toEqual(['Copy of Plan', 'Plan', 'Two']);
  await choose(ada, 'Two', 'Move');
  // Confirms the place that the dialog offers. The card leaves the space, so it leaves Grace's
  // list too.
  await press(ada, 'Move');
  await expectCards(grace).toEqual(['Copy of Plan', 'Plan']);

  const bell = grace.getByRole('button', { name: 'Notifications' });
  // One unread alert stands against four changes by Ada, so the number does not count each change.
  await expect.poll(() => bell.innerText()).toBe('1');
  await grace.evaluate(() => Reflect.get(globalThis, 'shown').dispatchEvent(new Event('click')));
  const editor = await other.page('editor');
  // The editor window has its own connection, needed below to hear of the deletion while the
  // dashboard is cut off.
  await editor.waitForFunction(() => qz_main.dashboardRtcController?.socket?.connected);
  await expect.poll(() => editor.title()).toBe('Plan');
  // Whoever follows an alert has read it.
  await expect.poll(() => bell.innerText()).toBe('');

  // `void` keeps the socket from being returned, as it could not be passed out of the page in a
  // useful form.
  await grace.evaluate(() => void qz_main.dashboardRtcController?.socket?.disconnect());
  await choose(ada, 'Plan', 'Delete');
  await press(ada, 'Delete');
  await editor.getByText('This project is in the trash').waitFor();
  await editor.waitForFunction(() => !qz_main.editorController?.EDITOR);
  await grace.evaluate(() => void qz_main.dashboardRtcController?.socket?.connect());
  // Nothing was pushed to the dashboard during the outage, so the list must be brought up to date
  // on connecting again.
  await expectCards(grace).toEqual(['Copy of Plan']);
  // The keyboard goes on with the neighbour of what was deleted.
  await expect.poll(() => ada.evaluate(() => document.activeElement?.ariaLabel)).toBe('Copy of Plan');
  await expect.poll(() => bell.innerText()).toBe('1');
  await bell.click();
  await grace.getByText('Moved “Plan” to the trash').waitFor();
  await grace.getByRole('button', { name: 'Clear' }).click();
  await grace.getByText('Nothing new').waitFor();

  await space(ada, 'Trash').click();
  await card(ada, 'Plan').getByText('30 days left').waitFor();
  await card(ada, 'Plan').getByRole('button', { name: 'Restore' }).click();
  await expectCards(grace).toContain('Plan');
  // The same window that lost `EDITOR` when the project was trashed gets it back on restoring,
  // without being reloaded.
  await editor.waitForFunction(() => qz_main.editorController?.EDITOR && !qz_main.editorController.projectObj?.isdeleted);
});

test('workspaces are renamed, trashed, restored and left; what the service refuses stays as it was', async () => {
  const { ada, grace } = await startTeam();
  await choose(ada, 'One', 'Send a copy');
  // A refused address leaves the dialog open, so the second answer goes into the same field.
  await answer(ada, 'nobody@example.com');
  await ada.getByText('No Quazel account uses nobody@example.com.').waitFor();
  await answer(ada, 'grace@example.com');
  await ada.getByText('A copy of "One" is on its way to grace@example.com.').waitFor();
  await ada.keyboard.press('Enter');
  await ada.getByRole('dialog').waitFor({ state: 'detached' });
  // The copy lands in Grace's own default space, not in the shared one.
  await space(grace, 'Default space 1 project').waitFor();

  await choose(ada, '', 'Rename', space(ada, 'Research'));
  await answer(ada, 'Studies');
  await grace.getByRole('heading', { name: 'Studies' }).waitFor();
  for (const name of ['Studies', 'Archive']) {
    await choose(ada, '', 'Move to trash', space(ada, name));
    await press(ada, 'Move to trash');
    // The trash has them in the order in which they came.
    await space(ada, name).waitFor({ state: 'detached' });
  }
  await grace.getByRole('heading', { name: 'Recent projects' }).waitFor();
  await space(ada, 'Trash 2').click();

  // Fails the first request to delete and lets the next one through.
  await ada.route('**/*deleteSpacefromTrash*', (route) => route.abort(), { times: 1 });
  for (const isRefused of [true, false]) {
    // In the second round this shows that the refused deletion has left both cards in place; only
    // after that round is Archive gone.
    await expectCards(ada).toEqual(['Archive', 'Studies']);
    await choose(ada, 'Archive', 'Delete forever');
    await press(ada, 'Delete forever');
    if (isRefused) await ada.getByRole('alertdialog', { name: 'The space could not be deleted.' }).getByRole('button').click();
  }
  await expectCards(ada).toEqual(['Studies']);
  await choose(ada, 'Studies', 'Restore');

  // Grace was not invited again, so restoring the space has brought her membership back with it.
  await choose(grace, '', 'Leave space', space(grace, 'Studies'));
  await press(grace, 'Leave');
  await space(grace, 'Studies').waitFor({ state: 'detached' });
  await space(ada, 'Studies 1 member, 2 projects').waitFor();

  await choose(ada, '', 'Share', space(ada, 'Studies'));
  await answer(ada, 'grace@example.com');
  await space(grace, 'Studies').waitFor();
  await press(ada, 'Done');
  // Being invited to the space is not enough for taking it over. No heir is offered until Grace
  // has accepted her seat in the team.
  await choose(ada, '', 'Change ownership', space(ada, 'Studies'));
  await ada.getByText('only to another member who has accepted the invitation').waitFor();
  await grace.getByRole('button', { name: 'Notifications' }).click();
  await grace.getByText('has a seat for you in the team').click();
  await photograph(grace, 'seat');
  await press(grace, 'Join the team');
  // Ada still has the dialog open.
  const heir = ada.getByRole('radio', { name: 'grace@example.com' });
  // Reads the drawn dot, not the `checked` state, so a radio that is chosen but does not look so
  // would fail.
  const looksChosen = () => heir.evaluate((radio) => getComputedStyle(radio, '::before').opacity === '1');
  expect(await looksChosen()).toBe(false);
  await heir.check();
  expect(await looksChosen()).toBe(true);
  await press(ada, 'Next');
  await press(ada, 'Hand over');
  await space(ada, 'Studies').waitFor({ state: 'detached' });
  // The count stays at one member after the handover.
  await space(grace, 'Studies 1 member, 2 projects').waitFor();
});

test('the activity pages, filters, searches, follows and opens; analytics counts', async () => {
  const { ada, grace, other, owner, projects } = await startTeam();
  // More entries than the 30 that the list shows at first, so the rest must be fetched by
  // scrolling.
  for (let index = 0; index < 40; index++) {
    const entry = { id: `e${index}`, type: 'page', operation: 'new--__--page', label: `Page ${index}`, action: true, projectid: 'One' };
    await projects.addActivity(owner, entry, false);
  }
  await grace.getByRole('button', { name: 'Activity' }).click();
  const entries = grace.getByRole('list', { name: 'Entries' }).getByRole('listitem');
  // One poll kept for several checks: each matcher called on it counts the entries afresh.
  const expectEntries = expect.poll(() => entries.count());
  await expectEntries.toBe(30);
  await choose(ada, 'Two', 'Delete');
  await press(ada, 'Delete');
  // The new entry comes on top of the open list without a reload.
  await entries.first().getByText('trashed the project').waitFor();
  await entries.last().scrollIntoViewIfNeeded();
  // The 40 entries added above and the one for the trashed project make 41.
  await expectEntries.toBe(41);
  await grace.getByLabel('Category').selectOption('project');
  await expectEntries.toBe(1);
  await grace.getByLabel('Category').selectOption('all');
  // Typed in lower case, it must still find the entry labelled "Page 39".
  await grace.getByRole('searchbox', { name: 'Search activity' }).fill('page 39');
  // As many as the category before has left.
  await expect.poll(async () => (await entries.allInnerTexts()).map((text) => /Page \d+/.exec(text)?.[0])).toEqual(['Page 39']);
  await entries.getByRole('button').click();
  await other.page('editor');

  await ada.getByRole('button', { name: 'Analytics' }).click();
  // The same 41 as in the activity list: the creation of the two projects is not among them.
  await ada.getByRole('img', { name: '41 changes' }).waitFor();
  await expect.poll(() => ada.getByRole('definition').allInnerTexts()).toEqual(['1', '0', '2']);
});
