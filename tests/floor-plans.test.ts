/*
 * Works on floor plans with real mouse and key input, first with two people on one board, then in
 * a local file. Positions are given in grid units and turned into window pixels just before each
 * move, so the tests do not depend on where the plan lies on screen. `press` leaves the mouse
 * button down, which lets the gestures of two people overlap; the caller must release it. Text
 * snapshots of names and walls are then compared between the pages and over time.
 */
import { join } from 'node:path';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { encodeDocument } from '#contract/powerups/document.ts';
import { U } from '#contract/powerups/floor-plan.ts';
import { openNewFile } from './harness/open-file.ts';
import { openTogether } from './harness/open-together.ts';
import { startApplication } from './harness/start-application.ts';

/**
 * The bedroom spans x 6 to 13 and the bath 13 to 17, so they share the wall at 13 and each has a
 * free outer side to extend.
 */
const rooms = [
  { id: 'bed', label: 'Bedroom', type: 'bedroom', x: 6, y: 4, w: 7, h: 6 },
  { id: 'bath', label: 'Bath', type: 'bathroom', x: 13, y: 4, w: 4, h: 6 },
];
const plan = `<component type="QZ_FloorPlan_ID" eid="p" cid="p" x="120" y="60" w="480" h="388"><settings>
  <property name="floorPlanData" type="String">${encodeDocument({ rooms })}</property></settings></component>`;

/** The place in the window of a grid unit of the plan. */
const placeIn = (page: Page, x: number, y: number): Promise<[number, number]> =>
  page.locator('svg.plan').evaluate(
    (svg: SVGSVGElement, at) => {
      // Without a screen matrix the point passes through unchanged.
      const place = new DOMPoint(at.x, at.y).matrixTransform(svg.getScreenCTM() ?? undefined);
      return [place.x, place.y];
    },
    { x: x * U, y: y * U },
  );

async function press(page: Page, from: readonly [number, number], to = from): Promise<void> {
  await page.mouse.move(...(await placeIn(page, ...from)));
  await page.mouse.down();
  // The default makes `to` the very same array as `from`, so a call without a target presses and
  // stays put. The steps in between give the page a drag rather than one jump.
  if (to !== from) await page.mouse.move(...(await placeIn(page, ...to)), { steps: 5 });
}

/** The names of the rooms, and where their walls lie on the board. */
const drawn = (page: Page) =>
  page.locator('svg.plan').evaluate((svg: SVGSVGElement) => {
    // Measuring from the board's corner keeps the numbers comparable between windows that are
    // scrolled differently.
    const corner = document.querySelector('#qzPageArea')?.getBoundingClientRect();
    const walls = [...svg.querySelectorAll(':scope > g:first-of-type > rect')].map((room) => {
      const { x, y, width } = room.getBoundingClientRect();
      return [x - (corner?.x ?? 0), y - (corner?.y ?? 0), width].map(Math.round).join(' ');
    });
    // Removing white space turns "Room 3" into "Room3" and keeps ", " out of the names, so
    // splitting there yields the names at 0, the bedroom at 1 and the bath at 2.
    return [svg.textContent?.replaceAll(/\s+/g, ''), ...walls].join(', ');
  });

test('two people extend a plan at two sides at once: no room moves that nobody moved, and each undoes their own', async () => {
  const { ada, grace } = await openTogether('Editor', [plan]);
  for (const page of [ada, grace]) {
    await page.mouse.dblclick(...(await placeIn(page, 9, 9)));
    await page.getByRole('toolbar', { name: 'Floor plan tools' }).waitFor();
  }
  const before = await drawn(ada);
  // Ada pulls the bath to the right, and holds it while Grace draws a balcony on the left.
  await press(ada, [15, 9], [21, 9]);
  await grace.keyboard.press('r');
  // Starts just inside the bedroom's lower left corner and ends at x 1, five units beyond the
  // plan's old left edge at 6.
  await press(grace, [6.2, 9.8], [1, 4]);
  await grace.mouse.up();
  await expect.poll(() => drawn(ada)).toContain('Room3');
  await ada.mouse.up();
  await expect.poll(async () => (await drawn(ada)) === (await drawn(grace))).toBe(true);
  const both = await drawn(ada);
  // The bedroom stands where it stood.
  expect(both.split(', ')[1]).toBe(before.split(', ')[1]);

  await ada.keyboard.press('Control+z');
  // Ada's undo must bring back the bath's old walls and still leave Grace's room alone.
  await expect.poll(() => drawn(grace)).toContain(before.split(', ')[2]);
  await expect.poll(() => drawn(grace)).toContain('Room3');
  await grace.keyboard.press('Control+z');
  await expect.poll(() => drawn(ada)).toBe(before);
});

test('in a local file a plan is drawn, gets a door from the library, and has both after it was opened again', async () => {
  const app = await startApplication({ signedIn: true });
  const path = join(app.profileFolder, 'flat.wire');
  const editor = await openNewFile(app, path);
  await editor.evaluate(() => qz_main.editorController?.createComponent('QZ_FloorPlan_ID', 40, 20));
  await editor.getByRole('button', { name: 'Draw rooms' }).click();
  await editor.getByText('Drag on the grid to draw your first room').waitFor();
  await press(editor, [2, 2], [10, 8]);
  await editor.mouse.up();
  await editor.keyboard.press('f');
  await editor.getByRole('searchbox', { name: 'Search furniture' }).fill('patio');
  await editor.getByRole('button', { name: 'Sliding door' }).hover();
  await editor.mouse.down();
  // The room reaches from 2, 2 to 10, 8, so 6, 8 is the middle of its lower wall, where a door can
  // go.
  const [x, y] = await placeIn(editor, 6, 8);
  await editor.mouse.move(x, y, { steps: 5 });
  await editor.mouse.up();
  await editor.getByRole('button', { name: 'Swing to other side' }).waitFor();
  await editor.evaluate(() => qz_main.editorController?.saveProject());
  const artwork = editor.locator('svg.plan svg');
  await expect.poll(() => artwork.count()).toBe(1);
  await app.restart({ files: [path] });
  const again = await app.page('editor');
  await expect.poll(() => again.locator('svg.plan svg').count()).toBe(1);
  await expect.poll(() => again.locator('svg.plan').textContent()).toContain('Room 1');
});
