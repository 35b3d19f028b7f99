/*
 * Passes the system explicitly, so the Windows and Linux cases give the same results on whatever
 * platform runs them.
 */
import { expect, test } from 'vitest';
import { possibleName } from './file-name.ts';

test.each([
  ['win32', 'a:b?.png', 'a_b_.png'],
  ['win32', 'CON', '_CON'],
  ['win32', 'nul.tar.gz', '_nul.tar.gz'],
  ['win32', 'Console.txt', 'Console.txt'],
  ['win32', 'What next... ', 'What next'],
  ['linux', 'a:b?.png', 'a:b?.png'],
])('on %s a file %s is called %s', (system, name, possible) => {
  expect(possibleName(name, system)).toBe(possible);
});
