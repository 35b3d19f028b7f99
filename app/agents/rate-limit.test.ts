/*
 * Tests the limiter on a clock set by hand, in one run whose steps build on each other's counts.
 */
import { expect, test } from 'vitest';
import { createDesktopRateLimiter } from './rate-limit.ts';

const minute = 60_000;

test('thirty calls in a minute pass, and who is refused passes at the time that they were told', () => {
  let now = 0;
  const limiter = createDesktopRateLimiter(() => now);
  const take = (calls = 1) => limiter.take(calls);
  expect(take().headers).toEqual({ 'RateLimit-Limit': '30', 'RateLimit-Remaining': '29', 'RateLimit-Reset': '61' });
  now = 20_000;
  for (let call = 2; call <= 30; call++) expect(take().isRefused).toBe(false);
  const { isRefused, headers } = take();
  expect([isRefused, headers]).toEqual([
    true,
    { 'RateLimit-Limit': '30', 'RateLimit-Remaining': '0', 'RateLimit-Reset': '41', 'Retry-After': '41' },
  ]);
  // At 61 seconds the full window before weighs 30 × 59/60 = 29.5, just under the limit.
  now += 41_000;
  expect(take().isRefused).toBe(false);
  // Half of the last minute's calls still count.
  now = 1.5 * minute;
  // The count stands at 1 + 30 × 0.5 = 16. Fifteen more are refused and add nothing, fourteen
  // bring it to exactly 30, and the next must wait.
  expect([take(15).isRefused, take(14).isRefused, take().headers['Retry-After']]).toEqual([true, false, '1']);
  now += 1000;
  expect(take().isRefused).toBe(false);
  now += 2 * minute;
  expect(take(30).isRefused).toBe(false);
});
