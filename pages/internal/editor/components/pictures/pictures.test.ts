/*
 * Checks pictures in a real browser: addresses, looks, cropping, panning, choice of image size and
 * the settings panel. Most tests get a fresh canvas from canvasAtHand, add pictures to it, act
 * through the mouse, the panel or the picture's methods, and compare the result. Several also undo
 * once, to prove that the whole action was a single step.
 */
import '#styles/index.css';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { pictureAddress } from '#common/media/picture-address.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { QZ_Page } from '../../model/QZ_Page.ts';
import { canvasAtHand, nextFrame } from '../../testing/canvas-at-hand.ts';
import { recrop, type Size, shownBy } from './crop.ts';
import { QZ_ImageCompSettings } from './image-panels.ts';
import { roomForWords } from './ink.ts';
import { fxFilter, isCssColor, parseFx } from './looks.ts';
import type { QZ_ImageComp } from './QZ_ImageComp.ts';

/**
 * Twice as wide as high, so in the square boxes below it has to be cut at its sides.
 */
const photo = { imageID: 'photo', originalEsize: { width: 400, height: 200 }, x: 100, y: 100 };

// Pairs of an id and its expected path. An empty path means that the id is refused, as for steps
// upwards, written plainly or encoded, and for backslashes.
test.each([
  ['a1.svg', 'app/lattico/company/company/projects/project/images/a1.svg'],
  ['/shapes/general/circle.svg', 'app/lattico/shapes/general/circle.svg'],
  ['lattico/store/t/images/a', 'app/lattico/store/t/images/a'],
  ...['', '../project.xml', '/svg/../../x', '/svg/%2e%2e/x', '/svg/.\t./x', 'a/b', 'a\\b', '..'].map((id) => [id, '']),
])('the address of %j', async (id, path) => {
  await canvasAtHand();
  expect(pictureAddress(id)).toBe(path && QZ_Global.getS3CdnURL() + path);
});

test('looks and colours', () => {
  // The saturation of 20 becomes 1.2, and the brightness of 0 adds nothing.
  expect(fxFilter({ f: 'noir', s: 20, b: 0 })).toBe('grayscale(1) brightness(1.071) contrast(1.4) saturate(1.2)');
  expect(fxFilter({ f: 'constructor' })).toBe('');
  expect(['#aabbccdd', 'rgba(1,2,3,.5)', 'hsl(120, 50%, 50%)', 'Red'].every(isCssColor)).toBe(true);
  // Refused for five hex digits, a space after the bracket, a fourth number in rgb, and a name
  // that isn't in the list.
  expect(['#abcde', 'rgb( 1,2,3)', 'rgb(1,2,3,4)', 'transparent'].some(isCssColor)).toBe(false);
});

// At 0.18 from its middle the diamond reaches 0.32 to each side, so 0.64 in all. The triangle is
// too narrow there and is measured at 0.09, where it has 0.2 to each side. The line fits neither
// band and falls back to 1.
test.each([
  ['a box', 'M1 1H119V89H1z', 1],
  ['a question', 'M60 1L119 45L60 89L1 45z', 0.64],
  ['a triangle', 'M1 1H119L60 89z', 0.4],
  ['lines alone', 'M59 1H61V89H59z', 1],
])('words in %s keep clear of its sides', async (_name, outline, room) => {
  const shape = new Image();
  shape.src = `data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="120" height="90"><path d="${outline}"/></svg>`;
  // An image that isn't decoded yet would draw nothing, count as opaque and give a room of 1 for
  // every outline.
  await shape.decode();
  expect(Math.abs(roomForWords(shape) - room)).toBeLessThan(0.05);
});

test('a crop handle cuts the picture where it is and never goes beyond it; resetting brings all back', async () => {
  const { editor, add, drag } = await canvasAtHand();
  // The whole picture would be 200 wide and lie from 50 to 250; the crop leaves its middle half,
  // from 100 to 200.
  const image = await add<QZ_ImageComp>('QZ_ImageComp', {
    ...photo,
    esize: { width: 100, height: 100 },
    maintainSize: true,
    crop: '0,100,0,25',
  });
  editor.selectItems([image]);
  image.toggleCropMode(editor);
  // The pointer goes on to 10, but the edge stops at 50, where the picture begins. The right edge
  // stays at 200, which makes a width of 150.
  await drag({ x: 100, y: 150 }, { x: 80, y: 150 }, { x: 10, y: 150 });
  expect([image.x, image.width, image.height]).toEqual([50, 150, 100]);
  expect([image.shown.x, Math.round(image.shown.width)]).toEqual([0, 200]);
  QZ_ChangeManager.execUndo();
  expect([image.x, image.crop]).toEqual([100, '0,100,0,25']);
  image.resetCrop();
  expect([image.x, image.width, image.crop]).toEqual([50, 200, '']);
});

test('panning keeps the box covered, zooms up to the natural size, and is one step when it ends', async () => {
  const { editor, add, drag } = await canvasAtHand();
  const image = await add<QZ_ImageComp>('QZ_ImageComp', { ...photo, esize: { width: 100, height: 100 }, angle: 5 });
  editor.selectItems([image]);
  image.enablePanningMode(editor);
  // A turned picture can't be panned, so the first call has no effect until the angle is 0.
  expect(editor.PANNINGMODE).toBe(false);
  image.angle = 0;
  image.enablePanningMode(editor);
  for (let step = 0; step < 12; step++) image.panning?.zoomOut();
  // At half its natural size the picture is as high as the box and 50 too wide on each side. More
  // steps than needed show that the zoom stops there.
  expect(image.shown).toEqual({ x: -50, y: 0, width: 200, height: 100 });
  for (let step = 0; step < 12; step++) image.panning?.zoomIn();
  expect(image.shown.width).toBe(400);
  await drag({ x: 150, y: 150 }, { x: 450, y: 450 });
  // The drag of 300 is held at 0, where the picture's corner meets that of the box. The crop is
  // still empty because panning hasn't ended.
  expect([image.x, image.crop, image.shown.x, image.shown.y]).toEqual([100, '', 0, 0]);
  editor.clearSelection();
  // Clearing the selection ends panning, which writes the crop.
  expect([image.isCropped(), Math.round(image.shown.width)]).toEqual([true, 400]);
  QZ_ChangeManager.execUndo();
  expect(image.crop).toBe('');
});

test('a generated picture is one step, and without a size it keeps the box', async () => {
  const { page, add, sent } = await canvasAtHand();
  const image = await add<QZ_ImageComp>('QZ_ImageComp', photo);
  Object.assign(qz_main.rtc ?? {}, { imageSync: () => {} });
  image.sendGenText({ data: { imageID: 'first', width: 64, height: 32 } });
  image.sendGenText({ data: { imageID: 'second' } });
  // Without an imageID nothing happens, which is why there are two undo steps and not three.
  image.sendGenText({ data: { width: 1, height: 1 } });
  expect([image.imageID, image.esize, page.undo.length]).toEqual(['second', { width: 64, height: 32 }, 2]);
  expect(JSON.stringify(sent)).toContain('second');
  expect(image.getPrototypeAssets()).toEqual([{ id: 'second', url: pictureAddress('second') }]);
  expect([' ', 'x'].map((prompt) => image.getConvertPrompt(prompt, 'QZ_Table', 'Table').prompt)).toEqual([
    'Convert this image to Table ',
    "Convert this image to Table  use this prompt while converting: 'x' ",
  ]);
});

test('an SVG picture is met at its visible edge, and takes another colour in one step', async () => {
  const { editor, add } = await canvasAtHand();
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 2 2"><circle cx="1" cy="1" r="1" fill="red"/></svg>';
  // The picture's text is fetched, so fetch answers with the drawing until it has loaded and is
  // then put back.
  const { fetch } = window;
  window.fetch = async () => new Response(svg);
  const image = await add<QZ_ImageComp>('QZ_ImageComp', { imageID: 'dot.svg', esize: { width: 100, height: 100 } });
  await expect.poll(() => image.imgLoaded).toBe(true);
  window.fetch = fetch;
  // The circle has a radius of 50 in this box. The first point is about 65 from its centre and so
  // outside, the second 46 and inside.
  expect([image.hasInkAt({ x: 4, y: 4 }, 1), image.hasInkAt({ x: 50, y: 4 }, 1)]).toEqual([false, true]);

  editor.showQuickSettings = true;
  editor.selectItems([image]);
  await nextFrame();
  // The drawing has one colour, so there is no button for a second.
  expect(document.querySelector('[aria-label="Second colour"]')).toBeNull();
  document.querySelector<HTMLElement>('[aria-label="First colour"]')?.click();
  [...document.querySelectorAll<HTMLElement>(':popover-open button.qz-swatch')].at(-1)?.click();
  await nextFrame();
  // The key must stay the red of the drawing, while the value may be any other colour, whichever
  // the last swatch has.
  expect(image.currentColorsData).toMatch(/^{"#ff0000":"#(?!ff0000)[\da-f]{6}"}$/);
  expect(decodeURIComponent(image.element.querySelector('img')?.src ?? '')).toMatch(/<circle[^>]*style="fill: rgb\((?!255, 0, 0)/);
  QZ_ChangeManager.execUndo();
  expect(image.currentColorsData).toBe('');
});

test('a large photo is drawn from the size that has enough pixels, but on the page of a sheet it is whole', async () => {
  const { page: open, add } = await canvasAtHand();
  // The class is imported as a type alone, so its constructor is taken from a picture that the
  // canvas has made.
  const { constructor: Kind } = await add<QZ_ImageComp>('QZ_ImageComp', {});
  const sources = (page: QZ_Page, given: object) => {
    const image: QZ_ImageComp = Object.assign(
      new (Kind as new () => QZ_ImageComp)(),
      { eid: crypto.randomUUID(), imageID: 'photo' },
      given,
    );
    page.addComponent(image);
    page.element.append(image.element);
    // The full picture stays in src, and a smaller size, if one is used, stands in srcset.
    const { src = '', srcset = '' } = image.element.querySelector('img') ?? {};
    return [src, srcset].map((address) => address.split('/images/').at(-1));
  };
  const large = { originalEsize: { width: 3000, height: 2000 }, esize: { width: 150, height: 100 } };
  // From 3000 wide, a box of 150 takes the thumbnail and one of 900 the middle size. Originals of
  // 1500 and 600 are used whole, and so is the large one on a page that isn't open.
  expect(sources(open, large)).toEqual(['photo', 'thumbnails/photo']);
  expect(sources(open, { ...large, esize: { width: 900, height: 600 } })).toEqual(['photo', 'middle/photo']);
  expect(sources(open, { ...large, originalEsize: { width: 1500, height: 1000 }, esize: { width: 900, height: 600 } })).toEqual([
    'photo',
    '',
  ]);
  expect(sources(open, { ...large, originalEsize: { width: 600, height: 400 } })).toEqual(['photo', '']);
  expect(sources(new QZ_Page(), large)).toEqual(['photo', '']);
});

test('the thumbnail of a photo that comes nearer, or into view again, shows until the larger size has come', async () => {
  const coming: (() => void)[] = [];
  // Stands in for the browser's Image and collects the load handlers, so the test decides when a
  // larger size has come.
  const Slow = class {
    decode = async () => {};
    set onload(tell: () => void) {
      coming.push(tell);
    }
  };
  vi.stubGlobal('Image', Slow);
  // Nobody has these addresses.
  const keep = (event: Event) => event.stopImmediatePropagation();
  // Error events don't bubble, but the capture phase starts at the window, so they are stopped
  // here before they reach a picture.
  addEventListener('error', keep, true);
  onTestFinished(() => {
    vi.unstubAllGlobals();
    removeEventListener('error', keep, true);
  });
  const { editor, add } = await canvasAtHand();
  const photos: QZ_ImageComp[] = [];
  for (const y of [100, 1500]) {
    // At a fifth of its size a photo is 120 wide on the screen, for which the thumbnail is enough.
    // The zoom is set before each one is added.
    editor.zoomTo(0.2);
    const values = { imageID: `photo${y}`, originalEsize: { width: 3000, height: 2000 }, esize: { width: 600, height: 400 }, y };
    photos.push(await add<QZ_ImageComp>('QZ_ImageComp', values));
  }
  // What a zoom brings into view is drawn with the next frame.
  await nextFrame();
  const pictures = photos.map(({ element }) => element.querySelector('img') as HTMLImageElement);
  // No file arrives, so the loading of the thumbnails is played.
  for (const picture of pictures) picture.dispatchEvent(new Event('load'));
  const sizes = () => pictures.map(({ srcset }) => srcset.split('/').at(-2));
  expect(sizes()).toEqual(['thumbnails', 'thumbnails']);

  editor.showBox({ x: 0, y: 0, width: 100, height: 100 });
  editor.zoomTo(1);
  // The second photo has to leave the view first, so that its return is tested as well as the
  // zoom.
  await expect.poll(() => photos[1]?.isDrawn).toBe(false);
  editor.showBox({ x: 0, y: 1500, width: 100, height: 100 });
  await expect.poll(() => photos[1]?.isDrawn).toBe(true);
  expect(sizes()).toEqual(['thumbnails', 'thumbnails']);
  // Until these handlers run, both photos must still show their thumbnails.
  for (const tell of coming) tell();
  await expect.poll(sizes).toContain('middle');
});

// In the second case the height stays and 50 is cut from each side. In the last, the box showed
// the left half and now shows the middle of that, from 25 to 75.
test.each<[string, crop: string, from: [number, number], to: [number, number], shown: object]>([
  ['grows whole', '', [200, 100], [400, 200], { x: 0, y: 0, width: 400, height: 200 }],
  ['is cut at the sides', '', [200, 100], [100, 100], { x: -50, y: 0, width: 200, height: 100 }],
  ['is whole again', '0,100,0,25', [100, 100], [200, 100], { x: 0, y: 0, width: 200, height: 100 }],
  ['keeps what shows', '0,100,0,0', [100, 100], [50, 100], { x: -25, y: 0, width: 200, height: 100 }],
])('a photo in a box of another size %s, and is never stretched', (_, crop, from, to, shown) => {
  const [before, after] = [from, to].map(([width, height]) => ({ width, height })) as [Size, Size];
  const now = shownBy(recrop(crop, before, after), after);
  for (const [name, value] of Object.entries(shown)) expect(now[name as 'x']).toBeCloseTo(value);
});

test('the panel gives a picture a look, which shows on the picture itself', async () => {
  const { editor, add } = await canvasAtHand();
  const image = await add<QZ_ImageComp>('QZ_ImageComp', { ...photo, esize: { width: 100, height: 100 }, text: 'A red barn' });
  expect(image.element.querySelector('img')?.alt).toBe('A red barn');
  const panel = new QZ_ImageCompSettings(editor);
  panel.element.style.cssText = 'position: fixed; inset: 0 0 0 auto; z-index: 9; display: block; overflow: auto; width: 260px';
  document.body.append(panel.element);
  panel.show([image]);
  await page.getByRole('button', { name: 'Sepia' }).click();
  await page.getByRole('button', { name: 'Star' }).click();
  expect(parseFx(image.fx)).toEqual({ f: 'sepia', m: 'star' });
  // The panel also has a button called Original size, so the name has to match exactly.
  await page.getByRole('button', { name: 'Original', exact: true }).click();
  await page.getByRole('button', { name: 'Rectangle' }).click();
  expect(image.fx).toBe('');
  await page.getByRole('textbox', { name: 'Description' }).fill('A barn & <hay>');
  // Leaving the field makes it write its text.
  await userEvent.keyboard('{Tab}');
  // The text is kept escaped, and altText gives back what was typed.
  expect([image.text, image.altText]).toEqual(['A barn &amp; &lt;hay&gt;', 'A barn & <hay>']);
  panel.element.remove();
});
