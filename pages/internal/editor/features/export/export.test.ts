/*
 * Checks exporting, from the choice of pages to the finished file, in a browser and with an editor
 * built from strings of markup. `open` makes the editor and a controller on it; a test then calls
 * the controller and reads its state, what the screen says, or the calls that reached a fake.
 * `fakeService` records remote calls, while functions assigned to `shell` answer for drawing and
 * for the save dialog. Some tests go past the controller and ask `SheetStage` or `fileNames`
 * directly. Dialogs can outlive the call that opened them, so they are closed after each test.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { page as screen } from 'vitest/browser';
import { shell } from '#common/shell.ts';
import { drawSheetPicture } from '../../canvas/sheets/draw-sheet.ts';
import { SheetStage } from '../../canvas/sheets/SheetStage.ts';
import { pageSheet } from '../../canvas/sheets/sheets.ts';
import { QZ_BulletList_html } from '../../components/labels/QZ_BulletList_html.ts';
import { fakeService } from '../../testing/fake-service.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { ExportController } from './ExportController.ts';
import { fileNames } from './formats/pictures.ts';

/**
 * Each box is x, y and an optional width, 10 by default; the height is fixed at 10. The ids join x
 * and the index, so `pageOf([5, 5])` holds one rectangle with the id `r50`.
 */
const pageOf = (...boxes: number[][]) =>
  `<component type="Page"><children>${boxes.map(([x, y, w = 10], index) => `<component type="QZ_Rectangle2" eid="r${x}${index}" cid="r${x}${index}" x="${x}" y="${y}" w="${w}" h="10"></component>`).join('')}</children></component>`;
/**
 * The id doubles as the page name, so expected lists, file names and messages can use the same
 * letter for both.
 */
const entry = (eid: string, more = '') => `<page eid="${eid}" pageName="${eid}" ${more}></page>`;

/**
 * `listed` reads the ids afresh at each call, so it follows changes to the list. The `pageOf` that
 * tests take from this result finds an opened page by its id, and hides the markup helper of the
 * same name above.
 */
async function open(entries: string[], pages: Record<string, string> = {}, role: 'Owner' | 'Reviewer' = 'Owner', store = {}) {
  const opened = await openTestEditor(pages, `<qzproject>${entries.join('')}</qzproject>`, role, store);
  const exports = new ExportController(opened.editor);
  return { ...opened, exports, listed: () => exports.images.map(({ id }) => id).join(' ') };
}

/**
 * `expect.element` tries again until the text shows, so callers need not wait for the message
 * themselves, but must await this.
 */
const said = (text: string) => expect.element(screen.getByText(text, { exact: true })).toBeVisible();

afterEach(async () => {
  vi.restoreAllMocks();
  // Closing a dialog does not remove it at once. Without the wait, the loop would find the same
  // element again, and the next test could read the text of an old dialog.
  for (let shown = document.querySelector('dialog'); shown; shown = document.querySelector('dialog')) {
    shown.close();
    await expect.poll(() => shown.isConnected).toBe(false);
  }
});

/**
 * In order: a page, a folder with b and the hidden h, c below b, and a last page outside the
 * folder. “All pages” is therefore a, b, c, z: the folder is no page, and h is not in the
 * navigation.
 */
const tree = [
  entry('a'),
  entry('f', 'folder="true"'),
  entry('b', 'parentPage="f"'),
  entry('c', 'parentPage="b"'),
  entry('h', 'parentPage="f" navHide="true"'),
  entry('z'),
];

test('a folder adds its pages in their order, each once; all pages are those that viewers see', async () => {
  const { editor, exports, listed, pageOf } = await open(tree);
  await editor.viewPage(pageOf('b'));
  exports.startListing();
  expect(listed()).toBe('b');
  exports.addAllPagesHandler();
  expect(listed()).toBe('a b c z');
  // An empty list clears the earlier choice, so that `startListing` begins again with the open
  // page.
  exports.listPageExport([]);
  await editor.viewPage(pageOf('a'));
  exports.startListing();
  // The folder already brings b, and b is chosen as well, yet it is listed once. The owner also
  // gets the hidden h this way, which “all pages” leaves out.
  exports.imagetreeview?.select(['f', 'b']);
  exports.addChosenPages();
  expect(listed()).toBe('a b c h');
  exports.removePageImageClick('h');
  // Adding all pages to a list that already has a, b and c adds just z.
  exports.addAllPagesHandler();
  expect(listed()).toBe('a b c z');
  exports.imagetreeview?.select([]);
  exports.addChosenPages();
  await said('Please select a page to export.');
});

test('a document is offered with all pages, pictures with the page that is open by then', async () => {
  const { editor, exports, listed, pageOf } = await open(tree);
  const listedFor = (exportType: 'pdf' | 'images') => {
    Object.assign(exports, { exportType }).startListing();
    return listed();
  };
  await editor.viewPage(pageOf('b'));
  // The calls run from left to right on one controller, so changing the type to PDF must replace
  // the list that was begun for pictures.
  expect([listedFor('images'), listedFor('pdf')]).toEqual(['b', 'a b c z']);
  await editor.viewPage(pageOf('c'));
  expect(listedFor('images')).toBe('c');
  // Pages that were handed over explicitly survive `startListing`: the PDF keeps z alone instead
  // of taking a, b, c and z.
  exports.listPageExport([exports.entryOf(pageOf('z'))]);
  expect(listedFor('pdf')).toBe('z');
});

// The same folder gives an owner h as well. Here a stands first because listing starts with the
// open page.
test('a viewer cannot export a hidden page', async () => {
  const { exports, listed, pageOf } = await open(tree, {}, 'Reviewer');
  exports.startListing();
  exports.addChildPagesInOrder(pageOf('f'));
  expect(listed()).toBe('a b c');
});

test('the button adds up to 50 pages, and all pages up to 80', async () => {
  const { exports } = await open(Array.from({ length: 81 }, (_, index) => entry(`p${index}`)));
  // The 51st call is the one that must add nothing.
  for (let index = 0; index < 51; index++) Object.assign(exports, { selectedPageID: `p${index}` }).openAddPage2ImageHandler();
  expect(exports.images).toHaveLength(50);
  // There are 81 pages, so one of them stays out even here. The limit of 50 for single additions
  // does not hold for this step.
  exports.addAllPagesHandler();
  expect(exports.images).toHaveLength(80);
  await said('Not more than 50 pages can be exported at a time due to Server resources.');
});

// The rectangle starts at x 0, so its width is also its right edge. The two rows lie on either
// side of the limit: one more unit and the switch stays off.
test.each([
  [4920, true],
  [4921, false],
])('a page with content %i wide can have double size: %s', async (width, isOn) => {
  const { exports } = await open([entry('a')], { a: pageOf([0, 0, width]) });
  exports.toggle2xExport(true);
  expect(exports.include2x).toBe(isOn);
});

// The last `home` clashes with `Home`, since capitals do not count, and `home 2` is taken by a
// page that is really called so; it becomes `home 3`. A blank name falls back to `Page`.
test('names in an archive are those of the pages, and neither paths nor the same, also where capitals do not count', () => {
  expect(fileNames(['../a/b', 'Home', 'home 2', 'home', ' '])).toEqual(['_a_b', 'Home', 'home 2', 'home 3', 'Page']);
});

test('the items of a list have their own hotspots, and what is hidden has none', async () => {
  const { editor, pageOf } = await open([entry('a')]);
  const values = { text: 'One\nTwo', linkArray: { 1: 'onclick:--:page:--:b' }, pageSetLink: true, x: 500, y: 500 };
  // Two equal lists, one of them hidden, stand at the same place. The expected array has one
  // entry, so the match fails if the hidden list adds a hotspot too.
  for (const HIDE of [false, true])
    pageOf('a').addComponent(Object.assign(new QZ_BulletList_html(), values, { eid: `e${HIDE}`, cid: `c${HIDE}`, HIDE }));
  const { hotspots } = await new SheetStage(editor, await pageSheet(editor, pageOf('a'))).show(document.body);
  // The list stands at y 500 on the page but its hotspot is expected between 50 and 100, so boxes
  // are measured from the corner of the sheet.
  expect(hotspots).toMatchObject([{ action: { pageid: 'b' }, box: { y: expect.toSatisfy((y) => y > 50 && y < 100) } }]);
});

test('a service that draws gets the jobs, and one that fails offers no download', async () => {
  const calls = fakeService({ exportPDF: () => 'fail', exportPDFText: () => 'success' });
  const { exports } = await open([entry('a')], {}, 'Owner', { drawsPages: true });
  // Key and file name are made anew for each export, so the test can fix just their form.
  const key = expect.stringMatching(/^app\/lattico\/fileexport\/Export_.{37}\.pdf$/);
  const [file, some] = [expect.stringMatching(/^File_/), expect.any(Object)];
  Object.assign(exports, { exportType: 'pdf' }).startListing();
  await exports.exportList();
  // The failed job must leave the dialog on its list of pages; the second job, which succeeds,
  // moves the same dialog on to the download.
  expect(exports.screen.name).toBe('add');
  await said('Error Occurred');
  await exports.exportPDFText();
  expect(exports.screen.name).toBe('download');
  const pages = [{ id: 'a', name: 'a', path: 'app/lattico/company/company/projects/project/pages/a/image/a.png' }];
  // A recorded call is the method name followed by its arguments, so this also fixes their order,
  // which the service relies on.
  expect(calls).toEqual([
    ['exportPDF', 'Test', key, file, pages, some, 'portrait', 'A4', 'no', 'no', some, false, false, false],
    ['exportPDFText', key, file, some, 'a', some, false],
  ]);
});

test('a service that draws gets the selection, and its picture is handed on by its address', async () => {
  const calls = fakeService({ exportComponentAsImage: () => 'success' });
  const { editor, exports } = await open([entry('a')], { a: pageOf([5, 5]) }, 'Owner', { drawsPages: true });
  const callback = vi.fn();
  editor.selectAll();
  await exports.exportComponentAsImage(callback);
  // The id is generated during the export. It is read from the recorded call, where index 3 is the
  // third argument, and must come back in the address that the callback receives.
  const [some, id] = [expect.any(Object), calls[0]?.[3]];
  expect(calls).toEqual([['exportComponentAsImage', some, expect.stringContaining('<library'), id, some, 'a', '1x', false, false]]);
  expect(callback).toHaveBeenCalledWith(expect.stringContaining(`app/lattico/fileexport/${id}.png`));
});

// With the fixed height of 10, the boards measure 900 by 10 and 5 by 10.
test.each([
  ['wide', [0, 0, 900], 'landscape'],
  ['high', [0, 0, 5], 'portrait'],
])('a %s board lies so on paper', async (_shape, box, orientation) => {
  const { exports } = await open([entry('a')], { a: pageOf(box) });
  // The mode must be set before the dialog opens, as the option to fit a board to paper is looked
  // for right after.
  Object.assign(qz_main, { IDEAMODE: true });
  exports.openExportDialog('pdf');
  await screen.getByLabelText('Fit to paper').click();
  expect(exports.paper).toEqual({ size: 'A4', orientation });
});

test('a download is named after project and page, runs once at a time, and saves no refusal', async () => {
  // Just this one address has an answer. `gone.png` has none, so its click must end in an error
  // and not in a saved file.
  fakeService({}, { 'a_2x.png?17': 'picture' });
  const { exports, pageOf } = await open([entry('a')]);
  const saved: string[] = [];
  // Records the file name and keeps the browser from starting a download.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    saved.push(this.download);
  });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  pageOf('a').pageName = 'Home / Cart';
  const button = Object.assign(document.createElement('button'), { innerHTML: '<i></i> Download' });
  const click = (address: string) => exports.downloadImage({ currentTarget: button, preventDefault() {} } as never, address);
  // The first click disables the button before it first waits, so the second, made in the same
  // turn, finds it disabled and returns. One name is saved, not two.
  const both = [click('https://files.example/a_2x.png?17'), click('https://files.example/a_2x.png?17')];
  expect(button.innerHTML).toBe('<i></i> Downloading...');
  await Promise.all(both);
  await click('https://files.example/gone.png');
  // The name comes from project and page, with the slash replaced by an underscore; the address
  // gives only the ending, read after `?17` is cut off. Label and button are restored after the
  // failure as well.
  expect([saved, button.innerHTML, button.disabled]).toEqual([['Test-Home _ Cart.png'], '<i></i> Download', false]);
});

test('a link ends where its section cuts it off', async () => {
  const link = '<settings><property name="link" type="String">onclick:--:web:--:example.com</property></settings>';
  const section = '<component type="QZ_Section" eid="s" cid="s" x="0" y="0" w="300" h="300"></component>';
  const box = `<component type="QZ_Rectangle2" eid="r" cid="r" x="240" y="100" w="100" h="50">${link}</component>`;
  const { editor } = await open([entry('a')]);
  const layers = [`<component type="Page"><children>${section}${box}</children></component>`];
  const stage = new SheetStage(editor, { layers, area: { x: 0, y: 0, width: 400, height: 400 } });
  // The box would reach from 240 to 340, but its section ends at 300, which leaves a width of 60.
  // The height of 50 lies fully inside.
  expect((await stage.show(document.body)).hotspots).toMatchObject([{ box: { x: 240, width: 60, height: 50 } }]);
  stage.remove();
});

test('a selection has neither the names of frames nor the light ink of a dark board', async () => {
  const { editor } = await open([entry('a')]);
  const look = (more: object) => new SheetStage(editor, { layers: [], ...more }).element.className;
  // The classes are set when the stage is made, so nothing has to be shown here.
  expect([look({}), look({ isBoard: true, isDarkBoard: true })]).toEqual(['sheet', 'sheet is-board has-dark-board']);
});

test.each([true, false])('whether a frame has its name on the sheet of a board: %s', async (isBoard) => {
  const { editor } = await open([entry('a')]);
  const frame = '<component type="QZ_Design_ID" eid="d" cid="d" x="0" y="0" w="300" h="328"></component>';
  const stage = new SheetStage(editor, { layers: [`<component type="Page"><children>${frame}</children></component>`], isBoard });
  await stage.show(document.body);
  // For `false` the title must exist and be hidden: a missing element would give `undefined` and
  // fail.
  expect(stage.element.querySelector('.powerup-title')?.checkVisibility()).toBe(isBoard);
  stage.remove();
});

test('a picture within a power-up may take as long to come as any other', async () => {
  const { editor } = await open([entry('a')]);
  const picture = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg"/>')}`;
  const settings = `<settings><property name="topicImage" type="String">${picture}</property></settings>`;
  const meeting = `<component type="QZ_AllHandsMeeting_ID" eid="m" cid="m" x="0" y="0" w="300" h="300">${settings}</component>`;
  const stage = new SheetStage(editor, { layers: [`<component type="Page"><children>${meeting}</children></component>`] });
  // Keeps the resolver, so that the test decides when the picture has been decoded.
  let come = () => {};
  const coming = new Promise<void>((resolve) => {
    come = resolve;
  });
  const decode = vi.spyOn(HTMLImageElement.prototype, 'decode').mockReturnValue(coming);
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const showing = stage.show(document.body);
  // With `setTimeout` faked, time stands still unless it is moved. Each try advances it by a
  // millisecond, until the stage has begun to decode the picture.
  await expect.poll(() => vi.advanceTimersByTimeAsync(1).then(() => decode.mock.calls.length)).toBe(1);
  // Half a minute passes while the picture is still pending; the stage must go on waiting and then
  // report a whole sheet.
  await vi.advanceTimersByTimeAsync(30_000);
  come();
  expect((await showing).isWhole).toBe(true);
  stage.remove();
});

test('what could not be drawn in time is named before the file is offered', async () => {
  const { editor, exports, pageOf } = await open([entry('a'), entry('b')]);
  const drawn = { width: 9, height: 9, hotspots: [], bytes: new Uint8Array([1]) };
  // The answers are used up in the order of the pages: a comes out whole, b does not, so the
  // notice must name b.
  const drawSheet = vi
    .fn()
    .mockResolvedValueOnce({ ...drawn, isWhole: true })
    .mockResolvedValueOnce({ ...drawn, isWhole: false });
  Object.assign(shell, { drawSheet, prepareSheets: async () => {} });
  await editor.viewPage(pageOf('a'));
  exports.openExportDialog('images');
  await exports.exportPages('images', [pageOf('a'), pageOf('b')], { scale: 1 });
  await expect.element(screen.getByRole('alertdialog', { name: 'Something is missing' })).toHaveTextContent('Not everything on “b” could');
});

test('nobody reads what is missing from a picture that they did not ask for, or no longer wait for', async () => {
  const { editor, exports } = await open([entry('a')], { a: pageOf([10, 10]) });
  const drawSheet = vi.fn().mockResolvedValue({ width: 9, height: 9, hotspots: [], bytes: new Uint8Array([1]), isWhole: false });
  const stopSheet = vi.fn().mockResolvedValue(undefined);
  Object.assign(shell, { drawSheet, stopSheet, prepareSheets: async () => {} });
  const [box] = editor.page?.childComponents.data ?? [];
  if (!box) throw new Error('The page is empty');
  // Without a signal nobody is waiting at a dialog, so the incomplete picture is returned with no
  // notice.
  await exports.drawItems([box]);
  const dialog = new AbortController();
  const drawing = exports.drawItems([box], 1, dialog.signal);
  dialog.abort();
  await drawing;
  // The last argument of `drawSheet` identifies the drawing, and `stopSheet` must get that very
  // value, once.
  expect(stopSheet.mock.calls).toEqual([[drawSheet.mock.lastCall?.at(-1)]]);
  expect(document.querySelector('dialog')).toBeNull();
  // With a signal that is still live the notice does appear. The call is not awaited, because the
  // test has to press the button meanwhile.
  void exports.drawItems([box], 1, new AbortController().signal);
  await screen.getByRole('alertdialog', { name: 'Something is missing' }).getByRole('button').click();
});

test('whoever exports a table that is too long for a picture reads that a PDF has it', async () => {
  const { editor, exports } = await open([entry('a')], { a: pageOf([10, 10]) });
  const drawSheet = vi.fn().mockResolvedValue({ width: 900, height: 380_000, bytes: new Uint8Array([1]), isWhole: true });
  Object.assign(shell, { drawSheet });
  await exports.drawItems(editor.page?.childComponents.data ?? [], 1, new AbortController().signal);
  await said('“a”: too large to be read in a picture. A PDF can be enlarged.');
});

test('a picture is drawn with the members whom the window knows, that of a template with none', async () => {
  const { editor } = await open([entry('a')]);
  const drawSheet = vi.fn().mockResolvedValue({});
  Object.assign(shell, { drawSheet });
  const members = [{ userid: 'grace@example.com', uname: 'Grace' }];
  Object.assign(qz_main, { rtc: { ...qz_main.rtc, memberCollection: { data: members } } });
  // The board is drawn first and the template second; the expectation below depends on that order.
  for (const isTemplate of [false, true]) await drawSheetPicture(editor, { layers: [], isTemplate });
  expect(drawSheet.mock.calls.map(([project]) => project.members)).toEqual([members, undefined]);
});

test('a store build refuses a name without its ending, and asks again', async () => {
  const { exports } = await open([entry('a')]);
  const showSaveDialog = vi.fn().mockResolvedValueOnce('/home/plan').mockResolvedValueOnce('/home/plan.zip');
  Object.assign(shell, { showSaveDialog });
  vi.stubGlobal('QZ_ISMAS', true);
  onTestFinished(() => void vi.unstubAllGlobals());
  // Not awaited yet: the promise cannot settle before the alert is answered.
  const path = exports.askPath('zip');
  await screen.getByRole('alertdialog', { name: 'Type export archive name with .zip extension.' }).getByRole('button').click();
  expect(await path).toBe('/home/plan.zip');
  // The refused name comes back with its ending as the proposal, `/home/plan` as `/home/plan.zip`.
  expect(showSaveDialog.mock.lastCall).toMatchObject([{ defaultPath: '/home/plan.zip' }]);
});
