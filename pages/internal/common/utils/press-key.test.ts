/*
 * Makes key events by hand and checks that a command goes by its `code`, whatever letter the
 * script puts on that key.
 */
import { expect, test } from 'vitest';
import { canPressAgain, isPaste, pressKey } from './press-key.ts';

test.each([
  { _: 'Ctrl+Z', key: 'z', code: 'KeyZ', expected: true },
  { _: 'Ctrl+Z on a Russian keyboard', key: 'я', code: 'KeyZ', expected: true },
  { _: 'Ctrl+W, which closes the window', key: 'w', code: 'KeyW', expected: false },
])('whether a page can do what $_ does', ({ expected, ...keys }) => {
  expect(canPressAgain(new KeyboardEvent('keydown', { ctrlKey: true, ...keys }))).toBe(expected);
});

test('commands are the same keys in another script', () => {
  document.body.innerHTML = '<input value="план">';
  const field = document.querySelector('input') as HTMLInputElement;
  field.focus();
  // Nobody prevents the copy that `pressKey` dispatches, so it goes on to `selectAll`, which needs
  // the focus in the field: four letters, hence 0 to 4.
  pressKey(new KeyboardEvent('keydown', { key: 'ф', code: 'KeyA', ctrlKey: true }));
  expect([field.selectionStart, field.selectionEnd]).toEqual([0, 4]);
  expect(isPaste(new KeyboardEvent('keydown', { key: 'м', code: 'KeyV', ctrlKey: true }))).toBe(true);
});
