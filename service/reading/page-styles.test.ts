/*
 * Checks which selectors colour an element at rest, through one small page whose last element is
 * the button. An empty colour means that the rule did not match or was left out.
 */
import { expect, test } from 'vitest';
import { parseShallow } from '../base/shallow.ts';
import { elementLooks } from './page-styles.ts';

test.each([
  ['.button:not(.ghost)', ''],
  ['.button:not(.wide)', 'red'],
  ['main > .button', ''],
  ['section > .button', 'red'],
  ['p + .button', 'red'],
  ['.button:hover', ''],
  ['.button:focus', ''],
  ['.button::before', ''],
])('a rule for %s colours a button within a section %s', (selector, color) => {
  const page = `<style>${selector} { color: red }</style><main><section><p>Tea</p><a class="ghost button">Buy</a></section></main>`;
  expect(elementLooks(parseShallow(page)).at(-1)?.color).toBe(color);
});
