/*
 * Plays through the sidebar of the new layout in real windows: switching to it and back, working
 * on its rows, and moving from board to board. The tests act on rows named by their group and
 * title, then compare what the window lists with what the service has stored, polling because both
 * follow a little later. Where a test leaves a board by an address or a reload, it first calls
 * letGo, which has pending work stored. The last test also plants a recorder in the page that
 * notes each layout of the list as it is painted.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_AtelionShareManager } from '#contract/managers/QZ_AtelionShareManager.ts';
import type { QZ_DerezManager } from '#contract/managers/QZ_DerezManager.ts';
import { boxOf } from './harness/box-of.ts';
import { openWorkspace, row, shows, titles } from './harness/open-workspace.ts';
import { photograph } from './harness/photograph.ts';
import { shareApplication } from './harness/share-application.ts';
import type { Application } from './harness/start-application.ts';
import { typeInField } from './harness/type-in-field.ts';

test('a new user switches to the new layout, begins a private board, and lands on it again; then goes back', async () => {
  const app = await shareApplication({ signedIn: true });
  const page = await app.page('dashboard');
  await page.getByRole('button', { name: 'Switch to the new layout' }).waitFor();
  await photograph(page, 'banner');
  await page.getByRole('button', { name: 'Switch to the new layout' }).click();
  await page.getByLabel('Board name').fill('Plans');
  await photograph(page, 'starter');
  await page.getByRole('button', { name: 'Brainstorm', exact: true }).click();
  await expect.poll(() => titles(page, 'private')).toEqual(['Plans']);
  await page.locator('#qzPrivateBoardTag').waitFor();

  // The note is not saved yet when the window leaves for the first board of the new space.
  await page.getByRole('button', { name: 'New space' }).click();
  // The exact label is needed because "Name" is also part of "Board name".
  await page.getByLabel('Name', { exact: true }).fill('Research');
  await page.getByRole('button', { name: 'Create', exact: true }).click();
  await page.getByRole('button', { name: 'Wireframe Screens that can be played' }).click();
  await page.waitForURL('**/editor.html?*');
  // The sidebar leaves its room to a screen that has less than half of the window, and stays when the user calls it.
  await page.setViewportSize({ width: 1280, height: 720 });
  // Being hidden is not enough: the class for the running animation must be gone too, or the
  // picture would show the sidebar halfway.
  await page.waitForFunction(() => globalThis.qz_main?.sidebarController?.autoHidden && !document.body.matches('.qzWSAnim'));
  await photograph(page, 'wireframe');
  // With the elements hidden there is room again, and it comes back once the hand has left the icons that it moves.
  const isOpen = () => page.evaluate(() => document.body.matches('.qzWSOpen:not(.qzWSAnim)'));
  // From here to the next poll the pointer rests over the icons at the left edge, and the sidebar
  // must stay away although it has room.
  await page.getByRole('button', { name: 'Hide sidebar' }).click();
  await page.mouse.move(20, 100);
  // Something that must not happen cannot be polled for, as the first look would already pass. So
  // the test gives it 600 ms and then checks once.
  await page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 600)));
  expect(await isOpen()).toBe(false);
  await page.mouse.move(700, 300);
  await expect.poll(isOpen).toBe(true);
  // Bringing the elements back takes the room again, and the sidebar goes. The key that follows is
  // the user's own call for it.
  await page.getByRole('button', { name: 'Elements', exact: true }).click();
  await expect.poll(() => page.evaluate(() => document.body.matches('.qzWSOpen, .qzWSAnim'))).toBe(false);
  await page.keyboard.press('Control+\\');
  await expect.poll(() => titles(page, 'space:')).toEqual(['Wireframe']);
  // The result is dropped with void, so that nothing has to be carried from the page to the test.
  await page.evaluate(async () => void (await qz_main.editorController?.invokeComponent('QZ_Rectangle2', 'new', 40, 40)));
  await page.getByRole('complementary', { name: 'Properties' }).waitFor();
  await photograph(page, 'selected');
  // The properties now take room as well. After 400 ms, in which the sidebar could have left, it
  // must still be open, because the user called for it.
  await page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 400)));
  await expect.poll(() => page.locator('body.qzWSOpen:not(.qzWSAnim)').count()).toBe(1);
  // Back to the board that was left with an unsaved note: the component awaited next shows that
  // the note was stored on the way out.
  await row(page, 'recents', 'Plans').click();
  await page.waitForURL('**/mindcove-editorview.html?*');
  await page.locator('.qzWFCompCls').waitFor();
  // Checked after the board's content has appeared, since before that a missing starter would mean
  // nothing.
  await expect.poll(() => page.locator('#qzBoardStarter').count()).toBe(0);
  await page.locator('#qzWSAccountName').click();
  await page.getByRole('menuitem', { name: "What's new" }).click();
  await page.getByRole('button', { name: 'Next', exact: true }).click();
  await photograph(page, 'news');
  await page.locator('#qzWhatsNewClose').click();

  await page.locator('#qzWSAccountName').click();
  await photograph(page, 'account-menu');
  await page.getByRole('menuitem', { name: 'Account settings' }).click();
  await page.frameLocator('#qzWSAccountFrame iframe').getByRole('button', { name: 'Close settings' }).click();
  await page.locator('#qzWSAccountFrame').waitFor({ state: 'detached' });

  await letGo(page);
  // Asks for the dashboard, yet a board has to appear: in the new layout the user lands on one
  // again.
  await page.goto(new URL('dashboard.html', page.url()).href);
  await page.locator('.qzWFCompCls').waitFor();
  await page.getByRole('button', { name: 'Account', exact: true }).click();
  await page.getByRole('menuitem', { name: 'Switch to the old layout' }).click();
  await page.getByRole('button', { name: 'Switch', exact: true }).click();
  await page.getByRole('button', { name: 'Switch to the new layout' }).waitFor();
  // The old layout is back in the window, and no window with an editor may be left over.
  expect(editors(app)).toEqual([]);
});

test('rows rename, sort, move, lock and go to the trash, and the window moves off a trashed board', async () => {
  const app = await shareApplication({ signedIn: true });
  // The service lists the newest first, so the three titles come out in reverse: Schedule,
  // Journey, Themes.
  const { page, projects, user } = await openWorkspace(app, ['Themes', 'Journey', 'Schedule']);
  const service = await app.service();
  const derez = service.manager<QZ_DerezManager>('QZ_DerezManager');
  const research = 'space:Research';
  // Asks the service and not the page, so a match means that the change was saved.
  const stored = async () => (await derez.getAtelionData(user, 'Research', false))?.projects.map(({ title }) => title);
  // Opens the context menu of a row and picks an entry by its exact name, as a partial match for
  // "Lock" could also hit a longer entry.
  const choose = async (gid: string, title: string, entry: string) => {
    await row(page, gid, title).click({ button: 'right' });
    if (entry === 'Lock') await photograph(page, 'menu');
    await page.getByRole('menuitem', { name: entry, exact: true }).click();
  };

  // Renaming changes the title alone. The board keeps the id "Journey", under which the calls to
  // the service address it below.
  await row(page, research, 'Journey').dblclick();
  await typeInField(page, 'Map');
  await page.keyboard.press('Enter');
  await expect.poll(stored).toEqual(['Schedule', 'Map', 'Themes']);
  await row(page, research, 'Schedule').hover();
  await page.mouse.down();
  // Measured once, before rows begin to give way, and then kept as the goal of the drag. The move
  // goes in twelve steps, so the page sees a pointer under way and not a single jump.
  const { x, y } = await boxOf(row(page, research, 'Themes'));
  await page.mouse.move(x + 40, y + 24, { steps: 12 });
  // While rows give way to it, the list takes no notice of the pointer, and on a busy machine that lasts: a user waits for the row too.
  const holdStill = async () => {
    await page.mouse.move(x + 40, y + 24);
    return titles(page, research);
  };
  // The order must already show while the button is held. After the release, the service has to
  // store the same one.
  await expect.poll(holdStill).toEqual(['Map', 'Themes', 'Schedule']);
  await page.mouse.up();
  await expect.poll(stored).toEqual(['Map', 'Themes', 'Schedule']);
  // Pressing on Schedule to drag it must not open it: the window still shows Themes.
  expect(page.url()).toContain('project=Themes');

  await choose(research, 'Map', 'Add to favorites');
  await choose('favorites', 'Map', 'Change icon…');
  await photograph(page, 'icons');
  await page.getByRole('button', { name: 'Goal', exact: true }).click();
  // Compared as text, so the icon has to be the only option stored.
  await expect.poll(async () => (await derez.getFavoriteProjects(user))[0]?.options).toBe('{"icon":"goal"}');
  await choose(research, 'Map', 'Lock');
  // Locked through its row in the space, the board must show it in its other row too.
  await row(page, 'favorites', 'Map').getByLabel('Locked').waitFor();
  await choose(research, 'Schedule', 'Duplicate');
  // Only the number is checked, not what the copy is called.
  await expect.poll(() => titles(page, research)).toHaveLength(4);
  const grace = await service.signUp('grace@example.com', 'Grace');
  await service.manager<QZ_AtelionShareManager>('QZ_AtelionShareManager').addCollaborator(user, 'Research', grace.username, 'Editor');
  // Taken before Poll is created. An undo has to bring back exactly this list, in this order and
  // without a row for Poll.
  const before = await titles(page, research);
  // Its category is the id of the board, and its own public link has to end and return along with
  // that of the board.
  await projects.create(user, { id: 'Poll', title: 'Poll', projectType: 'powerup', drawingType: '', category: 'Journey' });
  await projects.updateProjectPublic(user, { id: 'Journey', share: true }, 'our-map');
  await projects.updateProjectPublic(user, { id: 'Poll', share: true }, 'our-poll');
  // Three rounds of the same move. The first undo brings back everything, both links included. In
  // the second, Themes takes the address "our-map" in between, so the board returns without its
  // link. The third is not undone and leaves the board in the private group for the steps that
  // follow.
  for (const undone of ['whole', 'without its link', ''] as const) {
    await choose(research, 'Map', 'Move to…');
    await typeInField(page, 'priv');
    await page.keyboard.press('Enter');
    await expect.poll(() => titles(page, 'private')).toEqual(['Map']);
    await page.getByText('Moved to Private boards. Grace Byron no longer has it. Its public link has ended').waitFor();
    if (!undone) break;
    await photograph(page, 'moved');
    if (undone !== 'whole') await projects.updateProjectPublic(user, { id: 'Themes', share: true }, 'our-map');
    await page.getByRole('status').getByRole('button', { name: 'Undo' }).click();
    await expect.poll(() => titles(page, research)).toEqual(before);
    if (undone !== 'whole') {
      await page.getByText('The public link “our-map” is not back: something else has its address now').waitFor();
      // The third move must again announce that a public link has ended, so the board needs a new
      // one first.
      await projects.updateProjectPublic(user, { id: 'Journey', share: true }, 'new-map');
      continue;
    }
    // Only its link leads somebody without an account to it.
    const addressOf = (id: string) => projects.getProjectInfoData(user.company, id).then(({ publicURL }) => publicURL, String);
    // A lookup that fails gives its error as text, which equals neither address, so the poll looks
    // again.
    await expect.poll(() => Promise.all(['Journey', 'Poll'].map(addressOf))).toEqual(['our-map', 'our-poll']);
  }

  // With Shift the board opens in a window of its own, which makes two editors. The first window
  // is then brought to the front to go on with.
  await row(page, 'private', 'Map').click({ modifiers: ['Shift'] });
  await expect.poll(() => editors(app).length).toBe(2);
  await page.bringToFront();

  // Themes is the board open in this window, so the window has to move to another project by
  // itself.
  await choose(research, 'Themes', 'Move to trash');
  await page.waitForURL((address) => address.searchParams.get('project') !== 'Themes');
  await page.getByLabel('Search by name').fill('them');
  await page.locator('.is-trashed').hover();
  await photograph(page, 'search');
  await page.getByRole('button', { name: 'Restore Themes' }).click();
  // One title and not the whole space, because "them" still stands in the search field.
  await expect.poll(() => titles(page, research)).toEqual(['Themes']);

  // Cramped, it steps aside by itself, and only the user's own choice is kept.
  await page.setViewportSize({ width: 480, height: 700 });
  await page.locator('#qzWSSidebar').waitFor({ state: 'hidden' });
  await page.setViewportSize({ width: 1280, height: 700 });
  await page.locator('#qzWSSidebar').waitFor();
  await page.keyboard.press('Control+\\');
  await letGo(page);
  await page.reload();
  // Waits for the element to exist, not to be visible: after the reload it must stay hidden, as
  // the user chose with the key.
  await page.locator('#qzWSSidebar').waitFor({ state: 'attached' });
  await expect.poll(() => page.locator('#qzWSSidebar').isVisible()).toBe(false);
});

test('the rows beside the next board stay where they are first painted, wherever its own was pressed', async () => {
  const app = await shareApplication({ signedIn: true });
  const { page, projects, user } = await openWorkspace(app, ['Themes', 'Journey', 'Schedule']);
  // Made without a space, so these boards appear in the group "default".
  for (const id of ['Plans', 'Ideas', 'Maps'])
    await projects.create(user, { id, title: id, projectType: 'uidrawing', drawingType: 'mindcove', data: '<qzproject></qzproject>' });
  // Runs in every document the page loads from now on, ahead of the page's own scripts, so the
  // recorder sees the first painted list.
  await page.addInitScript(noteLists);
  const asksFor = (list: RegExp) => page.waitForResponse((response) => list.test(response.request().postData() ?? ''));
  const press = async (gid: string, title: string, rows?: RegExp) => {
    await row(page, gid, title).hover();
    // The wait for the response starts before the button goes down, so a quick answer is not
    // missed. Without a pattern there is nothing to wait for, and the undefined entry counts as
    // done.
    await Promise.all([rows && asksFor(rows), page.mouse.down()]);
    await page.mouse.up();
    // The pointer goes on to the board, where it no longer holds the list.
    await page.mouse.move(700, 400, { steps: 3 });
    await shows(page, title);
  };
  const open = async (...place: Parameters<typeof press>) => {
    await Promise.all([asksFor(/getRecentProjects/), press(...place)]);
    await page.mouse.move(700, 10, { steps: 3 });
    // Leaves time for further frames, in which a late shift of the rows would be recorded.
    await page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 200)));
    const noted = await page.evaluate(() => Reflect.get(globalThis, 'notedLists') as string[]);
    // Holds as long as there is no second state: with two, the slice has one entry and the
    // comparison fails. A second one means that rows moved after they were first painted.
    expect(noted).toEqual(noted.slice(0, 1));
    return titles(page, 'recents');
  };

  expect(await open('space:Research', 'Journey')).toEqual(['Journey', 'Themes']);
  await page.getByLabel('Search by name').fill('plan');
  expect(await open('default', 'Plans')).toEqual(['Plans', 'Journey', 'Themes']);
  await page.getByRole('button', { name: 'Default space', exact: true }).click();
  // Pressed among the recents themselves, Themes keeps its third place, while a board opened from
  // another group goes to the front.
  expect(await open('recents', 'Themes')).toEqual(['Plans', 'Journey', 'Themes']);
  // The group of the board is folded, and this page has not listed it yet.
  expect(await open('recents', 'Plans', /listDefaultProjects/)).toEqual(['Plans', 'Journey', 'Themes']);
});

/**
 * Prepares a window for leaving, as before each way out of a project: what it still lacks is stored, and the window no longer holds its
 * page.
 */
const letGo = (page: Page) =>
  page.evaluate(async () => {
    // Leaving has to be granted first, and that is awaited. Without an editor, or on a refusal,
    // the window keeps its page.
    if (await qz_main.editorController?.mayLeave()) qz_main.letGo?.();
  });

/**
 * Matches editor.html and editorview.html, and with them names that end so, such as
 * mindcove-editorview.html. The dashboard does not count.
 */
const editors = (app: Application) => app.pages.filter((page) => /editor(view)?\.html/.test(page.url()));

/** Each state of the sidebar's list that the page has painted. */
function noteLists(): void {
  // The function is carried into the page as text, so it may use nothing from this module.
  const noted: string[] = [];
  const note = () => {
    const rows = [...document.querySelectorAll<HTMLElement>('#qzWSSidebar :is(.qzWSItem, .qzWSGroupRow)')];
    // One text for the whole list: group, id and top edge of each row. Rounding to whole pixels
    // keeps tiny differences from counting as a move.
    const places = rows.map((row) => `${row.dataset.gid} ${row.dataset.id ?? ''} ${Math.round(row.getBoundingClientRect().top)}`).join();
    // An empty list is passed over, and so is one that equals the last entry. The array therefore
    // grows only when something has changed between frames.
    if (places && places !== noted.at(-1)) noted.push(places);
    requestAnimationFrame(note);
  };
  requestAnimationFrame(note);
  // The page gets the array itself, so states noted later can be read there too.
  Object.assign(globalThis, { notedLists: noted });
}
