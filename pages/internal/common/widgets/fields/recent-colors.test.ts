/*
 * Checks through storage that a repeated colour moves forward and the oldest drop out.
 */
import { expect, test } from 'vitest';
import { recentColors, rememberColor } from './recent-colors.ts';

test('the last eight colours are offered, each once, the newest first', () => {
  for (const color of 'abcdefghijc') rememberColor(color);
  expect(recentColors().join('')).toBe('cjihgfed');
});
