/*
 * Checks by brute force over a dense grid, strewn flat boxes and one huge box that the index
 * misses no box holding a place and still returns few.
 */
import { expect, test } from 'vitest';
import { type Box, holds, type Point } from '#common/utils/geometry.ts';
import { randomNumbers } from '../../testing/random-edits.ts';
import { PlaceIndex } from './PlaceIndex.ts';

test('of thousands of boxes only the few around a place are looked at, among them all that hold it, of any size', () => {
  const { next } = randomNumbers(3);
  const boxAt = (index: number): Box => ({
    x: (index % 100) * 120 - 6000,
    y: Math.floor(index / 100) * 120 - 6000,
    width: 100,
    height: 100,
  });
  const placed = Array.from({ length: 10_000 }, (_, index) => boxAt(index));
  const strewn = Array.from({ length: 40 }, () => ({ x: next(9000) - 6000, y: next(9000) - 6000, width: next(6000), height: next(50) }));
  // The huge box gets fields of 2 ** 31, so it is filed in only four of them, around the origin.
  const boxes = [...placed, ...strewn, { x: -1e9, y: -1e9, width: 2e9, height: 2e9 }];
  const places = new PlaceIndex(boxes, (box) => box);
  for (let tries = 0; tries < 500; tries++) {
    const place: Point = { x: next(12_000) - 6000, y: next(12_000) - 6000 };
    const near = places.near(place);
    const missed = boxes.filter((box) => holds(box, { ...place, width: 0, height: 0 }) && !near.includes(box));
    // At most 45 can come back: a field of 128 meets no more than four grid boxes, which stand 120
    // apart, and each of the other 41 is found at most once, since one field per size is read.
    expect([missed, near.length < 60]).toEqual([[], true]);
  }
});
