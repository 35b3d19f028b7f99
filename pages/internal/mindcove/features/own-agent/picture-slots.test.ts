/*
 * Checks how picture prompts are found in an agent's data, which size they ask for, and how the
 * finished pictures take their places. Finding and filling are tested together, because a picture
 * returns to its slot by the id that slotsIn gave it.
 */
import { expect, test } from 'vitest';
import { fillSlots, htmlSlotSize, slotSize, slotsIn, walkMarkdownImageSlots } from './picture-slots.ts';

// 2048 by 512 is halved, and 100 by 50 enlarged four times. 5000 by 10 stops at 1024 by 200, so
// its proportions are lost; without a parent the picture is square.
test.each([
  [{ w: 2048, h: 512 }, [1024, 256]],
  [{ width: 100, height: 50 }, [400, 200]],
  [{ w: 5000, h: 10 }, [1024, 200]],
  [null, [1024, 1024]],
])('a picture for %o is made in %o', (parent, [width, height]) => {
  expect(slotSize(parent)).toEqual({ width, height });
});

// A single known side serves for both, 40.4 is rounded, and the data attributes win over width.
test.each([
  ['<img style="width: 40.4px">', { w: 40, h: 40 }],
  ['<img data-img-width="300" data-img-height="200" width="10">', { w: 300, h: 200 }],
  ["<img style='height:20px' width='30'>", { w: 30, h: 20 }],
  ['<img alt="x">', {}],
])('the size of %s', (tag, size) => {
  expect(htmlSlotSize(tag)).toEqual(size);
});

test('a prompt in a text becomes its picture, or nothing; one without words stays', () => {
  const text = 'A ![bee](prompt::"a bee") and ![x](prompt::"")';
  expect(walkMarkdownImageSlots(text, (prompt) => `/${prompt.replace(' ', '-')}.png`)).toBe('A ![bee](/a-bee.png) and ![x](prompt::"")');
  expect(walkMarkdownImageSlots(text, () => '')).toBe('A  and ![x](prompt::"")');
});

// Quotes and brackets inside a prompt must not end it early, nor may the text after the picture be
// swallowed.
test.each([
  ['![a](prompt::"A bee (close up) on a rose")!', 'A bee (close up) on a rose', '![a](/1.png)!'],
  ["![a](prompt::'The bee's nest (old)' ) (b)", "The bee's nest (old)", '![a](/1.png) (b)'],
  ['![a](prompt::A bee (close up) on a rose) and (b)', 'A bee (close up) on a rose', '![a](/1.png) and (b)'],
  ['<p><img alt="a" src=\'prompt::A "big" bee\' width=80></p>', 'A "big" bee', '<p><img alt="a" src="/1.png" width=80></p>'],
])('the whole prompt of %s is read', (text, prompt, filled) => {
  expect(slotsIn({ text }).map((slot) => slot.prompt)).toEqual([prompt]);
  expect(fillSlots({ text }, [{ id: prompt, url: '/1.png' }])).toEqual({ text: filled });
});

test('the same picture is made once, for components, documents and pages', () => {
  const layout = JSON.stringify([{ t: 'QZ_ImageComp', w: 400, h: 300, iid: 'prompt::A bee' }]);
  const payload = { data: { generatedui: layout, generatedDoc: '![b](prompt::a  bee)', html: '<img src="prompt::A bee" width="80">' } };
  // Three spellings, differing in case and spaces, share one ck and make one slot. Its size is the
  // 400 by 300 of the layout, not the 80 of the page.
  expect(slotsIn(payload)).toEqual([{ id: 'A bee', prompt: 'A bee', width: 400, height: 300, ck: 'prompt:a bee' }]);
  const { data } = fillSlots(payload, [{ id: 'A bee', imageID: 'one', url: '/one.png', width: 1024, height: 768 }]);
  const oes = { width: 1024, height: 768 };
  expect(JSON.parse(data.generatedui)).toEqual([{ t: 'QZ_ImageComp', w: 400, h: 300, iid: 'one', oes }]);
  expect([data.generatedDoc, data.html]).toEqual(['![b](/one.png)', '<img src="/one.png" width="80">']);
  // Without a picture the markup goes, and the document is left empty.
  expect(fillSlots(payload, []).data.generatedDoc).toBe('');
});
