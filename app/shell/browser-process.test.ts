/*
 * Starts a shell script in the browser's place, which writes down the `ACCESSIBILITY_ENABLED` it
 * was given and ends.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startBrowser } from './browser-process.ts';

test.each([
  { isHeadless: true, offered: '0' },
  { isHeadless: false, offered: '1' },
])('a browser offers itself to screen readers when it has windows: headless $isHeadless', async ({ isHeadless, offered }) => {
  const folder = await mkdtemp(join(tmpdir(), 'quazel-browser-'));
  const { ACCESSIBILITY_ENABLED: before } = process.env;
  onTestFinished(() => {
    // Assigning undefined would leave the text "undefined" in the environment.
    if (before === undefined) delete process.env.ACCESSIBILITY_ENABLED;
    else process.env.ACCESSIBILITY_ENABLED = before;
    return rm(folder, { recursive: true });
  });
  // With 1 set outside, a 0 in the file can only come from `startBrowser`.
  process.env.ACCESSIBILITY_ENABLED = '1';
  const program = join(folder, 'browser');
  await writeFile(program, '#!/bin/sh\necho "$ACCESSIBILITY_ENABLED" > "$(dirname "$0")/told"\n', { mode: 0o755 });
  const profileFolder = join(folder, 'profile');
  const running = await startBrowser({ program, windowClass: 'quazel', profileFolder, isHeadless, isOnline: false }, 1, 'about:blank');
  // The script never answers the protocol, so this rejects once it has exited, and the file is
  // complete before it is read.
  await expect(running.listens).rejects.toThrow();
  expect((await readFile(join(folder, 'told'), 'utf8')).trim()).toBe(offered);
});
