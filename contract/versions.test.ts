/*
 * Checks the sign of each comparison together with the yes-or-no answer drawn from it, so versions
 * that compare as equal must not count as newer.
 */
import { expect, test } from 'vitest';
import { compareVersions, isNewerVersion } from './versions.ts';

test.each([
  ['1.10', '1.9', 1],
  ['10', '9.99', 1],
  ['2.0.1', '2.0', 1],
  ['2', '2.0.0', 0],
  ['1.2a', '1.2', 0],
  ['1.2.beta', '1.2', 0],
  ['', '0', 0],
  ['1.9.9', '2', -1],
])('%s against %s is %i', (a, b, order) => {
  expect([compareVersions(a, b), isNewerVersion(a, b)]).toEqual([order, order > 0]);
});

test('nothing is newer than an unknown version', () => {
  expect(isNewerVersion('9', '')).toBe(false);
});
