/*
 * Exports and prints projects in several formats and examines the files with sharp and with
 * command-line programs such as `unzip`, `qpdf` and `pdftotext`, which must be installed.
 * `component` builds the content, `openShop` stores a project with several pages, `choose` opens
 * an export dialog, `download` takes it to the finished file, and `exportAsVisitor` does the same
 * in a stranger's browser. Many expected pixels follow from coordinates: a page's picture begins
 * 40 pixels left of and above its outermost components, so picture and page differ by a fixed
 * shift.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Page } from 'playwright';
import sharp from 'sharp';
import { expect, onTestFinished, test } from 'vitest';
import type { QZ_FeedbackManager } from '#contract/managers/QZ_FeedbackManager.ts';
import type { QZ_PackManager } from '#contract/managers/QZ_PackManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { boardTableChanges, tableFromGrid } from '#contract/powerups/boardtable.ts';
import { withOps } from '#contract/powerups/rich-text.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { launchBrowser } from '../scripts/launch-browser.mjs';
import { boxOf } from './harness/box-of.ts';
import { openDashboard } from './harness/open-dashboard.ts';
import { makeProject, openEditor, openProject, pageXML } from './harness/open-project.ts';
import { openStranger } from './harness/open-stranger.ts';
import { openTogether } from './harness/open-together.ts';
import { shareApplication } from './harness/share-application.ts';
import type { Application } from './harness/start-application.ts';

/**
 * The id serves as `eid` and as `cid`, so tests can look a component up by either. Values are
 * inserted as they stand, so a caller escapes what XML would misread.
 */
function component(type: string, id: string, [x, y, w, h]: number[], values: Record<string, string> = {}): string {
  const properties = Object.entries(values).map(([name, value]) => `<property name="${name}" type="String">${value}</property>`);
  return `<component type="QZ_${type}" eid="${id}" cid="${id}" x="${x}" y="${y}" w="${w}" h="${h}"><settings>${properties.join('')}</settings></component>`;
}

/**
 * The action gets the id `a`, which `allactions` has to repeat. The result is a JSON text that
 * goes into the property `interactJson`.
 */
const click = (action: object) => JSON.stringify({ qz_event_mouseclick: [{ id: 'a', ...action }], allactions: ['a'] });

/** The first page reaches from 100, 100 to 3100, 600: its picture lies far from any view. */
const pages = {
  home: [
    component('Button2', 'go', [100, 200, 160, 40], { text: 'Größe wählen', interactJson: click({ type: 'pagelink', pageid: 'cart' }) }),
    component('Button2', 'bad', [300, 200, 160, 40], {
      text: 'Run',
      interactJson: click({ type: 'weblink', weburl: 'javascript:alert(1)' }),
    }),
    component('Icon', 'star', [100, 300, 48, 48]),
    component('PieChart2', 'pie', [300, 300, 300, 220]),
    component('Callout', 'mark', [700, 200, 60, 60], { text: 'No7' }),
    component('ImageComp', 'photo', [3000, 500, 100, 100], { imageID: 'red' }),
  ],
  cart: [component('Text', 'total', [100, 200, 200, 40], { text: 'Your total' })],
  twin: [component('SketchButton', 'sketch', [10, 10, 120, 40])],
  master: [component('Text', 'help', [100, 100, 120, 30], { text: 'Help centre', link: 'onclick:--:web:--:example.com/help(1' })],
};
/**
 * Home lies over a master, and the folder Shop holds two pages whose names differ in case alone
 * and contain a path. Used as file names, these must neither leave the archive's folder nor
 * overwrite each other.
 */
const data = `<qzproject><page eid="home" pageName="Home" masterPage="master"></page><page eid="shop" pageName="Shop" folder="true"></page>
  <page eid="cart" pageName="../Cart" parentPage="shop"></page><page eid="twin" pageName="../cart" parentPage="shop"></page>
  <page eid="master" pageName="Master" navHide="true"></page></qzproject>`;

/**
 * The order counts: the project must exist before pages and a picture can be added to it, and the
 * editor opens last so that it loads them all.
 */
async function openShop() {
  const app = await shareApplication();
  const service = await app.service();
  const user = await service.signUp('ada@example.com');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  await projects.create(user, { id: 'shop', title: 'Shop', projectType: 'uidrawing', drawingType: 'wireframe', data });
  for (const [eid, all] of Object.entries(pages)) await projects.savePage(user, { projectid: 'shop', eid, name: eid, data: pageXML(all) });
  const red = await sharp({ create: { width: 100, height: 100, channels: 3, background: 'red' } })
    .png()
    .toBuffer();
  // The upload's id `red` is the `imageID` of the component `photo`. The ampersand in the file's
  // name tests escaping on the way into exports.
  await service.upload(user, 'upload', { project: 'shop', uid: 'red', filename: 'R & d.png', mime: 'image/png' }, new Uint8Array(red));
  return { app, service, user, projects, editor: await openEditor(app, user, await projects.getProjectInfoData(user.company, 'shop')) };
}

/**
 * Buttons of the same name can stand on the page at once; this takes the last of them, whereas
 * `inDialog` looks for the first one in a dialog.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click();
const inDialog = (page: Page, name: string) => page.getByRole('dialog').getByRole('button', { name, exact: true }).first().click();
/**
 * No shell is involved, so names with spaces need no quoting. A program that ends with an error
 * code throws, which is why checks such as `pngcheck` need no `expect`. The limit of 2 ** 28
 * bytes, 256 MiB, leaves room for pictures on the standard output.
 */
const run = (program: string, ...given: string[]) => execFileSync(program, given, { maxBuffer: 2 ** 28 });

/**
 * `hasAll` adds all pages of the project; otherwise the dialog keeps the pages it proposes.
 */
async function choose(editor: Page, entry: string, hasAll = false): Promise<void> {
  await press(editor, 'Export');
  await editor.getByRole('menuitem', { name: entry, exact: true }).click();
  if (hasAll) await inDialog(editor, 'Add all');
}

/**
 * `name` is the file name the application is expected to choose, including a number such as " (1)"
 * if the name is taken. An empty `start` means that the export is running already and no button
 * has to begin it.
 */
async function download(app: Application, editor: Page, name: string, start = 'Export'): Promise<string> {
  const file = join(app.profileFolder, 'downloads', name);
  if (start) await inDialog(editor, start);
  await inDialog(editor, 'Download');
  await expect.poll(() => existsSync(file)).toBe(true);
  await inDialog(editor, 'Close');
  // The next export opens a dialog of its own. If this one were still there, its buttons could be
  // pressed by mistake.
  await editor.getByRole('dialog').waitFor({ state: 'detached' });
  return file;
}

/** The PDF that a visitor's browser makes of a board. */
async function exportAsVisitor(app: Application, user: UserRecord, id: string): Promise<string> {
  const projects = (await app.service()).manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  // The project is shared first, as a stranger could not open its view otherwise.
  await projects.updateProjectPublic(user, { id, share: true }, null);
  const visitor = await openStranger();
  await visitor.goto(`${await app.serviceUrl()}view/${id}`);
  await choose(visitor, 'PDF…');
  await inDialog(visitor, 'Export');
  // A long document takes its time before it can be downloaded.
  await visitor.getByRole('dialog').getByRole('button', { name: 'Download', exact: true }).waitFor();
  // The wait stands first in the list, so it is already listening when the click starts the
  // download.
  const [saved] = await Promise.all([visitor.waitForEvent('download'), inDialog(visitor, 'Download')]);
  return saved.path();
}

/** The size of a picture, and the colour of one pixel. */
async function look(picture: string | Buffer, left: number, top: number): Promise<number[]> {
  const { width, height } = await sharp(picture).metadata();
  // The result is width, height, red, green, blue and alpha in one list. `ensureAlpha` gives
  // pictures without transparency a fourth value too, so that all can be compared alike. A place
  // outside the picture makes sharp throw.
  return [width, height, ...(await sharp(picture).ensureAlpha().extract({ left, top, width: 1, height: 1 }).raw().toBuffer())];
}

/** The first button gets a font that only this project has. */
async function uploadFont(editor: Page): Promise<void> {
  const font = readFileSync(join(import.meta.dirname, '../node_modules/@fontsource/pacifico/files/pacifico-latin-400-normal.woff2'));
  // The font travels as a list of numbers, since a Buffer would not arrive in the browser as
  // bytes; there it becomes a file again.
  await editor.evaluate(
    async (bytes) => {
      const fonts = await qz_main.editorController?.use('fontController');
      const button = qz_main.editorController?.page?.getComponentByCID('go');
      await fonts?.upload(new File([new Uint8Array(bytes)], 'own.woff2'));
      // The uploaded file holds the regular weight, so the button's weight is set to normal along
      // with the font.
      if (button) fonts?.applyFont({ fontType: 'own.woff2', isGoogleFontUsed: false }, [Object.assign(button, { fontWeight: 'normal' })]);
    },
    [...font],
  );
}

async function close(app: Application, editor: Page): Promise<void> {
  // The window that asks is the one that goes, so the answer may never arrive. The error is
  // ignored, and the poll below tells whether the window has closed.
  await app.ask(editor, 'destroyWindow').catch(() => {});
  await expect.poll(() => editor.isClosed()).toBe(true);
}

/**
 * Closes the editor and opens the exported file in a new window. The path is first given as the
 * answer of the save dialog, which a remaining page then calls, and goes encoded into the new
 * window's address.
 */
async function openInstead(app: Application, editor: Page, path: string): Promise<Page> {
  const [first] = app.pages as [Page];
  await close(app, editor);
  await app.answer('showSaveDialog', path);
  await app.ask(first, 'showSaveDialog', {});
  await app.ask(first, 'openWindow', `editor.html?file=${encodeURIComponent(path)}`);
  const local = await app.page('editor');
  await local.waitForFunction(() => globalThis.qz_main?.editorController?.pageloaded);
  return local;
}

/**
 * Home spans 3000 by 500 pixels, and 40 on each side make 3080 by 580. The picture begins at 60,
 * 60 of the page, so its pixel 2990, 490 is the page's 3050, 550, the middle of the red photo. The
 * last four values are opaque red.
 */
const homePicture = [3080, 580, 255, 0, 0, 255];

test('pages become pictures, an archive, office documents and HTML; the selection becomes a picture, and a visitor exports too', async () => {
  const { app, user, projects, editor } = await openShop();
  await uploadFont(editor);
  await editor.evaluate(() => qz_main.editorController?.saveProject());
  await editor.keyboard.press('Control+e');
  // The shortcut has started the export already, hence the empty `start`.
  const single = await download(app, editor, 'Shop-Home.png', '');
  run('pngcheck', single);
  expect(await look(single, 2990, 490)).toEqual(homePicture);

  await choose(editor, 'Images…');
  await editor.getByRole('dialog').getByRole('treeitem', { name: 'Shop' }).click();
  await inDialog(editor, 'Add selected');
  await editor.getByLabel('Double size (2x)').check();
  const archive = await download(app, editor, 'Shop.zip', 'Export 2x');
  // `-Z1` lists the names alone, one to a line. The slash of "../Cart" has become harmless text,
  // and the second page gets a number although its name differs in case, as some file systems do
  // not tell such names apart.
  expect(
    String(run('unzip', '-Z1', archive))
      .trim()
      .split('\n'),
  ).toEqual(['Home.png', '_Cart.png', '_cart 2.png']);
  // At double size everything doubles: 2 * 3080 by 2 * 580, and the pixel 5980, 980 is the former
  // 2990, 490.
  expect(await look(run('unzip', '-p', archive, 'Home.png'), 5980, 980)).toEqual([6160, 1160, 255, 0, 0, 255]);

  for (const [entry, extension, part] of [
    ['Word…', 'docx', 'word/document.xml'],
    ['PowerPoint…', 'pptx', 'ppt/slides/slide2.xml'],
  ] as const) {
    await choose(editor, entry);
    const file = await download(app, editor, `Shop.${extension}`);
    // Inside the documents the page keeps its real name, unlike in the names of files. The second
    // slide belongs to the second page.
    expect(String(run('unzip', '-p', file, part))).toContain('../Cart');
    // The folder has no picture of its own, so Home and the two pages in Shop make three. They
    // were chosen for the pictures above and still are.
    expect(String(run('unzip', '-Z1', file)).match(/media\/.+\.png/g)).toHaveLength(3);
  }

  await choose(editor, 'HTML…');
  const reader = await openStranger();
  await reader.goto(pathToFileURL(await download(app, editor, 'Shop.html')).href);
  const { x, y, width } = await boxOf(reader.getByRole('img', { name: 'Home' }));
  // The button `go` has its middle at 180, 220 of the page. Less the 60 at which the picture
  // begins, that is 120, 160.
  await reader.mouse.click(x + 120, y + 160);
  await expect.poll(() => reader.locator('img:visible').getAttribute('alt')).toBe('../Cart');
  // On a phone the page has all of its width, and its links lie where they show.
  await reader.setViewportSize({ width: 390, height: 800 });
  await reader.getByRole('link', { name: 'Home' }).first().click();
  const small = await boxOf(reader.getByRole('img', { name: 'Home' }));
  expect([small.x, small.width, small.y < 60]).toEqual([0, 390, true]);
  // The picture is narrower now, so the same place is scaled by 390 / `width`. A link area that
  // kept its old pixels would be missed.
  await reader.mouse.click(small.x + (120 * 390) / width, small.y + (160 * 390) / width);
  await expect.poll(() => reader.locator('img:visible').getAttribute('alt')).toBe('../Cart');

  await reader.setViewportSize({ width: 1280, height: 720 });
  await projects.updateProjectPublic(user, { id: 'shop', share: true }, null);
  await reader.goto(`${await app.serviceUrl()}view/shop`);
  // The visitor's files go to a temporary path of the browser, and the dialog is closed so that
  // the next entry of the menu can be chosen.
  const take = async () => {
    const [file] = await Promise.all([reader.waitForEvent('download'), inDialog(reader, 'Download')]);
    await inDialog(reader, 'Close');
    return file.path();
  };
  await choose(reader, 'Images…');
  await inDialog(reader, 'Export');
  const theirs = await take();
  expect(await look(theirs, 2990, 490)).toEqual(homePicture);
  // Texts in a font that ships and in an uploaded one, and the sign of an icon font.
  for (const box of [
    { left: 40, top: 40, width: 120, height: 30 },
    { left: 44, top: 144, width: 152, height: 32 },
    { left: 40, top: 240, width: 48, height: 48 },
  ]) {
    // The blur evens out edges that two renderers smooth differently. The boxes are places of the
    // page less 60: the master's text at 100, 100 begins at 40, 40 in the picture.
    const read = (file: string) => sharp(file).extract(box).greyscale().blur(1).raw().toBuffer();
    const [one, other] = [await read(single), await read(theirs)];
    // A difference above 40 of 255 counts, and fewer than 20 such values are allowed. A missing
    // text or another font would exceed that by far.
    expect(one.filter((value, index) => Math.abs(value - (other[index] ?? 0)) > 40).length).toBeLessThan(20);
  }
  await choose(reader, 'Interactive PDF…', true);
  await inDialog(reader, 'Export');
  run('qpdf', '--check', await take());
  await choose(reader, 'Editable project file');
  // The visitor's project file has to carry the uploaded picture under its id, not just a
  // reference to the service.
  expect(String(run('unzip', '-Z1', await take()))).toContain('shop/images/red');

  // What is not saved is exported too.
  await editor.evaluate(() => {
    // The new width is set in the open window and nowhere saved, so an export that read the stored
    // page would still show 100.
    const photo = qz_main.editorController?.page?.getComponentByCID('photo');
    if (photo) qz_main.editorController?.selectItems([Object.assign(photo, { width: 200 })]);
  });
  await press(editor, 'Export selected');
  // The first picture of this test has the plain name already, hence the " (1)"; the double size
  // is still chosen.
  const selection = await download(app, editor, 'Shop-Home (1).png', 'Export 2x');
  // A selection has a margin of 12 and no background: (200 + 24) * 2 = 448 and (100 + 24) * 2 =
  // 248. The pixel 2, 2 lies in the transparent margin. The pixel 400, 100 is the photo's place
  // 188, 38, which is red only with the new width.
  expect([await look(selection, 2, 2), await look(selection, 400, 100)]).toEqual([
    [448, 248, 0, 0, 0, 0],
    [448, 248, 255, 0, 0, 255],
  ]);
});

test('a click in exported HTML shows, hides and replaces what it does in the prototype', async () => {
  const app = await shareApplication();
  // The button's id is its label as well. `more` holds the targets of the action.
  const button = (cid: string, y: number, type: string, more: object) =>
    component('Button2', cid, [20, y, 100, 40], { text: cid, interactJson: click({ type, ...more }) });
  const box = (cid: string, x: number, y: number, colour: string, more: Record<string, string> = {}) => {
    // Colours are an array, which `component` cannot write, so the property is put in before the
    // end of the settings.
    const fill = `<property name="fillColors" type="Array"><array type="String"><val>${colour}</val><val>${colour}</val></array></property>`;
    return component('Rectangle2', cid, [x, y, 100, 100], more).replace('</settings>', `${fill}</settings>`);
  };
  // Red and blue overlap, and blue lies on top as it comes later. Green is hidden far away and has
  // to appear at blue's place when it replaces it.
  const { editor } = await openProject(app, [
    button('Menu', 20, 'togglecomp', { targetcid: 'red' }),
    box('red', 200, 20, '#ff0000', { HIDE: 'true' }),
    box('blue', 250, 70, '#0000ff'),
    button('Swap', 80, 'replacecomp', { targetcid: 'blue', replacecid: 'green' }),
    box('green', 400, 300, '#00ff00', { HIDE: 'true' }),
  ]);
  await choose(editor, 'HTML…');
  const reader = await openStranger();
  await reader.goto(pathToFileURL(await download(app, editor, 'Checkout redesign-First.html')).href);
  const page = reader.locator('section');
  const colours = async () => {
    const picture = sharp(await page.screenshot()).removeAlpha();
    const { data, info } = await picture.raw().toBuffer({ resolveWithObject: true });
    // Three bytes per pixel, row after row, read as a text such as `ff0000`.
    const at = (x: number, y: number) => data.subarray((y * info.width + x) * 3, (y * info.width + x) * 3 + 3).toString('hex');
    // The picture begins at -20, -20 of the page, so these are the page's 210, 30, where red can
    // lie alone, and 270, 90, where it lies under blue or green.
    return [at(230, 50), at(290, 110)];
  };
  const steps = [await colours()];
  // With the same shift of 20, y 60 hits Menu and y 120 hits Swap. The clicks show red, replace
  // blue by green and hide red again.
  for (const y of [60, 120, 60]) {
    await page.click({ position: { x: 60, y } });
    steps.push(await colours());
  }
  // A reader who comes back finds the page as it began.
  await reader.getByRole('link', { name: 'First' }).click();
  steps.push(await colours());
  const [white, red, green, blue] = ['ffffff', 'ff0000', '00ff00', '0000ff'];
  expect(steps).toEqual([
    [white, blue],
    [red, blue],
    [red, green],
    [white, green],
    [white, blue],
  ]);
});

test('a PDF has its text as text, comments and callouts on request, and links that lead somewhere', async () => {
  const { app, service, user, editor } = await openShop();
  // The angle brackets in the message must come out as text and not be taken for markup.
  const comment = { id: 'c1', projectid: 'shop', pageid: 'cart', message: 'Add <the> tax', pos: '120,190' };
  await service.manager<QZ_FeedbackManager>('QZ_FeedbackManager').addFeedback(user, comment);
  // The file is checked first, and a damaged one throws. `pdftotext` ends each page with a form
  // feed, so splitting leaves an empty string after the last page.
  const textsOf = (file: string) => run('qpdf', '--check', file) && String(run('pdftotext', file, '-')).split('\f');

  await uploadFont(editor);
  await choose(editor, 'PDF…', true);
  await editor.getByLabel('Fit to paper').check();
  const plain = await download(app, editor, 'Shop.pdf');
  // Three pages and the empty rest. The master's text stands on Home before the page's own, and
  // the folder adds no sheet.
  expect(textsOf(plain)).toEqual([
    expect.stringMatching(/Help centre.*Größe wählen/s),
    expect.stringContaining('Your total'),
    expect.any(String),
    '',
  ]);
  // The two fonts may be listed in either order, hence both alternatives.
  expect(String(run('pdffonts', plain))).toMatch(/Pacifico.*tabler-icons|tabler-icons.*Pacifico/s);
  expect(textsOf(plain).join()).not.toMatch(/No7|tax/);
  // At 72 dots per inch a pixel is a point, so the sheet is A4, 596 by 842. `closeTo` with -1
  // allows a difference of less than 5, which the scaled red may need.
  expect(await look(run('pdftoppm', '-png', '-r', '72', '-l', '1', plain), 551, 114)).toEqual([
    596,
    842,
    expect.closeTo(255, -1),
    0,
    0,
    255,
  ]);

  await choose(editor, 'PDF…');
  for (const label of ['Include comments', 'Include callouts']) await editor.getByLabel(label).check();
  // The option disappears once comments and callouts are included, so the test waits for that
  // before it exports.
  await editor.getByLabel('Fit to paper').waitFor({ state: 'detached' });
  // The callout stands on Home and the comment on Cart, so each has to appear on its own page. The
  // plain PDF above had neither.
  expect(textsOf(await download(app, editor, 'Shop (1).pdf')).slice(0, 2)).toEqual([
    expect.stringContaining('No7'),
    expect.stringContaining('Add <the> tax'),
  ]);

  await choose(editor, 'Interactive PDF…');
  await inDialog(editor, 'Export');
  // Also that of the master, but none to a script.
  await editor.getByText(/· 2 links$/).waitFor();
  const linked = await download(app, editor, 'Shop-interactive.pdf', '');
  expect(textsOf(linked)[0]).toContain('Größe wählen');
  // `qpdf --json` writes the file's structure as JSON. Its second entry maps references to
  // objects, which `read` looks up; links are found through the `/Annots` of a sheet.
  const { pages: sheets, qpdf } = JSON.parse(String(run('qpdf', '--json', linked)));
  const read = (reference: string) => qpdf[1][`obj:${reference}`].value;
  // The page has its margin, as in its pictures: it begins at 60 and ends at 640. A PDF counts upward.
  expect(read(sheets[0].object)['/Annots'].map(read)).toMatchObject([
    { '/Rect': [40, 510, 160, 540], '/A': { '/URI': 'u:https://example.com/help(1' } },
    { '/Rect': [40, 400, 200, 440], '/Dest': [sheets[1].object, '/XYZ', 0, 120, null] },
  ]);
});

test('the window prints the open page as a whole, and nothing around it', async () => {
  const app = await shareApplication();
  // The two texts stand at 40 and 2940, near both ends of a page 3000 high, so a print that stops
  // at the window's edge would lack the second.
  const texts = ['First', 'Last'].map((text, index) => component('Text', `t${index}`, [40, 40 + index * 2900, 200, 30], { text }));
  const full = component('Note2', 'full', [40, 1900, 180, 100], { text: 'M' });
  const { editor } = await openProject(app, [...texts, full]);
  await editor.evaluate(() => {
    // With a fixed size and `autoResize` off, the long text that follows cannot enlarge the page.
    const size = { sizeType: 'custom', origWidth: 400, origHeight: 3000, autoResize: false };
    qz_main.editorController?.editManager.setProjectSize(size);
    // Enlarged and scrolled to the top, the window leaves the note far outside the view. The wait
    // for `isDrawn` to be false makes sure that it has no drawing yet.
    qz_main.editorController?.zoomTo(2);
    qz_main.editorController?.canvas.holder.scrollTo({ top: 0, behavior: 'instant' });
  });
  await editor.waitForFunction(() => qz_main.editorController?.getComponentByCId('full')?.isDrawn === false);
  // The text changes while the note is not drawn, so the print has to draw it anew and fit it
  // then. Sixty words are far more than the note was made for.
  await editor.evaluate((text) => {
    Object.assign(qz_main.editorController?.getComponentByCId('full') ?? {}, { text });
  }, 'M '.repeat(60));
  const file = join(app.profileFolder, 'printed.pdf');
  writeFileSync(file, Buffer.from(await app.ask(editor, 'printToPdf')));
  // Between the first and the last text nothing but the note's letters may stand, so no word of
  // the editor's bars and panels was printed.
  expect(String(run('pdftotext', file, '-'))).toMatch(/^First[M\s]+Last\s+$/);
  expect(String(run('pdfinfo', file))).toMatch(/^Pages: +1$/m);
  // 96 dots per inch make a pixel of the picture equal to one of the page, so the size can be
  // compared with 400 by 3000.
  const picture = run('pdftoppm', '-png', '-r', '96', file);
  expect((await look(picture, 0, 0)).slice(0, 2)).toEqual([expect.closeTo(400, -1), expect.closeTo(3000, -1)]);
  // A note that is drawn for the print ends with its paper, too.
  const below = await sharp(picture).extract({ left: 50, top: 2016, width: 160, height: 16 }).raw().toBuffer();
  // The note ends at 1900 + 100 = 2000, and the strip looked at begins 16 pixels lower. A smallest
  // value of 255 means that not one pixel in it is anything but white.
  expect(Math.min(...below)).toBe(255);
});

test('a project file has its pictures, symbols, artwork and fonts: it exports without the service, and somebody else imports it', async () => {
  const { app, service, user, projects, editor } = await openShop();
  const label = (text: string) => component('Text', 'label', [10, 10, 200, 40], { text });
  // The page below holds an outdated text for this symbol. The master's text can appear only if
  // the page follows the master.
  const master = { id: 'badge', name: 'Badge', data: `<library version="1.0">${label('As the master has it')}</library>` };
  await service.manager<QZ_PackManager>('QZ_PackManager').saveComponent(user, 'shop', master);
  // The block names the uploaded picture by its address at the service. The project file has to
  // bring the picture along, as this address will not answer later.
  const photo = `${await app.serviceUrl()}files/app/lattico/company/${user.company}/projects/shop/images/red`;
  const page = pageXML([
    label('Outdated').replace('<component', '<component groupid="one" symbol="badge" symbolcid="label"'),
    component('SVGIcon', 'house', [10, 100, 48, 48], { SVGUrl: '/svg/bootstrap5/house.svg' }),
    component('BYOC', 'block', [10, 200, 200, 200], { text: `&amp;lt;img src=${photo}&amp;gt;` }),
  ]).replace('<children>', '<qzgroup id="one" symbol="true" symbolid="badge" parent=""></qzgroup><children>');
  await projects.savePage(user, { projectid: 'shop', eid: 'twin', name: 'twin', data: page });
  await uploadFont(editor);
  // The page has to take over the master's text before the file is written.
  await editor.evaluate(async () => (await qz_main.editorController?.use('packController'))?.followSymbol('badge'));
  await choose(editor, 'Editable project file');
  const path = await download(app, editor, 'Shop.wire', '');
  run('unzip', '-t', path);
  // Looks for every kind of thing the file should carry: the font, the symbol's text, the drawing
  // of the icon and the picture in the block's frame. The last must be 100 wide, as it was
  // uploaded; a picture that failed to load has the width 0.
  const expectWhole = async (window: Page) => {
    await window.waitForFunction(() => [...document.fonts].some(({ family }) => family.includes('own.woff2')));
    await window.evaluate(() => qz_main.editorController?.openNavBar('qzNavPagesBtn'));
    // `exact` also minds the case here, which is what tells this page from "../Cart".
    await window.getByRole('treeitem', { name: '../cart', exact: true }).click();
    await window.getByText('As the master has it').waitFor();
    await window.locator('#house svg path').first().waitFor();
    const picture = window.frameLocator('.qzBlockFrame').locator('img');
    await expect.poll(() => picture.evaluate(({ naturalWidth }: HTMLImageElement) => naturalWidth)).toBe(100);
  };

  const local = await openInstead(app, editor, path);
  expect(await local.evaluate(async () => (await qz_main.fileController?.loadImageListing())?.map(({ name }) => name))).toEqual([
    'R & d.png',
  ]);

  const asked: string[] = [];
  const address = await app.serviceUrl();
  // Listening to the whole context catches requests of its other pages too, such as one that draws
  // an export. Known requests that have nothing to do with the exports are left out below.
  local.context().on('request', (request) => {
    if (!request.url().startsWith(address)) return;
    // A window that has just opened looks whether clips wait, and which packs there are.
    const isOfStart = /QZ_ClipManager\.detect|QZ_PackManager\.listPacks/.test(request.url());
    // The project that was left gets its pictures now; exports are drawn elsewhere.
    const isOfPictures = new URL(request.frame().page().url()).pathname === '/render.html';
    // Whether the libraries have a picture anew is asked first.
    const isOfLibrary = request.url().endsWith('/bootstrap5/house.svg');
    if (!isOfStart && !isOfPictures && !isOfLibrary) asked.push(request.url());
  });
  // Calls of this window to the service now fail. They are still noted, since a request is
  // announced before it is aborted.
  await local.route(`${address}**`, (route) => route.abort());
  // Here the application asks where to save, so the answer is set before the export begins, and
  // there is no button for a download. The dialog goes away by itself when the file is written.
  const save = async (entry: string, name: string, hasAll = false) => {
    await app.answer('showSaveDialog', join(app.profileFolder, name));
    await choose(local, entry, hasAll);
    await inDialog(local, 'Export');
    await local.getByRole('dialog').waitFor({ state: 'detached' });
    return join(app.profileFolder, name);
  };
  expect(await look(await save('Images…', 'home.png'), 2990, 490)).toEqual(homePicture);
  const pdf = await save('PDF…', 'all.pdf', true);
  expect(String(run('pdftotext', pdf, '-'))).toMatch(/^UI wireframe project\s+Help centre.*Your total/s);
  // This PDF begins with a title sheet, so Home is its second. Without "Fit to paper" a point
  // equals a pixel of the page, and the values of the picture hold for it too.
  expect(await look(run('pdftoppm', '-png', '-r', '72', '-f', '2', '-l', '2', pdf), 2990, 490)).toEqual(homePicture);
  expect(String(run('pdffonts', pdf))).toContain('Pacifico');
  expect(asked).toEqual([]);
  await expectWhole(local);
  await close(app, local);

  // At the same service, and at one that knows nothing of the first.
  for (const serviceUrl of [await app.serviceUrl(), undefined]) {
    const second = await shareApplication({ serviceUrl });
    // Somebody else signs in, who has no access to the first user's uploads. What she sees must
    // therefore come from the file.
    const dashboard = await openDashboard(second, await (await second.service()).signUp('grace@example.com'));
    // The answer is set before the import opens the dialog.
    await second.answer('showOpenDialog', [path]);
    await dashboard.goto(new URL('dashboard.html?createmodal#/space/default', dashboard.url()).href);
    await press(dashboard, 'Import .wire');
    await dashboard.getByRole('alertdialog', { name: 'Import completed.' }).getByRole('button').click();
    await dashboard.goto(new URL('dashboard.html', dashboard.url()).href);
    await dashboard.getByRole('main').getByRole('button', { name: 'Shop', exact: true }).click();
    await expectWhole(await second.page('editor'));
  }
});

test('on the PDF of a dark board a picture in a power-up has its own colours, and no edge is white', async () => {
  const app = await shareApplication();
  // The picture is part of the address itself, so no upload is needed. Encoding keeps its quotes
  // and angle brackets from breaking the XML around it.
  const red = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="80" height="60"><path fill="red" d="M0 0h80v60H0"/></svg>')}`;
  const meeting = component('AllHandsMeeting_ID', 'hands', [0, 0, 380, 300], { topicImage: red });
  const { editor } = await openProject(app, [meeting], 'mindcove');
  await editor.evaluate(async () => (await qz_main.editorController?.use('gridController'))?.setBackground('#2b302e'));
  await choose(editor, 'PDF…');
  const pdf = await download(app, editor, 'Checkout redesign.pdf');
  const { data, info } = await sharp(run('pdftoppm', '-r', '96', '-png', pdf))
    .raw()
    .toBuffer({ resolveWithObject: true });
  // One entry per pixel with its first three values. `channels` is used for the step, as the
  // picture may have alpha.
  const colors = Array.from({ length: info.width * info.height }, (_, index) =>
    data.subarray(index * info.channels, index * info.channels + 3),
  );
  const count = (color: string) => colors.filter((each) => each.join() === color).length;
  // The paper ends within the last pixel.
  expect([count('255,0,0') > 10_000, colors.at(-info.width - 2)?.join()]).toEqual([true, '43,48,46']);
  // A print has no photographs in it, and a dull red.
  const printed = join(app.profileFolder, 'printed.pdf');
  writeFileSync(printed, Buffer.from(await app.ask(editor, 'printToPdf')));
  const pixels = await sharp(run('pdftoppm', '-r', '96', '-png', printed))
    .removeAlpha()
    .raw()
    .toBuffer();
  // The index is that of a single byte, and those divisible by three are red values. A pixel
  // counts if its red is above 120 and its green below 100, which the dark background with 43 is
  // not.
  const isRed = (_: number, at: number) => at % 3 === 0 && (pixels[at] ?? 0) > 120 && (pixels[at + 1] ?? 0) < 100;
  expect(pixels.filter(isRed).length).toBeGreaterThan(10_000);
});

test('a long document on a dark board makes no PDF that is too large to be printed', async () => {
  const app = await shareApplication();
  // A text this long needs pages of its own behind the board, so the background could be stored
  // again and again for them.
  const ops = Array.from({ length: 1500 }, (_, index) => ({ insert: `Paragraph ${index + 1}\n` }));
  const long = component('Document_ID', 'long', [0, 0, 600, 240], { doctext: JSON.stringify(withOps({}, ops)) });
  const { editor } = await openProject(app, [long], 'mindcove');
  await editor.evaluate(async () => (await qz_main.editorController?.use('gridController'))?.setBackground('#2b302e'));
  await choose(editor, 'PDF…');
  const file = await download(app, editor, 'Checkout redesign.pdf');
  // A low resolution is enough to tell dark from light, and the first 100,000 values are taken
  // from the top of the board's page.
  const { data } = await sharp(run('pdftoppm', '-r', '24', '-l', '1', '-png', file))
    .greyscale()
    .raw()
    .toBuffer({ resolveWithObject: true });
  // Its paper is dark there, and its words are light.
  expect([readFileSync(file).length < 5_000_000, Math.max(...data.subarray(0, 100_000)) < 200]).toEqual([true, true]);
  // Starts at the second page, because the first shows the board, on which the document is cut.
  expect(String(run('pdftotext', '-f', '2', file, '-'))).toContain('Paragraph 1500');
});

test('documents, code and tables are exported and printed to their last line, however long they are, on pages on which they can be read', async () => {
  const ops = Array.from({ length: 1500 }, (_, index) => ({ insert: `Paragraph ${index + 1}\n` }));
  // The browser prints no page that is as long as this table.
  const table = tableFromGrid([['Task'], ...Array.from({ length: 3000 }, (_, index) => [`Task ${index + 1}`])]);
  const app = await shareApplication();
  // Letters outside ASCII stand in each line, so a font that lacks them would break the lines that
  // are searched below.
  const code = Array.from({ length: 1800 }, (_, index) => `größe(${index + 1}); // 東京`).join('\n');
  const { editor, user, project } = await openProject(
    app,
    [
      component('Document_ID', 'long', [0, 0, 600, 240], { doctext: JSON.stringify(withOps({}, ops)) }),
      component('BoardTable_ID', 'table', [700, 0, 600, 240], { tableData: JSON.stringify(table) }),
      component('CodeBlock_ID', 'code', [1400, 0, 600, 240], { doctext: JSON.stringify({ blocks: [{ content: code }] }) }),
    ],
    'mindcove',
  );
  await choose(editor, 'PDF…');
  const file = await download(app, editor, 'Checkout redesign.pdf');
  const printed = join(app.profileFolder, 'printed.pdf');
  writeFileSync(printed, Buffer.from(await app.ask(editor, 'printToPdf')));
  const theirs = await exportAsVisitor(app, user, project.id);
  const pagesOf = (file: string) => /Pages: +(\d+)/.exec(String(run('pdfinfo', file)))?.[1];
  // The visitor's browser writes its PDF by another way, yet must break the texts into the same
  // number of pages.
  expect(pagesOf(theirs)).toBe(pagesOf(file));
  for (const each of [file, printed, theirs]) {
    expect(readFileSync(each).length).toBeLessThan(6_000_000);
    // Form feeds become line breaks, so that the first line of a page also begins a line for the
    // patterns below.
    const text = String(run('pdftotext', '-f', '2', each, '-')).replaceAll('\f', '\n');
    // Collects the numbers in the order in which they stand. Compared with 1, 2, 3 and so on, this
    // finds a line that is missing, doubled or in the wrong place at a break between pages.
    const said = (line: RegExp) => Array.from(text.matchAll(line), ([, number]) => Number(number));
    const upTo = (count: number) => Array.from({ length: count }, (_, index) => index + 1);
    const found = [said(/^Paragraph (\d+)$/gm), said(/^Task (\d+)$/gm), said(/größe\((\d+)\); \/\/ 東京/g)];
    expect(found).toEqual([upTo(1500), upTo(3000), upTo(1800)]);
    // On the board, they only begin.
    expect(String(run('pdftotext', '-l', '1', each, '-'))).toMatch(/^(?!.*(Paragraph 1500|Task 3000)).*Task 700/s);
  }
  // With all of them, nobody could read a picture.
  await choose(editor, 'Images…');
  await inDialog(editor, 'Export');
  await expect.poll(() => editor.getByRole('status').allInnerTexts()).toContainEqual(expect.stringContaining('only has the beginning'));
  const { width } = await sharp(await download(app, editor, 'Checkout redesign.png', '')).metadata();
  // The rightmost component ends at 1400 + 600 = 2000, and 40 on each side make 2080. The long
  // texts have not changed the scale.
  expect(width).toBe(2080);
});

test('whatever stands in a long text, its pages look the same in the PDF of a visitor', async () => {
  const beginning = `# Überschrift mit **Fett**

Ein [Link](https://example.com), \`Code\`, *kursiv*, ~~weg~~ 😀 日本語のテキスト. Ein langer Absatz, der über mehrere Zeilen geht: So sieht man, ob jedes Wort an seinem Platz steht.

- Eins
  - Zwei

3. Drittens

- [ ] offen
- [x] fertig

> Zitat مرحبا بالعالم

مرحبا جميعا

| A | B |
|---|---|
| 1 | ひらがな |

\`\`\`js
const größe = 1; // Kommentar
\`\`\`
`;
  // The short beginning has many kinds of content and several scripts. The thousand paragraphs
  // make the text long enough to get pages of its own.
  const text = beginning + Array.from({ length: 1000 }, (_, index) => `\nAbsatz ${index + 1}\n`).join('');
  const app = await shareApplication();
  const long = component('Markdown2_ID', 'long', [0, 0, 600, 240], { markdowntext: text.replaceAll('>', '&gt;') });
  const { editor, user, project } = await openProject(app, [long], 'mindcove');
  await choose(editor, 'PDF…');
  const ours = await download(app, editor, 'Checkout redesign.pdf');
  const theirs = await exportAsVisitor(app, user, project.id);
  // The second page of both files is compared, as the first is the board. The blur forgives small
  // shifts of the letters.
  const [first, second] = await Promise.all(
    [ours, theirs].map((file) =>
      sharp(run('pdftoppm', '-png', '-r', '96', '-f', '2', '-l', '2', file))
        .extract({ left: 0, top: 0, width: 880, height: 1200 })
        .greyscale()
        .blur(3)
        .raw()
        .toBuffer(),
    ),
  );
  // Fewer than 60 values may differ by more than 40 of 255, so a word in another place or a letter
  // without its sign would be noticed.
  expect(first?.filter((value, index) => Math.abs(value - (second?.[index] ?? 0)) > 40).length).toBeLessThan(60);
  // A page may look right and still have no readable text. These three samples stand for Japanese,
  // for a line with Arabic and for code; the count of 3 keeps two empty results from passing as
  // equal.
  const said = (file: string) => String(run('pdftotext', '-f', '2', '-l', '2', file, '-')).match(/日本語のテキスト|Zitat.*$|größe/gm);
  expect([said(theirs), said(theirs)?.length]).toEqual([said(ours), 3]);
  // It begins at the right.
  for (const file of [ours, theirs])
    expect(String(run('pdftotext', '-layout', '-f', '2', '-l', '2', file, '-'))).toMatch(/\n {60,}\S*مرحبا جميعا/);
});

test('what is longer than was stored for it is exported and printed to its end', async () => {
  const table = tableFromGrid([['Task'], ...Array.from({ length: 400 }, (_, index) => [`Task ${index + 1}`])]);
  const app = await shareApplication();
  const { user, editor } = await openProject(app, [component('Button2', 'go', [0, 0, 160, 40])], 'mindcove');
  // The stored height is 240, while 401 lines with the heading need far more. An export that
  // believed the stored number would cut the table off.
  const stored = component('BoardTable_ID', 'table', [0, 0, 600, 240], { tableData: JSON.stringify(table) });
  const projects = (await app.service()).manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  const id = await editor.evaluate(() => qz_main.editorController?.projectObj?.id ?? '');
  // Nobody has looked at this page, which would give the table its height.
  await projects.savePage(user, { projectid: id, eid: 'first', name: 'First', data: pageXML([stored]) });
  await editor.reload();
  await editor.waitForFunction(() => globalThis.qz_main?.editorController?.pageloaded);
  const printed = join(app.profileFolder, 'printed.pdf');
  // The print comes before the export, so it cannot profit from a height that the export may have
  // found out.
  writeFileSync(printed, Buffer.from(await app.ask(editor, 'printToPdf')));
  await choose(editor, 'PDF…');
  for (const each of [printed, await download(app, editor, 'Checkout redesign.pdf')])
    expect(String(run('pdftotext', each, '-'))).toContain('Task 400');
});

test('a spreadsheet and a chart that are too large for a board follow it as a whole, on pages of their own', async () => {
  const rows = Array.from({ length: 1100 }, (_, index) => index + 1);
  const remark = 'Words run over the empty columns beside them, as on the board';
  // Column A has text and column B a formula, for instance `=7*2` in row 7. The export has to show
  // the result 14.
  const cells = rows.flatMap((row) => [
    [`A${row}`, `Row ${row}`],
    [`B${row}`, `=${row}*2`],
  ]);
  const data = { ...Object.fromEntries(cells), C1000: remark };
  // Two tasks eleven years apart, shown by days, make a chart of about four thousand days, most of
  // them empty.
  const tasks = [2020, 2031].map((year) => ({ id: String(year), title: `Task ${year}`, startDate: `${year}-03-01` }));
  const chart = { columns: [{ id: 'all', title: 'All', cards: tasks }], settings: { viewMode: 'day' } };
  const stored = (value: object) => encodeURIComponent(JSON.stringify(value));
  const app = await shareApplication();
  const { editor, user, project } = await openProject(
    app,
    [
      component('Spreadsheet_ID', 'sheet', [0, 0, 600, 400], { spreadsheetData: stored({ data, rows: 1100, cols: 12 }), autoSize: 'true' }),
      component('GanttChart_ID', 'chart', [0, 500, 900, 300], { ganttData: stored(chart), autoSize: 'true' }),
    ],
    'mindcove',
  );
  await choose(editor, 'PDF…');
  const file = await download(app, editor, 'Checkout redesign.pdf');
  const read = (file: string) => String(run('pdftotext', '-layout', file, '-')).split('\f');
  const expectWhole = (pages: readonly string[]) => {
    const said = pages.join('');
    // A line such as "Row 7   14" becomes [7, 14]. The comparison covers all 1100 rows in order,
    // with the results of their formulas.
    expect(said.match(/Row \d+ +\d+/g)?.map((line) => line.split(/ +/).slice(1).map(Number))).toEqual(rows.map((row) => [row, 2 * row]));
    // Both ends of the chart are there, while a month in the empty years between is left out. The
    // remark has to be whole although its column is narrower.
    expect(['March 2020', 'March 2031', remark, 'March 2025'].map((words) => said.includes(words))).toEqual([true, true, true, false]);
  };
  const [board = '', ...pages] = read(file);
  expect(board).not.toContain('Row 1100');
  expectWhole(pages);

  const printed = join(app.profileFolder, 'printed.pdf');
  writeFileSync(printed, Buffer.from(await app.ask(editor, 'printToPdf')));
  expectWhole(read(printed).slice(1));
  // What is wider than another page makes nothing smaller there.
  expect(read(printed)).toHaveLength(pages.length + 1);

  // A visitor's browser writes the same pages by itself.
  const theirs = await exportAsVisitor(app, user, project.id);
  expectWhole(read(theirs).slice(1));
  // The mean brightness taken from 255 tells how much is drawn on a page: white gives 0. It is a
  // rough measure that finds blank or half-empty pages.
  const inkOf = async (file: string, page: number) => {
    const picture = run('pdftoppm', '-png', '-r', '30', '-f', String(page), '-l', String(page), file);
    const { channels } = await sharp(picture).greyscale().stats();
    return 255 - (channels[0]?.mean ?? 0);
  };
  expect(read(theirs)).toHaveLength(pages.length + 1);
  // `pages.length` is also the number of the last sheet, because the list lacks the board but has
  // the empty string at its end. Sheet 2 is the first after the board.
  for (const page of [2, pages.length - 2, pages.length])
    expect((await inkOf(theirs, page)) / (await inkOf(file, page))).toBeGreaterThan(0.7);
});

test('a board that is seen from afar, and that no single picture could hold, has all its words and no controls in a PDF, and looks the same in that of a visitor', async () => {
  const app = await shareApplication();
  // Three columns and two rows give six places at the far corners and edges of the board. The sums
  // of their coordinates all differ, so each button has a text of its own.
  const places = [0, 4000, 7900].flatMap((x) => [0, 2900].map((y) => [x, y] as const));
  const things = places.flatMap(([x, y]) => [
    component('Button2', `button${x}-${y}`, [x, y, 160, 40], { text: `Go to ${x + y}` }),
    component('Icon', `icon${x}-${y}`, [x, y + 50, 48, 48]),
    component('ImageComp', `picture${x}-${y}`, [x + 60, y + 50, 100, 60]),
  ]);
  things.push(component('MindMap_ID', 'map', [1000, 1000, 600, 400]), component('Kanban_ID', 'work', [2000, 1000, 900, 400]));
  things.push(component('Text', 'turned', [5000, 1000, 200, 40], { text: 'Turned by a quarter', eangle: '90' }));
  // A whole line of it is one drawing, and here the first of its font.
  things.unshift(component('Note2', 'greeting', [3000, 1000, 180, 180], { text: 'مرحبا جميعا' }));
  const { editor, user, project } = await openProject(app, things, 'mindcove');
  // From there the window shows strokes in place of its topics.
  await editor.evaluate(() => qz_main.editorController?.zoomTo(0.1));
  await editor.locator('.look-afar').waitFor();
  await choose(editor, 'PDF…');
  const ours = await download(app, editor, 'Checkout redesign.pdf');
  const printed = join(app.profileFolder, 'printed.pdf');
  writeFileSync(printed, Buffer.from(await app.ask(editor, 'printToPdf')));
  const theirs = await exportAsVisitor(app, user, project.id);
  // Several pictures in the visitor's file show that the board was divided, as one of this size
  // would exceed what a browser can draw.
  expect(String(run('pdfimages', '-list', theirs)).match(/ image /g)?.length).toBeGreaterThan(1);
  const others = ['Central topic', 'Topic 1', 'Topic 2', 'Topic 3', 'In Progress', 'Turned by a quarter'];
  // Both lists are sorted, since the order of words in a PDF is free.
  const words = [...places.map(([x, y]) => `Go to ${x + y}`), ...others].sort();
  // The pattern also looks for "Search cards" and "Add card", which are missing from `words`. A
  // control that got into a file therefore makes the lists differ.
  for (const file of [ours, printed, theirs])
    expect(
      String(run('pdftotext', file, '-'))
        .match(/Go to \d+|Central topic|Topic \d|In Progress|Turned by a quarter|Search cards|Add card/g)
        ?.sort(),
    ).toEqual(words);
  const [one, other] = [ours, theirs].map((file) => run('pdftoppm', '-png', '-r', '72', file));
  for (const [x, y] of places) {
    // Their places may differ by half a pixel; without its words, a button differs in hundreds.
    const read = (picture?: Buffer) =>
      sharp(picture).extract({ left: x, top: y, width: 180, height: 120 }).greyscale().blur(3).raw().toBuffer();
    const [first, second] = [await read(one), await read(other)];
    // More than 20 shades mean that something is drawn there. Without this check two blank areas
    // would count as alike.
    expect(new Set(first).size).toBeGreaterThan(20);
    expect(first.filter((value, index) => Math.abs(value - (second[index] ?? 0)) > 40).length).toBeLessThan(100);
  }
});

// Each case names a worker and a statement that spoils one global in it. In the first, compressing
// cannot begin; in the second, the finished PDF cannot be sent back. Both throw the error of a
// machine that is out of memory.
test.for([
  ['pack-pixels-worker', 'CompressionStream = class { constructor() { throw new RangeError("Out of memory"); } }'],
  ['pdf-worker', 'postMessage = () => { throw new RangeError("Out of memory"); }'],
] as const)('a visitor whose machine cannot make the PDF reads so, and does not wait for ever: %s', async ([worker, full]) => {
  const app = await shareApplication();
  const { project, user } = await makeProject(app, [component('Button2', 'button', [0, 0, 160, 40])], 'mindcove');
  const projects = (await app.service()).manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  await projects.updateProjectPublic(user, { id: project.id, share: true }, null);
  // What fails in a page of `openStranger()` fails the test.
  const browser = await launchBrowser();
  onTestFinished(() => browser.close());
  const visitor = await browser.newPage();
  // Several such workers start, and the last may still be on its way when the first has failed.
  onTestFinished(() => visitor.unrouteAll({ behavior: 'ignoreErrors' }));
  // The worker's own script is fetched and gets the statement in front, so the global is already
  // replaced when the script runs.
  await visitor.route(new RegExp(worker), async (route) => {
    const response = await route.fetch();
    await route.fulfill({ response, body: `globalThis.${full};${await response.text()}` });
  });
  await visitor.goto(`${await app.serviceUrl()}view/${project.id}`);
  await choose(visitor, 'PDF…');
  await inDialog(visitor, 'Export');
  // The export has to end in this message. Without it the wait runs out, as it would for a dialog
  // that never finishes.
  await visitor.getByRole('alertdialog', { name: 'Error Occurred' }).waitFor();
});

test('an exported board shows its people as the window does, and who is there', async () => {
  const grace = 'grace@example.com';
  const table = tableFromGrid([['Task'], ['Ship it']]);
  // `addfield` gives back the id of the new column, which the next line needs to put the person
  // into the first row.
  const fieldId = boardTableChanges.addfield(table, { type: 'person' });
  boardTableChanges.setcell(table, { rowId: table.rows[0]?.id ?? '', fieldId, value: grace });
  const { app, ada } = await openTogether('Editor', [
    component('MemberList_ID', 'all', [20, 20, 320, 300]),
    component('MemberItem_ID', 'one', [360, 20, 240, 72], { memberUserId: grace }),
    component('BoardTable_ID', 'table', [20, 340, 320, 160], { tableData: JSON.stringify(table) }),
  ]);
  await choose(ada, 'PDF…');
  const pdf = await download(app, ada, 'Checkout redesign-First.pdf');
  const said = String(run('pdftotext', pdf, '-'));
  // The number of people online comes from the running session and not from the stored board, so
  // the export has to know who is there.
  expect(said).toContain('2 online out of 2 members');
  // The counts cover the whole text: somebody who is missing in one component, or named twice in
  // it, changes them. If nothing matches, the value is undefined and the check fails.
  expect(said.match(/Editor · Online/g)).toHaveLength(2);
  expect(said.match(/Ada Byron/g)).toHaveLength(3);
});
