/*
 * Tests the picture library in a real browser, from reading a file to its place on the page,
 * together with the crop and sketch tools. Tests that need an editor start with openLibrary, which
 * sets up a canvas, replaces the file store with functions of the test and puts the library into
 * the global qz_main. Those functions decide when and whether storing ends, so a test can act
 * while a picture is still on its way. Alerts are real dialogs in the shared document, so a test
 * that causes one has to dismiss it before it reads the next.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { mediaRefusal } from '#common/media/media-file.ts';
import { getImagePointScale, readPictureFile } from '#common/media/picture-file.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Image } from '#common/records/QZ_Image.ts';
import type { QZ_ImageComp } from '../../components/pictures/QZ_ImageComp.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { ProjectFiles } from '../../store/ProjectFiles.ts';
import { canvasAtHand, nextFrame } from '../../testing/canvas-at-hand.ts';
import { palette } from '../palette/feature.ts';
import { pulled } from './editor/crop-selection.ts';
import { contextOf, Sketcher } from './editor/Sketcher.ts';
import { imageLibrary } from './feature.ts';
import { ImageController } from './ImageController.ts';
import inkscapeCard from './samples/inkscape-card.svg?url';

function painted(width: number, height: number, color = 'grey'): OffscreenCanvas {
  const canvas = new OffscreenCanvas(width, height);
  // Object.assign returns the context itself, with the fill colour already set.
  Object.assign(contextOf(canvas), { fillStyle: color }).fillRect(0, 0, width, height);
  return canvas;
}

/**
 * Each file is 20 pixels high, on which the heights and rows expected below depend.
 */
const png = async (name: string, width = 40) => new File([await painted(width, 20).convertToBlob()], name, { type: 'image/png' });
/**
 * A library entry without a file behind it, twice as wide as high unless a test overrides its
 * size.
 */
const entry = (id: string) => Object.assign(new QZ_Image(), { id, name: `${id}.png`, width: 400, height: 200, type: 'image' });

/**
 * What a test passes in own replaces single operations of the store; the others succeed at once,
 * with an empty list.
 */
async function openLibrary(own: Partial<ProjectFiles> = {}) {
  const hand = await canvasAtHand(imageLibrary, palette);
  QZ_UserSession.getUser = () => ({ username: 'ada@example.com' }) as never;
  const nothing = async () => {};
  const files = { list: async () => [], add: nothing, rename: nothing, delete: nothing, ...own };
  // Done before the library is constructed, so that it can't get hold of the earlier store.
  Object.assign(hand.editor.store as object, { files });
  const library = new ImageController(hand.editor);
  // The feature's refresh and reconnected look for the library in this global.
  qz_main.imageController = library;
  return { ...hand, library };
}

/**
 * Closes the open alert and returns its heading. It waits until the dialog has left the document,
 * or a second call could read the same alert again.
 */
async function dismissAlert(): Promise<string | undefined> {
  await expect.poll(() => document.querySelector('dialog')).not.toBeNull();
  const said = document.querySelector('dialog h2')?.textContent;
  const dialog = document.querySelector('dialog');
  dialog?.close();
  await expect.poll(() => dialog?.isConnected).toBe(false);
  return said;
}

// The density counts pixels per metre when the unit is 1. 5669 per metre are 144 per inch, twice
// the 72 points of an inch, hence 2. 3780 (96 per inch) and 11,811 (300 per inch) are expected to
// leave the scale at 1, and so is a density with unit 0.
test.each([
  [5669, 1, 2],
  [4252, 1, 1.5],
  [11_339, 1, 4],
  [3780, 1, 1],
  [11_811, 1, 1],
  [5669, 0, 1],
])('%i pixels per unit %i are a point scale of %d', (density, unit, scale) => {
  // A PNG chunk is a length in four bytes, a type, the data and a checksum, which stays zero here.
  // Only the lowest byte of the length is filled, so the data must be shorter than 256 bytes.
  const chunk = (type: string, data: number[]) => [0, 0, 0, data.length, ...new TextEncoder().encode(type), ...data, 0, 0, 0, 0];
  // The density is split into two bytes: 5669 becomes 22 and 37, as 22 × 256 + 37 = 5669. Only the
  // horizontal density is set, so the scale has to come from that one.
  const header = [
    ...Array(8).fill(0),
    ...chunk('IHDR', Array(13).fill(0)),
    ...chunk('pHYs', [0, 0, density >> 8, density & 255, 0, 0, 0, 0, unit]),
  ];
  expect(getImagePointScale(new Uint8Array(header).buffer)).toBe(scale);
});

// The limit lies between two neighbouring sizes: one byte less than 51,201,024 passes. A local
// file of that size passes too, but a bitmap is refused for its type, even with one byte and
// locally.
test.each([
  ['image/jpeg', 51_201_023, false, false],
  ['image/jpeg', 51_201_024, false, true],
  ['image/jpeg', 51_201_024, true, false],
  ['image/bmp', 1, true, true],
])('%s of %i bytes, local %s: refused %s', (type, size, isLocal, isRefused) => {
  expect(mediaRefusal({ name: 'file', type, size }, isLocal) !== undefined).toBe(isRefused);
});

// Three of the five files fail at different points: the PDF by its type, the huge one by its width
// of 30,000 pixels, and the cut one only when it is stored.
test('of a mixed drop the good pictures land in a row, and each other file gets its sentence', async () => {
  const { library, page } = await openLibrary({
    add: async ({ name }) => (name === 'cut' ? Promise.reject(new Error('Cut off')) : undefined),
  });
  const files = [
    new File(['%PDF'], 'a', { type: 'application/pdf' }),
    ...(await Promise.all([png('one'), png('huge', 30_000), png('cut'), png('two')])),
  ];
  await library.handleEditorPageFileDrop(files, { x: 10, y: 10 });
  // The calls run one after another, so this checks the order of the alerts too.
  expect([await dismissAlert(), await dismissAlert(), await dismissAlert()]).toEqual([
    'Only image files are supported - JPG, GIF, PNG, SVG, WEBP',
    'A picture can be at most 16,384 pixels wide and high.',
    'Cut off',
  ]);
  // The newest entry stands first.
  expect(library.imageCollection.map(({ name }) => name)).toEqual(['two', 'one']);
  // The second picture begins at 10 + 40 + 20 = 70: the failed files between the two leave no hole
  // in the row.
  expect(page.childComponents.data.map(({ x }) => x)).toEqual([10, 70]);
});

// The picture of 780 by 20 is halved to the page's 390 and starts at 0 although it was dropped at
// 300. The next row begins at 60 + 10 + 20 = 90. After the two small ones the last would start at
// 120 and end at 440, beyond 390, so it moves down to 90 + 20 + 20 = 130.
test('on the page of a phone a screenshot is as wide as that, wherever it is dropped, and what has no room beside others lies below', async () => {
  const { library, editor, page } = await openLibrary();
  Object.assign(editor.projectObj as object, { sizeType: 'phone', origWidth: 390, origHeight: 844 });
  const files = await Promise.all([png('wide', 780), png('icon'), png('small'), png('half', 320)]);
  await library.handleEditorPageFileDrop(files, { x: 300, y: 60 });
  expect(page.childComponents.data.map(({ x, y, width, height }) => [x, y, width, height])).toEqual([
    [0, 60, 390, 10],
    [0, 90, 40, 20],
    [60, 90, 40, 20],
    [0, 130, 320, 20],
  ]);
});

// Both ways in share this test; only the event that carries the files differs.
test.each([
  ['dropped', (dataTransfer: DataTransfer) => new DragEvent('drop', { dataTransfer, clientX: 300, clientY: 300, bubbles: true })],
  ['pasted', (clipboardData: DataTransfer) => new ClipboardEvent('paste', { clipboardData, bubbles: true })],
])('who undoes a %s picture before it is stored undoes no other step, also where it cannot be', async (_, bring) => {
  // The newest comes first, so storing[0] settles the picture brought last; called with a problem,
  // it makes the storing fail.
  const storing: ((problem?: Error) => void)[] = [];
  const add = () => new Promise<void>((resolve, reject) => storing.unshift((problem) => (problem ? reject(problem) : resolve())));
  const { editor, page } = await openLibrary({ add });
  // Gives the undo list a step of its own, which a wrongly counted undo would take away.
  await editor.createComponent('QZ_Rectangle2', 100, 100);
  const data = new DataTransfer();
  data.items.add(await png('one'));
  // The undo is pressed without waiting for the store. The poll then makes sure that storing has
  // begun, as otherwise there would be nothing to settle.
  const bringAndUndo = async (count: number) => {
    editor.canvas.holder.dispatchEvent(bring(data));
    await userEvent.keyboard('{Control>}z{/Control}');
    await expect.poll(() => storing.length).toBe(count);
  };
  // One component, one step to undo and one to redo mean that the rectangle is still there and
  // only the picture was undone.
  const steps = () => [page.childComponents.size(), page.undo.length, page.redo.length];
  await bringAndUndo(1);
  storing[0]?.();
  await expect.poll(steps).toEqual([1, 1, 1]);
  await bringAndUndo(2);
  storing[0]?.(new Error('Cut off'));
  expect(await dismissAlert()).toBe('Cut off');
  // Whatever the failure cleans up must have run by now, or the counts could be right merely
  // because they were read too early.
  await editor.editManager.adding;
  await nextFrame();
  expect(steps()).toEqual([1, 1, 1]);
});

// The feature asks the edit manager to watch the user from the drop on, and the library gets the
// answer as hasGoneOn.
test('a dropped picture leaves selected what the user has gone on to while it was stored', async () => {
  const storing: (() => void)[] = [];
  const { editor, page } = await openLibrary({ add: () => new Promise<void>((resolve) => storing.push(resolve)) });
  const other = await editor.createComponent('QZ_Rectangle2', 100, 100);
  const dataTransfer = new DataTransfer();
  dataTransfer.items.add(await png('one'));
  editor.canvas.holder.dispatchEvent(new DragEvent('drop', { dataTransfer, clientX: 300, clientY: 300, bubbles: true }));
  // A real click, which counts as something the user does; selectItems then settles what has to
  // stay selected.
  await userEvent.click(editor.canvas.holder, { position: { x: 5, y: 5 } });
  editor.selectItems([other as QZ_Component]);
  await expect.poll(() => storing.length).toBe(1);
  storing[0]?.();
  await expect.poll(() => page.childComponents.size()).toBe(2);
  // A selection that came late would show after this frame.
  await nextFrame();
  expect(editor.selectedItems).toEqual([other]);
});

/** A service that is never done. */
const add: ProjectFiles['add'] = (_image, _picture, signal) =>
  new Promise((_, reject) => (signal?.aborted ? reject() : signal?.addEventListener('abort', reject)));

// Twenty-one files are refused as a whole, with an empty array and one alert. Since add never
// finishes, the progress stays at the first of twenty until the cancelling, which resolves each
// answer with undefined instead of rejecting it.
test('twenty files show their progress and can be cancelled; twenty-one are refused', async () => {
  const { library } = await openLibrary({ add });
  const file = await png('one');
  expect(library.addFiles(Array(21).fill(file))).toEqual([]);
  expect(await dismissAlert()).toBe('Maximum of 20 images can be selected at once');
  const answers = library.addFiles(Array(20).fill(file));
  await expect.poll(() => document.querySelector('.images-upload b')?.textContent).toBe('Uploading: 1 / 20');
  library.cancelImageUpload();
  expect(await Promise.all(answers)).toEqual(Array(20).fill(undefined));
  await expect.poll(() => library.fileUploadInProgress).toBe(false);
  // Cancelling isn't a failure, so no alert may appear.
  expect(document.querySelector('dialog')).toBeNull();
});

// The second file is cancelled before the first, so the one further back has to be found while
// another is still ahead of it.
test('a file that is cancelled by itself leaves the others on their way', async () => {
  const { library } = await openLibrary({ add });
  const files = await Promise.all(['one', 'two', 'three'].map((name) => png(name)));
  const answers = library.addFiles(files);
  for (const file of files.slice(0, 2).reverse()) library.cancelUpload(file);
  expect(await Promise.all(answers.slice(0, 2))).toEqual([undefined, undefined]);
  await expect.poll(() => library.upload?.file).toBe(files[2]);
  // The third upload would otherwise go on after the test, as add never finishes by itself.
  library.cancelImageUpload();
});

// The entry is 400 by 200 and the box square, so the picture can cover it only when cropped; the
// box keeps its width of 100.
test('a picked picture covers the empty box, and the list follows co-editors', async () => {
  const stored = [entry('logo')];
  // Each call returns a copy, so later changes to stored reach the library only when it fetches
  // the list again.
  const { library, editor, add } = await openLibrary({ list: async () => [...stored] });
  const box = await add<QZ_ImageComp>('QZ_ImageComp', { esize: { width: 100, height: 100 } });
  editor.selectItems([box]);
  const picking = library.pickFor(box);
  const names = () => [...document.querySelectorAll('.images-grid .qz-clip')].map(({ textContent }) => textContent);
  await expect.poll(names).toEqual(['logo.png']);
  document.querySelector<HTMLElement>('.images-thumbnail')?.click();
  await picking;
  expect([box.imageID, box.width, box.crop]).toEqual(['logo', 100, '0,100,0,25']);

  // Calls the feature's receiver directly, in the way a message from a co-editor would.
  const hear = (cmd: string, message = {}) => imageLibrary.receivers?.[cmd]?.(message as never, '');
  stored.unshift(entry('photo'));
  hear('addImage');
  await expect.poll(names).toEqual(['photo.png', 'logo.png']);
  // The store already says "Team" while the message brings an older name. The list must show the
  // store's, so the message may serve only as a reason to fetch.
  stored[0] = Object.assign(entry('photo'), { name: 'Team' });
  hear('renameImage', { imageID: 'photo', imageName: 'An earlier name' });
  await expect.poll(names).toEqual(['Team', 'logo.png']);
  // The logo is still in stored, so it can vanish only because the library takes it out by its id,
  // without fetching.
  hear('delImage', { imageID: 'logo' });
  await nextFrame();
  expect(names()).toEqual(['Team']);
});

// The first click fills the selected empty picture, which keeps its width of 350, and adds no
// component. By the second click it is no longer empty, so a new picture comes, as wide as the
// page.
test('a picture of the library fills the empty one that is selected, and else comes where the page of a phone has room', async () => {
  const { editor, page, add } = await openLibrary({ list: async () => [Object.assign(entry('photo'), { width: 1200, height: 600 })] });
  Object.assign(editor.projectObj as object, { sizeType: 'phone', origWidth: 390, origHeight: 844 });
  editor.resizePage();
  const empty = await add<QZ_ImageComp>('QZ_ImageComp', { ecoordinates: { x: 20, y: 300 }, esize: { width: 350, height: 200 } });
  editor.selectItems([empty]);
  editor.openNavBarContent('qzNavImagesBtn');
  const click = async () => {
    await expect.poll(() => document.querySelector('.images-thumbnail')).not.toBeNull();
    document.querySelector<HTMLElement>('.images-thumbnail')?.click();
  };
  await click();
  expect([empty.imageID, empty.width, page.childComponents.data.length]).toEqual(['photo', 350, 1]);
  await click();
  await expect.poll(() => page.childComponents.data.length).toBe(2);
  const [, { x, width, y = 0, height = 0 } = {}] = page.childComponents.data;
  // The filled picture reaches from 300 to 500, so the new one must end above it or begin below
  // it.
  expect([x, width, y + height <= 300 || y >= 500]).toEqual([0, 390, true]);
});

// An empty handle moves the whole box, here until it touches the far edges: 200 − 100 = 100 and
// 100 − 80 = 20. Ratio 0 leaves the shape free, while ratio 1 limits both sides to the 90 pixels
// left below y 10. Pulled past its opposite corner at 110, 90, the box keeps one pixel.
test.each([
  ['', 0, { x: 100, y: 20, width: 100, height: 80 }],
  ['se', 0, { x: 10, y: 10, width: 190, height: 90 }],
  ['se', 1, { x: 10, y: 10, width: 90, height: 90 }],
  ['nw', 0, { x: 109, y: 89, width: 1, height: 1 }],
])('the crop selection stays in the picture when %j is pulled under ratio %d', (handle, ratio, box) => {
  expect(pulled({ x: 10, y: 10, width: 100, height: 80 }, handle, { x: 500, y: 500 }, { width: 200, height: 100 }, ratio)).toEqual(box);
});

test('a pencil drawing keeps the tone but has strokes, and takes fewer levels when they are too many', () => {
  const canvas = painted(64, 64);
  const sketcher = Object.assign(new Sketcher(), { levelSteps: 4 }).transformCanvas(canvas, true);
  expect(sketcher.requiredColours.size).toBe(27);
  // Each pixel has four values, and every fourth from 0 on is its red.
  const reds = contextOf(canvas)
    .getImageData(0, 0, 64, 64)
    .data.filter((_, index) => index % 4 === 0);
  // The plain grey had a single red value, so many different ones can only come from strokes.
  // Their mean has to stay within 40 of the grey's 128.
  expect(new Set(reds).size).toBeGreaterThan(20);
  expect(Math.abs(reds.reduce((sum, red) => sum + red, 0) / reds.length - 128)).toBeLessThan(40);
  // With at most 5 textures allowed, the sketcher itself lowers levelSteps from 4 to 2.
  expect(Object.assign(sketcher, { maxTextures: 5 }).transformCanvas(canvas, false).levelSteps).toBe(2);
});

// At 96 pixels per inch, 80mm are 80 / 25.4 × 96 = 302 and 1.5in are 144, whatever the viewBox
// says. A width in percent is no size of its own, so there the viewBox decides.
test.each([
  ['width="80mm" height="1.5in" viewBox="0 0 80 38"', 302, 144],
  ['width="90px" height="30" viewBox="0 0 9 3"', 90, 30],
  ['width="100%" viewBox="0 0 60 40"', 60, 40],
])('a drawing with %s is as large as it says', async (size, width, height) => {
  const file = new File([`<svg xmlns="http://www.w3.org/2000/svg" ${size}><rect width="5" height="5"/></svg>`], 'a.svg', {
    type: 'image/svg+xml',
  });
  expect(await readPictureFile(file)).toMatchObject({ width, height });
});

// By the same reckoning 40 mm are 151 pixels.
test('a card of 80 by 40 mm that Inkscape 1.2 has saved comes as large as it is', async () => {
  const file = new File([await (await fetch(inkscapeCard)).blob()], 'card.svg', { type: 'image/svg+xml' });
  expect(await readPictureFile(file)).toMatchObject({ width: 302, height: 151 });
});

test('a bitmap, which few programs read, is kept as PNG', async () => {
  const header = new Uint8Array(58);
  header.set([0x42, 0x4d, 58, 0, 0, 0, 0, 0, 0, 0, 54, 0, 0, 0, 40, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 24]);
  // The pixel's three bytes begin at 54; a fourth stays zero, because the rows of a bitmap are
  // padded to a multiple of four bytes.
  header.set([30, 20, 10], 54);
  const { file, width } = await readPictureFile(new File([header], 'dot.bmp', { type: 'image/bmp' }));
  // Only the content and the type change; the name keeps its old ending.
  expect([file.type, width, file.name]).toEqual(['image/png', 1, 'dot.bmp']);
});

test.each(['image/png', 'image/jpeg', 'image/webp'])('half a file of type %s is refused by the window itself', async (type) => {
  const canvas = painted(120, 120);
  // Noise hardly compresses, so half of the file really lacks pixels. Its 57,600 bytes stay below
  // the 65,536 that getRandomValues fills in one call.
  contextOf(canvas).putImageData(new ImageData(crypto.getRandomValues(new Uint8ClampedArray(120 * 120 * 4)), 120), 0, 0);
  const whole = await canvas.convertToBlob({ type });
  await expect(readPictureFile(new File([whole.slice(0, whole.size / 2)], 'cut', { type }))).rejects.toThrow('damaged');
});

test('where a picture is asked for, its name answers as well', async () => {
  const { library } = await openLibrary({ list: async () => [entry('sea'), entry('hills')] });
  const picked = library.pick();
  // Looks for the text beside the picture, as the click has to land on the name and not on the
  // thumbnail.
  const name = () =>
    [...document.querySelectorAll<HTMLElement>('.images-picker li > span')].find((each) => each.textContent === 'hills.png');
  await expect.poll(name).toBeDefined();
  name()?.click();
  expect((await picked)?.id).toBe('hills');
});
