import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { PDFDocument, rgb } from '@cantoo/pdf-lib';
import { nat, sample } from 'fast-check';
import type { Locator, Page } from 'playwright';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { openNewFile } from './harness/open-file.ts';
import { openProject } from './harness/open-project.ts';
import { openStranger } from './harness/open-stranger.ts';
import { shareApplication } from './harness/share-application.ts';
import type { Application } from './harness/start-application.ts';
import { writeModel } from './harness/write-model.ts';

const rate = 25;
const bits = 10;

function film(path: string, source: string): string {
  const quickly = ['-pix_fmt', 'yuv420p', '-c:v', 'libvpx', '-deadline', 'realtime', '-cpu-used', '8', '-b:v', '600k', '-g', '50'];
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', source, ...quickly, path]);
  return path;
}

/** A film of 20 seconds. Each frame has a stripe for every bit of its number, from the left, which is white for a one. */
function numberedFilm(folder: string): string {
  const stripes = `geq=lum='if(mod(floor(N/pow(2,X)),2),235,16)':cb=128:cr=128,scale=320:180:flags=neighbor`;
  return film(join(folder, 'numbered.webm'), `color=c=black:s=${bits}x2:r=${rate}:d=20,format=yuv444p,${stripes}`);
}

/** The number of the frame that is shown. */
async function frameIn(video: Locator): Promise<number> {
  const picture = await sharp(await video.screenshot())
    .resize(bits, 1, { kernel: 'nearest' })
    .greyscale()
    .raw()
    .toBuffer();
  return picture.reduce((number, light, bit) => number + (light > 128 ? 2 ** bit : 0), 0);
}

async function drop(editor: Page, path: string, type: string, clientX = 420, clientY = 200): Promise<void> {
  const dataTransfer = await editor.evaluateHandle(
    ({ name, type, bytes }) => {
      const data = new DataTransfer();
      data.items.add(new File([Uint8Array.fromBase64(bytes)], name, { type }));
      return data;
    },
    { name: path.replace(/.*\//, ''), type, bytes: readFileSync(path).toString('base64') },
  );
  await editor.locator('#qzPageArea').dispatchEvent('drop', { dataTransfer, clientX, clientY });
}

const places: Record<string, (app: Application) => Promise<Page>> = {
  service: async (app) => (await openProject(app, [], 'mindcove')).editor,
  'local file': (app) => openNewFile(app, join(app.profileFolder, 'films.mind'), 'mindcove-editorview'),
};

test.each(Object.keys(places))('a dropped video from the %s plays, and shows the right frame wherever one jumps', async (place) => {
  const app = await shareApplication({ signedIn: place !== 'service' });
  const editor = (await places[place]?.(app)) as Page;
  await drop(editor, numberedFilm(app.profileFolder), 'video/webm');
  await editor.getByRole('button', { name: 'Play', exact: true }).click();
  const video = editor.locator('.player video');
  await expect.poll(() => video.evaluate((element: HTMLVideoElement) => element.currentTime)).toBeGreaterThan(0.2);
  await video.evaluate((element: HTMLVideoElement) => element.pause());
  await editor.addStyleTag({ content: 'media-control-bar { visibility: hidden }' });
  for (const frame of sample(nat(20 * rate - 1), 6)) {
    await video.evaluate(
      async (element: HTMLVideoElement, time) => {
        const seeked = new Promise((resolve) => element.addEventListener('seeked', resolve, { once: true }));
        element.currentTime = time;
        await seeked;
      },
      (frame + 0.5) / rate,
    );
    await expect.poll(() => frameIn(video)).toBe(frame);
  }
});

const colors = { video: [0, 128, 0], model: [255, 0, 0], page: [0, 0, 255] };

/** How many pixels have each of the colours. */
async function countColors(picture: Buffer): Promise<Record<keyof typeof colors, number>> {
  const pixels = await sharp(picture).removeAlpha().raw().toBuffer();
  const counts = { video: 0, model: 0, page: 0 };
  for (let at = 0; at < pixels.length; at += 3)
    for (const name of ['video', 'model', 'page'] as const)
      if (colors[name].every((value, channel) => Math.abs((pixels[at + channel] ?? 0) - value) < 40)) counts[name]++;
  return counts;
}

const someOfEach = { video: expect.closeTo(110_000, -5), model: expect.closeTo(60_000, -5), page: expect.closeTo(126_000, -5) };

test('exports show poster, model and first page, and a visitor sees and plays all of it', async () => {
  const app = await shareApplication();
  const { editor, project, user } = await openProject(app, [], 'mindcove');
  const folder = app.profileFolder;
  const pdf = await PDFDocument.create();
  pdf.addPage([420, 594]).drawRectangle({ width: 420, height: 300, color: rgb(0, 0, 1) });
  writeFileSync(join(folder, 'plan.pdf'), await pdf.save());
  writeFileSync(join(folder, 'square.glb'), writeModel());
  await drop(editor, film(join(folder, 'green.webm'), 'color=c=0x008000:s=640x360:r=25:d=5'), 'video/webm', 60, 100);
  await drop(editor, join(folder, 'square.glb'), '', 60, 400);
  await drop(editor, join(folder, 'plan.pdf'), 'application/pdf', 600, 100);
  await expect.poll(() => editor.locator('.player').count()).toBe(3);
  await editor.evaluate(() => {
    const model = qz_main.editorController?.page?.childComponents.data.find(({ NAME }) => NAME === 'QZ_3DModelViewer_ID');
    Object.assign(model ?? {}, { viewType: 'front', interactionPrompt: false });
  });

  const download = async (entry: string, ending: string) => {
    await editor.getByRole('banner').getByRole('button', { name: 'Export', exact: true }).click();
    await editor.getByRole('menuitem', { name: entry }).click();
    await editor.getByRole('dialog').getByRole('button', { name: 'Export', exact: true }).click();
    await editor.getByRole('button', { name: 'Download' }).click();
    const path = join(folder, 'downloads', `Checkout redesign.${ending}`);
    await expect.poll(() => existsSync(path)).toBe(true);
    await editor.keyboard.press('Escape');
    return path;
  };
  expect(await countColors(readFileSync(await download('Images…', 'png')))).toEqual(someOfEach);
  const printed = execFileSync('pdftoppm', ['-png', '-r', '72', await download('PDF…', 'pdf')], { maxBuffer: 2 ** 28 });
  expect(await countColors(printed)).toEqual(someOfEach);

  // Only now: pictures of what is saved are drawn by themselves, which takes as much as an export.
  await editor.evaluate(() => qz_main.editorController?.saveProject());
  const projects = (await app.service()).manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  await projects.updateProjectPublic(user, { id: project.id, share: true }, null);
  const visitor = await openStranger();
  await visitor.setViewportSize({ width: 1400, height: 1000 });
  await visitor.goto(`${await app.serviceUrl()}view/${project.id}`);
  await expect.poll(async () => countColors(await visitor.screenshot())).toEqual(someOfEach);
  await visitor.getByRole('button', { name: 'Play', exact: true }).click();
  const video = visitor.locator('.player video');
  await expect.poll(() => video.evaluate((element: HTMLVideoElement) => element.currentTime)).toBeGreaterThan(0.2);
});
