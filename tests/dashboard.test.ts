/*
 * Checks the dashboard from the user's side: making, opening, renaming, sorting, moving and
 * finding projects, and what happens when the service cannot be reached. Most tests begin with
 * `startDashboard`, which fills the service directly through its managers and then opens the
 * window for that user, so the data is there before the first listing. Results are read from the
 * cards and the list of spaces and polled, since changes arrive there on their own. Further
 * windows are got from the application by the name of their page.
 */
import { join } from 'node:path';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_DerezManager } from '#contract/managers/QZ_DerezManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { glimpse } from './harness/glimpse.ts';
import { openDashboard } from './harness/open-dashboard.ts';
import { shareApplication } from './harness/share-application.ts';
import { startApplication } from './harness/start-application.ts';

const drawing = { projectType: 'uidrawing', drawingType: 'wireframe' };

/** A dashboard with two workspaces: "Research" with these projects and "Archive" with none. */
async function startDashboard(titles: string[]) {
  const app = await shareApplication();
  const service = await app.service();
  const user = await service.signUp('ada@example.com');
  const spaces = service.manager<QZ_AtelionManager>('QZ_AtelionManager');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
  for (const title of ['Archive', 'Research']) await spaces.create(user.company, { id: title, title }, user);
  // The ids follow the position in the list, so the first title is `p0`. Tests use these ids to
  // reach a project without the window.
  for (const [index, title] of titles.entries()) await projects.create(user, { ...drawing, id: `p${index}`, title, spaceId: 'Research' });
  // Sets the order outright, counting from 1: "One" and "Two" become `p0` with 1 and `p1` with 2.
  // The cards then stand in the order of `titles`.
  const order = titles.map((_, index) => ({ id: `p${index}`, sort: index + 1 }));
  await spaces.updateProjectSort(user, order, 'Research', user.company);
  return { app, service, user, page: await openDashboard(app, user) };
}

const side = (page: Page) => page.getByRole('navigation', { name: 'Spaces' });
const space = (page: Page, name: string) => side(page).getByRole('button', { name });
/**
 * A text holds the title and the line with the counts, separated by a line break, as in "Default
 * space\n1 project".
 */
const spaceNames = (page: Page) => side(page).getByRole('listitem').locator('.qz-clip').allInnerTexts();
const cards = (page: Page) => page.getByRole('main').locator('.qz-card b');
/**
 * Returns the poll and not a result, so a caller has to add a matcher and await that; otherwise
 * nothing is checked.
 */
const expectCards = (page: Page) => expect.poll(() => cards(page).allInnerTexts());

test('a new user is one press away from drawing', async () => {
  const app = await shareApplication();
  const service = await app.service();
  const page = await openDashboard(app, await service.signUp('ada@example.com'));
  // A double click must still make one project, which the single card below confirms.
  await page.getByRole('button', { name: 'New wireframe' }).dblclick();
  const editor = await app.page('editor');
  await editor.waitForFunction(() => qz_main.editorController?.pageloaded);
  await expectCards(page).toEqual(['Untitled wireframe']);
  await expect.poll(() => spaceNames(page)).toEqual(['Default space\n1 project']);
});

test('a new project has the name, the size and the place that the user chose', async () => {
  const { app, page, service, user } = await startDashboard(['One']);
  await page.getByRole('button', { name: 'New project' }).click();
  await page.getByRole('dialog').waitFor();
  // Typed without choosing a field, so the dialog itself has to put the focus on the name.
  await page.keyboard.type('Checkout 🚀');
  // Without `exact` the label "Spaces" of the navigation could match as well.
  await page.getByLabel('Space', { exact: true }).selectOption({ label: 'Research' });
  await page.getByRole('button', { name: 'Desktop', exact: true }).click();
  // The search ignores case and looks inside names: "SITE" finds both "Website" and "Sitemap".
  await page.getByRole('searchbox', { name: 'Search', exact: true }).fill('SITE');
  await expect.poll(() => page.getByRole('group', { name: 'Starts from' }).locator('b').allInnerTexts()).toEqual(['Website', 'Sitemap']);
  await page.keyboard.press('Enter');
  const editor = await app.page('editor');
  await editor.waitForFunction(() => qz_main.editorController?.pageloaded);
  await expect.poll(() => editor.evaluate(() => qz_main.editorController?.pageSize)).toEqual({ width: 1280, height: 800 });
  // "Desktop" gives a page of 1280 by 800, which the editor's own list shows as the device
  // `laptop`.
  await expect.poll(() => editor.getByRole('combobox', { name: 'Device' }).inputValue()).toBe('laptop');
  // Nobody is asked for the size again.
  await editor.getByRole('region', { name: 'First steps' }).getByRole('heading', { name: 'Your first step' }).waitFor();
  await expectCards(page).toEqual(['Checkout 🚀', 'One']);

  const spaces = service.manager<QZ_AtelionManager>('QZ_AtelionManager');
  const research = await spaces.getAtelionData(user, 'Research', user.company, user.username, false, false);
  const created = research?.projects.find(({ title }) => title === 'Checkout 🚀');
  expect(created?.category).toBe('featured');
});

test('a document is made as a file, and opens again with its text', async () => {
  const { app, page } = await startDashboard(['One']);
  const path = join(app.profileFolder, 'Notes.ddoc');
  // The save dialog belongs to the system and cannot be reached through the page, so its answer is
  // set before the button is pressed.
  await app.answer('showSaveDialog', path);
  await page.getByRole('button', { name: 'New project' }).click();
  await page.getByRole('searchbox', { name: 'Search', exact: true }).fill('Document');
  await page.getByRole('button', { name: 'Create as a file' }).click();
  const editor = await app.page('editor');
  await editor.locator('.tiptap').fill('What we have learned');
  await editor.keyboard.press('Control+s');
  await expect.poll(() => new URL(editor.url()).searchParams.get('file')).toBe(path);
  await expect.poll(() => app.ask(editor, 'readProjectText', 'docs/main.json')).toContain('learned');
  // The text can be read before the save has come to its end, so the reload waits until no save is
  // in progress.
  await editor.waitForFunction(() => !qz_main.saveProgress);
  // A window that somebody writes in would ask whether it may close, and be gone.
  await editor.evaluate(() => qz_main.setSaveState?.());
  await editor.reload();
  await editor.getByText('What we have learned').waitFor();
});

test('a project of the former site maps becomes a board, and stays in its place', async () => {
  const { app, page, service, user } = await startDashboard([]);
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
  // Writes one node of the old format, with its children as ready XML in `inside`. The name is put
  // in as it is, so a caller has to escape it: "Tea &amp; cake" is what the board later shows as
  // "Tea & cake".
  const node = (id: string, name: string, inside = '') =>
    `<node status='none' name='${name}' id='${id}' url='' icon='' thumbnail='' thumbnailType='page'>${inside}</node>`;
  const pages = node('home', 'Tea &amp; cake', `<children>${node('menu', 'Menu')}${node('visit', 'Visit us')}</children>`);
  const data = `<sitemap size='medium'>${pages}</sitemap>`;
  const old = { id: 'old', title: 'Café', projectType: 'app', drawingType: 'sitemap', spaceId: 'Research', data };
  await projects.create(user, old);
  await space(page, 'Research').click();
  await page.getByRole('main').getByRole('button', { name: 'Café', exact: true }).dblclick();
  await page.getByRole('alertdialog').getByText('Quazel SiteMap is shutting down soon and this project').waitFor();
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  const board = await app.page('mindcove-editorview');
  for (const name of ['Tea & cake', 'Menu', 'Visit us']) await board.getByText(name, { exact: true }).first().waitFor();
  // The old project is kept and the board is added beside it under the same title, hence two
  // cards.
  await expectCards(page).toEqual(['Café', 'Café']);
});

test('the pin of a page goes from the dashboard with the page, and comes back with it', async () => {
  const { app, page, service, user } = await startDashboard([]);
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
  const data = '<qzproject><page eid="home" pageName="Home"></page><page eid="menu" pageName="Menu"></page></qzproject>';
  await projects.create(user, { ...drawing, id: 'shop', title: 'Shop', spaceId: 'Research', data });
  // The project's data just lists the pages; their content is saved page by page under the same
  // `eid`.
  for (const eid of ['home', 'menu'])
    await projects.savePage(user, { projectid: 'shop', eid, name: eid, data: `<component type="Page" eid="${eid}"></component>` });
  // The pin carries the project's id in `category` and the page's `eid` at the start of its own
  // id, `menu_1`.
  const pin = { projectType: 'pinpage', drawingType: 'wireframe', category: 'shop', spaceId: 'Research' };
  await projects.create(user, { ...pin, id: 'menu_1', title: 'Our menu' });
  await space(page, 'Research').click();
  const expectPins = () => expect.poll(() => page.getByRole('main').getByRole('button', { name: 'Our menu', exact: true }).count());
  await expectPins().toBe(1);
  await page.getByRole('main').getByRole('button', { name: 'Shop', exact: true }).dblclick();
  const editor = await app.page('editor');
  // Waits for the notice socket as well as the page, because what is deleted here has to show in
  // another window.
  await editor.waitForFunction(() => qz_main.editorController?.pageloaded && qz_main.editorNotices?.socket?.connected);
  await editor.getByRole('button', { name: 'Pages', exact: true }).click();
  await editor.getByRole('treeitem', { name: 'Menu' }).click({ button: 'right' });
  await editor.getByRole('menuitem', { name: 'Delete' }).click();
  await editor.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  // The pointer holds the notice, which is short.
  const restore = editor.getByRole('button', { name: 'Restore' });
  await restore.hover();
  await expectPins().toBe(0);
  await page.reload();
  // On a page that is still loading there are no pins either, so a count of 0 would prove nothing.
  // The project's card shows that the listing has arrived.
  await page.getByRole('main').getByRole('button', { name: 'Shop', exact: true }).waitFor();
  await expectPins().toBe(0);
  // Pressed in the editor, whose notice has been held open by the pointer while the dashboard was
  // reloaded.
  await restore.click();
  await expectPins().toBe(1);
});

test('without an account a file is made and drawn on, also the one that the application starts with', async () => {
  const app = await startApplication();
  const path = join(app.profileFolder, 'Plan.wire');
  await app.answer('showSaveDialog', path);
  await (await app.page('signin')).getByRole('button', { name: 'New file' }).click();
  // Adds one rectangle per call and expects `count` of them in all, those from earlier calls
  // included.
  const draw = async (count: number) => {
    const editor = await app.page('editor');
    await editor.waitForFunction(() => qz_main.editorController?.pageloaded);
    await editor.evaluate(() => qz_main.editorController?.createComponent('QZ_Rectangle2', 40, 40));
    const save = editor.getByRole('button', { name: 'Save Changes' });
    await save.click();
    // The button goes away once the changes are saved. The restart that follows the first call
    // would otherwise read a file without the rectangle.
    await save.waitFor({ state: 'detached' });
    await expect.poll(() => editor.locator('.qzWFCompCls').count()).toBe(count);
  };
  await draw(1);
  // Starts again with the file as an argument, so the second call finds the saved rectangle and
  // adds its own, which makes 2.
  await app.restart({ files: [path] });
  await draw(2);
});

test('projects open in windows of their own, which the Windows menu lists until the user logs out', async () => {
  const { app, page } = await startDashboard(['Checkout', 'Sign-up']);
  // "Checkout" is opened twice, yet the menu must list it once: an open project does not get a
  // second window.
  for (const title of ['Checkout', 'Sign-up', 'Checkout'])
    await page.getByRole('main').getByRole('button', { name: title, exact: true }).dblclick();
  // Opens the menu, reads it and closes it again, so that it can be polled. The names are sorted
  // because the order in the menu is not what is checked.
  const listWindows = async () => {
    await page.getByRole('button', { name: 'Windows' }).click();
    // The menu opens once the main process has listed the windows.
    await page.getByRole('menu').waitFor();
    const items = await page.getByRole('menuitem').allInnerTexts();
    await page.keyboard.press('Escape');
    return items.sort();
  };
  await expect.poll(listWindows).toEqual(['Checkout', 'Sign-up']);

  // `Reflect.get` reaches the method by name past the type check, and `call` gives it `qz_main` as
  // `this`. `p0` is "Checkout".
  await page.evaluate(() => Reflect.get(qz_main, 'closeProjectWindow').call(qz_main, 'p0'));
  await expect.poll(listWindows).toEqual(['Sign-up']);

  await page.getByRole('button', { name: 'Account' }).click();
  await page.getByRole('menuitem', { name: 'Log out' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Log out' }).click();
  // Logging out has to close the project window that is left, so one page remains, and that one
  // goes on to the sign-in.
  await expect.poll(() => app.pages.length).toBe(1);
  await page.waitForURL('**/signin.html*');
  await expect.poll(() => app.ask(page, 'signedInUser')).toBeUndefined();
});

test('projects and workspaces are dragged into another order, and projects into another workspace', async () => {
  const { page } = await startDashboard(['One', 'Two', 'Three']);
  await space(page, 'Research').click();
  const card = (name: string) => page.getByRole('main').getByRole('button', { name, exact: true });
  // Five pixels from the left edge means in front of the card, so "Three" lands before "One".
  await card('Three').dragTo(card('One'), { targetPosition: { x: 5, y: 50 } });
  await expectCards(page).toEqual(['Three', 'One', 'Two']);
  await card('Two').press('Alt+ArrowLeft');
  await expectCards(page).toEqual(['Three', 'Two', 'One']);

  await card('Two').dragTo(space(page, 'Archive'));
  const undo = page.getByRole('button', { name: 'Undo' });
  // Keeps the pointer on the notice, so that it is still there to be pressed after the cards have
  // been checked.
  await undo.hover();
  await expectCards(page).toEqual(['Three', 'One']);
  await undo.click();
  // The project returns to the middle, where it was, and not to the end.
  await expectCards(page).toEqual(['Three', 'Two', 'One']);
  // This move is not undone. The counts at the end rely on it: one project in "Archive" and two in
  // "Research".
  await glimpse(page, 'Moved to Archive', () => card('One').dragTo(space(page, 'Archive')));

  // A listing that was asked for before does not undo it.
  let answer = () => {};
  // Hands the promise's `resolve` out to `answer`, so the test decides when the held listing
  // arrives.
  const isAnswered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  // The response is fetched at once, with the order of that moment, and passed on after `answer`
  // is called. Later listings go straight through, as the promise stays resolved.
  await page.route('**/*getDashboardListing*', async (route) => {
    const response = await route.fetch();
    await isAnswered;
    await route.fulfill({ response });
  });
  // Not awaited here: the listing cannot end before `answer()`, so waiting would block the test
  // for good.
  const listing = page.evaluate(() => qz_main.dashboardController?.fetchDashboardData());
  await space(page, 'Archive').dragTo(space(page, 'Research'), { targetPosition: { x: 50, y: 5 } });
  answer();
  await listing;
  // The late listing still has the old order. "Archive" must stay first all the same.
  await expect.poll(async () => (await spaceNames(page))[0]).toContain('Archive');

  // After a reload the order comes from the service, which shows that the moves were stored and
  // not just displayed.
  await page.reload();
  await expectCards(page).toEqual(['Three', 'Two']);
  await expect
    .poll(() => spaceNames(page))
    .toEqual(['Archive\n1 member, 1 project', 'Research\n1 member, 2 projects', 'Default space\n0 projects']);
});

test('titles are shown as they are, renamed, and found again', async () => {
  // Markup, right-to-left script, a joined emoji and great length. If the first title were
  // inserted as HTML, its `onerror` would set the window's title to 1, which the check of "Quazel"
  // would notice.
  const titles = ['<img src=x onerror="document.title=1"> & <b>bold</b>', 'مشروع التصميم', '🚀👩‍🚀', 'x'.repeat(200)];
  const { page } = await startDashboard(titles);
  await space(page, 'Research').click();
  await expect.poll(() => cards(page).allInnerTexts()).toEqual(titles);
  await expect.poll(() => page.title()).toBe('Quazel');

  await page.getByRole('button', { name: '🚀👩‍🚀' }).press('F2');
  await page.getByRole('textbox', { name: 'Name' }).fill('Äpfel');
  await page.keyboard.press('Enter');
  await expectCards(page).toContain('Äpfel');

  await page.getByRole('searchbox', { name: 'Search this space' }).fill('مشروع');
  await expectCards(page).toEqual(['مشروع التصميم']);
  // No field is named, so the shortcut has to put the focus on a search. The Arabic term must no
  // longer apply, or "Äpfel" would not be found; "äPF" also shows that case is ignored beyond
  // ASCII.
  await page.keyboard.press('Control+k');
  await page.keyboard.type('äPF');
  await expectCards(page).toEqual(['Äpfel']);
});

test('without the service the user is told, and goes on once it answers again', async () => {
  const { app, page } = await startDashboard(['One']);
  const network = await page.context().newCDPSession(page);
  await network.send('Network.enable');
  // The given list replaces the former one, so `block([])` lifts the block.
  const block = (urls: string[]) => network.send('Network.setBlockedURLs', { urls });
  // The notice channel also asks anew when it connects, which can take the button away before the click.
  const tryAgain = async () => {
    // The button is got while the service is still blocked and so surely there. The click then
    // runs on the element itself, which does not fail if the button has left the page by then.
    const button = await page.getByRole('button', { name: 'Try again' }).elementHandle();
    await block([]);
    await button?.evaluate((button: HTMLElement) => button.click());
  };
  // Blocks the calls but not the page, so the window loads and can tell what went wrong.
  await block(['*/remote/plain/*']);
  await page.reload();
  await page.getByText('Your projects could not be loaded').waitFor();
  await tryAgain();
  await expectCards(page).toEqual(['One']);

  await block(['*/remote/plain/*']);
  await space(page, 'Research').click();
  await page.getByText('“Research” could not be opened').waitFor();
  await tryAgain();
  await expectCards(page).toEqual(['One']);

  await block(['*/remote/plain/*']);
  await space(page, 'Default space').click();
  await page.getByText('“Default space” could not be opened').waitFor();
  await block([]);
  // Coming back to the window must be enough to load again, without "Try again".
  await page.evaluate(() => dispatchEvent(new Event('focus')));
  await page.getByText('Start the first project here').waitFor();
  await page.getByRole('button', { name: 'Home' }).last().click();

  // The service runs on this machine, so that losing the network alone changes nothing.
  const loseNetwork = () => page.evaluate(() => dispatchEvent(new Event('offline')));
  await loseNetwork();
  await page.getByRole('main').getByText('One').waitFor();
  // Now the whole service is blocked and not just its calls, so the same `offline` event has to
  // lead to the notice.
  await block([`${await app.serviceUrl()}*`]);
  await loseNetwork();
  await page.getByText('You are offline').waitFor();
  await tryAgain();
  await expectCards(page).toEqual(['One']);
});

// `as const` keeps the page names as literals, which is what lets `goesTo` be passed on as a page
// to wait for.
test.each([
  { layout: 'old', goesTo: 'dashboard' },
  { layout: 'new', goesTo: 'editor' },
] as const)('who starts without the service goes on once it answers: in the $layout layout to the $goesTo', async ({ layout, goesTo }) => {
  const { app, service, user, page } = await startDashboard(['One']);
  // Stored while the service can still be reached; the window learns of it when it goes on.
  await service.manager<QZ_DerezManager>('QZ_DerezManager').setWorkspaceLayout(user, layout);
  const network = await page.context().newCDPSession(page);
  await network.send('Network.enable');
  await network.send('Network.setBlockedURLs', { urls: [`${await app.serviceUrl()}*`] });
  // The block covers the requests of this page; the application is told separately. The test never
  // takes this back, so "Try again" has to get past it.
  await app.ask(page, 'setOffline', true);
  await page.reload();
  await page.getByText('You are offline').waitFor();
  await network.send('Network.setBlockedURLs', { urls: [] });
  await page.getByRole('button', { name: 'Try again' }).click();
  const next = await app.page(goesTo);
  // The new layout ends in the editor, where there are no cards to check.
  if (layout === 'new') return;
  await expectCards(next).toEqual(['One']);
  await next.getByRole('button', { name: 'Switch to the new layout' }).waitFor();
});
