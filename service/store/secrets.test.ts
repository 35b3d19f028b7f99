/*
 * Runs the password and key file functions for real: scrypt does its work at two costs, and the
 * key lies in a temporary folder.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { hashPassword, isPassword, readKeyFile } from './secrets.ts';

test('a stored password takes a quarter of a second to try, but where a test asks for less', async () => {
  const quick = await hashPassword('correct horse');
  // The cost is read at each hash and kept inside it, so both hashes can be tried though the
  // setting changed between them.
  vi.stubEnv('QZ_QUICK_PASSWORDS', undefined);
  const stored = await hashPassword('correct horse');
  expect(stored).toMatch(/^scrypt\$16384\$8\$5\$/);
  for (const hash of [quick, stored])
    expect([await isPassword('correct horse', hash), await isPassword('battery', hash)]).toEqual([true, false]);
});

test('a key stays the same, and what a power cut has left of one is none', () => {
  const folder = mkdtempSync(join(tmpdir(), 'quazel-key-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, 'a.key');
  const key = readKeyFile(file);
  expect(readKeyFile(file)).toEqual(key);
  // An empty file, 32 zeros and 7 bytes each fail the check of length and content.
  for (const rest of [Buffer.alloc(0), Buffer.alloc(32), key.subarray(0, 7)]) {
    writeFileSync(file, rest);
    const renewed = readKeyFile(file);
    // 32 zeros would give 1.
    expect(new Set(renewed).size).toBeGreaterThan(8);
    expect(readKeyFile(file)).toEqual(renewed);
  }
});
