/*
 * Runs the service through npm as a child process with a temporary profile, calls it at the
 * address it prints, and stops it again.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

test('the service of "npm run service" keeps its data in the chosen profile, and ends with npm, not with its input', async () => {
  const profile = await mkdtemp(join(tmpdir(), 'quazel-test-'));
  onTestFinished(() => rm(profile, { recursive: true, force: true, maxRetries: 5 }));
  const env = { ...process.env, QZ_PROFILE: profile, QZ_SERVICE_PORT: '0' };

  const npm = spawn('npm', ['run', 'service'], { cwd: join(import.meta.dirname, '..'), env, stdio: ['ignore', 'pipe', 'inherit'] });
  let output = '';
  npm.stdout.on('data', (text) => {
    output += text;
  });
  await expect.poll(() => output).toContain('http://');
  expect(await readdir(profile)).toEqual(['service']);
  const [address = ''] = /http:\S+/.exec(output) ?? [];
  // Input is closed from the start. A service that ended with it would be gone after this pause,
  // and `fetch` would fail.
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect((await fetch(address)).status).toBeGreaterThan(0);

  // The pipe closes only once no process holds it, so this waits for npm's children too.
  const hasEnded = once(npm.stdout, 'close');
  npm.kill('SIGTERM');
  await hasEnded;
});
