import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { nameOf, secretOf } from '#contract/ai/pairing-proof.ts';
import { Pairing } from './Pairing.ts';

afterEach(() => void vi.useRealTimers());

function start() {
  const told: string[] = [];
  const profile = mkdtempSync(join(tmpdir(), 'quazel-pairing-'));
  const pairing = new Pairing(profile, (sentence) => told.push(sentence));
  pairing.showCode();
  return { pairing, profile, told, code: () => told.at(-1)?.split(': ')[1] ?? '' };
}

test('a code lets one board in, whose token holds for later runs', async () => {
  const { pairing, profile, told, code } = start();
  const first = code();
  const token = pairing.try(` ${first} `) ?? '';
  const secret = await secretOf(token);
  expect(await new Pairing(profile, () => {}).find(await nameOf(secret))).toBe(secret);
  expect([await pairing.find(''), await pairing.find(await nameOf('guess'))]).toEqual([undefined, undefined]);
  // A second board waits with the same code on its screen.
  expect(pairing.try(first)).toBeUndefined();
  expect(told).toHaveLength(2);
  expect(pairing.try(code())).toBeTruthy();
});

test('whoever guesses has five tries in a minute', () => {
  vi.useFakeTimers();
  const { pairing, code } = start();
  const first = code();
  for (let tries = 0; tries < 5; tries++) expect(pairing.try('guess')).toBeUndefined();
  expect(code()).not.toBe(first);
  expect(pairing.try(code())).toBeUndefined();
  vi.advanceTimersByTime(60_000);
  expect(pairing.try(code())).toBeTruthy();
});
