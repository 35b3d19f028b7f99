import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';

/** The `settings` of an application whose camera shows a test picture and whose microphone beeps. */
export async function withFakeDevices(): Promise<Record<string, string>> {
  const folder = await mkdtemp(join(tmpdir(), 'quazel-devices-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const browser = join(folder, 'browser');
  await writeFile(browser, '#!/bin/sh\nexec "$REAL_BROWSER" --use-fake-device-for-media-stream "$@"\n', { mode: 0o700 });
  return { QZ_BROWSER: browser, REAL_BROWSER: process.env.QZ_BROWSER || 'chromium' };
}
