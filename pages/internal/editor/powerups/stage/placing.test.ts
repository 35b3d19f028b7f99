/*
 * Checks the placement arithmetic on plain boxes, so nothing has to be laid out in a window. The
 * expected numbers spell out the margin of 8 and the gap of 12, and change with them.
 */
import { expect, test } from 'vitest';
import { clampSpot, placeOfStrip, spotForLayers, spotForProperties, wayAbove } from './placing.ts';

/**
 * Less the margin, panels have x from 108 to 1092 and y from 58 to 642.
 */
const band = { x: 100, y: 50, width: 1000, height: 600 };
const component = (x: number, width = 300) => ({ x, y: 100, width, height: 200 });
const panel = { x: 0, y: 0, width: 240, height: 300 };

// At x 360 the left spot is 360 - 12 - 240 = 108, just inside; at 359 it is 107, so the right side
// is taken.
test.each([
  ['left, with just enough room', component(100 + 8 + 240 + 12), 108],
  ['right, with a pixel less', component(100 + 8 + 240 + 11), 100 + 8 + 240 + 11 + 300 + 12],
  ['over it, where there is no room beside', component(150, 900), 158],
  ['over it, but in sight', component(-400, 1600), 108],
])('the layers stand to the %s', (_where, at, x) => {
  expect(spotForLayers(at, panel, band)).toEqual({ x, y: 100 });
});

test('a panel stays in the band, and of one that is too high the head shows', () => {
  expect(clampSpot({ x: 5000, y: 5000 }, panel, band)).toEqual({ x: 1100 - 240 - 8, y: 650 - 300 - 8 });
  // Here the upper limit for y is 50 + 600 - 700 - 8 = -58, below the lower limit of 58, which has
  // to win.
  expect(clampSpot({ x: 0, y: 300 }, { ...panel, height: 700 }, band)).toEqual({ x: 108, y: 58 });
});

test('the properties cover neither what they are about nor the layers', () => {
  const kept = [
    { x: 400, y: 100, width: 100, height: 100 },
    { x: 872, y: 100, width: 228, height: 300 },
  ];
  // The spot to the right, 1062, is clamped to 852 and meets the second box; the left one, clamped
  // to 108, ends at 348, before the first.
  const { x, y } = spotForProperties(component(150, 900), panel, band, kept);
  const isBeside = (box: typeof panel) => x >= box.x + box.width || x + 240 <= box.x || y >= box.y + box.height || y + 300 <= box.y;
  expect(kept.map(isBeside)).toEqual([true, true]);
});

// The outer cases reach the limits of width and height; the middle one lies between them.
test.each([
  [
    { x: 0, y: 40, width: 400, height: 300 },
    { left: -10, width: 420, bottom: 330, mostHeight: 150 },
  ],
  [
    { x: 200, y: 40, width: 700, height: 710 },
    { left: 224, width: 652, bottom: 740, mostHeight: 266 },
  ],
  [
    { x: 0, y: 40, width: 3000, height: 1500 },
    { left: 980, width: 1040, bottom: 1530, mostHeight: 360 },
  ],
])('a strip above the toolbar has its room in the band %o', (room, place) => expect(placeOfStrip(room)).toEqual(place));

// A foot at 700 is 58 below 642; the taller one stops after 90 - 58 = 32, when its top reaches the
// margin.
test.each([
  ['all of it in sight', { y: 100, height: 400 }, 0],
  ['its foot beneath the strip', { y: 300, height: 400 }, 58],
  ['larger than what is free', { y: 90, height: 900 }, 32],
  ['its beginning above the band', { y: 20, height: 900 }, 0],
])('a component with %s moves up by as much as shows it', (_case, place, way) =>
  expect(wayAbove({ x: 0, width: 300, ...place }, band)).toBe(way),
);
