import { expect, test } from 'vitest';
import { heldIn, holdsWords } from './holds-words.ts';

test('of ten thousand cells those are found that a long text holds, in whatever order, without going through all of it for each', () => {
  const cells = Array.from({ length: 10_000 }, (_, row) => `Café ${row * 7 + 100_000}`);
  const text = encodeURIComponent(JSON.stringify(cells));
  const start = performance.now();
  expect(heldIn(text, cells).size).toBe(cells.length);
  // Each by itself takes them half a minute.
  expect(performance.now() - start).toBeLessThan(5000);
  const some = ['Café 100700', 'Tea', 'Café 100007', '', 'é 1699', 'Café 100007', 'Café 100008'];
  expect([...heldIn(text, some)]).toEqual([...new Set(some.filter((words) => holdsWords(text, words)))]);
  expect([...heldIn(text, some)]).toEqual(['Café 100700', 'Café 100007', '', 'é 1699']);
});

test('of ten thousand cells that a long text lacks, or has in another order, each is told without going through all of it for each', () => {
  const cells = Array.from({ length: 10_000 }, (_, row) => `Item ${(row * 7919) % 10_000} of ${row}`);
  const [text, gone] = [JSON.stringify(cells), cells.map((words) => words.replace('Item', 'Order'))];
  const turned = cells.toSorted();
  const start = performance.now();
  expect([...heldIn(text, [...gone, ...turned])]).toEqual(turned);
  expect(performance.now() - start).toBeLessThan(1000);
});
