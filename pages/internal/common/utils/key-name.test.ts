import { expect, test } from 'vitest';
import { keyName } from './key-name.ts';

test.each([
  ['German', { key: 'z', code: 'KeyY', ctrlKey: true }, 'Ctrl+z'],
  ['German', { key: '/', code: 'Digit7', shiftKey: true }, '/'],
  ['French', { key: 'z', code: 'KeyW', ctrlKey: true }, 'Ctrl+z'],
  ['French', { key: ',', code: 'KeyM' }, ','],
  ['French', { key: 'é', code: 'Digit2', ctrlKey: true }, 'Ctrl+2'],
  ['French', { key: '-', code: 'Digit6', ctrlKey: true }, 'Ctrl+-'],
  ['Russian', { key: 'Я', code: 'KeyZ', ctrlKey: true, shiftKey: true }, 'Ctrl+Shift+z'],
  ['Mac', { key: 'µ', code: 'KeyM', metaKey: true, altKey: true }, 'Ctrl+Alt+m'],
  ['English', { key: '+', code: 'Equal', ctrlKey: true, shiftKey: true }, 'Ctrl++'],
  ['English', { key: 'ArrowUp', code: 'ArrowUp', shiftKey: true }, 'Shift+ArrowUp'],
])('on a %s keyboard %o is %s', (_layout, pressed, name) => {
  expect(keyName(new KeyboardEvent('keydown', pressed))).toBe(name);
});
