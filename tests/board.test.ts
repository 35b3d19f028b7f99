/*
 * Follows whole boards through their life: drawing, saving, closing and reopening, with a
 * password, in exchange with a wireframe and in play mode. Tools are picked from the toolbar and
 * placed by a click, and the names of the page's components, in their stored order, tell whether
 * it worked. Reopening is the real proof of saving, so a test closes or reloads the window before
 * it compares. Writing relies on the editable text having the focus first.
 */
import { join } from 'node:path';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { boxOf } from './harness/box-of.ts';
import { glimpse } from './harness/glimpse.ts';
import { openDashboard } from './harness/open-dashboard.ts';
import { openProject, rectangles } from './harness/open-project.ts';
import { photograph } from './harness/photograph.ts';
import { shareApplication } from './harness/share-application.ts';
import type { Application } from './harness/start-application.ts';
import { typeInField } from './harness/type-in-field.ts';

/**
 * Gives undefined while there is no page, so a poll against a list simply tries again.
 */
const kinds = (board: Page) => board.evaluate(() => qz_main.editorController?.page?.childComponents.data.map(({ NAME }) => NAME));
/**
 * Limited to the toolbar, as buttons elsewhere may contain the same words.
 */
const tool = (board: Page, name: string) => board.getByRole('toolbar', { name: 'Board tools' }).getByRole('button', { name }).click();

test('a new board is drawn on, saves itself, shows on the dashboard and opens as it was left', async () => {
  const app = await shareApplication();
  const dashboard = await openDashboard(app, await (await app.service()).signUp('ada@example.com'));
  await dashboard.getByRole('button', { name: 'New board' }).click();
  // Assigned again further down, when the board is opened a second time.
  let board = await openedBoard(app);
  await tool(board, 'Stationery');
  await board.getByRole('button', { name: 'Heading 2' }).click();
  await board.mouse.click(400, 160);
  await write(board, 'What we heard');
  for (const [color, text, left] of [
    ['Yellow', 'Guest checkout first', 300],
    ['Blue', 'Delivery dates matter', 500],
  ] as const) {
    await tool(board, 'Stationery');
    await photograph(board, 'stationery');
    await board.getByRole('button', { name: `${color} note` }).click();
    await board.mouse.click(left, 340);
    await write(board, text);
  }
  await board.keyboard.press('Control+4');
  await board.locator('.artwork-picture').last().waitFor();
  await photograph(board, 'assets');
  await board.getByRole('tab', { name: 'Vector Icons' }).click();
  // Skips pictures inside a pack, so that the click lands on a single icon.
  await board.locator('[data-kind="icons"] :not(.artwork-pack) > .artwork-picture').first().click();
  await expect.poll(() => kinds(board)).toContain('QZ_SVGIcon');
  await board.keyboard.press('Control+2');
  await board.getByRole('searchbox').waitFor();
  await photograph(board, 'anything');
  await typeInField(board, 'rhombus\n');
  // The list is in the order of creation: the heading, the two notes, the icon and the shape from
  // the search.
  await expect.poll(() => kinds(board)).toEqual(['QZ_Text', 'QZ_Note2', 'QZ_Note2', 'QZ_SVGIcon', 'QZ_Rhombus']);
  await board.getByRole('button', { name: 'Advanced settings' }).click();
  await photograph(board, 'drawn');
  await board.getByRole('button', { name: 'Untitled board' }).click();
  await photograph(board, 'menu');
  await board.getByRole('menuitem', { name: 'Title and background…' }).click();
  await board.getByLabel('Title').fill('Interviews');
  await photograph(board, 'settings');
  await board.keyboard.press('Enter');
  await board.getByRole('dialog').waitFor({ state: 'detached' });
  // Zooming and scrolling change the view on purpose, so that the comparison after reopening also
  // covers the zoom and the scroll position.
  await board.keyboard.press('Control+-');
  await board.mouse.wheel(120, 80);

  // The test never saves by hand here. The picture on the card shows that the board has saved
  // itself, and only then is it closed.
  await dashboard.getByRole('main').locator('.qz-card img').waitFor();
  await photograph(dashboard, 'dashboard');
  // Measured before closing, as the window's positions are lost with it.
  const place = await boxOf(board.getByText('What we heard'));
  await board.close();
  await dashboard.getByRole('main').getByRole('button', { name: 'Interviews', exact: true }).click();
  board = await openedBoard(app);
  await expect.poll(() => kinds(board)).toHaveLength(5);
  // A precision of -1 allows a difference of less than 5 pixels, so the text must be back at
  // nearly the same place in the window.
  await expect
    .poll(() => board.getByText('What we heard').boundingBox())
    .toMatchObject({
      x: expect.closeTo(place.x, -1),
      y: expect.closeTo(place.y, -1),
    });
});

test('a board of this machine is protected, saved and opened again', async () => {
  const app = await shareApplication({ signedIn: true });
  const [first] = app.pages as [Page];
  const file = join(app.profileFolder, 'ideas.board');
  // Used twice, before and after the password is set, with the path encoded for the address.
  const open = () => app.ask(first, 'openWindow', `mindcove-editorview.html?${new URLSearchParams({ file })}`);
  // The scripted answer has to be there before the dialog is asked for in the next step.
  await app.answer('showSaveDialog', file);
  await app.ask(first, 'showSaveDialog', {});
  await app.ask(first, 'createProjectFile', file, 'local', {
    'project.xml': '<qzproject></qzproject>',
    'category.xml': '<category></category>',
  });
  await open();
  const board = await openedBoard(app);
  await tool(board, 'Stationery');
  await board.getByRole('button', { name: 'Green note' }).click();
  await board.mouse.click(400, 300);
  await write(board, 'Secret plan');
  await tool(board, 'Shapes, icons and images');
  const [chooser] = await Promise.all([board.waitForEvent('filechooser'), board.getByRole('button', { name: 'Upload files' }).click()]);
  // A screenshot of the board itself serves as a valid image.
  await chooser.setFiles({ name: 'shot.png', mimeType: 'image/png', buffer: await board.screenshot() });
  await board.getByRole('button', { name: 'shot.png', exact: true }).click();
  await expect.poll(() => kinds(board)).toEqual(['QZ_Note2', 'QZ_ImageComp']);
  await board.getByRole('button', { name: 'ideas.board' }).click();
  await board.getByRole('menuitem', { name: 'Protect with password…' }).click();
  // Without the exact match "Password" would also find the field "Password again".
  for (const label of ['Password', 'Password again']) await board.getByLabel(label, { exact: true }).fill('secret');
  await glimpse(board, 'File is encrypted', () => board.getByRole('button', { name: 'Protect' }).click());
  // The old window has to go, or app.page would find it instead of the one opened next.
  await board.close();

  await open();
  // Uses app.page directly because the window asks for the password first; openedBoard would wait
  // for a board that cannot load until it is given.
  const again = await app.page('mindcove-editorview');
  await again.getByRole('textbox').fill('secret');
  await again.getByRole('button', { name: 'Open file' }).click();
  await again.getByText('Secret plan').waitFor();
});

test('copies go from a wireframe to a board and back', async () => {
  const app = await shareApplication();
  const { editor, user } = await openProject(app, rectangles(1));
  await (await app.signIn(user)).getByRole('button', { name: 'New board' }).click();
  const board = await openedBoard(app);
  // Copies everything from one window and pastes it into the other. Each window is brought to the
  // front before its keys, and the paste goes to the clipboard element, which press focuses first.
  const carry = async (from: Page, to: Page, expected: string[]) => {
    await from.bringToFront();
    for (const key of ['Control+a', 'Control+c']) await from.keyboard.press(key);
    await to.bringToFront();
    await to.locator('#qzclipboard').press('Control+v');
    await expect.poll(() => kinds(to)).toEqual(expected);
  };
  await carry(editor, board, ['QZ_Rectangle2']);
  await board.keyboard.press('Control+2');
  await board.getByRole('searchbox').fill('grid');
  await board.keyboard.press('Enter');
  await expect.poll(() => kinds(board)).toHaveLength(2);
  await board.getByText('Ada Moreno').dblclick();
  await photograph(board, 'table');
  // A click beside the table leaves its editing, so that the next select-all takes the components
  // and not the text in a cell.
  await board.mouse.click(40, 300);
  // The editor keeps its own rectangle and gains the board's two components, which makes three.
  await carry(board, editor, ['QZ_Rectangle2', 'QZ_Rectangle2', 'QZ_AdvancedDataGrid']);
  const table = await boxOf(editor.getByText('Ada Moreno'));
  // The pasted table must start to the left of the window's right edge, so that it does not land
  // out of sight.
  expect(table.x).toBeLessThan(await editor.evaluate(() => innerWidth));
});

test('a section is added, named and themed, carries its note, and comes back in play mode', async () => {
  const app = await shareApplication();
  const dashboard = await openDashboard(app, await (await app.service()).signUp('ada@example.com'));
  await dashboard.getByRole('button', { name: 'New board' }).click();
  const board = await openedBoard(app);
  await tool(board, 'Frames');
  await board.getByRole('dialog').getByText('Section', { exact: true }).click();
  await board.getByRole('button', { name: 'Section theme' }).click();
  await board.getByRole('button', { name: 'Teal' }).click();
  await board.getByRole('button', { name: 'Add title icon' }).click();
  await board.locator(':not(.artwork-pack) > .artwork-picture').first().click();
  await board.locator('.frame-chip > img').waitFor();
  await tool(board, 'Stationery');
  await board.getByRole('button', { name: 'Yellow note' }).click();
  const section = await boxOf(board.locator('.section-body'));
  // The offsets from the section's corner put the note inside it, which is what makes the section
  // carry it later.
  await board.mouse.click(section.x + 150, section.y + 180);
  await write(board, 'Guest checkout');
  await board.locator('.frame-chip .kind-label').dblclick();
  await write(board, 'Ideas');
  const lefts = () => board.evaluate(() => qz_main.editorController?.page?.childComponents.data.map(({ x }) => x));
  // Taken just before the drag, for the section and the note alike.
  const before = await lefts();
  const { x, y } = await boxOf(board.locator('.frame-chip'));
  // Grabs the chip slightly inside its corner and moves from x + 15 to x + 115. Both components
  // must then lie exactly 100 further right, which shows that the note travels along.
  await board.mouse.move(x + 15, y + 10);
  await board.mouse.down();
  await board.mouse.move(x + 115, y + 10, { steps: 4 });
  await board.mouse.up();
  await expect.poll(lefts).toEqual(before?.map((left) => left + 100));
  await photograph(board, 'section');
  // Saved before play mode, since the reload below discards whatever exists only in the window.
  await board.evaluate(() => qz_main.editorController?.saveProject());
  await board.keyboard.press('Control+p');
  await board.waitForURL(/mode\/play/);
  await board.reload();
  // Right after a reload the global may not exist. Read from globalThis it is merely undefined,
  // whereas the bare name would throw and end the wait.
  await board.waitForFunction(() => globalThis.qz_main?.editorController?.PLAYMODE);
  await expect.poll(() => board.locator('.frame-chip .kind-label').textContent()).toBe('Ideas');
});

/**
 * Waits past the load event for the controller's flag, because clicks on tools need a board that
 * is ready.
 */
async function openedBoard(app: Application): Promise<Page> {
  const board = await app.page('mindcove-editorview');
  await board.waitForFunction(() => qz_main.editorController?.pageloaded);
  return board;
}

/** A new note or text is open for writing. */
async function write(board: Page, text: string): Promise<void> {
  // Keys typed before the focus is there would go to the board instead of the text.
  await board.locator('[contenteditable]:focus').waitFor();
  await board.keyboard.type(text);
  // Ends the writing, so that the keys and clicks that follow act on the board again.
  await board.keyboard.press('Escape');
}
