/*
 * Checks in a browser that a kind picked from a launcher menu becomes the mode of the canvas, and
 * that the next drag then draws exactly one component where it is expected.
 */
import { expect, test } from 'vitest';
import { page as screen } from 'vitest/browser';
import '#styles/index.css';
import { canvasAtHand } from '../../testing/canvas-at-hand.ts';
import { palette } from '../palette/feature.ts';
import { launcher } from './feature.ts';

// Both cases get the same drag. The arrow keeps its two ends, while the chart keeps only the point
// where the drag began.
test.each([
  { menu: 'Lines and arrows', kind: 'Arrow Pointer', place: { startX: 100, startY: 120, endX: 300, endY: 200 } },
  { menu: 'Tables and charts', kind: 'Pie Chart', place: { x: 100, y: 120 } },
])('$kind is picked from “$menu” and drawn from one point to another', async ({ menu, kind, place }) => {
  const { editor, page, drag } = await canvasAtHand(palette, launcher);
  qz_main.showLauncher = true;
  editor.redraw();
  await screen.getByRole('toolbar', { name: 'Quick launcher' }).getByRole('button', { name: menu }).click();
  await screen.getByRole('dialog', { name: menu }).getByRole('button', { name: kind, exact: true }).click();
  await expect.poll(() => editor.compMode).toBeTruthy();
  await drag({ x: 100, y: 120 }, { x: 200, y: 160 }, { x: 300, y: 200 });
  expect(page.childComponents.data.map(({ ecoordinates }) => ecoordinates)).toEqual([place]);
});
