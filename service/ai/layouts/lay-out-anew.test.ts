/*
 * Checks that layOutAnew places a few texts and a picture afresh for a wider page, and that a page
 * with too many texts is only scaled. The helper makes a text whose words are also its id, so
 * results can be compared by name.
 */
import { expect, test } from 'vitest';
import { cleanPage, type ElementOf } from '#contract/powerups/design.ts';
import { layOutAnew } from './lay-out-anew.ts';

const text = (id: string, y: number, size: number, more = {}) => ({
  id,
  type: 'text',
  text: id,
  x: 100,
  y,
  w: 800,
  h: size * 1.2,
  size,
  ...more,
});

test('a square post becomes a wide one: the same words and picture in another order on the page, in their own looks', () => {
  const photo = { id: 'photo', type: 'image', src: 'https://pictures.example/a.png', x: 0, y: 0, w: 1080, h: 500 };
  const button = text('Come', 900, 40, { bg: { color: '#aa0000', pad: 10 } });
  const page = cleanPage({
    w: 1080,
    h: 1080,
    bg: '#ffffff',
    els: [photo, text('Fair', 560, 90, { font: 'Lobster' }), text('Saturday', 700, 40), button],
  });
  // 1920 is more than 1.2 times 1080, so the picture takes the right side from 1920 * 0.52,
  // rounded to 998, and the words have to end before that.
  const wide = layOutAnew(page, { w: 1920, h: 1080 });
  const [picture, ...words] = wide.els as [ElementOf<'image'>, ...ElementOf<'text'>[]];
  expect(wide).toMatchObject({ w: 1920, h: 1080 });
  expect(picture).toMatchObject({ src: photo.src, x: 998, y: 0, h: 1080 });
  expect(words.map((each) => each.text)).toEqual(['Fair', 'Saturday', 'Come']);
  expect(words.every(({ x, w, y, h }) => x >= 0 && x + w <= 998 && y >= 0 && y + h <= 1080)).toBe(true);
  expect([words[0]?.font, words[2]?.bg?.color]).toEqual(['Lobster', '#aa0000']);
  // A table of many texts only grows or shrinks.
  const many = cleanPage({ w: 100, h: 100, els: Array.from({ length: 9 }, (_, row) => text(`${row}`, row * 10, 8)) });
  // Nine texts are one over the limit, so place and size just double with the page: x from 100 to
  // 200, size from 8 to 16.
  expect(layOutAnew(many, { w: 200, h: 200 }).els[0]).toMatchObject({ x: 200, size: 16 });
});
