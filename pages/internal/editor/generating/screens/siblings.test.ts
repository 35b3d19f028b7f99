/*
 * Checks how sibling screens share pictures and how their work is queued. The tail of the queue
 * lives in the imported module, so an inTurn call here waits for those made before it.
 */
import { expect, test } from 'vitest';
import { inTurn } from './in-turn.ts';
import { localReferenceImages, reusePictures } from './reuse-pictures.ts';

const picture = (iid: string, more: object = {}) => ({ t: 'QZ_ImageComp', x: 0, y: 0, w: 200, h: 100, iid, ...more });

test('the pictures of a screen that another one can use', () => {
  const many = Array.from({ length: 15 }, (_, index) => picture(`p${index}`, { prompt: 'x'.repeat(200) }));
  // The empty picture and the placeholder take no number. The fifteen others sit under an
  // arbitrary key, are found all the same, and the search stops at twelve.
  const images = localReferenceImages(JSON.stringify({ c: [picture(''), picture('placeholder'), { t: 'QZ_Text', below: many }] }));
  expect(images.map(({ n, imageID }) => `${n} ${imageID}`)).toEqual(Array.from({ length: 12 }, (_, index) => `${index + 1} p${index}`));
  expect(images[0]).toMatchObject({ label: 'x'.repeat(120), w: 200, h: 100 });
  expect([localReferenceImages('{'), localReferenceImages(undefined)]).toEqual([[], []]);
});

test('empty pictures of a new screen show those of its sibling: the one that fits, else the next', () => {
  const reference = {
    c: [picture('runner', { text: 'Runner at night' }), picture('logo', { text: 'Logo', oes: { width: 100, height: 100 } })],
  };
  const [logo, other, own] = reusePictures([picture('', { text: 'Logo' }), picture('', { text: 'Zebra' }), picture('mine')], reference);
  expect([logo, other, own].map((each) => each?.iid)).toEqual(['logo', 'runner', 'mine']);
  // A logo of 100 by 100 must be cropped to cover a box of 200 by 100. The runner has no oes, so
  // its own 200 by 100 counts as the natural size and nothing is cut.
  expect([logo?.cr, other?.cr]).toEqual(['25.00,0.00,100.00,0.00', undefined]);
});

test('screens come one after the other; one that fails or never ends holds up no other', async () => {
  const order: string[] = [];
  const wait = (time: number) => new Promise((resolve) => setTimeout(resolve, time));
  const first = inTurn(() => wait(30).then(() => order.push('first')));
  const failing = inTurn(() => Promise.reject(new Error('no')));
  // This one never settles; its patience of 20 milliseconds is what lets the last one start.
  void inTurn(() => new Promise(() => {}), 20);
  const last = inTurn(async () => order.push('last'));
  await expect(failing).rejects.toThrow('no');
  await Promise.all([first, last]);
  expect(order).toEqual(['first', 'last']);
});
