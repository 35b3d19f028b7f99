/*
 * Checks where placeOfTips puts a popup 100 pixels high in a window 1000 pixels wide.
 */
import { expect, test } from 'vitest';
import { placeOfTips } from './tips-popup.ts';

// In the second row the panel asks for 810, but 1000 - 8 - 300 = 692 is the limit.
test.each([
  ['at the left edge of the panel, above the icon', { left: 500, top: 600 }, 400, 300, { left: 410, top: 492 }],
  ['inside the right edge of the window', { left: 900, top: 600 }, 800, 300, { left: 692, top: 492 }],
  ['inside the left edge, where it is too wide', { left: 20, top: 600 }, 0, 1200, { left: 8, top: 492 }],
  ['inside the upper edge', { left: 500, top: 60 }, 400, 300, { left: 410, top: 8 }],
])('tips show %s', (_case, icon, left, width, expected) => {
  expect(placeOfTips(icon, { left }, { width, height: 100 }, 1000)).toEqual(expected);
});
