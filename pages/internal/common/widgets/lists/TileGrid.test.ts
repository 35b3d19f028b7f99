/*
 * Clicks tiles in a real browser page and records what the grid hands to `take`.
 */
import { expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { TileGrid } from './TileGrid.ts';

test('a double click takes a tile once, and two clicks take it twice', async () => {
  const taken: string[] = [];
  const grid = new TileGrid<string>({ label: 'Fruit', name: (item) => item, face: (item) => item, take: (item) => taken.push(item) });
  grid.element.style.height = '200px';
  // Outside the document the grid has no width, and `show` would lay out no rows.
  document.body.append(grid.element);
  onTestFinished(() => grid.element.remove());
  grid.show([{ items: ['Apple', 'Pear'], size: [80, 40] }]);
  // The second click arrives with a `detail` of 2, which tiles ignore.
  await page.getByRole('button', { name: 'Apple' }).dblClick();
  expect(taken).toEqual(['Apple']);
  await page.getByRole('button', { name: 'Pear' }).click();
  await page.getByRole('button', { name: 'Pear' }).click();
  expect(taken).toEqual(['Apple', 'Pear', 'Pear']);
});
