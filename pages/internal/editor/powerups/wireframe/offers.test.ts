/*
 * Checks that widgets and icons turn up when searched by everyday words that are not their keys,
 * running the real packs through the same search as the library.
 */
import { expect, test } from 'vitest';
import { findItems, iconWidgets, widgetPacks } from './offers.ts';

test.each([
  ['picture', 'image'],
  ['text box', 'input'],
  ['rectangle', 'box'],
  ['popup', 'modal'],
  ['select', 'dropdown'],
  ['tag', 'chip'],
  ['Paragraph', 'text'],
])('whoever looks for "%s" finds the widget "%s"', (words, key) => {
  const widgets = widgetPacks().flatMap(({ items }) => items);
  // Other widgets may match as well; the expected one only has to be among them.
  expect(findItems(widgets, words).map(({ payload }) => payload.key)).toContain(key);
});

test('icons are found by the other names that they have', () => {
  const found = (words: string) => findItems(iconWidgets(), words).map(({ payload }) => payload.props?.name);
  expect(
    [found('delete'), found('close'), found('email')].map((names) => names.some((name) => /^(trash|x|mail)$/.test(String(name)))),
  ).toEqual([true, true, true]);
});
