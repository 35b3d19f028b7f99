/*
 * Runs MapToken on a fake clock with a fake request and counts how often it asks. The second part
 * of a token is its end in seconds, so clock and token together decide when it is renewed, while
 * the global qz_main decides for which board.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { MapToken } from './MapToken.ts';

const start = 1_800_000_000;
const tokenFor = (seconds: number) => `map.${start + seconds}.board.proof`;

beforeEach(() => {
  vi.useFakeTimers({ now: start * 1000 });
  Object.assign(globalThis, { qz_main: { editorController: { projectObj: { id: 'board' } } } });
});
afterEach(() => vi.useRealTimers());

// The wait is the time left less 300 s, but at least 60 s: 600 - 300 gives 300, whereas 200 - 300
// = -100 becomes 60.
test.each([
  ['300 s before its end', 600, 300],
  ['but not within a minute', 200, 60],
])('a token is renewed %s', async (_when, lasts, renewed) => {
  const fetchToken = vi.fn(async () => tokenFor(lasts));
  const token = new MapToken(fetchToken);
  expect(await token.current()).toBe(tokenFor(lasts));
  await vi.advanceTimersByTimeAsync((renewed - 1) * 1000);
  expect(fetchToken).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(1000);
  expect(fetchToken).toHaveBeenCalledTimes(2);
});

test('one request serves all who ask, another board needs another token, and without a board nothing is asked', async () => {
  const fetchToken = vi.fn(async (_board: string) => tokenFor(3600));
  const token = new MapToken(fetchToken);
  // Both calls are made before the answer arrives, so the second waits for the request of the
  // first.
  await Promise.all([token.current(), token.current()]);
  await token.current();
  expect(fetchToken).toHaveBeenCalledTimes(1);
  Object.assign(globalThis, { qz_main: { editorController: { projectObj: { id: 'other' } } } });
  await token.current();
  expect(fetchToken.mock.lastCall?.[0]).toBe('other');
  Object.assign(globalThis, { qz_main: { editorController: {} } });
  expect([await token.current(), fetchToken.mock.calls.length]).toEqual(['', 2]);
});

test('what is no token is not kept, and after a failure or a refusal the next one is asked for', async () => {
  // Three parts instead of four, an end that is no number, an end already past and a rejected
  // request leave nothing held; the fifth answer is the first to be kept.
  const answers = ['a.b.c', 'map.x.board.proof', tokenFor(-1), Promise.reject(new Error()), tokenFor(3600), tokenFor(3601)];
  const token = new MapToken(async () => (await answers.shift()) ?? '');
  for (let time = 0; time < 4; time++) expect(await token.current()).toBe('');
  expect(await token.current()).toBe(tokenFor(3600));
  expect(await token.renew(tokenFor(3600))).toBe(tokenFor(3601));
});
