/*
 * Runs `readCredits` over a table of quotas and compares its results with the expected ones, row
 * by row.
 */
import { expect, test } from 'vitest';
import { readCredits } from './ai-credits.ts';

/**
 * The first two rows stand on either side of the low mark: 3 of 20 is a share of 15 and low, 4 of
 * 20 is 20 and not.
 */
const cases = [
  { given: { totalCredits: '20', availableCredits: '3' }, shown: { left: 3, total: 20, share: 15, isLow: true } },
  { given: { totalCredits: 20, availableCredits: 4 }, shown: { left: 4, total: 20, share: 20, isLow: false } },
  { given: { totalCredits: 20, availableCredits: 25 }, shown: { left: 20, total: 20, share: 100, isLow: false } },
  {
    given: { totalCredits: 0, availableCredits: 0, totalMindcoveCredits: 100, availableMindcoveCredits: 100 },
    shown: { left: 100, total: 100, share: 100, isLow: false },
  },
  { given: { totalCredits: 0, totalMindcoveCredits: 0, availableMindcoveCredits: 0 }, shown: undefined },
  { given: { totalCredits: 20, availableCredits: 'many' }, shown: undefined },
];

test('the credits left are those of wireframes, else of boards', () => {
  expect(cases.map(({ given }) => readCredits(given))).toEqual(cases.map(({ shown }) => shown));
});
