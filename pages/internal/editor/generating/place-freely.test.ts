/*
 * Asks `placeFreely` several times for room on the same page and checks where the shapes end up,
 * first on a page of fixed size, then on one saved with no size, which can grow.
 */
import { expect, test } from 'vitest';
import { areOverlapping } from '#common/utils/geometry.ts';
import { palette } from '../features/palette/feature.ts';
import { openTestEditor } from '../testing/openTestEditor.ts';
import { placeFreely } from './place-freely.ts';

test('screens lie within a page that does not grow, and none on another', async () => {
  const { editor, pageOf } = await openTestEditor({ one: '<component type="Page" w="800" h="600"><settings></settings></component>' });
  Object.assign(editor, { features: [palette] });
  // All three fit only if packed well: 380 + 380 = 760 of 800 across, and 300 + 200 = 500 of 600
  // down.
  const sizes = [
    [380, 300],
    [380, 300],
    [760, 200],
  ] as const;
  const placed = [];
  // Each call is awaited before the next, so that it finds the earlier shapes in place.
  for (const [w, h] of sizes)
    placed.push(...(await placeFreely(editor, pageOf('one'), { c: [{ t: 'QZ_Rectangle2', x: 8, y: 20, w, h }] })));
  for (const [index, each] of placed.entries()) {
    // The smallest distance to the four edges; below 0 the shape would stick out.
    expect(Math.min(each.x, each.y, 800 - each.x - each.width, 600 - each.y - each.height)).toBeGreaterThanOrEqual(0);
    expect(placed.slice(0, index).some((other) => areOverlapping(each, other))).toBe(false);
  }
  expect(placed[0]).toMatchObject({ x: 8, y: 20 });
});

test('on a page that grows, screens stand in one line', async () => {
  const { editor, pageOf } = await openTestEditor({ one: '<component type="Page" w="0" h="0"><settings></settings></component>' });
  Object.assign(editor, { features: [palette] });
  const placed = [];
  for (let times = 0; times < 3; times++)
    placed.push(...(await placeFreely(editor, pageOf('one'), { c: [{ t: 'QZ_Rectangle2', x: 0, y: 0, w: 390, h: 285 }] })));
  expect(new Set(placed.map(({ y }) => y)).size).toBe(1);
  // Each shape starts at least 16 to the right of all earlier ones.
  for (const [index, each] of placed.entries())
    expect(placed.slice(0, index).every((other) => each.x >= other.x + other.width + 16)).toBe(true);
});
