/*
 * Checks how `levelsOf` numbers stacks of up to 1000 members and larger ones, where the cases
 * after the first few start from one shared stack of 3000.
 */
import { expect, test } from 'vitest';
import { levelsOf, overAll } from './levels.ts';

/**
 * With nothing known, the 3000 get levels from 100,000 upwards in steps of 66. Two neighbours thus
 * have room for one more, at 33 above the lower, but not for 200.
 */
const all = levelsOf(Array(3000).fill(0));

test.each([
  ['frames come beneath all else', [...Array(40).fill(0), ...all], 40],
  ['things come on top', [...all, ...Array(500).fill(0)], 500],
  ['one comes in between', [...all.slice(0, 9), 0, ...all.slice(9)], 1],
  ['the lowest goes to the top', [...all.slice(1), all[0] as number], 1],
  ['the highest goes to the bottom', [all.at(-1) as number, ...all.slice(0, -1)], 1],
  ['some are taken away', all.filter((_, index) => index % 7 > 0), 0],
  ['there is no room', [...all.slice(0, 9), ...Array(200).fill(0), ...all.slice(9)], 3200],
  ['two come with the same level', [5, 5], 2],
  ['all lie upside down', all.toReversed(), 3000],
])('where %s, each still lies above the one before, and the others keep their levels', (_case, present, changed) => {
  const levels = levelsOf(present);
  expect(levels.every((level, index) => level > (levels[index - 1] ?? 0) && level < overAll)).toBe(true);
  expect(levels.filter((level, index) => level !== present[index]).length).toBeLessThanOrEqual(changed);
});

test('on an ordinary page the levels are the positions, whatever they were', () => {
  expect(levelsOf([7, 0, 100_000])).toEqual([1, 2, 3]);
});

// Each batch goes above the earlier frames. At most 66 apart, 900 frames end below 59,400, well
// short of the lowest other at 100,000.
test('frames keep coming beneath all else', () => {
  let levels = all;
  let count = 0;
  for (; count < 900; count += 30) {
    const next = levelsOf([...levels.slice(0, count), ...Array(30).fill(0), ...levels.slice(count)]);
    expect(next.slice(count + 30)).toEqual(levels.slice(count));
    levels = next;
  }
});
