/*
 * Tests pairing against a real temporary folder, with `pair` playing the part of the board. The
 * codes come from the sentences that the Pairing tells, as a user would read them in the terminal.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { halfOf } from '#contract/ai/pairing-code.ts';
import { pairingName, secretOf } from '#contract/ai/pairing-proof.ts';
import { Pairing } from './Pairing.ts';

afterEach(() => void vi.useRealTimers());

function start() {
  const told: string[] = [];
  const profile = mkdtempSync(join(tmpdir(), 'quazel-pairing-'));
  const pairing = new Pairing(profile, (sentence) => told.push(sentence));
  pairing.showCode();
  // Reads the latest sentence on each call, so a code that must be used again after a new one is
  // told has to be stored first.
  return { pairing, profile, told, code: () => told.at(-1)?.split(': ')[1] ?? '' };
}

/** Pairs as a board does whose user has typed the code. Answers the secret if it is paired then. */
async function pair(pairing: Pairing, code: string): Promise<string | undefined> {
  const half = halfOf(code);
  const begun = await pairing.begin(half.word);
  const secret = begun && (await secretOf(half.tokenWith(begun.word)));
  // The board's own secret must equal the program's before `keep` is called, and a `keep` that
  // answers false means not paired.
  return secret === begun?.secret && begun?.keep() ? secret : undefined;
}

test('a code lets one board in, whose secret holds for later runs', async () => {
  const { pairing, profile, told, code } = start();
  const first = code();
  const secret = (await pair(pairing, ` ${first} `)) ?? '';
  // A new Pairing on the same folder knows the secret, so it was stored in the profile and not
  // just in memory.
  expect(await new Pairing(profile, () => {}).find(await pairingName(secret))).toBe(secret);
  expect([await pairing.find(''), await pairing.find(await pairingName('guess'))]).toEqual([undefined, undefined]);
  // A second board waits with the same code on its screen.
  expect(await pair(pairing, first)).toBeUndefined();
  expect(told).toHaveLength(2);
  // Both boards begin with the same valid code before either keeps it, and only the first `keep`
  // succeeds.
  const both = [halfOf(code()), halfOf(code())].map(async ({ word }) => pairing.begin(word));
  expect((await Promise.all(both)).map((begun) => begun?.keep())).toEqual([true, false]);
});

test.each([
  ['would give the same token with any code', '00'.repeat(32)],
  ['is broken', 'half a word'],
])('a word that %s lets nobody in, and the terminal says so in a sentence', async (_case, word) => {
  const { pairing, told } = start();
  expect(await pairing.begin(word)).toBeUndefined();
  // The first sentence is the one from `showCode`.
  expect(told.slice(1)).toEqual(['A board has sent a broken pairing word, and was not let in.']);
});

test('whoever guesses has five tries in a minute', async () => {
  vi.useFakeTimers();
  const { pairing, code } = start();
  const first = code();
  for (let tries = 0; tries < 5; tries++) expect(await pair(pairing, 'guess')).toBeUndefined();
  // After five wrong tries even the right code fails, and the code has changed. The new one is
  // refused as well until the fake clock has moved on by 60,000 ms.
  expect(await pair(pairing, first)).toBeUndefined();
  expect(code()).not.toBe(first);
  expect(await pair(pairing, code())).toBeUndefined();
  vi.advanceTimersByTime(60_000);
  expect(await pair(pairing, code())).toBeTruthy();
});
