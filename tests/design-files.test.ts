/*
 * Follows design files from upload to import through the dashboards of two people and, where
 * needed, a visitor. `start` signs up both people, puts them in one space and returns Ada's page
 * with helpers that read or change the service directly, so a test can act in one window and check
 * the result in another or in the stored data. Small helpers wrap menus, fields and file choosers,
 * and others make pictures and recordings on the spot. What one window causes in another arrives
 * later, so those checks wait or poll.
 */
import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PDFDocument } from '@cantoo/pdf-lib';
import type { Page } from 'playwright';
import sharp from 'sharp';
import { expect, onTestFinished, test } from 'vitest';
import type { QZ_AccountManager } from '#contract/managers/QZ_AccountManager.ts';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_AtelionShareManager } from '#contract/managers/QZ_AtelionShareManager.ts';
import type { QZ_DesignFileManager } from '#contract/managers/QZ_DesignFileManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { startTestTools } from '#service/managers/outside-tools/startTestTools.ts';
import { boxOf } from './harness/box-of.ts';
import { glimpse } from './harness/glimpse.ts';
import { openDashboard } from './harness/open-dashboard.ts';
import { openStranger } from './harness/open-stranger.ts';
import { shareApplication } from './harness/share-application.ts';
import { startSystemBrowser } from './harness/system-browser.ts';

/** Ada's dashboard at her workspace "Research"; `joinAsReviewer` brings Grace's, who reviews there. */
async function start(settings?: Record<string, string>) {
  const app = await shareApplication({ settings });
  const service = await app.service();
  // The awaits inside the array run one after the other, so Ada is signed up before Grace.
  const [ada, grace] = [await service.signUp('ada@example.com'), await service.signUp('grace@example.com')];
  const spaces = service.manager<QZ_AtelionManager>('QZ_AtelionManager');
  await spaces.create(ada.company, { id: 's', title: 'Research' }, ada);
  const members = service.manager<QZ_AtelionShareManager>('QZ_AtelionShareManager');
  await members.addCollaborator(ada, 's', grace.username, 'Reviewer');
  const enter = async (page: Page) => {
    await page.getByRole('navigation', { name: 'Spaces' }).getByRole('button', { name: 'Research' }).first().click();
    return page;
  };
  // The listing is fetched anew on each call, so a file is found by the title it has now. If two
  // share a title, the first one listed is taken.
  const idOf = async (title: string) =>
    (await spaces.getAtelionData(ada, 's', ada.company, ada.username, false, false))?.projects.find((item) => item.title === title)?.id ??
    '';
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
  return {
    ada,
    projects,
    alerts: async () =>
      (await service.manager<QZ_AccountManager>('QZ_AccountManager').getDashboardListing(ada)).logshared.map(
        ({ logMessage }) => logMessage,
      ),
    page: await enter(await openDashboard(app, ada)),
    // The second application is pointed at the service of the first, which is what lets both pages
    // show the same space and hear of each other's changes.
    joinAsReviewer: async () => enter(await openDashboard(await shareApplication({ serviceUrl: await app.serviceUrl() }), grace)),
    // The role is stored first and announced second, so whoever looks it up on hearing the news
    // finds the new one. `tell` runs in the page and sees nothing of this scope, hence the name
    // passed in as an argument.
    async makeGraceEditor(page: Page) {
      await members.updateCollaborator(ada, 's', grace.username, 'Editor');
      const tell = (userid: string) =>
        qz_main.logController?.announceSpace('atelion_modifycollaborator', { id: 's', title: 'Research', clientid: '' }, [userid], {
          userObj: { userid },
        });
      await page.evaluate(tell, grace.username);
    },
    read: async (title: string) => service.manager<QZ_DesignFileManager>('QZ_DesignFileManager').getDesignFile(ada, await idOf(title)),
    // The project is made public before the stranger goes to it. `kind` is the first part of the
    // path, as in `file/<id>` or `embed/<id>`.
    async visit(kind: string, title: string) {
      const id = await idOf(title);
      await projects.updateProjectPublic(ada, { id, share: true }, null);
      const visitor = await openStranger();
      await visitor.goto(new URL(`${kind}/${id}`, await app.serviceUrl()).href);
      return visitor;
    },
  };
}

type Upload = { name: string; mimeType: string; buffer: Buffer };

/**
 * Takes the last match in document order, so where a name occurs twice the later one is used.
 * `field` follows the same rule.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last();
const press = (page: Page, name: string) => button(page, name).click();
const field = (page: Page, name: string) => page.getByRole('textbox', { name, exact: true }).last();
/**
 * Gives back the poll itself, so the caller adds the matcher. The texts come in document order,
 * which means that the order of the versions is checked along with their names.
 */
const versions = (page: Page) => expect.poll(() => page.locator('.design-version .qz-clip').allInnerTexts());

async function pick(page: Page, menu: string, entry: string): Promise<void> {
  await press(page, menu);
  await page.locator('.qz-menu').getByText(entry).click();
}

async function write(page: Page, name: string, text: string): Promise<void> {
  await field(page, name).fill(text);
  await page.keyboard.press('Enter');
}

/**
 * `waitForEvent` stands first in the array, so listening has begun by the time `open` runs.
 */
async function choose(page: Page, open: () => Promise<void>, files: Upload[]): Promise<void> {
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), open()]);
  await chooser.setFiles(files);
}

/**
 * Only the circle moves with `x`, so 300, 400 and 500 give three pictures of equal size and
 * different content.
 */
async function picture(x: number): Promise<Upload> {
  const drawing = `<svg width="1000" height="500"><rect width="1000" height="500" fill="#cde"/><circle cx="${x}" cy="250" r="150" fill="#e63"/></svg>`;
  return { name: 'Hero.png', mimeType: 'image/png', buffer: await sharp(Buffer.from(drawing)).png().toBuffer() };
}

/**
 * Writes twelve seconds of generated sound or image, in the format that ffmpeg picks from the
 * file's extension. The folder's removal is registered before ffmpeg runs, so it also happens when
 * ffmpeg fails and throws. The bytes are in memory by the time the folder goes.
 */
function recording(name: string, mimeType: string, source: string): Upload {
  const folder = mkdtempSync(join(tmpdir(), 'quazel-media-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', source, '-t', '12', join(folder, name)]);
  return { name, mimeType, buffer: readFileSync(join(folder, name)) };
}

test('a picture is dropped, given versions and compared, while a reviewer comments on it', async () => {
  const { page, joinAsReviewer, makeGraceEditor, read, projects, alerts, ada } = await start();
  const grace = await joinAsReviewer();
  // A `DataTransfer` exists only in the browser, so it is built there and kept by handle for the
  // drop. The bytes travel as a plain array of numbers, since the argument has to be serialised.
  const dataTransfer = await page.evaluateHandle(
    (bytes) => {
      const transfer = new DataTransfer();
      transfer.items.add(new File([new Uint8Array(bytes)], 'Hero.png', { type: 'image/png' }));
      return transfer;
    },
    [...(await picture(300)).buffer],
  );
  await page.locator('.qz-well').dispatchEvent('drop', { dataTransfer });
  for (const each of [page, grace]) await press(each, 'Hero');

  await press(grace, 'Add Comments');
  const layer = grace.locator('.design-layer');
  const { x, y, width } = await boxOf(layer);
  // The picture is twice as wide as it is high, so a quarter of its width is half its height: 250
  // of 500 for a width of 1000.
  await grace.mouse.click(x + width / 2, y + width / 4);
  await field(grace, 'Comment').fill('Too orange');
  // Two versions arrive while Grace's comment is typed but not sent. Her Enter below must still
  // send "Too orange", so the draft has to survive the update.
  await choose(page, () => press(page, 'Add version'), [await picture(400), await picture(500)]);
  await versions(grace).toEqual(['Version 1', 'Version 2', 'Version 3']);
  await grace.keyboard.press('Enter');
  await field(grace, 'Reply').fill('Much too orange');
  await press(grace, 'Reply');
  await grace.getByRole('listitem').filter({ hasText: 'Much too orange' }).waitFor();
  // The button that has sent it lost the focus.
  await grace.keyboard.press('Escape');
  await field(grace, 'Reply').waitFor({ state: 'detached' });
  await expect
    .poll(alerts)
    .toEqual(expect.arrayContaining(['Commented on “Hero”: “Too orange”', 'Replied to a comment on “Hero”: “Much too orange”']));
  await grace.locator('.design-pin').dragTo(layer, { targetPosition: { x: width / 10, y: width / 10 } });
  const placeOf = async () => (await read('Hero')).versions[0]?.comments[0]?.marker;
  // A tenth of the width is 100 on a picture 1000 wide. The pattern takes 90 to 109 for both
  // coordinates, which leaves room for rounding and for where the pin was gripped.
  await expect.poll(placeOf).toMatch(/^(9\d|10\d),(9\d|10\d)$/);

  await page.getByRole('button', { name: 'Version 3', pressed: true }).press('F2');
  await write(page, 'Title of the version', 'Final');
  await pick(page, 'Options of Final', 'Make master');
  await field(page, 'Notes').fill('Centred');
  await pick(page, 'Select approval status', 'Approved');
  await expect.poll(() => button(grace, 'Approved').isDisabled()).toBe(true);
  // Moves the version up one place: 1, 2, Final becomes 1, Final, 2. The notes are then read at
  // index 1, to show that they moved along.
  await page.getByRole('button', { name: 'Final Master' }).press('Alt+ArrowUp');
  await versions(grace).toEqual(['Version 1', 'Final', 'Version 2']);
  await expect.poll(async () => (await read('Hero')).versions[1]?.notes).toBe('Centred');

  // One step left of "Final" is "Version 1", the version that carries the pin.
  await page.keyboard.press('ArrowLeft');
  await page.getByRole('button', { name: 'View Comments' }).click();
  for (const each of [page, grace]) await each.locator('.design-pin').click();
  await press(grace, 'Edit');
  await write(grace, 'Edit comment', 'Regrettable');
  await page.getByText('Regrettable').waitFor();
  await press(grace, 'Delete');
  await grace.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await page.getByText('Regrettable').waitFor({ state: 'detached' });
  const activity = async () => JSON.stringify(await projects.listSpaceActivity(ada, ada.company, 's', 50, 0, '', 'all'));
  // Waits for the deletion to be recorded before looking for the text. The other way round, the
  // absence could be confirmed on a list that had not caught up yet.
  await expect.poll(activity).toContain('deletecomment');
  await expect.poll(activity).not.toContain('Regrettable');

  await pick(page, 'Zoom', 'Full size');
  await page.keyboard.press('Control+=');
  // Full size is 1000, and one step of zoom multiplies it by 1.25.
  await expect.poll(async () => (await page.locator('.design-picture').boundingBox())?.width).toBe(1250);
  await press(page, 'Compare');
  // The names are matched by their beginning because the master's button reads "Final Master".
  for (const name of [/^Version 1/, /^Final/]) await page.getByRole('button', { name }).click();
  await press(page, 'Compare versions');
  await press(page, 'Difference');
  await button(page, 'Crop right').press('ArrowLeft');
  await press(page, 'Exit');
  await pick(page, 'Options of Version 1', 'Delete…');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  // Grace was looking at the version that has just been deleted, so her page has to move on to one
  // that remains.
  await grace.getByRole('button', { name: 'Final Master', pressed: true }).waitFor();

  // Her new role holds at once, and her cursor in the notes does not bring the old ones back.
  await makeGraceEditor(page);
  await button(grace, 'Add version').waitFor();
  await field(grace, 'Notes').click();
  await field(page, 'Notes').fill('Off centre');
  await page.keyboard.press('Escape');
  await expect.poll(() => field(grace, 'Notes').inputValue()).toBe('Off centre');
});

test('a video takes a comment at its second, a sound plays, and a visitor reads a PDF', async () => {
  const { page, read, visit } = await start();
  const pdf = await PDFDocument.create();
  // PDF coordinates start at the bottom left, so 760 puts the word near the top of the page.
  for (const text of ['One', 'Two']) pdf.addPage().drawText(text, { x: 60, y: 760 });
  await choose(page, () => pick(page, 'Add files', 'Upload design files…'), [
    recording('Teaser.webm', 'video/webm', 'testsrc=size=320x180:rate=2'),
    recording('Jingle.wav', 'audio/wav', 'sine=sample_rate=8000'),
    { name: 'Brief.pdf', mimeType: 'application/pdf', buffer: Buffer.from(await pdf.save()) },
  ]);
  await expect.poll(() => page.locator('.qz-card img').count()).toBe(2);

  await press(page, 'Teaser');
  await press(page, 'Add Comments');
  await page.getByRole('group', { name: 'Video' }).press('ArrowRight');
  await press(page, 'Add comment');
  await write(page, 'Comment', 'Cut here');
  await press(page, 'All comments');
  // `toMatchObject` ignores further fields of a comment but not further comments: there must be
  // exactly one. Its marker is the second that a single press of ArrowRight led to.
  await expect
    .poll(async () => (await read('Teaser')).versions[0]?.comments)
    .toMatchObject([{ marker: '5', frameURL: expect.stringContaining('feedback') }]);
  await page.getByRole('group', { name: 'Video' }).press('3');
  await page.keyboard.press('Space');
  // Nothing clicks the comment here; the keys alone have to bring up its reply field.
  await field(page, 'Reply').waitFor();
  await page.keyboard.press('Escape');

  await press(page, 'Jingle');
  await page.locator('.design-wave').click();
  // A click lands in the middle of the wave, which is second 6 of 12. The pattern accepts 0.06 to
  // 0.19, because the sound plays on while the timer is polled.
  await expect.poll(() => page.locator('#qzAudioTimer').innerText()).toMatch(/^0\.(0[6-9]|1)/);

  const visitor = await visit('file', 'Brief');
  await visitor.getByRole('group', { name: 'Page 1' }).getByText('One').dblclick();
  await expect.poll(() => visitor.evaluate(() => String(getSelection()))).toBe('One');
  // None of these buttons may show, which an empty page would satisfy too; the selected word above
  // proves that the file had loaded.
  await expect.poll(() => visitor.getByRole('button', { name: /Add version|Comments|status|Share/ }).count()).toBe(0);
});

test('an embed runs apart from the page, and only what is ticked in the listing that shows is imported', async () => {
  const [tools, browser] = [await startTestTools(), await startSystemBrowser()];
  onTestFinished(tools.close);
  const { page, joinAsReviewer, visit } = await start({ ...tools.settings, ...browser.settings });
  const grace = await joinAsReviewer();
  await pick(page, 'Add files', 'Add an embed…');
  await field(page, 'Title').fill('Probe');
  // Reading the parent's document throws when the frame has another origin, and only then is
  // "Apart" written. If the read succeeded, no text would appear and the wait below would time
  // out.
  await write(
    page,
    'Embed code',
    '<p></p><script>try { parent.document.title } catch { document.body.append("Apart: " + location.hostname) }</script>',
  );
  await press(grace, 'Probe');
  for (const each of [grace, await visit('embed', 'Probe')])
    await each
      .frameLocator('iframe')
      .getByText(/Apart: embed-\w+\.localhost/)
      .waitFor();
  await press(page, 'Probe');
  await pick(page, 'Select approval status', 'On hold');
  await button(grace, 'On hold').waitFor();
  for (const each of [page, grace]) await press(each, 'Close');
  await button(page, 'Probe').click({ button: 'right' });
  await choose(page, () => page.getByText('Custom thumbnail…').click(), [await picture(500)]);
  // The upload is 1000 wide and the card's picture 640, so it has been scaled down. The width
  // reads 0 until the image has loaded, hence the poll.
  await expect.poll(() => grace.locator('.qz-card img').evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(640);

  await pick(page, 'Add files', 'Import from another tool…');
  await page.getByRole('button', { name: 'Figma' }).click();
  await page.getByLabel('Access token').fill(tools.state.token);
  await field(page, 'Team id').fill('11');
  await press(page, 'Add a team');
  await expect.poll(() => page.getByLabel('Team id').count()).toBe(2);
  // `write` fills the last field of that name, so 22 goes into the new row and 11 stays in the
  // first.
  await write(page, 'Team id', '22');
  await page.getByRole('checkbox', { name: 'Dashboard' }).check();
  await page.getByRole('combobox', { name: 'Team' }).selectOption('Brand');
  await page.getByRole('checkbox', { name: 'Logo' }).check();
  // "Dashboard" was ticked under the other team, and its listing no longer shows. The button
  // therefore counts 1, and only "Logo" joins "Probe" among the cards.
  await press(page, 'Import 1');
  await expect.poll(async () => (await grace.locator('.qz-card b').allInnerTexts()).sort()).toEqual(['Logo', 'Probe']);
  await glimpse(page, 'Project already exist in atelion.', () => page.getByRole('checkbox', { name: 'Logo' }).click());

  await press(page, 'Back to apps listing');
  await page.getByRole('button', { name: 'Notion' }).click();
  await field(page, 'Workspace name').fill('Team');
  await page.getByLabel('Access token').fill(tools.state.token);
  await press(page, 'Save');
  await page.getByRole('checkbox', { name: 'Hire' }).check();
  await page.getByRole('searchbox', { name: 'Search', exact: true }).fill(' TASK ');
  // The search ignores case and the spaces around the word. "Handbook" stays although it does not
  // contain it, while "Hire" goes although it is ticked.
  await expect.poll(() => page.locator('.outside-node label').allInnerTexts()).toEqual(['Handbook', 'Tasks']);

  await press(page, 'Back to apps listing');
  await page.getByRole('button', { name: 'Zeplin' }).click();
  for (const [token, refusal] of Object.entries({ ' ': 'Please enter your token.', wrong: 'Zeplin does not accept this token.' })) {
    await write(page, 'Access token', token);
    await page.getByText(refusal).waitFor();
  }
  await write(page, 'Access token', tools.state.token);
  for (const name of ['Screen190', 'Screen300']) await page.getByRole('checkbox', { name }).check();
  await press(page, 'Styleguides');
  // Waits until the new listing is there; before that, the count of zero would prove nothing about
  // the ticks left behind on the screens.
  await page.getByRole('checkbox', { name: 'Colours' }).waitFor();
  await expect.poll(() => page.getByRole('button', { name: /^Import \d/ }).count()).toBe(0);
  await press(page, 'Close');

  // The tool now reports a longer title. Opening the card leads to the system browser and also
  // brings the new title to Grace's page.
  tools.state.suffix = ' 2';
  await press(page, 'Logo');
  expect(await browser.next()).toBe('https://www.figma.com/file/Logo');
  await button(grace, 'Logo 2').waitFor();
});

test('a player in an embed keeps its own origin, an embed gets no window, and its card takes the picture that it offers', async () => {
  const { buffer } = await picture(500);
  // `localStorage` throws in a frame without an origin of its own, so "Stored: 0" appears only if
  // the player kept its origin.
  const player =
    '<meta property="og:image" content="/card.png"><body><script>document.body.append("Stored: " + localStorage.length)</script>';
  // Any path but the root answers with the picture, `/card.png` among them. Port 0 below lets the
  // system pick a free one.
  const site = createServer(({ url }, response) => response.setHeader('Content-Type', 'text/html').end(url === '/' ? player : buffer));
  await once(site.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void site.close());
  const { page } = await start({ QZ_FETCH_PRIVATE: 'true' });
  await pick(page, 'Add files', 'Add an embed…');
  await field(page, 'Title').fill('Player');
  await write(page, 'Embed code', `<iframe src="http://127.0.0.1:${(site.address() as AddressInfo).port}/"></iframe><script></script>`);
  await page.locator('.qz-card img').click({ force: true });
  // Two frames deep: the outer one holds the embed, the inner one the player.
  await page.frameLocator('iframe').frameLocator('iframe').getByText('Stored: 0').waitFor();

  // The window has to open first, or this promise would never settle; the test then expects it to
  // be closed without any help.
  const opening = page.waitForEvent('popup');
  await page
    .frameLocator('iframe')
    .locator('body')
    .evaluate(() => void open()?.document.write('Your password, please'));
  const blank = await opening;
  await expect.poll(() => blank.isClosed()).toBe(true);
});
