import '#styles/index.css';
import pixelmatch from 'pixelmatch';
import { beforeAll, expect, test, vi } from 'vitest';
import { commands, page } from 'vitest/browser';
import { stampFolder } from '#contract/powerups/floor-plan/library.ts';
import { U } from '#contract/powerups/floor-plan.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { openPlan } from '#editor/testing/open-plan.ts';
import { readStampFile, stampCatalogue } from '#service/managers/stamps/library.ts';
import { FLOOR_PLAN_THEMES } from '../drawing/look.ts';
import { snapshotScale } from '../rendering.ts';
import { QZ_FloorPlanExportController } from './ExportDialog.ts';
import { makeOutput, planFileBase, planJSON } from './formats.ts';

declare module 'vitest/browser' {
  interface BrowserCommands {
    filter(program: string, options: string[], file: string): Promise<string>;
  }
}

/** The library of the service, without one. */
beforeAll(() => {
  const { fetch } = globalThis;
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (address, options) => {
    const path = String(address instanceof Request ? address.url : address).split(`/${stampFolder}/`)[1];
    return path ? new Response(readStampFile(path) ?? null, { status: readStampFile(path) ? 200 : 404 }) : fetch(address, options);
  });
});

async function pixelsOf(source: string): Promise<ImageData> {
  const picture = Object.assign(new Image(), { src: source });
  await picture.decode();
  const { naturalWidth: width, naturalHeight: height } = picture;
  const pen = new OffscreenCanvas(width, height).getContext('2d') as OffscreenCanvasRenderingContext2D;
  pen.drawImage(picture, 0, 0);
  return pen.getImageData(0, 0, width, height);
}

const base64 = (text: string) => new TextEncoder().encode(text).toBase64();

test.each(stampCatalogue.templates?.map(({ id }) => id) ?? [])(
  'another program draws the exported %s as the board shows it',
  async (id) => {
    const { powerUp, plan } = await openPlan({ rooms: [] });
    const { x, y } = powerUp;
    await powerUp.applyTemplate(id);
    expect([powerUp.planType, plan().rooms.length > 0, powerUp.x, powerUp.y]).toEqual([id, true, x, y]);
    for (const floorTheme of Object.keys(FLOOR_PLAN_THEMES)) {
      Object.assign(powerUp, { floorTheme });
      const { content } = await makeOutput(powerUp, plan(), 'SVG');
      powerUp.drawPlan(plan());
      const shown = powerUp.canvas.svg.cloneNode(true) as SVGSVGElement;
      const { w, h } = powerUp.frame;
      for (const [name, value] of Object.entries({ width: w * U, height: h * U, 'font-family': 'sans-serif' }))
        shown.setAttribute(name, String(value));
      const exported = content.replace(/font-family="[^"]*"/, 'font-family="sans-serif"');
      const [ours, theirs] = await Promise.all([
        pixelsOf(`data:image/svg+xml;base64,${base64(new XMLSerializer().serializeToString(shown))}`),
        commands.filter('rsvg-convert', [], base64(exported)).then((png) => pixelsOf(`data:image/png;base64,${png}`)),
      ]);
      const { width, height } = theirs;
      const different = pixelmatch(ours.data, theirs.data, undefined, width, height, { threshold: 0.2 });
      expect((different / (width * height)) * 100, floorTheme).toBeLessThan(1);
    }
  },
);

test('a plan comes back from its file, in one step, and a template that comes late leaves what was drawn', async () => {
  const { powerUp, plan } = await openPlan();
  const before = planJSON(plan(), 'Home');
  await powerUp.applyTemplate('studio');
  expect(planJSON(plan(), 'Home')).toBe(before);
  powerUp.applyImport('{"rooms": []}');
  powerUp.applyImport('no plan');
  expect(planJSON(plan(), 'Home')).toBe(before);
  powerUp.applyImport(JSON.stringify({ ...JSON.parse(before), rooms: [{ id: 'a', label: 'All' }], floorTheme: 'marker' }));
  expect([powerUp.text, powerUp.floorTheme, plan().rooms.length, plan().items.length]).toEqual(['Home', 'marker', 1, 1]);
  QZ_ChangeManager.execUndo();
  expect([powerUp.floorTheme, planJSON(plan(), 'Home')]).toEqual(['soft', before]);
});

test('a double click on a template puts it once, and blames nobody', async () => {
  const { powerUp, plan } = await openPlan({ rooms: [] });
  document.querySelector('.qz-notice')?.remove();
  await Promise.all([powerUp.applyTemplate('office'), powerUp.applyTemplate('office')]);
  expect([plan().rooms.length > 0, document.querySelector('.qz-notice')?.textContent]).toEqual([true, undefined]);
});

test('"Copied" shows only when the text was copied', async () => {
  const { powerUp } = await openPlan();
  const dialog = new QZ_FloorPlanExportController(powerUp, false);
  void dialog.open();
  expect(page.getByRole('button', { name: /^AI render/ }).elements()).toEqual([]);
  await page.getByRole('button', { name: /^JSON/ }).click();
  await expect.element(page.getByText('2 rooms, 1 item · 1 KB')).toBeVisible();
  const writing = vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValue(new Error('no'));
  const old = vi.spyOn(document, 'execCommand').mockReturnValue(false);
  await page.getByRole('button', { name: 'Copy', exact: true }).click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('The text could not be copied');
  old.mockReturnValue(true);
  await page.getByRole('button', { name: 'Copy', exact: true }).click();
  await expect.element(page.getByRole('button', { name: 'Copied' })).toBeVisible();
  for (const each of [writing, old]) each.mockRestore();
});

test.each([
  ['My Flat #2!', 'my-flat-2'],
  ['!?', 'floor-plan'],
  ['', 'floor-plan'],
])('the file of "%s" is called %s', (title, name) => expect(planFileBase(title)).toBe(name));

test('a small plan is enlarged for the AI, and a large one keeps half its size', () =>
  expect([snapshotScale(400, 300), snapshotScale(6400, 100)]).toEqual([2.5, 0.5]));
