import { expect, test } from 'vitest';
import { GuessLimit } from './GuessLimit.ts';

test('ten wrong guesses stop one guest, a hundred all strangers, and none who was right before', async () => {
  const limit = new GuessLimit();
  const guess = (guest: string | undefined, isRight = false) => limit.guess('door', guest, () => isRight || null).catch(() => 'stopped');
  expect(await guess('dora', true)).toBe(true);
  const answers = await Promise.all(Array.from({ length: 11 }, () => guess('eve')));
  expect(answers).toEqual([...Array(10).fill(null), 'stopped']);
  expect(await guess('bert', true)).toBe(true);
  for (let index = 0; index < 90; index++) expect(await guess(index % 2 ? undefined : `eve ${index}`)).toBe(null);
  expect([await guess(undefined, true), await guess('new', true), await guess('dora', true)]).toEqual(['stopped', 'stopped', true]);
});

test('a guess that nobody could hear is none', async () => {
  const limit = new GuessLimit();
  const fail = () => Promise.reject(new Error('Busy.'));
  for (let index = 0; index < 120; index++) await expect(limit.guess('door', 'ada', fail)).rejects.toThrow('Busy.');
  expect(await limit.guess('door', 'ada', (isKnown) => !isKnown || null)).toBe(true);
  expect(await limit.guess('door', 'ada', (isKnown) => isKnown || null)).toBe(true);
});
