/*
 * Fills an account with very long names in three kinds of letters, then walks through the
 * dashboard and the editor and measures in each view whether controls stay in reach and names show
 * their beginning. All data is written through the managers of the service before a window opens.
 * Each view then goes through expectAllInReach, which runs both measurements in the page at two
 * widths; they return what is wrong, so an empty list passes.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_AtelionShareManager } from '#contract/managers/QZ_AtelionShareManager.ts';
import type { QZ_LabelManager } from '#contract/managers/QZ_LabelManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { boxOf } from './harness/box-of.ts';
import { openDashboard } from './harness/open-dashboard.ts';
import { openEditor, pageXML } from './harness/open-project.ts';
import { photograph } from './harness/photograph.ts';
import { shareApplication } from './harness/share-application.ts';

/** Nowhere can a line end in these. */
const names = ['Wohnungsbaugesellschaft', 'مشروعالتصميم', '👩‍👩‍👧‍👦'].map((word) => word.repeat(200));
/**
 * The length counts UTF-16 units, so a cut can split an emoji: the family takes 11 units, and 100
 * leaves one half of a pair after nine of them. toWellFormed puts a replacement character there.
 * The shortest of the three texts has 11 × 200 = 2200 units, enough for the 2000 asked for below.
 */
const named = (length: number) => names.map((name) => name.slice(0, length).toWellFormed());

/** What one presses or has to read, and cannot, as something long has pushed it aside or lies over it. */
const unreachable = (page: Page) =>
  page.evaluate(() => {
    const isLost = (element: HTMLElement) => {
      const { left, right } = element.getBoundingClientRect();
      let shows = element.parentElement;
      // Climbs to the nearest ancestor that clips or scrolls sideways, since that one decides what
      // can be seen; without any, the document is the frame.
      while (shows && getComputedStyle(shows).overflowX === 'visible') shows = shows.parentElement;
      const frame = (shows ?? document.documentElement).getBoundingClientRect();
      const isSpilling = element.scrollWidth > element.clientWidth + 1 && getComputedStyle(element).overflowX === 'visible';
      // One pixel is allowed for rounding. A heading is also lost if its text runs out of its own
      // box, even where the box itself lies within the frame.
      return right > frame.right + 1 || left < frame.left - 1 || (element.matches('h1') && isSpilling);
    };
    return [...document.querySelectorAll<HTMLElement>('button, h1, .qz-tag, .qz-count')]
      .filter((element) => element.checkVisibility() && !element.closest('[inert]') && isLost(element))
      .map((element) => `${element.tagName} ${element.textContent?.trim().slice(0, 40)}`);
  });

/** Names of which the end shows in place of the beginning. */
const beheaded = (page: Page) =>
  page.evaluate(() => {
    const isCut = (element: HTMLElement) => {
      // The filter answers 1 to accept a text and 3 to skip one of blanks only, so this is the
      // first text that shows something.
      const text = document.createTreeWalker(element, NodeFilter.SHOW_TEXT, (node) => (node.textContent?.trim() ? 1 : 3)).nextNode();
      const first = document.createRange();
      // The range spans the first character alone, and its box tells where the name begins.
      if (text) first.setEnd(text, 1);
      if (text) first.setStart(text, 0);
      const [letter, frame] = [first.getBoundingClientRect(), element.getBoundingClientRect()];
      // Both sides are compared, as an Arabic name begins at the right edge. An element without
      // text is not cut.
      return text !== null && (letter.right > frame.right + 1 || letter.left < frame.left - 1);
    };
    return [...document.querySelectorAll<HTMLElement>('.qz-clip')]
      .filter((element) => element.checkVisibility() && isCut(element))
      .map((element) => element.textContent?.trim().slice(0, 40));
  });

async function expectAllInReach(page: Page, place: string): Promise<void> {
  for (const width of [1000, 1600]) {
    await page.setViewportSize({ width, height: 760 });
    // The picture is taken before the checks, so there is one to look at when they fail.
    await photograph(page, `${place}-${width}`);
    await expect.poll(() => unreachable(page), { message: `${place}, ${width} px` }).toEqual([]);
    await expect.poll(() => beheaded(page), { message: `${place}, ${width} px` }).toEqual([]);
  }
}

test('names without any blank push nothing out of reach, in whatever letters', async () => {
  const app = await shareApplication();
  const service = await app.service();
  const ada = await service.signUp('ada@example.com', named(100)[0]);
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', ada);
  const labels = service.manager<QZ_LabelManager>('QZ_LabelManager', ada);
  const members = service.manager<QZ_AtelionShareManager>('QZ_AtelionShareManager', ada);
  const [space = ''] = named(200);
  // The space comes first, as the projects and invitations below refer to it by its id.
  await service.manager<QZ_AtelionManager>('QZ_AtelionManager').create(ada.company, { id: 'space', title: space }, ada);
  for (const [index, title] of named(200).entries()) {
    await projects.create(ada, { id: `p${index}`, title, projectType: 'uidrawing', drawingType: 'wireframe', spaceId: 'space' });
    await labels.add({ id: `l${index}`, name: named(100)[index] ?? '', color: '', projects: ',p0', createDate: new Date() });
    // Seven letters nine times and one digit make 64 characters, the most that the part before the
    // @ may have.
    await members.addCollaborator(ada, 'space', `${'invited'.repeat(9)}${index}@example.com`, 'Editor');
  }
  await labels.add({ id: 'short', name: 'Short', color: '', projects: ',p0', createDate: new Date() });
  // Saved and deleted at once, these pages end up in the trash of p0, which is opened last.
  for (const [index, name] of named(2000).entries()) {
    await projects.savePage(ada, { eid: `gone${index}`, name, projectid: 'p0', data: pageXML([]) });
    await projects.deletePage(ada, { eid: `gone${index}`, name, projectid: 'p0' });
  }

  const page = await openDashboard(app, ada);
  await page.getByRole('heading', { name: 'Recent projects' }).waitFor();
  await expectAllInReach(page, 'home');
  const rows = page.locator('.dashboard-labels + * .qz-row');
  await rows.first().click();
  await expectAllInReach(page, 'label');
  // The count stands at the end of the row, also beside the mark of the current one.
  const short = rows.filter({ hasText: 'Short' });
  await short.click();
  // The distance from the right edge of the count to that of the row: a row from 0 to 240 with a
  // count from 200 to 224 gives 16.
  const room = async () => {
    const [row, count] = [await boxOf(short), await boxOf(short.locator('.qz-count'))];
    return row.x + row.width - count.x - count.width;
  };
  await expect.poll(room).toBeLessThan(30);
  await page
    .getByRole('navigation', { name: 'Spaces' })
    .getByRole('listitem')
    .filter({ hasText: space.slice(0, 20) })
    .first()
    .click();
  await page.getByRole('button', { name: 'Share', exact: true }).click();
  // The members have to be listed before the measuring, since a view that is still empty has
  // nothing out of reach and would pass. The wait for the deleted pages below has the same reason.
  await page.getByRole('dialog').getByText('Invited').first().waitFor();
  await expectAllInReach(page, 'members');

  const editor = await openEditor(app, ada, { id: 'p0', company: ada.company });
  await editor.getByRole('button', { name: 'Pages', exact: true }).click();
  await editor.getByRole('button', { name: 'Trash', exact: true }).click();
  const deleted = editor.getByRole('list', { name: 'Deleted pages' });
  await deleted.waitFor();
  await expectAllInReach(editor, 'trash');
  // Two lines each: whoever looks for one page sees more than one.
  for (const each of await deleted.getByRole('listitem').all()) expect((await boxOf(each)).height).toBeLessThan(60);
});
