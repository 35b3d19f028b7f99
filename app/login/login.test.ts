import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { SignedInUser } from '#contract/main/login.ts';

test('who signs out while the login is still being written leaves nothing of it behind', async () => {
  const profile = await mkdtemp(join(tmpdir(), 'quazel-login-'));
  onTestFinished(() => rm(profile, { recursive: true }));
  vi.stubEnv('QZ_PROFILE', profile);
  const [{ forgetLogin, keepLogin }, { readStoredLogin }] = await Promise.all([import('./login.ts'), import('./stored-login.ts')]);
  const kept = keepLogin({ username: 'ada@example.com', password: 'secret' } as SignedInUser, false);
  await forgetLogin('http://localhost:9/');
  await kept;
  expect(await readStoredLogin()).toEqual({});
});
