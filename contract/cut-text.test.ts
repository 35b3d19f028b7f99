/*
 * Checks that a cut text keeps to `most` UTF-16 units and splits no visible letter, unless the
 * first alone is too long.
 */
import { expect, test } from 'vitest';
import { cutText } from './cut-text.ts';

const family = '👨‍👩‍👧‍👦';

// After 200 letters only 5 units remain for the family's 11, so it goes whole. A flag takes 4, so
// 202 holds 50.
test.for([
  { text: 'Plan', most: 4, cut: 'Plan' },
  { text: 'Plans', most: 4, cut: 'Plan' },
  { text: 'Go 🚀!', most: 4, cut: 'Go ' },
  { text: 'Go 🚀!', most: 5, cut: 'Go 🚀' },
  { text: `${'a'.repeat(200)}${family}`, most: 205, cut: 'a'.repeat(200) },
  { text: `Us ${family}!`, most: 3 + family.length, cut: `Us ${family}` },
  { text: '🇩🇪'.repeat(60), most: 202, cut: '🇩🇪'.repeat(50) },
  { text: 'Cafe\u0301s', most: 4, cut: 'Caf' },
  { text: `a${'\u0301'.repeat(500)}`, most: 300, cut: `a${'\u0301'.repeat(299)}` },
  { text: '🚀🚀', most: 1, cut: '' },
  { text: 'Plan', most: 0, cut: '' },
])('of "$text" $most characters are "$cut"', ({ text, most, cut }) => {
  expect(cutText(text, most)).toBe(cut);
});
