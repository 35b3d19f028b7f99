/*
 * Follows a design page on its way to a file: the cleaned name, the pixel size, the SVG and its
 * raster, then the export dialog with its PDFs, and at last the step that puts a file on the
 * board. It needs a real browser, because pixels are read back from canvases and fonts are really
 * painted. Dialog and board get mocks in place of the library, so the tests see which files would
 * arrive there.
 */
import { PDFDocument } from '@cantoo/pdf-lib';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { cleanPage, designForm } from '#contract/powerups/design.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import type { QZ_Design_ID } from '../QZ_Design_ID.ts';
import { DesignExportDialog } from './DesignExportDialog.ts';
import { fileName, makeSvg, raster, scaledPageSize } from './file-maker.ts';
import { previewHeight, scaleInto } from './PreviewDialog.ts';

// A run of forbidden characters becomes a single dash: the backslash and slash after b give one,
// and so do the closing quote and question mark after x.
test.each([
  ['a:b\\/c', 'a-b-c'],
  ['Plan <1> "x"?', 'Plan -1- -x-'],
  ['x'.repeat(200), 'x'.repeat(120)],
])('the name "%s" becomes "%s"', (name, cleaned) => {
  expect(fileName(name)).toBe(cleaned);
});

test('a preview is as high as the window lets it be, and shrinks to fit, but never grows', () => {
  // Of the height, 160 pixels are taken off: 500 leaves 340, which is raised to 400, 700 leaves
  // 540, and 1000 leaves 840, which is lowered to 660.
  expect([500, 700, 1000].map(previewHeight)).toEqual([400, 540, 660]);
  const space = { width: 500, height: 500 };
  // The tighter side decides: 500 / 1000 is 0.5 and 500 / 800 is 0.625, so 0.5 wins. The small one
  // could grow fivefold but stops at 1.
  expect([scaleInto({ width: 1000, height: 800 }, space), scaleInto({ width: 100, height: 80 }, space)]).toEqual([0.5, 1]);
  expect(scaleInto({ width: 0, height: 0 }, space)).toBeUndefined();
});

test('a file is no larger than a canvas can be', () => {
  // Three times this page would be 30,000 by 15,000, or 450 million pixels. The sides are rounded
  // to whole pixels afterwards, so the proportion is only compared closely.
  const { w, h } = scaledPageSize({ w: 10_000, h: 5000 }, 3);
  expect([w * h <= 100_100_000, w / h]).toEqual([true, expect.closeTo(2, 3)]);
});

test.each([
  ['image/png', 0],
  ['image/jpeg', 255],
] as const)('without the ground of its page an %s has the value %i there', async (type, value) => {
  // Red covers the right half only, so the pixel at 10, 10 shows the ground and the one at 75, 50
  // the shape.
  const shape = { type: 'shape', fill: '#ff0000', x: 50, y: 0, w: 50, h: 100 };
  const { svg } = await makeSvg(cleanPage({ w: 100, h: 100, bg: '#00ff00', els: [shape] }), { transparent: true });
  const picture = await createImageBitmap(await raster(svg, 100, 100, type));
  const pen = new OffscreenCanvas(100, 100).getContext('2d');
  pen?.drawImage(picture, 0, 0);
  // An empty PNG pixel reads as zeros, while a JPEG has no transparency and is filled with white
  // first. Green left in either would fail here.
  expect([...(pen?.getImageData(10, 10, 1, 1).data ?? [])].slice(0, 3)).toEqual([value, value, value]);
  // JPEG loses a little, so red need not be exactly 255.
  expect(pen?.getImageData(75, 50, 1, 1).data[0]).toBeGreaterThan(250);
});

test.each(['Caveat', 'Anton', 'Roboto'])('the first picture has its words in %s', async (font) => {
  const sheet = cleanPage({ w: 600, h: 200, els: [{ type: 'text', text: 'Kites', font, size: 100, w: 600 }] });
  const { svg } = await makeSvg(sheet);
  const draw = async () => new Uint8Array(await (await raster(svg, 600, 200, 'image/png')).arrayBuffer());
  // Drawn one after the other: had the first come before its font was ready, it would differ from
  // the second.
  const [first, second] = [await draw(), await draw()];
  const plain = await makeSvg({ ...sheet, els: [] });
  // Two pictures that both lack their letters would be equal too, so the first must also be
  // clearly larger than an empty page.
  expect(first.length).toBeGreaterThan((await raster(plain.svg, 600, 200, 'image/png')).size + 500);
  expect(first).toEqual(second);
});

test('what cannot be drawn says so', async () => {
  await expect(raster('<svg', 10, 10, 'image/png')).rejects.toThrow('draw');
});

test('a design of several pages leaves page by page, as a picture of each or as one PDF, and only what is on the board is said to be there', async () => {
  const pages = ['#ff0000', '#00ff00'].map((bg) => ({ page: cleanPage({ w: 100, h: 100, bg }), paper: { width: 100, height: 100 } }));
  // The call under way is already counted, so the first file is refused and later ones are
  // accepted.
  const place = vi.fn(async (_file: File) => place.mock.calls.length > 1);
  const closed = new DesignExportDialog({ title: 'Fair', pages, shown: 0, place }).open();
  const press = (name: string) => page.getByRole('dialog').getByRole('button', { name, exact: true }).click();
  await press('Next page');
  await press('Put on the board');
  // The missing message below proves something only once the work is over.
  await expect.poll(() => page.getByRole('dialog').getByText('Making the file').query()).toBeNull();
  expect(page.getByText('Placed on the board').query()).toBeNull();
  await page.getByRole('dialog').getByText('PDF', { exact: true }).click();
  await press('Put on the board');
  await expect.element(page.getByText('Placed on the board')).toBeVisible();
  await page.getByRole('switch', { name: 'All pages' }).click();
  await press('Put on the board');
  await expect.poll(() => place.mock.calls.length).toBe(3);
  const [[picture], ...documents] = place.mock.calls as [[File], [File], [File]];
  expect([picture.name, ...documents.map(([{ name }]) => name)]).toEqual(['Fair 2.png', 'Fair.pdf', 'Fair.pdf']);
  await page.getByRole('dialog').getByText('JPG', { exact: true }).click();
  await press('Put on the board');
  // "All pages" is still on, so pictures come as one file for each page, after the three earlier
  // calls.
  await expect
    .poll(() => place.mock.calls.slice(3).map(([{ name, type }]) => `${name} ${type}`))
    .toEqual(['Fair 1.jpg image/jpeg', 'Fair 2.jpg image/jpeg']);
  await expect.element(page.getByText('Placed on the board')).toBeVisible();
  const counts = documents.map(async ([pdf]) => (await PDFDocument.load(await pdf.arrayBuffer())).getPageCount());
  expect(await Promise.all(counts)).toEqual([1, 2]);
  // Closing the dialog settles the promise of open(), which is awaited so that nothing stays open
  // after the test.
  document.querySelector('dialog')?.close();
  await closed;
});

test('only files that a board can show are put beside a design, and only by who may add some', async () => {
  const data = designForm.write({ pages: [{ els: [] }] } as never);
  const { editor, powerUp } = await openPowerUp<QZ_Design_ID>(storedPowerUp('QZ_Design_ID', 'designData', data));
  const placeFileBeside = vi.fn();
  editor.use = vi.fn(async () => ({ placeFileBeside })) as never;
  const file = (type: string) => ({ blob: new Blob(['x'], { type }), name: 'a:b/c.pdf' });
  await powerUp.placeExportFile(file('text/html'));
  await powerUp.placeExportFile({ blob: 'x' as never });
  // A PDF is a type that the board takes, so here only the missing right can hold it back.
  Object.assign(editor.projectObj ?? {}, { permissionType: 'Editor', sharePerm: { canUploadImage: false } });
  await powerUp.placeExportFile(file('application/pdf'));
  expect(placeFileBeside).not.toHaveBeenCalled();
  Object.assign(editor.projectObj ?? {}, { sharePerm: { canUploadImage: true } });
  await powerUp.placeExportFile(file('application/pdf'));
  expect(placeFileBeside.mock.calls[0]?.[0]).toMatchObject({ name: 'a-b-c.pdf', type: 'application/pdf' });
});
