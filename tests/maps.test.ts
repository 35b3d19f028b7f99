/*
 * Checks map components in the editor: one test adds a marker by typing the name of a place, the
 * other exports pages and looks for the colour of a region or a circle in the pixels. Each map is
 * a piece of component XML whose settings hold its data as JSON, handed to openProject. The second
 * test runs once for each row of a table, which gives the component, its data and the colour to
 * expect.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { openProject } from './harness/open-project.ts';
import { shareApplication } from './harness/share-application.ts';
import { typeInField } from './harness/type-in-field.ts';

/**
 * Longitude comes first in the coordinates. The percent sign in the description has to reach the
 * dialog unchanged.
 */
const markers = [
  { id: 'lisbon', coordinates: [-9.1333, 38.7167], title: 'Lisbon', emoji: '⭐', description: 'Start 100% here', geoType: 'city' },
  { id: 'porto', coordinates: [-8.611, 41.1496], title: 'Porto', geoType: 'city' },
];
/**
 * The JSON stands in the XML unescaped, so the markers must not contain < or &.
 */
const map = `<component type="QZ_Maps_ID" eid="m" cid="m" x="20" y="60" w="620" h="420"><settings><property name="mapsData" type="String">${JSON.stringify({ markers })}</property></settings></component>`;

test('places are added by name, and the map flies to them', async () => {
  const app = await shareApplication();
  const { editor } = await openProject(app, [map]);
  await editor.locator('.map-view > canvas').waitFor();
  const list = editor.locator('.map-list');
  await list.getByText('Lisbon').click();
  await editor.locator('.map-live canvas').waitFor();
  await expect.poll(() => editor.getByRole('dialog', { name: 'Lisbon' }).textContent()).toContain('Start 100% here');
  await editor.getByRole('button', { name: 'Add marker' }).first().click();
  await typeInField(editor, 'faro');
  await editor.keyboard.press('Enter');
  // Typed as faro, listed as Faro: the name comes from the place that was found, not from the
  // field.
  await expect.poll(() => list.locator('b').allTextContents()).toEqual(['Lisbon', 'Porto', 'Faro']);
});

/**
 * The colour #16a34a is 22, 163, 74. At 16 % on white its red becomes 255 × 0.84 + 22 × 0.16,
 * about 218, the first number of the second row.
 */
const drawn = [
  // The colour lies on the white land at 72 %, and at 16 %.
  ['regions', 'QZ_MapRegions_ID', 'regionsData', { regions: [{ name: 'Brazil', color: '#16a34a' }] }, [88, 186, 126]],
  [
    'plan',
    'QZ_StrategyMap_ID',
    'strategyData',
    { shapes: [{ type: 'circle', coordinates: [20, 0], radiusKm: 500, color: '#16a34a' }] },
    [218, 240, 226],
  ],
] as const;

test.each(drawn)('an exported page shows the %s of its map', async (_, type, property, document, color) => {
  const app = await shareApplication();
  const data = `<settings><property name="${property}" type="String">${JSON.stringify(document)}</property></settings>`;
  const { editor } = await openProject(app, [
    `<component type="${type}" eid="m" cid="m" x="20" y="60" w="620" h="420">${data}</component>`,
  ]);
  const inDialog = (name: string) => editor.getByRole('dialog').getByRole('button', { name, exact: true }).first().click();
  // Where the first matching pixel lies in each export; the two must be equal.
  const places: number[] = [];
  // One window draws both, and keeps what has drawn the map.
  for (const name of ['Checkout redesign-First.png', 'Checkout redesign-First (1).png']) {
    await editor.getByRole('banner').getByRole('button', { name: 'Export', exact: true }).click();
    await editor.getByRole('menuitem', { name: 'Images…' }).click();
    for (const button of ['Export', 'Download']) await inDialog(button);
    const file = join(app.profileFolder, 'downloads', name);
    await expect.poll(() => existsSync(file)).toBe(true);
    await inDialog('Close');
    await editor.getByRole('dialog').waitFor({ state: 'detached' });
    // Without alpha each pixel takes three bytes, hence the steps of three below.
    const pixels = await sharp(file).removeAlpha().raw().toBuffer();
    const found: number[] = [];
    for (let at = 0; at < pixels.length; at += 3)
      if (color.every((value, channel) => Math.abs((pixels[at + channel] ?? 0) - value) < 8)) found.push(at);
    // A few pixels of a similar colour are not enough; the shape has to fill an area.
    expect(found.length).toBeGreaterThan(5000);
    places.push(found[0] ?? -1);
  }
  expect(places[1]).toBe(places[0]);
});
