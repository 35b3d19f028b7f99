/*
 * Checks how lines are straightened, locked, picked and drawn anew. The geometry is tried on
 * arrows made directly, while picking needs the canvas of `canvasAtHand`. The lines get their
 * points from `between`, in the order start x, start y, end x, end y.
 */
import { expect, test } from 'vitest';
import '#styles/index.css';
import { canvasAtHand } from '../../testing/canvas-at-hand.ts';
import { QZ_Arrow2 } from './QZ_Arrow2.ts';

const between = ([startX = 0, startY = 0, endX = 0, endY = 0]: number[]) => ({ ecoordinates: { startX, startY, endX, endY } });

// The slanted rows are all 50 long. In the second the end goes to x 10 - 0.0001 = 9.9999; the
// third is upright already and must not gain the lean.
test.each([
  ['vertical', 0, [10, 50, 40, 10], [40, 60, 40, 10]],
  ['vertical', 0.0001, [10, 10, 40, 50], [10, 10, 9.9999, 60]],
  ['vertical', 0.0001, [10, 10, 10, 50], [10, 10, 10, 50]],
  ['horizontal', 0, [10, 50, 40, 10], [10, 50, 60, 50]],
  ['horizontal', 0, [40, 50, 10, 10], [60, 10, 10, 10]],
] as const)('made %s with a lean of %d, %j becomes %j', (way, lean, before, after) => {
  const arrow = Object.assign(new QZ_Arrow2(), between([...before]));
  arrow.straighten(way, lean);
  expect(arrow.ecoordinates).toEqual(between([...after]).ecoordinates);
});

test('a locked line stays as it is', () => {
  const arrow = Object.assign(new QZ_Arrow2(), between([10, 50, 40, 10]), { transformLock: true });
  arrow.straighten('vertical');
  expect(arrow.ecoordinates).toEqual(between([10, 50, 40, 10]).ecoordinates);
});

test('a line is taken by its stroke, and what lies beneath its box stays within reach', async () => {
  const { add, drag, editor } = await canvasAtHand();
  const rectangle = await add('QZ_Rectangle2', { x: 100, y: 100, width: 300, height: 300 });
  const line = await add('QZ_Line2', between([120, 120, 380, 380]));
  // The diagonal runs through points with equal x and y, so this one is about 2.8 px beside it and
  // must still take the line.
  await drag({ x: 253, y: 249 });
  expect(editor.selectedItems[0] === line).toBe(true);
  // This point is inside the line's box but far from its stroke, so the drag has to take the
  // rectangle and leave the line at x 120.
  await drag({ x: 350, y: 150 }, { x: 380, y: 150 });
  expect([editor.selectedItems[0] === rectangle, line.x]).toEqual([true, 120]);
});

test('an arrow that is turned round within the same box is drawn anew', () => {
  const arrow = Object.assign(new QZ_Arrow2(), between([0, 0, 100, 100]));
  const before = arrow.element.innerHTML;
  // Swapping the ends keeps the box the same, so a redraw that looked only at position and size
  // would miss it.
  Object.assign(arrow, between([100, 100, 0, 0])).renderNow();
  expect(arrow.element.innerHTML).not.toBe(before);
});
