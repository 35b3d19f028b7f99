/*
 * Follows links to boards from the places where users paste or open them: the search of the
 * dashboard, the sidebar of a workspace, and the address bar of a visitor. Three boards of the
 * same build are made first, and `shown` sums up each window as one line of text to compare. Links
 * that "Copy link" produces are fed back in, so making and reading a link are checked against each
 * other. A board is shared before strangers open it.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { pageXML } from './harness/open-project.ts';
import { openStranger } from './harness/open-stranger.ts';
import { enterWorkspace } from './harness/open-workspace.ts';
import { photograph } from './harness/photograph.ts';
import { startApplication } from './harness/start-application.ts';

const section = (id: string, x: number) =>
  `<component type="QZ_Section" eid="${id}" cid="${id}" x="${x}" y="0" w="600" h="400"><settings></settings></component>`;

/** The board in the window, whether it is played, and what is in focus there. */
const shown = (page: Page) =>
  page.evaluate(() => {
    const { projectObj, PLAYMODE, focusComp } = globalThis.qz_main?.editorController ?? {};
    return [projectObj?.id, PLAYMODE, focusComp?.cid].join(' ');
  });

/** The address that "Copy link" gives in focus mode. */
async function copied(page: Page): Promise<string> {
  // Not awaited here, since it resolves when the page copies something. It is sent before the
  // clicks so that the clipboard is replaced in time, and the address is caught without touching
  // the real one.
  const written = page.evaluate(
    () => new Promise<string>((resolve) => Object.assign(navigator.clipboard, { writeText: async (text: string) => resolve(text) })),
  );
  await page.getByRole('button', { name: 'Copy link' }).click();
  await page.getByRole('button', { name: 'OK' }).click();
  return written;
}

test('a link leads members and visitors to the one section that it names, and members into play mode', async () => {
  const app = await startApplication({ signedIn: true });
  const [service, ada, url] = [await app.service(), app.user, await app.serviceUrl()];
  if (!ada) throw new Error('Nobody is signed in');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
  const data = '<qzproject><page eid="one" pageName="One"></page><page eid="two" pageName="Two"></page></qzproject>';
  for (const id of ['Plan', 'Next', 'Last']) {
    await projects.create(ada, { id, title: id, drawingType: 'mindcove', data, projectType: 'uidrawing' });
    // Every board gets the same two pages with two sections each. Page one has one-a at 0 and
    // one-b at 900, page two has two-a at 900 and two-b at 1800, so a link that is followed to the
    // wrong page or section shows.
    for (const [eid, x] of Object.entries({ one: 0, two: 900 }))
      await projects.savePage(ada, {
        projectid: id,
        eid,
        name: eid,
        data: pageXML([section(`${eid}-a`, x), section(`${eid}-b`, x + 900)]),
      });
  }
  const link = (id: string, place: string) => `${url}mindcove-editor.jsp?projectid=${id}${place}`;

  // In the classic layout each board has a window of its own.
  const search = (await app.page('dashboard')).getByPlaceholder('Search everything');
  // Filling the field is enough; no key or click follows.
  await search.fill(link('Plan', '#/page/two/focus/two-b'));
  const plan = await app.page('mindcove-editorview');
  await expect.poll(() => shown(plan)).toBe('Plan false two-b');
  const address = await copied(plan);
  // The copied address puts the section before the page, the one typed above the other way round.
  // Both orders have to lead to the same place, which the later steps check.
  expect(address).toBe(link('Plan', '#/focus/two-b/page/two'));
  await search.fill(link('Plan', '#/page/one/focus/one-a'));
  await expect.poll(() => shown(plan)).toBe('Plan false one-a');
  await search.fill(address);
  await expect.poll(() => shown(plan)).toBe('Plan false two-b');
  // Names no section, so the focus of the step before has to be gone: the expected text ends in a
  // blank.
  await search.fill(link('Plan', '&mode=play'));
  await expect.poll(() => shown(plan)).toBe('Plan true ');

  // In the new one the link is pasted in the sidebar.
  const workspace = await enterWorkspace(app, 'Next');
  const names = workspace.getByPlaceholder('Search by name');
  await names.fill(link('Next', '#/focus/one-b'));
  await expect.poll(() => shown(workspace)).toBe('Next false one-b');
  await photograph(workspace, 'focus');
  // The automations lie over the board, and give it back.
  await workspace.getByRole('button', { name: 'Automations', exact: true }).click();
  await workspace.locator('#qzAutomations').waitFor();
  await names.fill(link('Next', '#/focus/one-a'));
  await expect.poll(() => shown(workspace)).toBe('Next false one-a');
  expect(await workspace.evaluate(() => qz_main.qz_automationsHost?.isShown)).toBe(false);
  await names.fill(link('Last', '&mode=play'));
  await expect.poll(() => shown(workspace)).toBe('Last true ');
  // Leaves play mode, changes the board and goes to another page, all by one link.
  await names.fill(link('Next', '#/focus/two-a/page/two'));
  await expect.poll(() => shown(workspace)).toBe('Next false two-a');

  await projects.updateProjectPublic(ada, { id: 'Next', share: true }, null);
  const stranger = await openStranger();
  await stranger.goto(`${url}view/Next#/page/two/focus/two-a`);
  await expect.poll(() => shown(stranger)).toBe('Next false two-a');
  // What a visitor copies must work for another visitor, so it is opened by a second stranger who
  // has not seen the board before.
  const forVisitors = await copied(stranger);
  const friend = await openStranger();
  await friend.goto(forVisitors);
  await expect.poll(() => shown(friend)).toBe('Next false two-a');
  await photograph(friend, 'visitor');
});
