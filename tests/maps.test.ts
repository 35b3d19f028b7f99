import { expect, test } from 'vitest';
import { openProject } from './harness/open-project.ts';
import { startApplication } from './harness/start-application.ts';

const markers = [
  { id: 'lisbon', coordinates: [-9.1333, 38.7167], title: 'Lisbon', emoji: '⭐', description: 'Start 100% here', geoType: 'city' },
  { id: 'porto', coordinates: [-8.611, 41.1496], title: 'Porto', geoType: 'city' },
];
const map = `<component type="QZ_Maps_ID" eid="m" cid="m" x="20" y="60" w="620" h="420"><settings><property name="mapsData" type="String">${JSON.stringify({ markers })}</property></settings></component>`;

test('places are added by name, and the map flies to them', { timeout: 120_000 }, async () => {
  const app = await startApplication();
  const { editor } = await openProject(app, [map]);
  await editor.locator('.map-view > canvas').waitFor();
  const list = editor.locator('.map-list');
  await list.getByText('Lisbon').click();
  await editor.locator('.map-live canvas').waitFor();
  await expect.poll(() => editor.getByRole('dialog', { name: 'Lisbon' }).textContent()).toContain('Start 100% here');
  await editor.getByRole('button', { name: 'Add marker' }).first().click();
  await editor.keyboard.type('faro');
  await editor.keyboard.press('Enter');
  await expect.poll(() => list.locator('b').allTextContents()).toEqual(['Lisbon', 'Porto', 'Faro']);
});
