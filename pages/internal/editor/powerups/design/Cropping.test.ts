/*
 * Checks which part of a picture shows after a pull, for boxes that are plain, mirrored or turned.
 */
import { expect, test } from 'vitest';
import type { ElementOf } from '#contract/powerups/design.ts';
import { pulled } from './Cropping.ts';

/** Twice as wide as its box. */
const picture = { id: 'p', type: 'image', x: 0, y: 0, w: 100, h: 100, nw: 200, nh: 100 } as ElementOf<'image'>;

// The picture is 100 wider than its box, so a pull of 10 moves the share by 10 / 100, from 0.5 to
// 0.4.
test.each([
  ['goes with the pointer', {}, { x: 10, y: 5 }, 0.4],
  ['also in a mirrored box', { flipX: true }, { x: 10, y: 5 }, 0.6],
  ['and in one that lies on its side', { rot: 90 }, { x: 5, y: 10 }, 0.4],
  ['no farther than to its edge', {}, { x: -900, y: 0 }, 1],
  ['not at all while nobody knows its size', { nw: undefined }, { x: 10, y: 0 }, undefined],
])('a picture that is pulled %s', (_how, more, pull, ox) => {
  const part = pulled({ ...picture, ...more } as typeof picture, pull);
  expect([part.ox, part.oy ?? 0.5]).toEqual([ox === undefined ? undefined : expect.closeTo(ox), 0.5]);
});
