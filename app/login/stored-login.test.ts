/*
 * Checks that unusable contents of login.json read as an empty login, while a whole one survives
 * the round trip.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';

test('a damaged login is none', async () => {
  const profile = await mkdtemp(join(tmpdir(), 'quazel-login-'));
  onTestFinished(() => rm(profile, { recursive: true }));
  vi.stubEnv('QZ_PROFILE', profile);
  const { readStoredLogin, writeStoredLogin } = await import('./stored-login.ts');
  // The first two and the fourth make the reader throw; the number fails its check for strings,
  // and the last parses to a null record.
  for (const text of ['', 'null', '{"uname":7}', '{"uname":"ada","userObj":"{"}', '{"uname":"ada","userObj":"null"}']) {
    await writeFile(join(profile, 'login.json'), text);
    expect(await readStoredLogin(), text).toEqual({});
  }
  const whole = { uname: 'ada', userObj: '{"username":"ada"}' };
  await writeStoredLogin(whole);
  expect(await readStoredLogin()).toEqual(whole);
});
