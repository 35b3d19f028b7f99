/*
 * Drives the workspace window, where a sidebar lists the boards of a space beside the one that is
 * open. Going to another board loads a new page in the same window, and many of these tests act
 * inside that gap: they hold back the page, its scripts or its project data with Playwright
 * routes, press keys or rows meanwhile, and then let the requests go. The service's managers make
 * changes behind the window's back, and a second application on the same service plays another
 * member. A switch is finished when `shows` resolves, so most steps wait for it before they look
 * at the result.
 */
import { once } from 'node:events';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page, Request, Route } from 'playwright';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import type { QZ_AtelionShareManager } from '#contract/managers/QZ_AtelionShareManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { boxOf } from './harness/box-of.ts';
import { cutOff } from './harness/cut-off.ts';
import { openNewFile } from './harness/open-file.ts';
import { enterWorkspace, openWorkspace, row, shows, titles } from './harness/open-workspace.ts';
import { photograph } from './harness/photograph.ts';
import { shareApplication } from './harness/share-application.ts';
import { typeInField } from './harness/type-in-field.ts';

/**
 * The id of the space's group in the sidebar; the same string stands in the `data-gid` attribute
 * of its row.
 */
const research = 'space:Research';

const deleteGone = async (projects: QZ_ProjectManager, user: UserRecord) => {
  // The board goes to the trash first and is deleted from there. Callers run this while a window
  // is on its way to the board.
  await projects.moveToTrashCan(user, user.company, 'Gone');
  await projects.deleteProject(user, user.company, 'Gone', 'Research');
};

test('what is typed before any script of a new board has come is its name', async () => {
  const app = await shareApplication({ signedIn: true });
  const { page } = await openWorkspace(app, ['Themes']);
  // Scripts asked for by the new board's page carry that page's address as referrer, so the page
  // being left still gets its own scripts. A request without the header counts as not next.
  const isNext = (request: Request) => request.headers().referer?.includes('newproject=true') === true;
  let send = () => {};
  // The executor runs at once, so `send` is the real resolver before any route can wait for
  // `typed`.
  const typed = new Promise<void>((resolve) => {
    send = resolve;
  });
  await page.route('**/assets/*.js', async (route) => {
    if (isNext(route.request())) await typed;
    await route.continue();
  });
  // The code of the field itself comes after the board, and later than keys wait for anything else.
  await page.route('**/assets/QZ_BoardStarter*.js', async (route) => {
    // Playwright asks the route registered last first, so this handler takes the field's script
    // away from the one above. It can go on only after `send()` has let the other scripts through
    // and they have loaded the board.
    await page.waitForFunction(() => globalThis.qz_main?.editorController?.pageloaded);
    await wait(3500);
    await route.continue();
  });
  // The leading space belongs to the test: "Ideas for" and " Q3" must join to "Ideas for Q3".
  await page.evaluate(() => navigator.clipboard.writeText(' Q3'));
  // Listened for before the click, as the request could otherwise pass unnoticed. Once it is seen,
  // the new page is the one that receives keys.
  const asked = page.waitForRequest(isNext);
  await page.getByRole('button', { name: 'New board', exact: true }).click();
  await asked;
  // A page without any element hears of no key.
  await page.waitForFunction(() => document.body !== null);
  await page.keyboard.type('Ideas for');
  await page.keyboard.press('Control+v');
  // Longer than what is pressed waits for a page that asks for nothing.
  await wait(1200);
  // Until here no script under `assets` has reached the new page, so keys and paste had to be kept
  // by what the page itself brings.
  send();
  await expect.poll(() => page.getByLabel('Board name').inputValue()).toBe('Ideas for Q3');
});

test('a switch shows no blank frame and loses no half-typed text; a board that fails leads back', async () => {
  const app = await shareApplication({ signedIn: true });
  const { page, projects, user } = await openWorkspace(app, ['Themes', 'Journey', 'Gone']);
  const errors: string[] = [];
  // The page object outlives navigation, so this one listener gathers errors from all the boards
  // visited below.
  page.on('pageerror', ({ message }) => errors.push(message));
  await page.keyboard.press('n');
  await page.locator('.is-drawing').waitFor();
  await page.mouse.click(700, 300);
  await page.locator('[contenteditable]:focus').waitFor();
  // Nothing ends the editing here. The text is still in its field when the row is pressed, and the
  // switch has to save it.
  await page.keyboard.type('Not finished');

  const session = await page.context().newCDPSession(page);
  const frames: Buffer[] = [];
  session.on('Page.screencastFrame', ({ data, sessionId }) => {
    frames.push(Buffer.from(data, 'base64'));
    // Chromium holds back further frames until earlier ones are acknowledged. The answer may fail
    // when the session is detached in between, which does not matter by then.
    session.send('Page.screencastFrameAck', { sessionId }).catch(() => {});
  });
  await session.send('Page.startScreencast', { format: 'png', maxWidth: 400 });
  await row(page, research, 'Journey').click();
  await shows(page, 'Journey');
  await session.detach();
  // The spread of the first colour channel tells a blank frame from a drawn one: a frame of a
  // single colour has a deviation of 0.
  const spreads = await Promise.all(frames.map(async (frame) => (await sharp(frame).stats()).channels[0]?.stdev ?? 0));
  // A single frame would be compared with itself below and pass without saying anything about the
  // switch.
  expect(spreads.length).toBeGreaterThan(1);
  // The flattest frame needs more than a quarter of the spread of the richest: with a maximum of
  // 40, a frame at 10 or less fails.
  expect(Math.min(...spreads)).toBeGreaterThan(Math.max(...spreads) / 4);

  // Deleted with the press: after a switch the window fetches its lists anew, which would take the row away before.
  let deletion: Promise<void> | undefined;
  await page.route(/getProjectInfoData/, async (route) => {
    // The body is URL-encoded, so this is the id in quotes. `??=` starts the deletion once, and
    // later requests wait for the same promise; before it has started there is nothing to wait
    // for.
    if (route.request().postData()?.includes('%22Gone%22')) deletion ??= deleteGone(projects, user);
    await deletion;
    await route.fallback();
  });
  await row(page, research, 'Gone').click();
  await page.getByText('The project could not be opened.').waitFor();
  await shows(page, 'Journey');
  await photograph(page, 'returned');

  await row(page, research, 'Themes').click();
  await page.locator('.qzWFCompCls', { hasText: 'Not finished' }).waitFor();
  await shows(page, 'Themes');

  // The next page begins with a picture of this one if the answer takes its time.
  await page.addInitScript(() => {
    // An init script runs before the page's own scripts, so the listener is there when the page is
    // first shown. `viewTransition` is null when the page came without a transition from the one
    // before.
    const note = ({ viewTransition }: PageRevealEvent) => Object.assign(globalThis, { hasPicture: viewTransition !== null });
    addEventListener('pagereveal', note);
  });
  // Evaluating fails while one page gives way to the next; `undefined` then lets the poll try
  // again.
  const hasPicture = () => page.evaluate(() => Reflect.get(globalThis, 'hasPicture')).catch(() => undefined);
  const answers: (() => unknown)[] = [];
  // Holds the first two requests and keeps a function that releases each. `fallback` passes them
  // on to the route registered earlier, whose deletion is long done.
  await page.route(/getProjectInfoData/, (route) => void answers.push(() => route.fallback().catch(() => {})), { times: 2 });
  await row(page, research, 'Journey').click();
  // Asked while the answers are still held, since the picture matters just when the board is slow
  // to come.
  await expect.poll(hasPicture).toBe(true);
  await expect.poll(() => answers.length).toBe(2);
  for (const answer of answers) answer();
  await shows(page, 'Journey');
  await page.locator('.editor-opening').waitFor({ state: 'detached' });
  expect(errors).toEqual([]);
});

test('what is pressed after a click on another board is for that, and leaves the one before as it is', async () => {
  const app = await shareApplication({ signedIn: true });
  const { page } = await openWorkspace(app, ['Themes', 'Journey']);
  const count = () => page.evaluate(() => globalThis.qz_main?.editorController?.page?.childComponents.size());
  // The one element of the first board. It is what a misdirected Delete would remove.
  await page.evaluate(() => qz_main.editorController?.createComponent('QZ_Rectangle2', 100, 100));
  await page.keyboard.press('Control+a');
  await page.keyboard.press('Control+c');
  await row(page, research, 'Journey').click();
  // Pressed without waiting for the other board. There Delete finds nothing, the paste adds one
  // element and the duplicate a second, which gives 2. Had the first board taken the keys, its
  // count at the end would not be 1.
  for (const key of ['Delete', 'Control+v', 'Control+d']) await page.keyboard.press(key);
  await shows(page, 'Journey');
  await expect.poll(count).toBe(2);
  await row(page, research, 'Themes').click();
  await shows(page, 'Themes');
  await expect.poll(count).toBe(1);
});

test('who walks through the boards by keys goes on from the opened one, and what was open beside the board stays', async () => {
  const app = await shareApplication({ signedIn: true });
  const { page } = await openWorkspace(app, ['Themes', 'Journey', 'Schedule']);
  const focused = () => page.evaluate(() => document.activeElement?.textContent?.trim());
  // An inert panel does not match, so the reading waits until the panel can be used.
  const news = () => page.locator('#qzWhatsNew:not([inert]) h2').innerText();
  await page.locator('#qzWSAccountName').click();
  await page.getByRole('menuitem', { name: "What's new" }).click();
  const first = await news();
  // Moves away from the entry shown at first; otherwise a panel that merely opened afresh after a
  // switch would look as if it had stayed.
  await page.locator('#qzWhatsNew').getByRole('button', { name: 'Next', exact: true }).click();
  await expect.poll(news).not.toBe(first);
  const entry = await news();

  await row(page, research, 'Themes').focus();
  for (const title of ['Journey', 'Schedule']) {
    // One step up from Themes is Journey, and one more is Schedule. The second step works only if
    // the focus is on the opened row again after the page has changed.
    await page.keyboard.press('ArrowUp');
    await page.keyboard.press('Enter');
    await shows(page, title);
    await expect.poll(focused).toBe(title);
  }
  await expect.poll(news).toBe(entry);

  // Escape leads to the canvas, whose keys then are its own. After a click they are at once.
  await page.keyboard.press('Escape');
  await page.keyboard.press('n');
  await page.locator('.is-drawing').waitFor();
  await page.keyboard.press('Escape');
  await row(page, research, 'Themes').click();
  await shows(page, 'Themes');
  await page.keyboard.press('n');
  await page.locator('.is-drawing').waitFor();

  // While the board is played, nothing lies over it.
  await page.keyboard.press('Escape');
  await page.keyboard.press('Control+p');
  // Detached, not just hidden: the panel leaves the page during play and is put back when Escape
  // ends it.
  await page.locator('#qzWhatsNew').waitFor({ state: 'detached' });
  await page.keyboard.press('Escape');
  await page.locator('#qzWhatsNew').waitFor();
});

test('who presses another row while a board is on its way gets there, and a press on the canvas does nothing to the board that is left', async () => {
  const app = await shareApplication({ signedIn: true });
  const { page } = await openWorkspace(app, ['Themes', 'Journey', 'Schedule']);
  // The recents grow with each board, and move the rows below.
  await page.getByRole('button', { name: 'Recents', exact: true }).click();
  await page.keyboard.press('n');
  await page.locator('.is-drawing').waitFor();
  await page.mouse.click(700, 300);
  await page.keyboard.press('Escape');
  const content = () => page.evaluate(() => qz_main.editorController?.page?.formXML());
  // Taken after Escape has ended the editing. The saved form of the board is compared at the end,
  // and the box tells where to grab the note.
  const [before, place] = [await content(), await boxOf(page.locator('.qzWFCompCls'))];
  const press = async (title: string) => {
    // Measured now, clicked later: the returned function presses bare coordinates, without looking
    // for a row in a page that may be changing. This relies on the row being at the same place in
    // the next page.
    const { x, y } = await boxOf(row(page, research, title));
    return () => page.mouse.click(x + 20, y + 8);
  };
  const held: Route[] = [];
  const hold = (route: Route) => void held.push(route);

  // The page before is still there.
  const pressSchedule = await press('Schedule');
  // With the next page's document held, the old page stays on screen and still receives the mouse.
  await page.route('**/mindcove-editorview.html?*', hold, { times: 1 });
  await row(page, research, 'Journey').click();
  await page.mouse.move(place.x + 20, place.y + 20);
  await page.mouse.down();
  await page.mouse.move(place.x + 60, place.y + 60, { steps: 3 });
  // The drag began before this point and goes on after it, so part of it surely falls into the
  // time when the board is being left.
  await expect.poll(() => held.length).toBe(1);
  await page.mouse.move(place.x + 90, place.y + 90, { steps: 3 });
  await page.mouse.up();
  await pressSchedule();
  // Released after Schedule was pressed: the late answer for Journey must not win over the newer
  // choice.
  await held.pop()?.fallback();
  await shows(page, 'Schedule');

  // The next one is there, and waits for its board.
  const pressThemes = await press('Themes');
  // Lets the next page come but keeps its board from it, so the sidebar is there without a board.
  await page.route(/getProjectInfoData|checkSecureKeyHash/, hold);
  await row(page, research, 'Journey').click();
  // `commit` is enough to know that the page has changed; waiting for it to load could last as
  // long as the requests are held.
  await page.waitForURL(/project=Journey/, { waitUntil: 'commit' });
  await page.locator('#qzWSSidebar').waitFor({ state: 'attached' });
  // Lifted before the press, so that the page for Themes gets its data.
  await page.unroute(/getProjectInfoData|checkSecureKeyHash/);
  await pressThemes();
  await shows(page, 'Themes');
  // Themes is the board on which the note was dragged, and its content is the same as before the
  // drag.
  expect(await content()).toBe(before);

  // The next one is there, and has no script yet.
  const pressAgain = await press('Schedule');
  await page.route('**/*.js', hold);
  await row(page, research, 'Journey').click();
  await page.waitForURL(/project=Journey/, { waitUntil: 'commit' });
  await expect.poll(() => held.length).toBeGreaterThan(0);
  // A page that has only just come may miss one, and on a busy machine it hears one late: a second one would then rename the row.
  const heard = async () => {
    await pressAgain();
    // While script files are held, presses are noted in this global list. A timer checks it rather
    // than animation frames, and a miss after five seconds becomes `false`, which makes the poll
    // press again.
    const hears = page.waitForFunction(() => globalThis.shellEarlyPresses?.length, undefined, { polling: 100, timeout: 5000 });
    return hears.then(
      () => true,
      () => false,
    );
  };
  await expect.poll(heard).toBe(true);
  await page.unroute('**/*.js');
  // `splice(0)` empties the list while handing out its routes. The route itself is lifted first,
  // so scripts of the page for Schedule are not held in turn.
  for (const route of held.splice(0)) await route.fallback();
  await shows(page, 'Schedule');

  // Why the window stays can be read once the loader has gone.
  await cutOff(page);
  await row(page, research, 'Journey').click();
  // Asks for both at once: the notice, and a body that no longer contains the loader.
  await page.locator('body:not(:has(#qzMainEditorLoader)) .qz-notice', { hasText: 'could not be opened. Check your connection' }).waitFor();
});

test('a board shows what somebody does to it while one is on the way there, and loads anew; one that is deleted meanwhile leads back', async () => {
  const app = await shareApplication({ signedIn: true });
  const { page: ada, projects, user } = await openWorkspace(app, ['Themes', 'Journey', 'Gone']);
  await projects.saveNew(user, { id: 'Gone', data: '<qzproject><page eid="first" pageName="First"></page></qzproject>' });
  // A second application with its own user on the same service, so that two people are at work.
  const second = await shareApplication({ signedIn: true, serviceUrl: await app.serviceUrl() });
  const members = (await app.service()).manager<QZ_AtelionShareManager>('QZ_AtelionShareManager');
  await members.addCollaborator(user, 'Research', (second.user as UserRecord).username, 'Editor');
  const grace = await enterWorkspace(second, 'Journey');
  await ada.keyboard.press('n');
  await ada.locator('.is-drawing').waitFor();
  await ada.mouse.click(700, 300);
  await ada.locator('[contenteditable]:focus').waitFor();

  // Waits for the answer, not just the request. What Ada types afterwards cannot be in the data
  // that Grace was sent, and has to reach her as a change.
  const asked = grace.waitForResponse(/getProjectInfoData/);
  await row(grace, research, 'Themes').click();
  await asked;
  await ada.keyboard.type('Just now');
  await grace.locator('.qzWFCompCls', { hasText: 'Just now' }).waitFor();
  await shows(grace, 'Themes');
  // The live change has been seen; the reload shows that the service gives the text to a page that
  // starts anew.
  await grace.reload();
  await grace.locator('.qzWFCompCls', { hasText: 'Just now' }).waitFor();
  await shows(grace, 'Themes');

  const deleteFirst = async (route: Route) => {
    await deleteGone(projects, user);
    await route.fallback();
  };
  // Grace's list still has the row when she presses it, and the board disappears before her next
  // page arrives. Once is enough: the way back loads a page too, and must not delete again.
  await grace.route('**/mindcove-editorview.html?*', deleteFirst, { times: 1 });
  await row(grace, research, 'Gone').click();
  await grace.getByText('The project could not be opened.').waitFor();
  await shows(grace, 'Themes');
});

test('the workspace window takes a launch file, whose window has the sidebar too, and imports it', async () => {
  const app = await shareApplication({ signedIn: true });
  const { page } = await openWorkspace(app, ['Themes']);
  const path = join(app.profileFolder, 'Sketch.wire');
  await (await openNewFile(app, path)).close();
  // The second start hands its file to the running application and exits, so the window is looked
  // for in the first one.
  await once(app.startAgain([path]), 'exit');
  const file = await app.page('editor');
  // The sidebar is hidden, to leave its room to the screens.
  await file.locator('#qzWSToggle').click();
  await row(file, 'recents', 'Themes').click();
  await photograph(file, 'file');
  // The file's window stays with the file, and the workspace window still has its board.
  expect([file.url(), page.url()]).toEqual([expect.stringContaining('Sketch.wire'), expect.stringContaining('project=Themes')]);
  await file.close();

  // The answer is set before the menu entry is clicked, since the test cannot operate a native
  // dialog.
  await app.answer('showOpenDialog', [path]);
  await page.locator(`.qzWSGroupRow[data-gid="${research}"]`).click({ button: 'right' });
  await photograph(page, 'space-menu');
  await page.getByRole('menuitem', { name: 'Import a file…' }).click();
  await expect.poll(() => titles(page, research)).toContain('Sketch');
});

test('a reviewer only looks, hears of changes, opens a design file, and is moved off a trashed board', async () => {
  const app = await shareApplication({ signedIn: true });
  const { page: ada, user } = await openWorkspace(app, ['Themes', 'Journey', 'Schedule']);
  const second = await shareApplication({ signedIn: true, serviceUrl: await app.serviceUrl() });
  const members = (await app.service()).manager<QZ_AtelionShareManager>('QZ_AtelionShareManager');
  await members.addCollaborator(user, 'Research', (second.user as UserRecord).username, 'Reviewer');
  const grace = await enterWorkspace(second, 'Themes');
  const choose = async (page: Page, title: string, entry: string) => {
    await row(page, research, title).click({ button: 'right' });
    await page.getByRole('menuitem', { name: entry, exact: true }).click();
  };

  await grace.getByRole('button', { name: 'Account', exact: true }).click();
  await grace.getByRole('menuitem', { name: 'Dark theme' }).click();
  await row(grace, research, 'Journey').click({ button: 'right' });
  // The full list is compared, so an entry for renaming or trashing would fail the test. Reading
  // texts does not wait for the menu, hence the poll.
  await expect.poll(() => grace.getByRole('menuitem').allInnerTexts()).toEqual(['Open in new window', 'Add to favorites', 'Members…']);
  await photograph(grace, 'reviewer');
  await grace.keyboard.press('Escape');

  await row(ada, research, 'Journey').dblclick();
  await typeInField(ada, 'Map');
  await ada.keyboard.press('Enter');
  await row(grace, research, 'Map').waitFor();
  await grace.locator('.qz-account [aria-haspopup]').first().click();
  await photograph(grace, 'bell');
  await grace.locator('.qz-popover').getByText('Map').first().click();
  // The board now reads "Map" in the list but is still known as Journey here: renaming changes the
  // title, not what the window is checked by.
  await shows(grace, 'Journey');

  await choose(ada, 'Map', 'Move to trash');
  // Themes is the board from which Grace came to the trashed one.
  await shows(grace, 'Themes');
  await expect.poll(() => titles(grace, research)).toEqual(['Schedule', 'Themes']);

  const buffer = await sharp({ create: { width: 400, height: 200, channels: 3, background: '#e63' } })
    .png()
    .toBuffer();
  await ada.locator(`.qzWSGroupRow[data-gid="${research}"]`).click({ button: 'right' });
  // Listening and clicking start together, as the chooser could open before a later listener is in
  // place.
  const [chooser] = await Promise.all([
    ada.waitForEvent('filechooser'),
    ada.getByRole('menuitem', { name: 'Upload design files…' }).click(),
  ]);
  await chooser.setFiles({ name: 'Hero.png', mimeType: 'image/png', buffer });
  // A click on the icon leads there as well for a user who cannot change it.
  await grace.locator(`.qzWSItem[data-gid="${research}"]`, { hasText: 'Hero' }).click({ position: { x: 32, y: 12 } });
  await grace.getByRole('button', { name: 'Add Comments' }).waitFor();
  await photograph(grace, 'design');
  await choose(ada, 'Hero', 'Move to trash');
  await ada.getByRole('button', { name: 'Trash', exact: true }).click();
  await ada.locator('.is-trashed', { hasText: 'Hero' }).hover();
  await ada.getByRole('button', { name: 'Delete Hero forever' }).click();
  await ada.getByRole('button', { name: 'Delete forever', exact: true }).click();
  // Map was trashed earlier in the test and must survive the final deletion of Hero.
  await expect.poll(() => ada.locator('.is-trashed').allInnerTexts()).toEqual(['Map']);
});
