/*
 * Checks that placing 40 rows in one call gives the same list as 40 calls with one row each. Forty
 * is above the limit in `placeItems`, so its linked list is compared with plain splicing.
 */
import { expect, test } from 'vitest';
import { randomNumbers } from '#editor/testing/random-edits.ts';
import type { Placed } from './patch.ts';
import { placeItems } from './place-items.ts';

const namesOf = (item: unknown) => [String(item)];

test('a sorted table comes to the same as if each of its rows had moved alone', () => {
  const { next } = randomNumbers(3);
  for (let time = 0; time < 100; time++) {
    const name = () => `r${next(60)}`;
    const placed: Placed[] = Array.from({ length: 40 }, () => ({
      names: [name()],
      after: next(9) ? [name()] : [],
      index: next(60),
      ...(next(2) && { value: 'new' }),
    })).map((each) => ({ ...each, ...('value' in each && { value: each.names[0] }) }));
    // Only even names are there at first, so r8 can move while r7 starts out missing.
    const items = Array.from({ length: 30 }, (_, row) => `r${row * 2}`);
    const oneByOne = placed.reduce<unknown[]>((list, each) => placeItems(list, [each], namesOf), [...items]);
    expect(placeItems([...items], placed, namesOf)).toEqual(oneByOne);
  }
});
