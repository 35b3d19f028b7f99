/*
 * One design with a text, a picture that has only a prompt and a picture at an unreachable address
 * is taken through export, rendering and background removal. Ada works in one window, and Grace's
 * window shows what reaches her through sharing. The steps build on each other: the prompt is
 * painted first so that the PNG misses just one picture, and the counts of components on the board
 * go up from step to step. Pixels, file sizes and the output of pdfinfo are read from the files on
 * disk.
 */
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import type { DesignDocument, ElementOf } from '#contract/powerups/design.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import type { QZ_Design_ID } from '#editor/powerups/design/QZ_Design_ID.ts';
import { glimpse } from './harness/glimpse.ts';
import { openTogether } from './harness/open-together.ts';
import { startPainter } from './harness/start-painter.ts';

const els = [
  { id: 'title', type: 'text', text: 'Kites', font: 'Caveat', size: 200, x: 100, y: 60, w: 800, color: '#b91c1c' },
  { id: 'one', type: 'image', prompt: 'A kite', x: 100, y: 400, w: 300, h: 200 },
  { id: 'two', type: 'image', src: 'https://gone.example/picture.png', x: 600, y: 400, w: 300, h: 200 },
];
const designData = encodeDocument({ pages: [{ id: 'page', w: 1000, h: 800, bg: '#fef3c7', els }] });
/**
 * The text property gives the downloads their name. The colon in it becomes a hyphen in the file
 * name, so the files below are called "Fly- high".
 */
const design = `<component type="QZ_Design_ID" eid="d" cid="d" x="40" y="40" w="500" h="428"><settings>
  <property name="designData" type="String">${designData}</property><property name="text" type="String">Fly: high</property></settings></component>`;

const elementsOf = (window: Page) =>
  window.evaluate(() => {
    // The function runs inside the window and can use nothing from this module, so it looks the
    // design up by its cid. While the design is not there it gives undefined, and indexing that
    // throws, which a poll takes as a reason to ask again.
    const design = qz_main.editorController?.page?.getComponentByCID('d') as { readonly document?: DesignDocument } | null | undefined;
    return design?.document?.pages[0]?.els as [ElementOf<'text'>, ElementOf<'image'>, ElementOf<'image'>];
  });

/** A pixel of a picture. */
async function pixel(file: string, left: number, top: number): Promise<number[]> {
  // With ensureAlpha a pixel has four numbers, red, green, blue and opacity, also when the file
  // has no alpha channel.
  return [...(await sharp(file).ensureAlpha().extract({ left, top, width: 1, height: 1 }).raw().toBuffer())];
}

test('a design leaves as a file with its letters and pictures, and gets pictures while people go on working', async () => {
  const { app, ada, grace } = await openTogether('Reviewer', [design], { QZ_AI: 'off', QZ_AI_PICTURES: await startPainter() });
  // Without exact, Playwright would match parts of names too, so "Images" or "Download" could find
  // other buttons.
  const inWindow = (window: Page, name: string) => window.getByRole('button', { name, exact: true });
  const download = (name: string) => join(app.profileFolder, 'downloads', name);
  const select = () => ada.evaluate(() => qz_main.editorController?.selectItems([qz_main.editorController.getComponentById('d') as never]));

  await inWindow(ada, 'Images').click();
  await select();
  const panel = ada.getByRole('complementary', { name: 'Properties' });
  await panel.getByRole('button', { name: 'Fill the pictures' }).click();
  // Index 1 is the picture with the prompt. Its src and natural size must arrive at Grace's
  // window, although Ada pressed the button.
  await expect.poll(async () => (await elementsOf(grace))[1]).toMatchObject({ src: expect.stringContaining('/images/'), nw: 300, nh: 200 });

  await panel.getByRole('button', { name: 'Export selected' }).click();
  const dialog = ada.getByRole('dialog', { name: 'Download design' });
  await dialog.getByRole('button', { name: '2×' }).click();
  await dialog.getByRole('switch').check();
  await dialog.getByText('2000 × 1600 px').waitFor();
  await inWindow(ada, 'Download').click();
  await dialog.getByText('One picture could not be loaded and is missing.').waitFor();
  // The file may be absent or half written at first. The failed read then becomes undefined, which
  // does not match, and the poll tries again.
  const png = download('Fly- high.png');
  await expect
    .poll(() =>
      sharp(png)
        .metadata()
        .catch(() => undefined),
    )
    .toMatchObject({ width: 2000, height: 1600 });
  // The page has a background colour, so an opacity of 0 near the corner shows that the switch
  // left it out.
  expect(await pixel(png, 5, 5)).toEqual([0, 0, 0, 0]);
  // At double size this is the point 250, 500 of the page, which lies in the first picture (100 to
  // 400 by 400 to 600). So the painted picture is in the file.
  expect(await pixel(png, 500, 1000)).toEqual([0x2f, 0x6b, 0x4f, 255]);

  await dialog.getByRole('button', { name: 'PDF' }).click();
  await inWindow(ada, 'Download').click();
  const pdf = download('Fly- high.pdf');
  // A pixel is three quarters of a point: 1000 by 800 pixels give 750 by 600 points.
  await expect
    .poll(() => String(execFileSync('pdfinfo', [pdf], { stdio: ['ignore', 'pipe', 'ignore'] })))
    .toMatch(/Page size: +750 x 600 pts/);
  await glimpse(ada, 'Placed on the board', () => inWindow(ada, 'Put on the board').click());
  // The design itself and the picture placed from it make two. The rendered picture below makes
  // three.
  await expect.poll(() => grace.evaluate(() => qz_main.editorController?.page?.childComponents.data.length)).toBe(2);
  await inWindow(ada, 'Close').click();
  expect(readFileSync(pdf).length).toBeGreaterThan(5000);

  await select();
  await panel.getByRole('button', { name: 'Render as a picture' }).click();
  const rendering = ada.getByRole('dialog', { name: 'Render as a picture' });
  await rendering.getByRole('button', { name: 'Render', exact: true }).click();
  await rendering.getByText('300 × 200 px').waitFor();
  await rendering.getByRole('button', { name: 'Put beside it' }).click();
  await expect.poll(() => grace.evaluate(() => qz_main.editorController?.page?.childComponents.data.length)).toBe(3);

  await select();
  await inWindow(ada, 'Work inside').first().click();
  await ada.locator('#d .stage-tools').waitFor({ state: 'attached' });
  await ada.evaluate(() => {
    const design = qz_main.editorController?.page?.getComponentByCID('d') as Pick<QZ_Design_ID, 'stage'> | null | undefined;
    // Removing the background works on what is selected inside the design, so the painted picture
    // is chosen there by its id.
    design?.stage?.selection.select(['one']);
    design?.stage?.showProperties();
  });
  // The address is remembered from Ada's window and compared with Grace's, so the change has to
  // travel to count.
  const before = (await elementsOf(ada))[1].src;
  await inWindow(ada, 'Remove the background').click();
  await expect.poll(async () => (await elementsOf(grace))[1].src).not.toBe(before);
  await expect.poll(async () => (await elementsOf(grace))[1]).toMatchObject({ nw: 300, nh: 200 });
  for (const name of ['A kite.png', 'A kite without background.png']) await inWindow(ada, name).waitFor();
});
