/*
 * Opens a stored maps power-up with two markers and no map service, and checks that its list can
 * still be read beside the notice that the map is unavailable.
 */
import { expect, test } from 'vitest';
import { openPowerUp, storedPowerUp } from '../../../testing/open-power-up.ts';
import type { QZ_Maps_ID } from './markers/QZ_Maps_ID.ts';

const markers = [
  { id: 'lisbon', coordinates: [-9.1333, 38.7167], title: 'Lisbon', emoji: '⭐', description: 'Start 100% here', geoType: 'city' },
  { id: 'porto', coordinates: [-8.611, 41.1496], title: 'Porto' },
];
const openMap = () =>
  openPowerUp<QZ_Maps_ID>(storedPowerUp('QZ_Maps_ID', 'mapsData', JSON.stringify({ title: 'Trip', markers }), { w: 720, h: 420 }));

test('a map without a service keeps its list, and says that it is unavailable', async () => {
  const { inside } = await openMap();
  await expect.element(inside.getByText('Map is unavailable right now.')).toBeVisible();
  // Both must be seen at once: the notice does not replace the list.
  await expect.element(inside.getByText('Start 100% here')).toBeVisible();
});
