/*
 * Checks the names given to colours over greys, hues and shades, and the labels built from them.
 */
import { expect, test } from 'vitest';
import { colorLabel, colorName } from './color-name.ts';

// The channels of "#c1c8c5" lie only 7 apart, less than 14, so it counts as a grey.
test.each([
  ['#FFFFFF', 'white'],
  ['#0B0B0B', 'black'],
  ['#c1c8c5', 'light grey'],
  ['#43A785', 'green'],
  ['#1f4d2b', 'dark green'],
  ['#e6f1fb', 'pale blue'],
  ['#E5484D', 'red'],
  ['#F2803D', 'orange'],
  ['#7a4a1e', 'brown'],
  ['#ffd0d4', 'pale pink'],
  ['#FFF2B3', 'light yellow'],
  ['#00000000', 'transparent'],
  ['no colour', ''],
])('%s is called "%s"', (color, name) => {
  expect(colorName(color)).toBe(name);
});

test('a swatch says the colour itself, too', () => {
  expect([colorLabel('#e6f1fb'), colorLabel('var(--ink)')]).toEqual(['Pale blue, #e6f1fb', 'var(--ink)']);
});
