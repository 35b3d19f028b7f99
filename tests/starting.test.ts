/*
 * Drives the dashboard as a signed-in user would, and compares what it shows with what the service
 * has stored. Each test calls start, which gives it an application, a service, a user and two
 * projects in one workspace, so no test relies on another's data. Small helpers find buttons,
 * cards and tiles by their visible text. Where a change reaches the service or another window with
 * a delay, the tests poll until the expected state appears instead of reading it once.
 */
import { once } from 'node:events';
import { copyFile, readdir } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { Page } from 'playwright';
import sharp from 'sharp';
import { expect, onTestFinished, test } from 'vitest';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_AtelionShareManager } from '#contract/managers/QZ_AtelionShareManager.ts';
import type { QZ_ImageManager } from '#contract/managers/QZ_ImageManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { proofOf } from '#contract/remote-call.ts';
import { boxOf } from './harness/box-of.ts';
import { openDashboard } from './harness/open-dashboard.ts';
import { shareApplication } from './harness/share-application.ts';

/** Ada's dashboard, with the wireframe "Checkout" and the board "Retro" in her workspace "Research". */
async function start(settings?: Record<string, string>) {
  const app = await shareApplication({ settings });
  const service = await app.service();
  const user = await service.signUp('ada@example.com');
  const spaces = service.manager<QZ_AtelionManager>('QZ_AtelionManager', user);
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  // The workspace comes before the projects, which name it as their spaceId, and the dashboard is
  // opened last, when both projects are there.
  await spaces.create(user.company, { id: 'Research', title: 'Research' }, user);
  for (const [title, drawingType] of Object.entries({ Checkout: 'wireframe', Retro: 'mindcove' }))
    await projects.create(user, { id: title, title, projectType: 'uidrawing', drawingType, spaceId: 'Research' });
  // Asks the service anew at each call, so a poll on it sees later changes.
  const research = () => spaces.getAtelionData(user, 'Research', user.company, user.username, false, false);
  return { app, service, user, spaces, projects, research, page: await openDashboard(app, user) };
}

/**
 * Without exact, Playwright takes a name as part of a longer one, and a click fails as soon as two
 * buttons match.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
/**
 * Matches part of the name on purpose: the button of a label also holds its count, as in "Urgent"
 * with a 2 below it.
 */
const side = (page: Page, name: string) => page.getByRole('navigation', { name: 'Spaces' }).getByRole('button', { name });
const card = (page: Page, name: string) => page.locator('.qz-card', { hasText: name });
/**
 * Hands back a polling expectation, so the caller must await the matcher that follows. The titles
 * are sorted, which means expected lists are written in sorted order and the order on the page is
 * not checked.
 */
const expectCards = (page: Page) => expect.poll(async () => (await page.locator('.qz-card b').allInnerTexts()).sort());
const tiles = (page: Page, inside: string) => page.locator(`${inside} .create-tile b`);

/**
 * Fills the first field of the dialog that comes last in the page, which matters when one dialog
 * has opened another, and confirms with Enter.
 */
async function answer(page: Page, text: string): Promise<void> {
  await page.locator('dialog').last().locator('input').first().fill(text);
  await page.keyboard.press('Enter');
}

test('a template of the gallery opens with its content, and a UI kit with its palette', async () => {
  const { app, page } = await start();
  await page.getByRole('searchbox', { name: 'Search templates' }).fill('banking');
  // The click below needs exactly one tile, so the search must have narrowed the gallery first.
  await expect.poll(() => tiles(page, 'main').allInnerTexts()).toEqual(['Mobile banking']);
  await tiles(page, 'main').click();
  await press(page, 'Create');
  const editor = await app.page('editor');
  await expect.poll(() => editor.locator('.qzWFCompCls').count()).toBeGreaterThan(20);
  await editor.close();

  await press(page, 'New project');
  await press(page, 'UI kits');
  await page.getByRole('dialog').getByLabel('Category').selectOption('mobileapps');
  await expect.poll(() => tiles(page, 'dialog').count()).toBe(1);
  await answer(page, 'App');
  await expectCards(page).toEqual(['App', 'Checkout', 'Mobile banking', 'Retro']);
  const second = await app.page('editor');
  await expect.poll(() => second.locator('.palette-pack').innerText()).toMatch(/mobile/i);
});

test('a protected file is imported with its page, picture and document, and its password stays here', async () => {
  const { app, page, service, user, projects, research } = await start();
  // Only the last ending goes when the file is imported: "a.flow.ddoc" becomes the project
  // "a.flow".
  const path = join(app.profileFolder, 'a.flow.ddoc');
  await copyFile('app/files/samples/protected.ddoc', path);
  const sent: string[] = [];
  // Listening starts before the import, and keeps the decoded address and the body of each request
  // that the page makes, to be searched for the password later.
  page.on('request', (request) => sent.push(decodeURIComponent(request.url()) + (request.postData() ?? '')));
  await side(page, 'Research').click();
  await press(page, 'New project');
  // The wrong password comes first. The poll at the head of the second round then shows that the
  // failed attempt has left no project behind: there are still just Checkout and Retro.
  for (const [password, outcome] of Object.entries({ wrong: 'Error Importing', 'Schlüssel 7': 'Import completed.' })) {
    await expect.poll(async () => (await research())?.projects).toHaveLength(2);
    // The answer to the system's file dialog must be ready before the button that opens it is
    // pressed.
    await app.answer('showOpenDialog', [path]);
    await press(page, 'Import .ddoc');
    await page.getByText('If file is encrypted, then enter its password to import .ddoc file').waitFor();
    await answer(page, password);
    await page.getByRole('alertdialog', { name: outcome }).getByRole('button').click();
  }
  await expectCards(page).toEqual(['Checkout', 'Retro', 'a.flow']);
  const { id = '', drawingType } = (await research())?.projects.find(({ title }) => title === 'a.flow') ?? {};
  expect(drawingType).toBe('doc');
  expect(await projects.getDocs(user, id)).not.toBeNull();
  await expect
    .poll(() => service.manager<QZ_ImageManager>('QZ_ImageManager', user).list('', id))
    .toMatchObject([{ id: 'logo.png', name: 'Logo' }]);
  // The picture is fetched from the service directly, with the user's proof in the headers, to see
  // that it was stored as a PNG and not merely listed.
  const logo = await fetch(`${await app.serviceUrl()}files/app/lattico/company/c/projects/${id}/images/logo.png`, {
    headers: proofOf(user),
  });
  expect(logo.headers.get('content-type')).toBe('image/png');
  // Looks for the plain end of the password, so the match does not hang on how its "ü" was written
  // in the request.
  expect(sent.filter((request) => request.includes('ssel 7'))).toEqual([]);
  // The folder for open projects must be empty again once the import is over.
  await expect.poll(() => readdir(join(app.profileFolder, 'open-projects'))).toEqual([]);
  await card(page, 'a.flow').click();
  const editor = await app.page('editor');
  await editor.waitForFunction(() => qz_main.editorController?.pageloaded);
  await expect.poll(() => editor.evaluate(() => qz_main.editorController?.page?.width)).toBe(595);
  await editor.waitForFunction(() => qz_main.editorController?.CURRENTMODE === 'docs');
});

test('chips and the search narrow what shows; labels gather projects, and keep their names and order', async () => {
  const { page, projects, user } = await start();
  // Checkout gets a page named Receipt. The project's data refers to it by the same eid, "last",
  // that the page is saved under.
  await projects.savePage(user, { projectid: 'Checkout', eid: 'last', name: 'Receipt', data: '<component type="Page"/>' });
  await projects.saveNew(user, { id: 'Checkout', data: '<qzproject><page eid="last" pageName="Receipt"></page></qzproject>' });
  await page.getByRole('searchbox', { name: 'Search everything' }).fill('re');
  // Checkout does not contain "re" and drops out as a card, while its page Receipt and the
  // workspace Research are found beside the card Retro.
  await expectCards(page).toEqual(['Retro']);
  await page.getByRole('main').getByRole('button', { name: 'Receipt' }).waitFor();
  await page.getByRole('main').getByRole('button', { name: 'Research' }).click();
  await press(page, 'Boards');
  await expectCards(page).toEqual(['Retro']);
  await press(page, 'All');

  await press(page, 'New label');
  // A name of blanks is refused and the dialog stays open, which is why the next answer goes in
  // without pressing "New label" again.
  await answer(page, '  ');
  await page.getByText('Label name cannot be empty').waitFor();
  await answer(page, 'Urgent');
  await press(page, 'New label');
  await answer(page, 'Later');
  const expectLabels = () => expect.poll(() => page.getByRole('list', { name: 'Labels' }).getByRole('button').allInnerTexts());
  // Checkout is dropped on the label twice but counts once, so Urgent ends at 2 and not at 3.
  for (const title of ['Checkout', 'Checkout', 'Retro']) await card(page, title).dragTo(side(page, 'Urgent'));
  await expectLabels().toEqual(['Urgent\n2', 'Later\n0']);
  // The key moves Later up past Urgent. The rename after it must keep that order and both
  // projects, and the blanks around " Now " are cut off.
  await side(page, 'Later').press('Alt+ArrowUp');
  await side(page, 'Urgent').press('F2');
  await answer(page, ' Now ');
  await expectLabels().toEqual(['Later\n0', 'Now\n2']);
  // After a reload the label can be found only if it was stored and not just held by the page.
  await page.reload();
  await side(page, 'Now').click();
  await card(page, 'Retro').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Labels' }).click();
  // Now is the label being shown, so unticking it for Retro takes that card out of view at once.
  await page.getByRole('menuitemcheckbox', { name: 'Now' }).click();
  await expectCards(page).toEqual(['Checkout']);
  await expectLabels().toEqual(['Later\n0', 'Now\n1']);
  await side(page, 'Now').press('Delete');
  await press(page, 'Delete');
  await expectLabels().toEqual(['Later\n0']);
  // With the label gone its filter goes too, and both cards return.
  await expectCards(page).toEqual(['Checkout', 'Retro']);
});

test('a member sees each cover, its position and each icon at once', async () => {
  const photo = await sharp({ create: { width: 2000, height: 1200, channels: 3, background: 'teal' } })
    .jpeg()
    .toBuffer();
  // Stands in for the photo search on this machine. It gives three kinds of answer: the photo
  // itself, the address to download it from, or a list with one record. The handler may use
  // address although it is declared further down, because requests come only after it has been
  // set.
  const search = createServer(({ url = '' }, response) => {
    const record = {
      id: 'a',
      urls: { small: `${address}/a.jpg` },
      links: { download_location: `${address}/photos/a/download` },
      user: { name: 'Ansel' },
    };
    // The page comes from another origin, and the browser would keep the answers from it without
    // this header.
    response.setHeader('Access-Control-Allow-Origin', '*');
    // The photo is tested for first, so "/a.jpg?x", the address given for the download, also
    // yields the picture. "/photos/a/download" yields that address, and any other path the list.
    response.end(url.startsWith('/a.jpg') ? photo : JSON.stringify(url.includes('download') ? { url: `${address}/a.jpg?x` } : [record]));
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void search.close());
  // Port 0 lets the system choose a free port, which can be read only once the server is
  // listening.
  await once(search, 'listening');
  const address: string = `http://127.0.0.1:${(search.address() as AddressInfo).port}`;
  const { app, page, service, user, research } = await start({ QZ_PHOTO_SEARCH: address, QZ_PHOTO_SEARCH_KEY: 'key' });
  const member = await service.signUp('grace@example.com');
  await service.manager<QZ_AtelionShareManager>('QZ_AtelionShareManager').addCollaborator(user, 'Research', member.username, 'Editor');
  // Grace gets an application of her own that uses the service of the first, so what she sees has
  // to travel between the two.
  const other = await openDashboard(await shareApplication({ serviceUrl: await app.serviceUrl() }), member);
  for (const each of [page, other]) {
    await side(each, 'Research').click();
    // Both windows must be connected before the first change, or Grace could miss the message
    // about it.
    await each.waitForFunction(() => qz_main.dashboardRtcController?.socket?.connected);
  }
  const cover = (of: Page) => of.locator('.dashboard-cover > img');
  // The stored cover is one text whose parts are split by a marker. With blanks in its place it
  // reads as name, size and, once it has been set, position.
  const expectCover = () => expect.poll(async () => (await research())?.coverArt.replaceAll('#--__--#', ' '));

  await press(page, 'Change cover');
  await press(page, 'Cover 3');
  await expectCover().toBe('qzcoverart3 2000,898');
  await other.locator('.dashboard-cover > img[src*="qzcoverart3"]').waitFor();
  await press(page, 'Reposition');
  await page.getByText('Drag the picture up or down').waitFor();
  await page.mouse.move(600, 100);
  await page.mouse.down();
  // The picture is pulled 500 pixels down in several moves, as a hand would do it. It stops where
  // its top meets the top of the frame, which is saved as position 0.
  await page.mouse.move(600, 600, { steps: 5 });
  await page.mouse.up();
  await press(page, 'Save position');
  await expectCover().toBe('qzcoverart3 2000,898 0');
  // Measures how many pixels of the picture are hidden above Grace's frame; 0 means that the top
  // edges meet.
  const cut = async () => {
    const [picture, frame] = [await boxOf(cover(other)), await boxOf(other.locator('.dashboard-cover'))];
    return frame.y - picture.y;
  };
  await expect.poll(cut).toBe(0);

  await press(page, 'Change cover');
  await page.getByRole('tab', { name: 'Unsplash' }).click();
  await press(page, 'Photo, by Ansel');
  await press(page, 'Set as cover');
  await press(page, 'OK');
  await expectCover().toMatch(/^custom \S+ 2000,1200$/);
  // The natural height is that of the file, not of the element, so 1200 shows that the photo
  // arrived in full size.
  await expect.poll(() => cover(other).evaluate((picture: HTMLImageElement) => picture.naturalHeight)).toBe(1200);
  await press(page, 'Change cover');
  await press(page, 'Remove');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Remove' }).click();
  // Removing a cover does not leave the place empty: the first built-in cover takes over.
  await expectCover().toBe('qzcoverart1 2000,898');

  const icon = side(other, 'Research').locator('img[src*="/icon/"]');
  await press(page, 'Change icon');
  await page.getByRole('searchbox', { name: 'Search icons' }).fill('rocket');
  await press(page, 'rocket');
  await expect.poll(() => icon.evaluate((picture: HTMLImageElement) => picture.naturalWidth)).toBe(176);
  // The address is kept for the end of the test, where a new icon must have another one, so that
  // Grace's window loads it instead of keeping the old picture.
  const first = (await icon.getAttribute('src')) ?? '';
  const { dominant } = await sharp(await (await fetch(first, { headers: proofOf(member) })).arrayBuffer()).stats();
  // Green must beat both red and 180: with red at 200 it has to be above 200, with red at 90 above
  // 180.
  expect(dominant.g, 'it stands on green paper').toBeGreaterThan(Math.max(dominant.r, 180));
  await press(page, 'Change icon');
  await page.getByRole('tab', { name: 'Upload' }).click();
  // Waiting for the chooser begins together with the click; begun after it, the event could
  // already have passed.
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), press(page, 'Change')]);
  // The ending in capitals is deliberate: the upload must accept it like a small one.
  await chooser.setFiles({ name: 'logo.JPG', mimeType: 'image/jpeg', buffer: photo });
  await press(page, 'Save');
  await expect.poll(() => icon.getAttribute('src')).not.toBe(first);
});

test('the tour counts only what is on the page, and leaves no trace but its record', async () => {
  const { page, spaces, user } = await start();
  // Without this class the tour cannot find the labels, and must leave them out of its count
  // instead of stopping at them.
  await page.getByRole('button', { name: 'New label' }).evaluate((button) => button.parentElement?.classList.remove('dashboard-labels'));
  await tiles(page, 'main').first().waitFor();
  await press(page, 'Take the tour');
  await press(page, 'Look around here');
  // Each Enter goes one step on, and the fifth ends the tour.
  for (const step of [1, 2, 3, 4, 5]) {
    await page.getByText(`${step} of 5`).waitFor();
    await page.keyboard.press('Enter');
  }
  await expect.poll(() => spaces.getProducttourPreference(user)).toBe('{"dashboard":"completed"}');
  await expect.poll(() => page.locator('.tour, .tour-target').count()).toBe(0);
});

test('as the create dialog of another window the page says how it has ended', async () => {
  const { app, page, research } = await start();
  // Runs before the page's own scripts at the next load, so the first message is caught too. Each
  // command is appended to the title, and the exact title expected below therefore checks the
  // commands and their order together.
  await page.addInitScript(() => addEventListener('message', ({ data }) => (document.title += ` ${data.cmd}`)));
  await page.goto(new URL('dashboard.html?createmodal#/space/Research', page.url()).href);
  await page.getByRole('button', { name: 'Flowchart' }).dblclick();
  await expect.poll(() => page.title()).toBe('Quazel createmodalloaded createmodalprojectcreated');
  // The new project is expected at the head of the list, before Checkout and Retro.
  await expect.poll(async () => (await research())?.projects[0]).toMatchObject({ title: 'Flowchart', drawingType: 'flow' });
  await (await app.page('editor')).waitForFunction(() => qz_main.editorController?.CONNECTOR_MODE);
});

test('a long workspace scrolls by the wheel, and keeps a way to add to it in sight', async () => {
  const { page, projects, user } = await start();
  // Thirty more cards make the workspace longer than the window, so that there is something to
  // scroll.
  for (let count = 0; count < 30; count++)
    await projects.create(user, {
      id: `p${count}`,
      title: 'More',
      projectType: 'uidrawing',
      drawingType: 'wireframe',
      spaceId: 'Research',
    });
  await side(page, 'Research').click();
  // The wheel acts on what lies under the pointer, so the pointer has to be over the cards first.
  await card(page, 'More').first().hover();
  await page.mouse.wheel(0, 400);
  await page.getByRole('button', { name: 'Add', exact: true }).waitFor();
  await press(page, 'Add');
  await page.getByRole('dialog', { name: 'New project' }).waitFor();
});
