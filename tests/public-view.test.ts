/*
 * Checks what people without an account see through a public link: that everything is drawn, that
 * changes and comments arrive, and that a new key or a closed link takes effect on windows already
 * open. Most tests prepare a project through the service's managers or an editor window, publish
 * it, and then watch a stranger's browser. Slow or broken lines are imitated by routes that hold
 * back, cut or delay requests, and these are set before the step whose request they are meant to
 * catch. Several tests therefore depend on an exact order of holding, changing the link and
 * letting go.
 */
import { readFile } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page, Route } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import type { Family } from '#editor/components/base/family.ts';
import { twins } from '#editor/components/base/twins.ts';
import { boxOf } from './harness/box-of.ts';
import { Hand } from './harness/Hand.ts';
import { makeProject, openProject, pageXML } from './harness/open-project.ts';
import { openStranger } from './harness/open-stranger.ts';
import { photograph } from './harness/photograph.ts';
import { shareApplication } from './harness/share-application.ts';
import { typeInField } from './harness/type-in-field.ts';

/**
 * The catalogues are found by pattern and loaded at once, so a new family that fits the pattern is
 * drawn and checked here without being listed by hand.
 */
const families = import.meta.glob<Family>('../pages/internal/editor/{components/*,powerups}/catalogue.ts', {
  eager: true,
  import: 'default',
});
const items = Object.values(families).flatMap(({ groups }) => Object.values(groups).flat());
/**
 * A kind can stand in several groups and also among the twins. The set leaves each one once, which
 * matters because the kind serves as the element's id below.
 */
const kinds = [...new Set([...items.map(({ n }) => n), ...Object.values(twins).flatMap((twin) => twin ?? [])])];

/**
 * The ampersand has to be replaced first. Otherwise "<" would become "&lt;" and then "&amp;lt;"
 * within a single call.
 */
const encode = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
/**
 * The HTML is encoded twice: "<p" becomes "&lt;p" and then "&amp;lt;p". Reading the XML takes one
 * layer away, so the property still holds escaped text and not elements.
 */
const block = `<component type="QZ_BYOC" eid="html" cid="html" x="1500" y="1100" w="144" h="96"><settings>
  <property name="tailwindVersion" type="String">3</property>
  <property name="text" type="String">${encode(encode('<p class="p-4">Own HTML</p>'))}</property></settings></component>`;

/**
 * Uses one name as eid and cid, so tests can find the element by it. The element is left empty
 * with its closing tag directly behind, and some tests put settings in by replacing the text
 * between the two tags.
 */
const component = (type: string, eid: string, x: number, y: number, w = 160, h = 40) =>
  `<component type="${type}" eid="${eid}" cid="${eid}" x="${x}" y="${y}" w="${w}" h="${h}"></component>`;

/** A stranger's browser, with the list of what it asked for in vain or complained of. */
async function visit(address: string, hearsNews = true): Promise<[Page, string[]]> {
  const stranger = await openStranger();
  // Closes each WebSocket as soon as it is opened, so the window learns of changes only through
  // its own requests. The route must stand before the address is opened.
  if (!hearsNews) await stranger.routeWebSocket(/./, (socket) => socket.close());
  const faults: string[] = [];
  // The listener is added before the page loads, to catch its first errors. The list is handed out
  // while it still grows, so a test that reads it at its end also sees what came later.
  stranger.on('console', (message) => message.type() === 'error' && faults.push(`${message.text()} ${message.location().url}`));
  // Large enough for the rows of fourteen kinds below, whose last column ends at 13 * 130 + 120 =
  // 1810.
  await stranger.setViewportSize({ width: 2200, height: 1500 });
  await stranger.goto(address);
  // Returns when the editor reports its page as loaded, so callers need not wait for that
  // themselves.
  await stranger.waitForFunction(() => globalThis.qz_main?.editorController?.pageloaded);
  return [stranger, faults];
}

test.each(['wireframe', 'mindcove'])('a public %s draws every kind without the application', async (drawingType) => {
  const app = await shareApplication();
  const service = await app.service();
  const user = await service.signUp('ada@example.com');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  // Lays the kinds out in rows of fourteen, in cells of 130 by 100. The kind with index 15 comes
  // to x 130 and y 100, and a size of 120 by 90 leaves a gap of 10 between neighbours.
  const all = kinds.map((type, index) => component(type, type, (index % 14) * 130, Math.floor(index / 14) * 100, 120, 90));
  const data = '<qzproject><page eid="first" pageName="First"></page></qzproject>';
  await projects.create(user, { id: 'kinds', title: 'Kinds', drawingType, data, projectType: 'uidrawing' });
  // The eid has to be that of the page named in the project's data, as this is how the content
  // belongs to it.
  await projects.savePage(user, { projectid: 'kinds', eid: 'first', name: 'First', data: pageXML([...all, block]) });
  await projects.updateProjectPublic(user, { id: 'kinds', share: true }, null);

  const [stranger, faults] = await visit(`${await app.serviceUrl()}view/kinds`);
  // Gives the kinds that have no element yet or an empty one. Comparing this list with an empty
  // one names the missing kinds when the test fails. The ids are passed in because the function
  // runs in the browser.
  const undrawn = () => stranger.evaluate((ids) => ids.filter((id) => !document.getElementById(id)?.childElementCount), kinds);
  await expect.poll(undrawn).toEqual([]);
  await photograph(stranger, `kinds-${drawingType}`);
  const paragraph = stranger.frameLocator('#html iframe').getByText('Own HTML');
  // Tailwind's p-4 is 1rem, 16 pixels at the usual font size. The right padding shows that the
  // styles reached the block, not just its text.
  await expect.poll(() => paragraph.evaluate((element) => getComputedStyle(element).padding)).toBe('16px');
  // Looked at only after everything has been drawn, so that failed requests of late kinds are in
  // the list as well.
  expect(faults).toEqual([]);
  await expect.poll(() => stranger.locator('.plays-embeds').count()).toBe(1);
});

test('a stranger sees pictures, icons, illustrations, web and uploaded fonts, and an open editor sees her comment', async () => {
  const app = await shareApplication();
  // The two buttons lie at y 20 and 160 and are 40 high, so the click at y 180 meets b and the one
  // at y 40 meets a. Each of them gets a font of its own.
  const { editor, project, user } = await openProject(app, [component('QZ_Button2', 'a', 20, 20), component('QZ_Button2', 'b', 20, 160)]);
  await new Hand(editor).click([60, 180]);
  await editor.getByLabel('Font family').click();
  await editor.getByRole('tab', { name: 'Web' }).click();
  await editor.getByRole('button', { name: 'Oswald' }).click();
  await new Hand(editor).click([60, 40]);
  await editor.getByLabel('Font family').click();
  // The wait for the file chooser begins before the press that opens it and is awaited afterwards;
  // begun later, it could miss the event.
  const chooser = editor.waitForEvent('filechooser');
  await editor.getByRole('button', { name: 'Upload font' }).click();
  const buffer = await readFile('node_modules/@fontsource/pacifico/files/pacifico-latin-400-normal.woff2');
  await (await chooser).setFiles({ name: 'Brand.woff2', mimeType: 'font/woff2', buffer });
  await editor.getByRole('button', { name: 'Brand.woff2', exact: true }).click();

  // A DataTransfer can only be made in the browser, so a handle to it is passed to the drop event.
  // The picture is 80 pixels wide, which the stranger's window is compared with later.
  const dataTransfer = await editor.evaluateHandle(() => {
    const data = new DataTransfer();
    const sun = '<svg xmlns="http://www.w3.org/2000/svg" width="80" height="80"><circle cx="40" cy="40" r="40" fill="gold"/></svg>';
    data.items.add(new File([sun], 'sun.svg', { type: 'image/svg+xml' }));
    return data;
  });
  await editor.locator('#qzPageArea').dispatchEvent('drop', { dataTransfer, clientX: 420, clientY: 400 });
  // The picture has to be on the page before the next components are added, as they are counted by
  // their position.
  await editor.locator('.qzImageCompWrapper > img').waitFor();
  for (const [index, name] of ['Illustrations', 'Shapes', 'Icons'].entries()) {
    await editor.getByRole('button', { name, exact: true }).click();
    await editor.getByRole('region', { name }).locator('[data-row] > button:not(.qz-row)').nth(3).click();
    // Two buttons and the picture take the places 0 to 2, so the illustration, the shape and the
    // icon come to 3, 4 and 5. Waiting for each place keeps this order.
    await editor
      .locator('.qzWFCompCls')
      .nth(3 + index)
      .waitFor();
  }
  await editor.evaluate(() => qz_main.editorController?.saveProject());
  await (await app.service())
    .manager<QZ_ProjectManager>('QZ_ProjectManager', user)
    .updateProjectPublic(user, { id: project.id, share: true }, 'artwork');

  const [stranger, faults] = await visit(`${await app.serviceUrl()}view/artwork`);
  // Sums up what has really been drawn: fonts that have finished loading, the natural width of the
  // picture, and for each of the last three components the width of its image or the number of
  // elements in its drawing. A 0 stands for something that has not come yet.
  const drawn = (page: Page) =>
    page.evaluate(() => ({
      fonts: ['Brand.woff2', 'Oswald'].filter((name) =>
        [...document.fonts].some(({ family, status }) => family.includes(name) && status === 'loaded'),
      ),
      picture: document.querySelector<HTMLImageElement>('.qzImageCompWrapper > img')?.naturalWidth,
      vectors: [...document.querySelectorAll('.qzWFCompCls')]
        .slice(3)
        .map((element) => element.querySelector('img')?.naturalWidth ?? element.querySelectorAll('svg *').length),
    }));
  // The editor's own numbers are what the stranger's are measured against, so they are taken when
  // none of them is 0 any more.
  await expect.poll(async () => (await drawn(editor)).vectors).not.toContain(0);
  const { vectors } = await drawn(editor);
  await expect.poll(() => drawn(stranger)).toEqual({ fonts: ['Brand.woff2', 'Oswald'], picture: 80, vectors });
  await photograph(stranger, 'artwork');
  expect(faults).toEqual([]);

  for (const page of [editor, stranger]) await page.getByRole('button', { name: 'Comment', exact: true }).click();
  // The editor's list is open and empty before the stranger writes, so the comment that appears
  // there must have come by itself.
  await editor.getByText('No comments yet').waitFor();
  await stranger.getByRole('button', { name: 'Add a comment' }).click();
  await stranger.getByLabel('Your name').fill('Vera');
  await stranger.getByRole('textbox', { name: 'Add a comment' }).fill('Looks good');
  await stranger.getByRole('button', { name: 'Post' }).click();
  await editor.getByText('Looks good').first().waitFor();
});

test('a visitor sees changes come, where they look and as long as the link is there, and no names', async () => {
  const app = await shareApplication();
  const { editor, project, user } = await openProject(app, [component('QZ_Rectangle2', 'a', 20, 20)]);
  const projects = (await app.service()).manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  await projects.updateProjectPublic(user, { id: project.id, share: true }, 'meanwhile');
  const stranger = await openStranger();
  const told: string[] = [];
  // Keeps what the service sends to this visitor, from the first socket on. It is searched at the
  // end for what a visitor should and should not be told.
  stranger.on('websocket', (socket) => socket.on('framereceived', ({ payload }) => told.push(String(payload))));
  await stranger.goto(`${await app.serviceUrl()}view/meanwhile`);
  await stranger.locator('#a').waitFor();
  // The line has to be up before the editor writes, or the change could reach the visitor with the
  // page instead of as news.
  await expect.poll(() => told.length).toBeGreaterThan(1);
  // Changes the property through the editor's own model. The text is passed as an argument because
  // the function runs in the browser, where variables of the test do not exist.
  const write = (text: string) =>
    editor.evaluate((text) => qz_main.editorController?.getComponentById('a')?.e2xml.addPropSingle('text', text), text);
  await write('Now');
  await stranger.getByText('Now', { exact: true }).waitFor();
  await editor.getByRole('button', { name: 'Pages', exact: true }).click();
  await editor.getByRole('button', { name: 'Add page', exact: true }).click();
  await typeInField(editor, 'Prices\n');
  await stranger.getByRole('treeitem', { name: 'Prices' }).waitFor();
  // The link shows less from now on, also to who is there already.
  await stranger.getByRole('button', { name: 'Comment', exact: true }).click();
  await stranger.getByText('No comments yet').waitFor();
  // The same slug, so the visitor's link stays valid and just offers less. Comments and export are
  // switched off while she has the comments open.
  const less = { slug: 'meanwhile', urlview: 'page', key: '', enableExport: false, enableComments: false, enableDocs: true };
  await projects.savePublicLink(user, project.id, less);
  await stranger.getByText('“Comment” was switched off for this link.').waitFor();
  // The buttons must leave the page altogether and not merely be disabled.
  for (const name of ['Comment', 'Export']) await stranger.getByRole('button', { name, exact: true }).waitFor({ state: 'detached' });
  // Shows first that news of saving were recorded. Without this, the next line would pass on an
  // empty list as well.
  expect(told.join()).toContain('savePage');
  expect(told.join()).not.toMatch(new RegExp(`${user.username}|${user.firstName}`));
});

test('a visitor is asked for a new key at once, with their words waiting behind it, and sees nothing more once the link is closed', async () => {
  const app = await shareApplication();
  const { user, project } = await makeProject(app, [component('QZ_Rectangle2', 'a', 20, 20)]);
  const projects = (await app.service()).manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  const link = { slug: 'ending', urlview: 'page', key: '', enableExport: true, enableComments: true, enableDocs: true };
  // An empty key lets visitors in without being asked; the key comes later in this test.
  await projects.savePublicLink(user, project.id, link);
  const [stranger] = await visit(`${await app.serviceUrl()}view/ending`);
  const openComment = async () => {
    await stranger.getByRole('button', { name: 'Comment', exact: true }).click();
    await stranger.getByRole('button', { name: 'Add a comment' }).click();
  };
  await openComment();
  // The comment is written but not posted, and has to outlast the loads that follow.
  await stranger.getByRole('textbox', { name: 'Add a comment' }).fill('Looks good');
  let loads = 0;
  // Counts the loads of the page and holds each for a second, which leaves the window time to
  // start another one if it were to do so.
  const load = async (route: Route) => {
    loads++;
    // Meanwhile the window asks for more by the link, which must not end this by another load.
    await wait(1000);
    await route.continue();
  };
  // Set before the link gets its key, as it is this change that makes the window load again.
  await stranger.route(/view\.jsp/, load);
  await projects.savePublicLink(user, project.id, { ...link, key: 'sesame' });
  await stranger.getByLabel('Key').fill('sesame');
  // Filling in the field waited for the question to appear, so by now the load is over. One load
  // must have been enough.
  expect(loads).toBe(1);
  // From here on nothing needs to be counted, and the load after the key should not be held up.
  await stranger.unroute(/view\.jsp/);
  await stranger.keyboard.press('Enter');
  await stranger.locator('#a').waitFor();
  await openComment();
  expect(await stranger.getByRole('textbox', { name: 'Add a comment' }).inputValue()).toBe('Looks good');
  // A line that is cut just then, or a service that has too much to do, keeps nobody inside.
  await stranger.route(/getProjectInfoData/, (route) => route.abort(), { times: 1 });
  await projects.updateProjectPublic(user, { id: project.id, share: false }, null);
  await stranger.getByText('This link leads nowhere').waitFor();
});

test('a visitor whose line opens only once the link is closed, and whose first question is cut, is outside within seconds', async () => {
  const app = await shareApplication();
  const { user, project } = await makeProject(app, [component('QZ_Rectangle2', 'a', 20, 20)]);
  const projects = (await app.service()).manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  await projects.updateProjectPublic(user, { id: project.id, share: true }, 'latecomer');
  const stranger = await openStranger();
  let open = () => {};
  // A promise that the test settles from outside. Its function runs at once, so open has its real
  // value before anything calls it.
  const opened = new Promise<void>((resolve) => {
    open = resolve;
  });
  // Each socket is accepted but joined to the service only when the test says so, so the visitor
  // sees the page while her line is still mute.
  await stranger.routeWebSocket(/./, async (socket) => {
    await opened;
    socket.connectToServer();
  });
  await stranger.goto(`${await app.serviceUrl()}view/latecomer`);
  await stranger.locator('#a').waitFor();
  await stranger.route(/getProjectInfoData/, (route) => route.abort(), { times: 1 });
  // The link is closed before the line opens, so the news of it is sent while nobody listens. The
  // visitor has to find out by asking, and the first of those requests is cut.
  await projects.updateProjectPublic(user, { id: project.id, share: false }, null);
  open();
  // Allows for the time until the window asks once more after the cut request.
  await stranger.getByText('This link leads nowhere').waitFor({ timeout: 40_000 });
});

test('a visitor with a slow line who presses Enter before the code of the page has come need not do so again', async () => {
  const app = await shareApplication();
  const { user, project } = await makeProject(app, [component('QZ_Rectangle2', 'a', 20, 20)]);
  const projects = (await app.service()).manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  const link = { slug: 'early', urlview: 'page', key: 'sesame', enableExport: true, enableComments: true, enableDocs: true };
  await projects.savePublicLink(user, project.id, link);
  const stranger = await openStranger();
  let come = () => {};
  const coming = new Promise<void>((resolve) => {
    come = resolve;
  });
  // Holds back all scripts, so the form for the key stands there as bare HTML until the test lets
  // them go.
  await stranger.route(/\.js$/, (route) => coming.then(() => route.continue()));
  // Returns as soon as the answer begins to arrive. Waiting for the page to finish loading would
  // never end, as the scripts are released only further down.
  await stranger.goto(`${await app.serviceUrl()}view/early`, { waitUntil: 'commit' });
  await stranger.getByLabel('Key').pressSequentially('sesame');
  await stranger.keyboard.press('Enter');
  // Enter has been pressed already and is not pressed again. What was typed before the scripts
  // came has to be enough to open the project.
  come();
  await stranger.locator('#a').waitFor();
});

test('a visitor whose window was on its way when the link got a key is asked for it, and then sees the project', async () => {
  const app = await shareApplication();
  const { user, project } = await makeProject(app, [component('QZ_Rectangle2', 'a', 20, 20)]);
  const projects = (await app.service()).manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  await projects.updateProjectPublic(user, { id: project.id, share: true }, 'closing');
  const link = { slug: 'closing', urlview: 'page', key: 'sesame', enableExport: true, enableComments: true, enableDocs: true };
  const stranger = await openStranger();
  // The page itself is served while the link is still open. The key is set just when the window
  // asks for the project, so that this very request is the first to be refused.
  await stranger.route(
    /getProjectInfoData/,
    async (route) => {
      await projects.savePublicLink(user, project.id, link);
      await route.continue();
    },
    { times: 1 },
  );
  await stranger.goto(`${await app.serviceUrl()}view/closing`);
  await stranger.getByLabel('Key').fill('sesame');
  await stranger.keyboard.press('Enter');
  await stranger.locator('#a').waitFor();
});

test('a visitor whom no news reach is asked for the key that a link got meanwhile with the next that they open, and their words wait', async () => {
  const app = await shareApplication();
  const service = await app.service();
  const user = await service.signUp('ada@example.com');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  const data = '<qzproject><page eid="first" pageName="Home"></page><page eid="second" pageName="Prices"></page></qzproject>';
  await projects.create(user, { id: 'inside', title: 'Inside', drawingType: 'wireframe', data, projectType: 'uidrawing' });
  // Each page gets a rectangle whose id carries the page's eid, which tells the test which page is
  // showing.
  for (const eid of ['first', 'second'])
    await projects.savePage(user, {
      projectid: 'inside',
      eid,
      name: eid,
      data: pageXML([component('QZ_Rectangle2', `on-${eid}`, 20, 20)]),
    });
  const link = { slug: 'inside', urlview: 'page', key: '', enableExport: true, enableComments: true, enableDocs: true };
  await projects.savePublicLink(user, 'inside', link);
  // With false the sockets are closed, so this visitor notices each new key only when a request is
  // turned down.
  const [stranger] = await visit(`${await app.serviceUrl()}view/inside`, false);
  const giveKey = async (key: string) => {
    await stranger.getByLabel('Key').fill(key);
    await stranger.keyboard.press('Enter');
  };
  await stranger.locator('#on-first').waitFor();

  await projects.savePublicLink(user, 'inside', { ...link, key: 'sesame' });
  // Opening another page makes the request that meets the new key. After the key is given, the
  // page that was chosen must show, not the first one.
  await stranger.getByRole('treeitem', { name: 'Prices' }).click();
  await giveKey('sesame');
  await stranger.locator('#on-second').waitFor();

  // The page has been loaded again already.
  await projects.savePublicLink(user, 'inside', { ...link, key: 'other' });
  await stranger.getByRole('treeitem', { name: 'Home' }).click();
  await giveKey('other');
  await stranger.locator('#on-first').waitFor();
  for (const mode of ['Docs', 'Comment']) {
    // The name of the mode serves as the key too, so each round has a new one that the window
    // cannot know from before.
    await projects.savePublicLink(user, 'inside', { ...link, key: mode });
    await stranger.getByRole('button', { name: mode, exact: true }).click();
    await giveKey(mode);
    await stranger.locator('#on-first').waitFor();
  }

  await stranger.getByRole('button', { name: 'Comment', exact: true }).click();
  await stranger.getByRole('button', { name: 'Add a comment' }).click();
  await stranger.getByLabel('Your name').fill('Vera');
  await stranger.getByRole('textbox', { name: 'Add a comment' }).fill('Looks good');
  // The key changes between writing and posting, so it is the post that is refused.
  await projects.savePublicLink(user, 'inside', { ...link, key: 'third' });
  await stranger.getByRole('button', { name: 'Post' }).click();
  await photograph(stranger, 'key-while-writing');
  // With words in the field the window does not load by itself but offers a button. The draft must
  // still be there after the load and the new key.
  await stranger.getByRole('button', { name: 'Load again' }).click();
  await giveKey('third');
  await stranger.getByRole('button', { name: 'Comment', exact: true }).click();
  await stranger.getByRole('button', { name: 'Add a comment' }).click();
  expect(await stranger.getByRole('textbox', { name: 'Add a comment' }).inputValue()).toBe('Looks good');
});

test('a visitor with a slow line sees what was saved while the code was on its way', async () => {
  const app = await shareApplication();
  const { user, project } = await makeProject(app, [component('QZ_Rectangle2', 'a', 20, 20)]);
  const projects = (await app.service()).manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  await projects.updateProjectPublic(user, { id: project.id, share: true }, 'slowly');
  const stranger = await openStranger();
  let goOn = () => {};
  const rest = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  // Holds the code that follows what is saved, while the rest of the page loads and is drawn as
  // usual.
  await stranger.route(/follow-saved/, (route) => rest.then(() => route.continue()));
  await stranger.goto(`${await app.serviceUrl()}view/slowly`);
  await stranger.locator('#a').waitFor();
  const data = pageXML([component('QZ_Rectangle2', 'b', 20, 90)]);
  // Replaces the rectangle a by b while the visitor sees a and does not follow yet. Once the code
  // arrives, it must catch up on this save and not just wait for the next one.
  await projects.savePage(user, { projectid: project.id, eid: 'first', name: 'First', data });
  goOn();
  await stranger.locator('#b').waitFor();
});

test('on a phone a prototype has the screen for itself, and its bars are a press away', async () => {
  const app = await shareApplication();
  const service = await app.service();
  const user = await service.signUp('ada@example.com');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  const data = '<qzproject><page eid="first" pageName="Home"></page><page eid="second" pageName="Second"></page></qzproject>';
  await projects.create(user, { id: 'App', title: 'App', drawingType: 'wireframe', data, projectType: 'uidrawing' });
  // Makes a press on the bar open the page with the eid second.
  const link = '<settings><property name="link" type="String">onclick:--:page:--:second</property></settings>';
  for (const eid of ['first', 'second']) {
    // Puts the settings between the opening and the closing tag of the bar, which both pages have
    // at the same place.
    const tabs = component('QZ_Rectangle2', `tabs-${eid}`, 0, 700, 390, 60).replace('></', `>${link}</`);
    // Gives the page a fixed size equal to that of the phone, so that it can fill the screen
    // without being scaled.
    const page = pageXML([tabs]).replace('w="0" h="0"', 'w="390" h="760" overrideSize="true" sizeType="custom"');
    await projects.savePage(user, { projectid: 'App', eid, name: eid, data: page });
  }
  await projects.updateProjectPublic(user, { id: 'App', share: true }, null);
  const stranger = await openStranger();
  await stranger.setViewportSize({ width: 390, height: 760 });
  await stranger.goto(`${await app.serviceUrl()}view/App`);
  const boxOfTabs = (eid: string) => stranger.locator(`#tabs-${eid}`).boundingBox();
  // At scale 1 the bar keeps its own numbers and ends at the lower edge, 700 + 60 = 760.
  await expect.poll(() => boxOfTabs('first')).toEqual({ x: 0, y: 700, width: 390, height: 60 });
  // There is nothing beside the page that one could come to.
  await stranger.mouse.move(200, 300);
  await stranger.mouse.wheel(300, 900);
  // That nothing moves cannot be waited for, so the test gives the wheel a moment to take effect
  // before it measures again.
  await stranger.waitForTimeout(300);
  expect(await boxOfTabs('first')).toEqual({ x: 0, y: 700, width: 390, height: 60 });
  await stranger.locator('#tabs-first').click();
  await expect.poll(() => boxOfTabs('second')).toEqual({ x: 0, y: 700, width: 390, height: 60 });
  await stranger.getByRole('button', { name: 'Show the bars' }).click();
  // Comments leave the page its width.
  await stranger.getByRole('button', { name: 'Comment', exact: true }).click();
  await stranger.getByText('No comments yet').waitFor();
  // The page may shrink a little beside the bars but must keep most of the 390 pixels.
  await expect.poll(async () => (await boxOfTabs('second'))?.width).toBeGreaterThan(300);
  await stranger.getByRole('button', { name: 'View', exact: true }).click();
  // The list gives way to the page that was chosen in it.
  await stranger.getByRole('button', { name: 'Pages', exact: true }).click();
  await stranger.getByRole('treeitem', { name: 'Home' }).click();
  // The tree has to be gone and not just covered, as it would take the page's room on a narrow
  // screen.
  await stranger.getByRole('tree').waitFor({ state: 'detached' });
  await expect.poll(async () => (await boxOfTabs('first'))?.width).toBeGreaterThan(300);
  await stranger.getByRole('button', { name: 'Fill the screen' }).click();
  await expect.poll(() => boxOfTabs('first')).toEqual({ x: 0, y: 700, width: 390, height: 60 });
  // Turned, or another phone: the page takes its new width.
  await stranger.setViewportSize({ width: 468, height: 760 });
  // The new width is 468 / 390 = 1.2 times the old one, so y becomes 700 * 1.2 = 840 and the
  // height 60 * 1.2 = 72. Scaling can leave fractions, hence the rounding.
  await expect.poll(async () => Object.values((await boxOfTabs('first')) ?? {}).map(Math.round)).toEqual([0, 840, 468, 72]);
});

test('on a phone a public board begins with what can be read, and a tap opens a post alone', async () => {
  const app = await shareApplication();
  // Builds a post whose document is one square page with nothing but a background. The page of
  // 1080 is shown in a component 540 wide, far from the origin of the board.
  const post = (eid: string, x: number, fill: string) => {
    const document = { pages: [{ id: eid, w: 1080, h: 1080, bg: fill, els: [] }] };
    const property = `<property name="designData" type="String">${encodeDocument(document)}</property>`;
    return component('QZ_Design_ID', eid, x, 5000, 540, 568).replace('></', `><settings>${property}</settings></`);
  };
  // The post named late comes first in the XML but lies further right, at 6200 against 5000. The
  // view must therefore start by position and not by the order in the data.
  const { user, project } = await openProject(app, [post('late', 6200, '#0b6e4f'), post('early', 5000, '#ff6b57')], 'mindcove');
  await (await app.service())
    .manager<QZ_ProjectManager>('QZ_ProjectManager', user)
    .updateProjectPublic(user, { id: project.id, share: true }, 'posts');
  const phone = await openStranger({ viewport: { width: 390, height: 760 }, hasTouch: true, isMobile: true });
  await phone.goto(`${await app.serviceUrl()}view/posts`);
  // Measures the page of the post as it appears on the screen, so the zoom of the board is
  // included.
  const wide = async (eid: string) => (await boxOf(phone.locator(`#${eid} .design-page`))).width;
  await expect.poll(() => wide('early')).toBeGreaterThan(320);
  // The width before the tap is kept, as the post must grow beyond it when focused and return to
  // exactly this value afterwards.
  const atRest = await wide('early');
  await phone.locator('#early .design-page').tap();
  await phone.getByRole('button', { name: 'Exit focus' }).waitFor();
  await expect.poll(() => wide('early')).toBeGreaterThan(atRest);
  await phone.getByRole('button', { name: 'Exit focus' }).tap();
  await phone.getByRole('button', { name: 'Exit focus' }).waitFor({ state: 'detached' });
  await expect.poll(() => wide('early')).toBe(atRest);
});
