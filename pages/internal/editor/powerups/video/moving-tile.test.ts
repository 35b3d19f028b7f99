/*
 * Checks which library pieces get a moving tile, how long its animation runs, and how the frame
 * around a piece is computed.
 */
import { expect, test } from 'vitest';
import { cleanEl, type DesignElement } from '#contract/powerups/design.ts';
import { localItem } from '../design/library/builders.ts';
import { movingTile, tileFrame } from './moving-tile.ts';

const boxWith = (key: string, anim: object) => localItem(key, key, () => [{ type: 'shape', x: 0, y: 0, w: 400, h: 100, anim } as never]);

test('a piece that moves plays once on its tile, while the pointer rests there', () => {
  // The entrance ends at 0.5 + 4 = 4.5 s; with 0.8 s of air that is 5.3, which is clamped to 4.
  const svg = movingTile(boxWith('pop', { in: { fx: 'pop', at: 0.5, dur: 4, ease: 'linear' }, out: { fx: 'fade', dur: 1 } }));
  expect(svg).toMatch(/^<svg [^>]*width="120" height="90"/);
  // The tile's animation ends a little after the entrance, but after four seconds at the latest.
  expect(svg).toContain('4s linear 1 both');
});

test('what only fades in has no moving tile', () => {
  expect(movingTile(boxWith('fade', { in: { fx: 'fade', at: 0, dur: 1 } }))).toBe('');
});

test('a tile has its piece in the middle, in its own proportions', () => {
  const box = cleanEl({ type: 'shape', x: 100, y: 200, w: 400, h: 100 }) as DesignElement;
  // The padding is 400 * 0.14 + 20 = 76, so the width decides: 552 / 4 = 138 per unit gives 552 by
  // 414 around the middle (300, 250).
  expect(tileFrame([box])).toEqual([24, 43, 552, 414]);
});
