/*
 * Drives a real board window through its kit: templates, uploaded files, symbols, pages, exports
 * and boards that start from a template. The tests act by keyboard, pointer and button names, then
 * read the outcome either from the page's component data inside the window or from files in the
 * profile's downloads. Edits settle asynchronously, so nearly all checks poll a fresh snapshot
 * instead of reading once. A board window has to be reported as loaded before a test touches it,
 * and an old one has to be closed before another can be found by the same page name.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { openDashboard } from './harness/open-dashboard.ts';
import { openEditor } from './harness/open-project.ts';
import { photograph } from './harness/photograph.ts';
import { shareApplication } from './harness/share-application.ts';
import type { Application } from './harness/start-application.ts';

/**
 * Copies plain fields out of the window, because evaluate can only return serialisable values. An
 * empty page and a controller that does not exist yet both read as an empty list.
 */
const components = (board: Page) =>
  board.evaluate(() => qz_main.editorController?.page?.childComponents.data.map(({ NAME, x, y, width }) => ({ NAME, x, y, width })) ?? []);
const count = async (board: Page, kind: string) => (await components(board)).filter(({ NAME }) => NAME === kind).length;
/**
 * The exact match matters: by default Playwright also accepts a part of the name, so "Delete"
 * would match "Delete Kudos" as well.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
const choose = (page: Page, name: string) => page.getByRole('menuitem', { name }).click();
/**
 * Made once for the module and used both as the store picture and as the uploaded logo.
 */
const png = await sharp({ create: { width: 240, height: 160, channels: 3, background: 'tomato' } })
  .png()
  .toBuffer();

/**
 * Gives each test a signed-up user and an empty board. The board is looked up only after the
 * click, since its window does not exist before.
 */
async function newBoard(settings = {}) {
  const app = await shareApplication({ settings });
  const service = await app.service();
  const user = await service.signUp('ada@example.com');
  const dashboard = await openDashboard(app, user);
  await dashboard.getByRole('button', { name: 'New board' }).click();
  return { app, service, user, dashboard, board: await openedBoard(app) };
}

test('templates are found, previewed, placed and dragged; a selection becomes one of the team', async () => {
  // The setting carries the address that newBoard signs up with; the last steps edit and remove a
  // Quazel template as this user.
  const { board } = await newBoard({ QZ_STORE_ADMINISTRATORS: 'ada@example.com' });
  await board.keyboard.press('Control+3');
  // This is the baseline for the end of the test, where one removal leaves 11 of the 12 cards.
  await expect.poll(() => board.locator('.qz-card').count()).toBe(12);
  await photograph(board, 'templates');
  await press(board, 'Strategy');
  await press(board, 'Preview SWOT analysis');
  await board.getByRole('heading', { name: 'SWOT analysis' }).waitFor();
  await photograph(board, 'preview');
  // The arrow key moves the open preview on to the next template without closing it.
  await board.keyboard.press('ArrowRight');
  await board.getByRole('heading', { name: 'Business model' }).waitFor();
  await board.getByRole('searchbox').fill('zebra');
  await board.getByText('Nothing matches “zebra”. Try another word.').waitFor();
  await board.getByRole('searchbox').fill('mind');
  await press(board, 'Mind map');
  await expect.poll(() => count(board, 'QZ_ConnectorPath')).toBe(18);
  // Counting connectors proves only that the map exists. These two texts must also lie wholly
  // inside the window, so placing has to leave them in view.
  for (const text of ['Small teams', 'Returning users']) await expect.poll(() => isInSight(board, text)).toBe(true);
  await board.keyboard.press('Control+z');
  // One undo has to take away the whole template, connectors and all, not just its last component.
  await expect.poll(() => components(board)).toEqual([]);

  await board.keyboard.press('Control+3');
  await press(board, 'Retrospectives');
  // The exact name tells the template "Retrospective" from the category "Retrospectives" pressed
  // just before. Hovering puts the pointer on the card, so that the button goes down there.
  await board.getByRole('button', { name: 'Retrospective', exact: true }).hover();
  await board.mouse.down();
  // The intermediate moves make this a drag rather than a jump. The dialog must be gone before the
  // drop, as the board lies beneath it.
  await board.mouse.move(200, 150, { steps: 8 });
  await board.locator('dialog').waitFor({ state: 'detached' });
  // Converts the pointer's window position to page coordinates at the current scale, while the
  // button is still down, so the view is the one in which the drop happens.
  const at = await board.evaluate(() =>
    qz_main.editorController?.canvas.toPage({ clientX: 200, clientY: 150 }, qz_main.editorController.SCALE),
  );
  await board.mouse.up();
  await expect.poll(() => count(board, 'QZ_Section')).toBe(5);
  // Some component must have its top left corner at the drop point, to the whole unit. The other
  // fields are left open.
  const corner = expect.objectContaining({ x: Math.round(at?.x ?? 0), y: Math.round(at?.y ?? 0) });
  await expect.poll(() => components(board)).toContainEqual(corner);
  await board.keyboard.press('Escape');

  // Selects one section, so that the dialog offers to save the selection instead of the whole
  // board.
  await board.locator('.frame-chip', { hasText: 'Thanks' }).click();
  await board.keyboard.press('Control+3');
  await board.getByRole('tab', { name: 'Team templates' }).click();
  await board.getByText('No team templates yet').waitFor();
  await press(board, 'Save board as template');
  await board.getByText('Your selection').waitFor();
  await board.keyboard.type('Kudos');
  await photograph(board, 'save');
  await board.keyboard.press('Enter');
  // An image that has not loaded has a natural width of 0, so this waits for a real preview
  // picture and not just for its element.
  await expect.poll(() => board.locator('.qz-card img').evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(100);
  await press(board, 'Kudos');
  // One text belongs to the section that was saved and the other to the copy just placed.
  await expect.poll(() => board.getByText('Who has helped you?').count()).toBe(2);
  await board.keyboard.press('Control+3');
  await press(board, 'Delete Kudos');
  await press(board, 'Delete');
  await board.getByText('No team templates yet').waitFor();

  await board.getByRole('tab', { name: 'Quazel templates' }).click();
  await press(board, 'Edit Roadmap');
  await board.getByLabel('Title').fill('Our plan');
  await board.locator('input[type="file"]').setInputFiles({ name: 'a.png', mimeType: 'image/png', buffer: png });
  // The chosen picture is first shown from a local blob. After saving, the address must contain
  // "/featured", which shows that the card no longer relies on the blob.
  await board.locator('.store-picture img[src^="blob:"]').waitFor();
  await press(board, 'Save');
  await board.locator('[aria-label="Our plan"] > img[src*="/featured"]').waitFor();
  await press(board, 'Edit Our plan');
  await press(board, 'Remove from store');
  await press(board, 'Delete');
  await expect.poll(() => board.locator('.qz-card').count()).toBe(11);
});

test('files are uploaded, placed, renamed and deleted, and a co-editor sees it', async () => {
  const { app, service, user, board } = await newBoard();
  // The defaults keep both values strings even if the controller has no project.
  const { id = '', company = '' } = await board.evaluate(() => ({ ...qz_main.editorController?.projectObj }));
  const member = await service.signUp('grace@example.com');
  await service.manager<QZ_ProjectManager>('QZ_ProjectManager', user).addCollaborator(user, id, member.username, 'Editor');
  // The second application uses the first one's service, so both people work on the same project
  // from separate profiles.
  const second = await shareApplication({ serviceUrl: await app.serviceUrl() });
  const grace = await openEditor(second, member, { id, company }, 'mindcove-editorview');
  // Both lists are open while still empty. What Grace sees later must therefore arrive by itself,
  // without reopening the tab.
  for (const window of [grace, board]) {
    await window.keyboard.press('Control+4');
    await window.getByRole('tab', { name: 'Uploaded Files' }).click();
    await window.getByText('No files yet').waitFor();
  }
  // The wait is set up before the press; the other way round, the chooser could open before
  // anything listens for it.
  const [chooser] = await Promise.all([board.waitForEvent('filechooser'), press(board, 'Upload files')]);
  // The promise runs its function at once, so the empty function is replaced before the route
  // below can need it.
  let release = () => {};
  const held = new Promise<void>((resolve) => {
    release = resolve;
  });
  // Holds back each upload request until release is called. Without this the progress could pass
  // "1 / 3" before the check sees it.
  await board.route('**/upload', (route) => held.then(() => route.continue()));
  await chooser.setFiles([
    { name: 'logo.png', mimeType: 'image/png', buffer: png },
    { name: 'clip.webm', mimeType: 'video/webm', buffer: Buffer.from(await board.evaluate(recordClip)) },
    { name: 'brief.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF-1.4\n%%EOF') },
  ]);
  await expect.poll(() => board.locator('.board-bubble').textContent()).toBe('1 / 3');
  release();
  // Reads the names in list order and does not wait for entries, so callers poll it.
  const listed = (window: Page) => window.locator('.images-grid > li > .qz-clip').allTextContents();
  // The order counts too: the files were given as logo, clip, brief and are listed the other way
  // round.
  await expect.poll(() => listed(grace)).toEqual(['brief.pdf', 'clip.webm', 'logo.png']);
  // The preview is an image as wide as the 160 pixel canvas of recordClip, so it was made from the
  // video at full width.
  await expect
    .poll(() => grace.locator('[aria-label="clip.webm"] > img').evaluate((image: HTMLImageElement) => image.naturalWidth))
    .toBe(160);
  await photograph(board, 'files');

  await press(board, 'More for logo.png');
  await choose(board, 'Rename');
  await board.getByRole('textbox', { name: 'Name' }).fill('Our logo');
  await board.keyboard.press('Enter');
  await press(board, 'More for brief.pdf');
  await choose(board, 'Delete');
  await board.getByRole('alertdialog', { name: 'Delete selected asset?' }).getByRole('button', { name: 'Delete' }).click();
  // Both changes were made in Ada's window; the list checked is Grace's.
  await expect.poll(() => listed(grace)).toEqual(['clip.webm', 'Our logo']);
  await press(board, 'Our logo');
  await expect.poll(() => count(grace, 'QZ_ImageComp')).toBe(1);
});

test('a board has symbols and pages, and leaves as a picture, a PDF and a file that opens again', async () => {
  const { app, dashboard, board } = await newBoard();
  await board.keyboard.press('Control+6');
  await press(board, 'Yellow note');
  await board.mouse.click(700, 400);
  // Typing has to wait for the focus, or the first letters would miss the note.
  await board.locator('[contenteditable]:focus').waitFor();
  await board.keyboard.type('Keep this');
  await board.keyboard.press('Escape');
  await board.getByText('Keep this').click({ button: 'right', force: true });
  await choose(board, 'Save as Component');
  await board.getByRole('textbox', { name: 'Name' }).fill('Keeper');
  await board.keyboard.press('Enter');
  await press(board, 'Keeper');
  // The original note and the placed symbol count as one each.
  await expect.poll(() => count(board, 'QZ_Note2')).toBe(2);
  await photograph(board, 'symbols');
  await board.getByRole('button', { name: 'Keeper', exact: true }).dblclick();
  // While the symbol is edited, the page holds only its own note, so the count drops from 2 to 1.
  // Saving returns to the board with both.
  await expect.poll(() => count(board, 'QZ_Note2')).toBe(1);
  await expect.poll(() => board.evaluate(() => qz_main.editorController?.EDITCOMPMODE)).toBe(true);
  await expect.poll(() => isInSight(board, 'Keep this')).toBe(true);
  await press(board, 'Save');
  await expect.poll(() => count(board, 'QZ_Note2')).toBe(2);

  // Takes one entry of the export menu to a finished file and returns its path. Entries with
  // options need start, the button in their dialog; the board file goes straight to its download.
  const download = async (entry: string, name: string, start?: string) => {
    await press(board, 'Export');
    await choose(board, entry);
    if (start) await board.getByRole('dialog').getByRole('button', { name: start, exact: true }).click();
    await board.getByRole('button', { name: 'Download' }).waitFor();
    await press(board, 'Download');
    const path = join(app.profileFolder, 'downloads', name);
    // A missing file rejects, and Number turns that error into NaN, which is not greater than 0.
    // The poll thus goes on until the file exists and has content.
    await expect.poll(() => readFile(path).then(({ length }) => length, Number)).toBeGreaterThan(0);
    // The dialog must be gone before the next call presses "Export" again.
    await board.keyboard.press('Escape');
    await board.locator('dialog').waitFor({ state: 'detached' });
    return path;
  };
  const { width } = await sharp(await download('Images…', 'Untitled board.png', 'Export')).metadata();
  const lefts = (await components(board)).map(({ x }) => x);
  // The width follows from the outermost left edges: with lefts of 100 and 300 the picture would
  // have to be 200 + 150 + 80 = 430 pixels wide. A picture cropped to the window or scaled would
  // fail.
  expect(width).toBe(Math.max(...lefts) - Math.min(...lefts) + 150 + 80);
  // Checks the signature at the start of the content, as the file name alone proves nothing.
  expect((await readFile(await download('PDF…', 'Untitled board.pdf', 'Export'))).subarray(0, 4).toString()).toBe('%PDF');
  const file = await download('Editable board file', 'Untitled board.board');

  await press(board, 'Untitled board');
  await choose(board, 'Pages');
  await press(board, 'Add page');
  await board.getByRole('tree').getByRole('textbox').fill('Second');
  await board.keyboard.press('Enter');
  // The new page has become the current one, and it starts empty.
  await expect.poll(() => components(board)).toEqual([]);
  await press(board, 'Page size and background');
  await board.getByText('A background of its own').click();
  // The choice is confined to the region of this page, so that the board's other pages keep their
  // background. Going back to the first page below checks exactly that.
  await board.getByRole('region', { name: 'This page' }).getByText('Transparent', { exact: true }).click();
  await board.locator('.editor-holder.is-transparent').waitFor();
  await board.keyboard.press('Escape');
  await board.getByRole('treeitem').first().click();
  await expect.poll(() => count(board, 'QZ_Note2')).toBe(2);
  await expect.poll(() => board.locator('.editor-holder.is-transparent').count()).toBe(0);
  await board.getByRole('treeitem').first().getByRole('button', { name: 'Preview' }).click();
  await board.waitForURL(/mode\/play/);
  // Saves before the window closes. It has to close because app.page returns the first window with
  // a matching path, which would otherwise be this one.
  await board.evaluate(() => qz_main.editorController?.saveProject());
  await board.close();

  // The answer is sent before the dialog is asked for, since it applies to the next dialog of its
  // kind.
  await app.answer('showOpenDialog', [file]);
  await app.ask(dashboard, 'showOpenDialog', {});
  // URLSearchParams encodes the path, which contains a space in "Untitled board.board".
  await app.ask(dashboard, 'openWindow', `mindcove-editorview.html?${new URLSearchParams({ file })}`);
  // The file must bring back both notes of the first page.
  await expect.poll(async () => count(await openedBoard(app), 'QZ_Note2')).toBe(2);
});

test('a board that starts from a template shows it, with its connectors joined', async () => {
  const app = await shareApplication();
  const dashboard = await openDashboard(app, await (await app.service()).signUp('ada@example.com'));
  await dashboard.getByRole('button', { name: 'Customer journey' }).first().click();
  await dashboard.getByRole('dialog').locator('.is-main').click();
  const board = await openedBoard(app);
  await expect.poll(() => isInSight(board, 'Come back')).toBe(true);
  const connectors = (await components(board)).filter(({ NAME }) => NAME === 'QZ_ConnectorPath');
  // Dividing by ten before rounding allows a few units of drift: anything from 285 up to just
  // under 295 gives 29. The four connectors must follow one another about 290 apart.
  expect(connectors.map(({ x }) => Math.round(x / 10))).toEqual([29, 58, 87, 116]);
});

/**
 * The load event comes before the board has its content, so this also waits for the controller's
 * own flag.
 */
async function openedBoard(app: Application): Promise<Page> {
  const board = await app.page('mindcove-editorview');
  await board.waitForFunction(() => qz_main.editorController?.pageloaded);
  return board;
}

/**
 * True only if the whole box is inside the window; an element that sticks out by one pixel fails.
 * The search is limited to the editor, so the same text in a dialog does not count.
 */
const isInSight = (board: Page, text: string) =>
  board
    .locator('.editor-holder')
    .getByText(text)
    .evaluate((element) => {
      const { left, top, right, bottom } = element.getBoundingClientRect();
      return left >= 0 && top >= 0 && right <= innerWidth && bottom <= innerHeight;
    });

/** Runs in the window: the bytes of a short video. */
async function recordClip(): Promise<number[]> {
  // The function is sent to the window as source text, so it can use browser globals but nothing
  // from this module.
  const canvas = Object.assign(document.createElement('canvas'), { width: 160, height: 90 });
  const context = Object.assign(canvas.getContext('2d') as CanvasRenderingContext2D, { fillStyle: 'teal' });
  const recorder = new MediaRecorder(canvas.captureStream(), { mimeType: 'video/webm' });
  const parts: Blob[] = [];
  // Empty chunks are dropped, so the loop below counts only parts with data.
  recorder.ondataavailable = ({ data }) => data.size > 0 && parts.push(data);
  recorder.start(100);
  // A canvas stream gets new frames only when something is drawn. Repainting every 30 milliseconds
  // keeps the recorder supplied until four parts have come.
  while (parts.length < 4) await new Promise((resolve) => setTimeout(resolve, 30)).then(() => context.fillRect(0, 0, 160, 90));
  // The handler is attached before stop is called. The last data arrives before the stop event, so
  // parts is complete afterwards.
  await new Promise((resolve) => Object.assign(recorder, { onstop: resolve }).stop());
  // The bytes leave the window as an array of numbers, which the caller turns back into a Buffer.
  return [...new Uint8Array(await new Blob(parts).arrayBuffer())];
}
