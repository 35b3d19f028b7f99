/*
 * Tries wantsScreens on English and German wishes; the landing page counts although 'plan' is a
 * word for boards, because a word for screens decides alone.
 */
import { expect, test } from 'vitest';
import { wantsScreens } from './wish-kind.ts';

test.each([
  ['Wireframe of a plant care app', true],
  ['Login and sign-up screens', true],
  ['An app for runners', true],
  ['Landing page for a plan to save bees', true],
  ['Eine Webseite für unseren Verein', true],
  ['Mind map about app ideas', false],
  ['Roadmap for our website', false],
  ['Plan our summer party', false],
  ['What is happening in our team?', false],
])('"%s" is a wish for screens: %s', (words, expected) => {
  expect(wantsScreens(words)).toBe(expected);
});
