/*
 * Checks the geometry and colours of posters: the free place for an added box, the bounds of the
 * page in several formats, the room for broken lines, and the written colours against those of a
 * brand. Most cases go through layOutPoster and read its elements by position, so they depend on
 * its order of pictures first, then the texts from the heading down.
 */
import { expect, test } from 'vitest';
import { cleanPage } from '#contract/powerups/design.ts';
import { freePlaceOnPage } from './free-place-on-page.ts';
import { layOutPoster } from './poster.ts';
import { piecesOfPoster } from './poster-pieces.ts';

test('what is added to a page covers no words, and lies on the page where all is full', () => {
  const text = (y: number, h: number) => ({ type: 'text', text: 'Open', x: 80, y, w: 500, h });
  const page = cleanPage({ w: 1000, h: 1000, els: [{ type: 'shape', w: 1000, h: 1000 }, text(60, 110), text(900, 90)] });
  const code = { x: 80, y: 935, w: 200, h: 200 };
  // The code is first pulled up to y 800, where it still covers the text at 900. Of the places 50
  // apart, those in its columns need y at most 700, and x 100 is nearer to 80 than x 50 is. The
  // shape fills the page but does not count, or no place would be free.
  expect(freePlaceOnPage(page, code)).toEqual({ x: 100, y: 700 });
  expect(freePlaceOnPage(page, { ...code, y: 300 })).toEqual({ x: 80, y: 300 });
  // The two texts cover x 80 to 1000 from top to bottom, and the 80 left beside them is too narrow
  // for a box of 200. So the box's own place is used, moved up from 935 to 800 to end at the
  // page's edge.
  expect(freePlaceOnPage({ ...page, els: cleanPage({ els: [text(0, 1000), { ...text(0, 1000), x: 500 }] }).els }, code)).toEqual({
    x: 80,
    y: 800,
  });
});

test('all that the AI writes for a page is there and lies on it, whatever its size', () => {
  const lines = Array(4).fill('A line of some length'.repeat(3));
  const list = Array(5).fill({ what: 'Coffee', value: '3 €' });
  const drawn = { code: 'https://fair.example', map: { countries: [{ country: 'ES' }] } };
  const words = { heading: 'A long heading about our summer party', lines, list, button: 'Come', ...drawn };
  for (const [w, h] of [
    [1080, 1080],
    [1500, 500],
    [1080, 2700],
    [500, 500],
  ] as const)
    for (const photo of ['', 'A garden']) {
      const page = layOutPoster({ ...words, photo, background: '#ffffff', accent: '#f97316' }, { w, h });
      const els = page.els as { type: string; x: number; y: number; w: number; h: number }[];
      // Comparing the offending elements with an empty list makes a failure show which ones stick
      // out.
      expect(els.filter((each) => each.x < 0 || each.y < 0 || each.x + each.w > w || each.y + each.h > h)).toEqual([]);
      expect(els.map(({ type }) => type).filter((type) => type !== 'text')).toEqual([...(photo ? ['image'] : []), 'table', 'map', 'qr']);
    }
});

test('a heading has room for its lines, which end between words', () => {
  const words = { heading: 'Our summer party is coming!', lines: ['Join us'], list: [], photo: 'A garden' };
  const { els } = layOutPoster({ ...words, background: '#ffffff', accent: '#ffffff' }, { w: 640, h: 480 });
  const [, heading, line] = els as { y: number; size: number }[];
  // The words have 257 across at size 54, about 4.8 times the size, which breaks them into four
  // lines: "Our", "summer", "party is", "coming!". With the gap the next text starts about 4.85
  // sizes lower; three lines would give only 3.75.
  expect(((line?.y ?? 0) - (heading?.y ?? 0)) / (heading?.size ?? 1)).toBeGreaterThan(4 * 1.1);
});

test('a page has the colours that were written for it, whatever those of the brand are', () => {
  const brand = { words: '', colors: ['#7a1f5c'], headingFont: '', bodyFont: '' };
  const words = { heading: 'Summer party', lines: [], list: [], button: 'Come' };
  const { bg, els } = layOutPoster({ ...words, background: '#fdf8f3', accent: '#f5efe6' }, { w: 640, h: 480 }, brand);
  // Without a photo or a logo the heading is the first element and the button the second.
  const [, button] = els as { bg?: { color: string } }[];
  expect([bg, button?.bg?.color]).toEqual(['#fdf8f3', '#f5efe6']);
});

test('a list has room for its longest words, on the page of a design as in a frame', () => {
  const list = [{ what: 'Where', value: 'At the old boathouse behind the school, where we met last summer, by the lake' }];
  const words = { heading: 'Come!', lines: [], list, background: '#ffffff', accent: '#ffffff' };
  const page = cleanPage(layOutPoster(words, { w: 1500, h: 2100 }));
  const [, value] = piecesOfPoster(page).slice(-2) as { w: number; h: number; fontSize: number }[];
  // The table is the last element, so its two cells are the last pieces. The short label would get
  // less than a fifth of the 1260 across, but a column has at least 0.2, which leaves 1008 for the
  // value. Its three lines make the row 4.5 sizes high, and 4.5 / 1.25 is 3.6, rounded down to 3.
  expect([value?.w, Math.floor((value?.h ?? 0) / (value?.fontSize ?? 1) / 1.25)]).toEqual([1008, 3]);
});
