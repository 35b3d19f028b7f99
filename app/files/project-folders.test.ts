/*
 * Checks that `withFile` lets one window at a time take a path, and frees the path when the work
 * is done. Bare objects do as windows, since they are compared by identity.
 */
import { expect, test } from 'vitest';
import type { AppWindow } from '../shell/app-window.ts';
import { withFile } from './project-folders.ts';

test('of two windows that open a file in the same moment, one gets it', async () => {
  const [first, second] = [{}, {}] as AppWindow[] as [AppWindow, AppWindow];
  const open = (window: AppWindow) => withFile('/home/ada/Plan.wire', window, async () => 'open');
  // `withFile` notes its window before its first await, so the first call holds the path when the
  // second comes; the third is from the same window and passes.
  const results = await Promise.allSettled([open(first), open(second), open(first)]);
  expect(results.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled']);
  expect(await open(second)).toBe('open');
});
