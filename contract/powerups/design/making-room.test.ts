/*
 * Lets a heading on a 1000 by 1000 page grow from 100 to 200 high and checks where the other
 * elements end up. The elements of a table row pass through `cleanDoc`, the heading is written,
 * and the resulting y values are compared by id. Rows with unchanged places stand for moves that
 * are refused or not needed.
 */
import { expect, test } from 'vitest';
import { cleanDoc, designChanges } from '../design.ts';

const text = (id: string, y: number, more: object = {}) => ({ id, type: 'text', text: id, x: 100, y, w: 600, h: 100, ...more });
const box = (id: string, y: number, h: number, more: object = {}) => ({ id, type: 'shape', x: 100, y, w: 600, h, ...more });

/** A heading of one line gets a second one. */
test.each([
  ['the text below', [text('sub', 220)], { sub: 320 }],
  [
    'no more than it has to: the room above what follows is used first',
    [text('sub', 220), box('photo', 400, 200)],
    { sub: 320, photo: 440 },
  ],
  ['a button with the words on it', [box('button', 280, 80), text('words', 305, { h: 40 })], { button: 380, words: 405 }],
  ['nothing that it does not reach', [text('far', 301)], { far: 301 }],
  ['no picture that it runs over', [box('photo', 220, 200)], { photo: 220 }],
  ['nothing beside it', [text('beside', 220, { x: 750, w: 200 })], { beside: 220 }],
  ['nothing that is locked', [text('sub', 220, { lock: true })], { sub: 220 }],
  ['nothing off the page', [text('sub', 220), box('photo', 330, 640)], { sub: 220, photo: 330 }],
  ['nothing off its card', [box('card', 50, 300), text('sub', 220)], { card: 50, sub: 220 }],
  ['nothing onto others', [text('sub', 220), box('bar', 350, 650, { x: 0, w: 1000 })], { sub: 220, bar: 350 }],
])('a text that grows moves %s', (_name, others, places) => {
  const document = cleanDoc({ pages: [{ id: 'one', w: 1000, h: 1000, els: [...others, text('heading', 100)] }] });
  // The heading now ends at 300, not 200. With 20 of air, `sub` goes from 220 to 320 and ends at
  // 420, so `photo` goes from 400 to 440.
  designChanges.write(document, { id: 'heading', text: 'Two lines', h: 200 });
  const found = document.pages[0]?.els.filter(({ id }) => id !== 'heading').map(({ id, y }) => [id, y]) ?? [];
  expect(Object.fromEntries(found)).toEqual(places);
});
