/*
 * Follows a new user from the sign-up form to a first result: a prototype drawn by the tour, the
 * tour's start on a phone's screen, a template instead of the first board, and a board that gets
 * shared. `signUp` fills in the form and gives back the page with the first board. The first test
 * calls it on an application of its own, while the others go through `comeAnew`, which reopens the
 * sign-up page of a shared one as if for a first start. Within a test each stage starts from what
 * the one before has left on the screen.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { boxOf } from './harness/box-of.ts';
import { Hand } from './harness/Hand.ts';
import { photograph } from './harness/photograph.ts';
import { shareApplication } from './harness/share-application.ts';
import { type Application, startApplication } from './harness/start-application.ts';
import { writtenByBrowser } from './harness/written-by-browser.ts';

test('from the first start to a prototype that plays: the tour has a newcomer draw it, in one window', async () => {
  // Not the shared application, since this test restarts it further down.
  const app = await startApplication({ isFirstStart: true });
  const page = await signUp(app);
  await page.getByRole('button', { name: 'Mobile banking' }).waitFor();
  await photograph(page, '1-start');
  await page.getByRole('button', { name: 'Wireframe Screens that can be played' }).click();
  await page.waitForURL('**/editor.html?*');
  const size = page.getByRole('button', { name: 'Phone 390 × 844' });
  await size.waitFor();
  await photograph(page, '2-sizes');
  await size.click();
  // Polled because the size takes effect some time after the click. 390 is the width named on the
  // button.
  await expect.poll(() => page.getByLabel('W', { exact: true }).inputValue()).toBe('390');
  await page.getByRole('button', { name: 'Show me how' }).click();

  const tour = page.getByRole('region', { name: 'Tour' });
  // The tour shows its next text in answer to what the user did, so each of these waits checks the
  // step before and holds back the one that follows.
  await tour.getByText('Draw a button').waitFor();
  const hand = new Hand(page);
  await hand.draw('b', [60, 100], [200, 150]);
  await tour.getByText('Give it a word').waitFor();
  await hand.press('Enter');
  await page.keyboard.type('Start');
  await hand.press('Escape');
  await tour.getByText('Let it lead somewhere').waitFor();
  await photograph(page, '3-tour');
  await page.getByRole('button', { name: 'Link to page…' }).click();
  await page.getByRole('menuitem', { name: 'New page' }).click();
  await tour.getByText('Play it').waitFor();
  // On a small laptop the panels leave the page little room, and take less of it while one plays.
  await page.setViewportSize({ width: 1366, height: 740 });
  await page.getByRole('button', { name: 'Play', exact: true }).click();
  // At a scale of 0.8 a page 844 high would take about 675 of the window's 740 pixels, so anything
  // less shows that it was made to fit beside the rest.
  await expect.poll(() => page.evaluate(() => qz_main.editorController?.SCALE)).toBeLessThan(0.8);
  await page.locator('.qzWFCompCls', { hasText: 'Start' }).click();
  await tour.getByText('That is a prototype').waitFor();
  await photograph(page, '4-played');
  await tour.getByRole('button', { name: 'Done' }).click();
  await tour.waitFor({ state: 'detached' });
  // The wireframe has opened in the window of the board, not in a second one.
  expect(app.pages).toHaveLength(1);
  // Drawing goes on there, and the panels that come back leave the page in view.
  await hand.press('Escape');
  await page.getByRole('complementary', { name: 'Properties' }).waitFor();
  // The right edge of a box. The difference polled below is the room left beside the page: a
  // holder that ends at 1000 and a page that ends at 980 leave 20, while a negative number would
  // mean that the page is cut off.
  const right = async (selector: string) => (({ x, width }) => x + width)(await boxOf(page.locator(selector)));
  await expect.poll(async () => (await right('#qzEditorHolder')) - (await right('#qzPageContainer'))).toBeGreaterThan(0);

  // The project is a wireframe like any other now, and the next start lands on the page where one was.
  const { project = '', open = '' } = await page.evaluate(() => {
    const { projectObj, page } = qz_main.editorController ?? {};
    return { project: projectObj?.id, open: page?.eid };
  });
  // The restart has to wait until the browser has stored which page was open last under the
  // project's id. Otherwise the next start might not know where to land.
  await writtenByBrowser(app, `qzLastPage ${project}`, open);
  await app.restart();
  await (await app.page('signin')).getByLabel('Password').fill('correct horse');
  await app.pages[0]?.keyboard.press('Enter');
  // The editor comes up straight after signing in, not the board that a newcomer gets.
  const again = await app.page('editor');
  await again.getByText('2. Start', { exact: true }).waitFor();
  await again.getByRole('button', { name: 'Pages', exact: true }).click();
  await again.locator('.pages-tree').getByText('New page').click();
  await again.locator('.qzWFCompCls').getByText('Start').waitFor();
  // Counted after the drawing has appeared, so that a tour which starts with the page would have
  // had its time to show.
  expect(await again.getByRole('region', { name: /Tour|First steps/ }).count()).toBe(0);

  // On a small laptop the sidebar leaves its room to the page. A user who calls it keeps it, also while measuring; and in half of a window
  // no part of the bar lies over another.
  await again.setViewportSize({ width: 1366, height: 740 });
  // Neither open nor on its way: `qzWSAnim` marks a sidebar still in motion, and measuring or
  // clicking during that would give chance results.
  await again.locator('body:not(.qzWSOpen, .qzWSAnim)').waitFor();
  await again.keyboard.press('Control+\\');
  await again.locator('body.qzWSOpen:not(.qzWSAnim)').waitFor();
  await again.getByRole('button', { name: 'Spec', exact: true }).click();
  await again.locator('.qzWFCompCls', { hasText: 'Start' }).click();
  await again.getByRole('button', { name: 'Back to Style Guide' }).waitFor();
  expect(await again.locator('body.qzWSOpen').count()).toBe(1);
  await again.getByRole('button', { name: 'Edit', exact: true }).click();
  await again.setViewportSize({ width: 720, height: 740 });
  const [before, modes] = [again.locator('.editor-bar > :first-child > :last-child'), again.getByRole('group', { name: 'Mode' })];
  // How far the part on the left reaches into the mode buttons. If it ends at 300 and they begin
  // at 310 the result is -10, and zero means that they just touch.
  const overlap = async () => (({ x, width }) => x + width)(await boxOf(before)) - (await boxOf(modes)).x;
  await expect.poll(overlap).toBeLessThanOrEqual(0);
});

test('the tour begins on the screen of a phone', async () => {
  const page = await comeAnew();
  // In a low window, what else is said then leaves it in reach.
  await page.setViewportSize({ width: 1100, height: 560 });
  // The gap between the bottom of the dialog and the top of the notice: a dialog at y 40 that is
  // 400 high and a notice at y 460 leave 20. Both are measured anew on each poll, since the notice
  // may come late or move.
  const room = async () => {
    const { y, height } = await boxOf(page.getByRole('dialog', { name: 'Start your board' }));
    return (await boxOf(page.locator('.qz-notice', { hasText: 'no keyring' }))).y - y - height;
  };
  await expect.poll(room).toBeGreaterThan(0);
  await photograph(page, '0-low');
  await page.getByRole('button', { name: 'Take the tour' }).click();
  await page.waitForURL('**/editor.html?*');
  await page.getByRole('region', { name: 'Tour' }).getByText('Draw a button').waitFor();
  // The phone's width is there without a size having been chosen, unlike in the test above.
  await expect.poll(() => page.getByLabel('W', { exact: true }).inputValue()).toBe('390');
  await photograph(page, '9-tour');
});

test('a template takes the place of the first board, of which nothing is left', async () => {
  const page = await comeAnew();
  await page.getByRole('button', { name: 'Mobile banking' }).click();
  await page.waitForURL('**/editor.html?*');
  await expect.poll(() => page.locator('.qzWFCompCls').count()).toBeGreaterThan(10);
  // The template's screens are pages that lead to each other.
  await page.getByRole('button', { name: 'Play', exact: true }).click();
  const tab = await boxOf(page.locator('.qzWFCompCls').getByText('Spending', { exact: true }));
  // A click at a point hits whatever lies on top there, as a user's would. A click through the
  // locator would first wait for that very element to be the one hit.
  await page.mouse.click(tab.x + tab.width / 2, tab.y + tab.height / 2);
  await page.locator('.qzWFCompCls').getByText('This month').waitFor();
  await expect.poll(() => titlesAside(page, 'private')).toEqual(['Mobile banking']);
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: /^Boards/ }).click();
  await page.getByRole('button', { name: 'Trash' }).click();
  // The sidebar lists the template as the single private project, and the trash is empty too, so
  // the first board was removed outright and not merely put aside.
  await page.getByText('The trash is empty').waitFor();
});

test('a first board is shared with whom its owner says, and every kind of project is in reach', async () => {
  const page = await comeAnew();
  await page.getByLabel('Board name').fill('Plans');
  await page.getByRole('button', { name: 'Blank board' }).click();
  // A user who turns back has shared nothing.
  await page.getByRole('button', { name: 'Share', exact: true }).click();
  await page.getByRole('button', { name: 'People I invite, or a public link…' }).click();
  await page.getByText('The first invitation or public link moves it to Ada’s space.').waitFor();
  await page.keyboard.press('Escape');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  // The tag of a private board is still there, so opening the invitation and leaving it has moved
  // nothing.
  expect(await page.locator('#qzPrivateBoardTag').count()).toBe(1);
  // A user who types at once invites the right person.
  await page.getByRole('button', { name: 'Share', exact: true }).click();
  // Typed without a click into a field first, so this passes only if the dialog has put the focus
  // there itself.
  await page.keyboard.type('grace@example.com');
  await page.getByRole('button', { name: 'Invite grace@example.com' }).waitFor();
  await photograph(page, '5-share-with');
  await page.keyboard.press('Enter');
  await page.getByRole('list', { name: 'Members' }).getByText('grace@example.com').first().waitFor();
  await page.getByRole('switch', { name: 'Public link & embed' }).click();
  await page.getByRole('alertdialog', { name: 'Create public link for this project?' }).getByRole('button', { name: 'Create' }).click();
  await page.getByText('Public link is live, on this computer only').waitFor();
  await photograph(page, '6-shared');
  await page.getByRole('button', { name: 'Done' }).click();
  // The selector takes the boards of all spaces together and leaves out private ones. The
  // comparisons cover the whole list in its order, in which a newer board of a space stands above
  // an older one.
  await expect.poll(() => page.locator('.qzWSItem[data-gid^="space:"]').allInnerTexts()).toEqual(['Plans']);
  await page.locator('.qzWSGroupTitle', { hasText: 'Ada’s space' }).waitFor();

  await page.getByRole('button', { name: 'New space' }).click();
  await page.keyboard.type('Team');
  await page.keyboard.press('Enter');
  // The first board of the space asks for a name.
  await page.locator('#qzBoardStarter').waitFor();
  await page.keyboard.type('Team plans');
  await page.keyboard.press('Enter');
  await expect.poll(() => page.locator('.qzWSItem[data-gid^="space:"]').allInnerTexts()).toEqual(['Team plans', 'Plans']);
  await page.locator('button.board-title').click();
  await page.getByRole('menuitem', { name: 'Rename…' }).click();
  await page.keyboard.type('Our plans');
  await page.keyboard.press('Enter');
  await expect.poll(() => page.locator('.qzWSItem[data-gid^="space:"]').allInnerTexts()).toEqual(['Our plans', 'Plans']);

  // A user who goes on typing names the board that is still on its way.
  await page.getByRole('button', { name: 'New board', exact: true }).click();
  // Nothing is waited for between the click and the typing, on purpose: the keys have to be kept
  // for a board that is not open yet.
  await page.keyboard.type('Ideas for Q3');
  await page.keyboard.press('Enter');
  await expect.poll(() => page.locator('.qzWSItem[data-gid^="space:"]').allInnerTexts()).toEqual(['Ideas for Q3', 'Our plans', 'Plans']);

  await page.getByRole('button', { name: 'New project…' }).click();
  await page.getByRole('button', { name: 'Site map templates' }).click();
  await page.getByRole('button', { name: 'Company website' }).click();
  await photograph(page, '7-kinds');
  await page.getByRole('button', { name: 'Create', exact: true }).click();
  await page.waitForURL('**/editor.html?*');
  // The same words may also stand in elements that are hidden, so those are filtered out before
  // the first is taken.
  await page.getByText('Customer story').filter({ visible: true }).first().waitFor();
  await photograph(page, '8-site-map');
  await expect.poll(() => titlesAside(page, 'space:')).toEqual(['Company website', 'Ideas for Q3', 'Our plans', 'Plans']);
});

/** The titles of the boards in a sidebar that is hidden to leave its room to the screens. */
async function titlesAside(page: Page, gid: string): Promise<string[]> {
  // Reads the text content, which hidden elements have as well. The inner texts used elsewhere
  // depend on what is rendered and would not do for a hidden sidebar.
  const titles = await page.locator(`.qzWSItem[data-gid^="${gid}"]`).allTextContents();
  return titles.map((title) => title.trim());
}

/** A newcomer on a computer that others have used before sees what the first one sees. */
async function comeAnew(): Promise<Page> {
  const app = await shareApplication();
  const [page] = app.pages as [Page];
  // The address is resolved against the page that is open, so it stays with the same service. This
  // has to come before `signUp`, which looks for a page named signup.
  await page.goto(new URL('signup.html?first=true', page.url()).href);
  const board = await signUp(app);
  // The user exists only once the form is through, so the record is asked of the new board and
  // then handed to the shared application's list of new users.
  app.newUsers.push((await app.ask(board, 'signedInUser')) as UserRecord);
  return board;
}

async function signUp(app: Application): Promise<Page> {
  const page = await app.page('signup');
  await page.getByLabel('First name').fill('Ada');
  await page.getByLabel('Email').fill('ada@example.com');
  await page.getByLabel('Password').fill('correct horse');
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Continue' }).waitFor();
  await photograph(page, '0-code');
  // Nothing is typed on the page with the code; Enter alone leads on from it.
  await page.keyboard.press('Enter');
  return app.page('mindcove-editorview');
}
