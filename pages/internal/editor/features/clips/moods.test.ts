/*
 * Checks how captured paint is boiled down to colours, pictures and letterings, on small objects
 * built by one helper. The sizes are chosen so that the order of the input, or a simpler ranking,
 * would give another result.
 */
import { expect, test } from 'vitest';
import type { PaintedStyles, PaintObject } from '#contract/paint-object.ts';
import { paletteOf, picturesOf, specimensOf } from './moods.ts';

function painted(width: number, height: number, styles: PaintedStyles, { text = '', src = '' } = {}): PaintObject {
  const bounds = { left: 0, top: 0, width, height };
  return { container: { type: 'div', bounds, styles, textNodes: text ? [{ text, textBounds: [] }] : [] }, ...(src && { src }) };
}

test('the colours of a page come by how much one sees of them; those alike count as one, and glass as none', () => {
  // The white ground is capped at 160,000. The two oranges fall into one bucket and weigh 7,000
  // each, so only together, at 14,000, do they pass the text with its 8,000. The green has an
  // alpha of 0x50, below 128, and drops out.
  const objects = [
    painted(300, 20, { color: 0x333333ff }, { text: 'dark grey' }),
    painted(1280, 4000, { backgroundColor: 0xffffffff }),
    painted(100, 70, { backgroundColor: 0xc2562dff }),
    painted(100, 70, { backgroundColor: 0xc1552cff }),
    painted(900, 900, { backgroundColor: 0x00ff0050 }),
  ];
  expect(paletteOf(objects)).toEqual(['#FFFFFF', '#C2562D', '#333333']);
  expect(paletteOf(objects, 1)).toEqual(['#FFFFFF']);
});

test('the largest pictures are taken, each once, and none that only measures or has no address', () => {
  // The pixel is 29 wide, one short of the least side. The second photo has a known address, so
  // the first one's size counts.
  const sizes = [
    [29, 500, 'https://fern.co/pixel'],
    [30, 30, 'https://fern.co/icon'],
    [400, 300, 'https://fern.co/photo'],
    [200, 100, 'https://fern.co/photo'],
    [500, 400, 'javascript:alert()'],
  ] as const;
  expect(picturesOf(sizes.map(([width, height, src]) => painted(width, height, {}, { src }))).map(({ src }) => src)).toEqual([
    'https://fern.co/photo',
    'https://fern.co/icon',
  ]);
});

test('letterings come from large to small', () => {
  const text = (size: number, fontWeight: number, text: string) =>
    painted(100, 20, { fontFamily: ['Lato'], fontSize: { number: size }, fontWeight, color: 0x1f4d3aff }, { text });
  // By use the small text leads, with 33 letters × 16 = 528 against 5 × 48 = 240; the last sort by
  // size puts the title first.
  expect(specimensOf([text(16, 400, 'A long paragraph of words'), text(48, 700, 'Title'), text(16, 400, 'and more')])).toMatchObject([
    { family: 'Lato', size: 48, weight: 700, color: '#1f4d3a' },
    { family: 'Lato', size: 16, weight: 400 },
  ]);
});
