/*
 * Checks that heldIn agrees with holdsWords asked for one entry after the other, and that it stays
 * cheap for ten thousand cells. Cost is counted in letters that indexOf walks over, not in time.
 * The first test asks in the order of the text, the second in another order and for words that the
 * text lacks.
 */
import { expect, test, vi } from 'vitest';
import { heldIn, holdsWords } from './holds-words.ts';

/** Finds which of the cells a text holds, and how often it has gone through the whole text for that, however busy the machine is. */
function findHeld(text: string, cells: readonly string[]): readonly [held: readonly string[], times: number] {
  const { indexOf } = String.prototype;
  let letters = 0;
  const counting = vi.spyOn(String.prototype, 'indexOf').mockImplementation(function (this: string, words, from = 0) {
    const found = indexOf.call(this, words, from);
    // A hit costs the way to it, a miss all that is left: from 20 to a hit at 50 adds 30.
    letters += (found < 0 ? this.length : found) - from;
    return found;
  });
  const held = heldIn(text, cells);
  counting.mockRestore();
  return [[...held], letters / text.length];
}

test('of ten thousand cells those are found that a long text holds, in whatever order, without going through all of it for each', () => {
  const cells = Array.from({ length: 10_000 }, (_, row) => `Café ${row * 7 + 100_000}`);
  const text = encodeURIComponent(JSON.stringify(cells));
  const [held, times] = findHeld(text, cells);
  expect(held).toEqual(cells);
  expect(times).toBeLessThan(1000);
  // Out of order, twice, empty, or cut short: "é 1699" is held by the cell with 169902.
  const some = ['Café 100700', 'Tea', 'Café 100007', '', 'é 1699', 'Café 100007', 'Café 100008'];
  expect([...heldIn(text, some)]).toEqual([...new Set(some.filter((words) => holdsWords(text, words)))]);
  expect([...heldIn(text, some)]).toEqual(['Café 100700', 'Café 100007', '', 'é 1699']);
});

test('of ten thousand cells that a long text lacks, or has in another order, each is told without going through all of it for each', () => {
  // 7919 shares no factor with 10,000, so each first number comes up once, far from sorted.
  const cells = Array.from({ length: 10_000 }, (_, row) => `Item ${(row * 7919) % 10_000} of ${row}`);
  const [text, gone] = [JSON.stringify(cells), cells.map((words) => words.replace('Item', 'Order'))];
  const turned = cells.toSorted();
  const [held, times] = findHeld(text, [...gone, ...turned]);
  expect(held).toEqual(turned);
  expect(times).toBeLessThan(1000);
});
