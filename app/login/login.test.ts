/*
 * Checks, against a real temporary profile folder, that signing out during a write clears the
 * login and that a stored credential goes only to its own service.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { SignedInUser } from '#contract/main/login.ts';
import type { Shell } from '../shell/shell.ts';

test('who signs out while the login is still being written leaves nothing of it behind', async () => {
  const profile = await mkdtemp(join(tmpdir(), 'quazel-login-'));
  onTestFinished(() => rm(profile, { recursive: true }));
  vi.stubEnv('QZ_PROFILE', profile);
  const [{ forgetLogin, keepLogin }, { readStoredLogin }] = await Promise.all([import('./login.ts'), import('./stored-login.ts')]);
  const kept = keepLogin({ username: 'ada@example.com', password: 'secret' } as SignedInUser, false);
  // Queued behind the store that keepLogin has just started, so the removal runs last. A failed
  // revocation is swallowed, so no service need listen here.
  await forgetLogin('http://localhost:9/');
  await kept;
  expect(await readStoredLogin()).toEqual({});
});

test('a stored login is shown to no other service than its own', async () => {
  const profile = await mkdtemp(join(tmpdir(), 'quazel-login-'));
  onTestFinished(() => rm(profile, { recursive: true }));
  vi.stubEnv('QZ_PROFILE', profile);
  // The path of login.json is fixed when stored-login.ts loads; without fresh modules the first
  // test's profile would be used again.
  vi.resetModules();
  const [{ findStartPage }, { writeStoredLogin }] = await Promise.all([import('./login.ts'), import('./stored-login.ts')]);
  const fetched = vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response('[{"id":"0","result":null}]'));
  const shell = { bridge: { values: { service: { url: 'http://localhost:9/' } } } } as unknown as Shell;
  const login = { uname: 'ada@example.com', userObj: '{"username":"ada@example.com"}', token: 'secret' };
  await writeStoredLogin({ ...login, service: 'https://boards.example/' });
  // The foreign service ends the search before any credential is read, hence no fetch.
  expect([await findStartPage(shell), fetched.mock.calls]).toEqual(['signin.html?email=ada%40example.com', []]);
  await writeStoredLogin(login);
  // The mocked reply carries a null result, which counts as a refusal; undefined would mean
  // offline.
  expect(await findStartPage(shell)).toContain('because=refused');
  expect(fetched).toHaveBeenCalledTimes(1);
});
