/*
 * Checks the crop arithmetic on plain objects, without a stage. Sliding is judged by the share
 * `ox`, while cutting is judged by the new box and by where the whole picture lies before and
 * after, so a wrong zoom or share shows up as a moved picture.
 */
import { expect, test } from 'vitest';
import { type ElementOf, imageRect } from '#contract/powerups/design.ts';
import { pullCropSide, slideCrop } from './DesignCropping.ts';

/** Twice as wide as its box. */
const picture = { id: 'p', type: 'image', x: 0, y: 0, w: 100, h: 100, nw: 200, nh: 100 } as ElementOf<'image'>;

test.each([
  ['goes with the pointer', {}, { x: 10, y: 5 }, 0.4],
  ['also in a mirrored box', { flipX: true }, { x: 10, y: 5 }, 0.6],
  ['and in one that lies on its side', { rot: 90 }, { x: 5, y: 10 }, 0.4],
  ['no farther than to its edge', {}, { x: -900, y: 0 }, 1],
  ['not at all while nobody knows its size', { nw: undefined }, { x: 10, y: 0 }, undefined],
])('a picture that is pulled %s', (_how, more, pull, ox) => {
  const part = slideCrop({ ...picture, ...more } as typeof picture, pull);
  // The picture is exactly as high as its box, so there is no room to slide down and `oy` stays at
  // one half, or unset without a size.
  expect([part.ox, part.oy ?? 0.5]).toEqual([ox === undefined ? undefined : expect.closeTo(ox), 0.5]);
});

// For `WW`, 50 of the 200 lie left of the box, so a pull of 900 widens it by just 50.
test.each([
  ['at a side', 'EE', {}, { x: -40, y: 0 }, [0, 0, 60, 100]],
  ['as far as the picture goes', 'WW', {}, { x: -900, y: 0 }, [-50, 0, 150, 100]],
  ['at a corner', 'SE', { zoom: 2 }, { x: 20, y: 10 }, [0, 0, 120, 110]],
  ['in a mirrored box', 'EE', { flipX: true, ox: 0.2 }, { x: -40, y: 0 }, [0, 0, 60, 100]],
] as const)('a box that is cut %s leaves its picture where it is', (_how, side, more, pull, [x, y, w, h]) => {
  const before = { ...picture, ...more } as typeof picture;
  const after = { ...before, ...pullCropSide(before, side, pull) };
  expect(after).toMatchObject({ x: expect.closeTo(x), y: expect.closeTo(y), w: expect.closeTo(w), h: expect.closeTo(h) });
  const [from, to] = [seen(before), seen(after)];
  for (const name of ['x', 'y', 'w', 'h'] as const) expect(to[name]).toBeCloseTo(from[name]);
});

/** The box of the whole picture on the page. */
function seen(element: typeof picture) {
  const rect = imageRect(element) ?? { x: 0, y: 0, w: 0, h: 0 };
  // Mirroring turns about the middle of the box: with `ox` 0.2 the picture runs from -20 to 180,
  // and shows from -80 to 120.
  return element.flipX ? { ...rect, x: 2 * element.x + element.w - rect.x - rect.w } : rect;
}
