import { expect, test, vi } from 'vitest';
import { hashPassword, isPassword } from './secrets.ts';

test('a stored password takes a quarter of a second to try, but where a test asks for less', async () => {
  const quick = await hashPassword('correct horse');
  vi.stubEnv('QZ_QUICK_PASSWORDS', undefined);
  const stored = await hashPassword('correct horse');
  expect(stored).toMatch(/^scrypt\$16384\$8\$5\$/);
  for (const hash of [quick, stored])
    expect([await isPassword('correct horse', hash), await isPassword('battery', hash)]).toEqual([true, false]);
});
