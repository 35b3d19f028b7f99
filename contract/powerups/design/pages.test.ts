/*
 * Checks the changes that work on whole pages, and the lookups of colours, fonts and sizes beside
 * them. The tests build a document with `cleanDoc`, let `designChanges` alter it in place, and
 * then read pages, ids and the index of the page that shows. The order of calls matters, because
 * later steps in a test work on what earlier ones left behind, including which page shows.
 */
import { expect, test } from 'vitest';
import {
  cleanDoc,
  designChanges,
  docColors,
  fromTemplate,
  MAX_PAGES,
  PRESETS,
  pageOf,
  sizeCalled,
  textColorFor,
  usedFont,
} from '../design.ts';

/**
 * `more` is spread last, so it can replace the place and size given here as well as add fields.
 */
const box = (id: string, more: object = {}) => ({ id, type: 'shape', x: 0, y: 0, w: 100, h: 100, ...more });
const open = (...els: object[]) => cleanDoc({ pages: [{ id: 'one', w: 1080, h: 1080, els }] });

test('two people who begin a design at the same moment have one page in common', () => {
  const [ours, theirs] = [cleanDoc({}), cleanDoc({})];
  designChanges.resizePage(ours, { w: 1080, h: 1920, preset: 'story' });
  designChanges.resizePage(theirs, { w: 1080, h: 1080 });
  // The second call names no preset and still has to end as `square`. The page ids are compared
  // with each other, since two documents made separately from nothing must agree on them.
  expect([ours.preset, theirs.preset, ours.pages[0]?.id]).toEqual(['story', 'square', theirs.pages[0]?.id]);
  // One bad number refuses the whole size: the height stays 1920 although 100 would be usable.
  designChanges.resizePage(ours, { w: Number.NaN, h: 100 });
  // A size without a preset clears the one that was set, here `square`.
  designChanges.resizePage(theirs, { w: 999, h: 100 });
  expect([ours.pages[0]?.h, theirs.preset]).toEqual([1920, undefined]);
});

test('a duplicated page has ids of its own down to its connectors, and shows at once', () => {
  const document = open(box('a', { g: 'g' }), box('b', { x: 300, g: 'g' }), { id: 'l', type: 'line', from: 'a', to: 'b' });
  const id = designChanges.addPage(document, { duplicate: true });
  const [first, second] = document.pages;
  expect([document.page, second?.id]).toEqual([1, id]);
  const [a, b, line] = second?.els ?? [];
  expect(line).toMatchObject({ from: a?.id, to: b?.id });
  expect(first?.els).toMatchObject([{ id: 'a' }, { id: 'b' }, { from: 'a', to: 'b' }]);
  // Three elements on each of two pages must give six different ids, so an id shared between the
  // pages would show here.
  expect(new Set([...(first?.els ?? []), ...(second?.els ?? [])].map((each) => each.id)).size).toBe(6);
  designChanges.deletePage(document);
  expect([document.page, document.pages.length]).toEqual([0, 1]);
  // The last page cannot be taken away, so the count stays at one.
  designChanges.deletePage(document);
  expect(document.pages).toHaveLength(1);
});

test('a design takes no more pages than are read again', () => {
  const document = cleanDoc({ pages: Array.from({ length: MAX_PAGES }, () => ({})) });
  expect([designChanges.addPage(document), document.pages.length]).toEqual([undefined, MAX_PAGES]);
});

test('a template takes the place of the page that shows, and one with nothing on it does not', () => {
  const document = open(box('old'));
  designChanges.addPage(document);
  // The added page shows by now, so both templates aim at the second page. This one has no
  // elements and must change nothing; the next one replaces the page and brings the preset that
  // fits 1080 by 1920.
  designChanges.useTemplate(document, { page: { w: 500, h: 500, els: [] } });
  designChanges.useTemplate(document, { page: { id: 'template', w: 1080, h: 1920, els: [box('old')] } });
  expect(document).toMatchObject({
    preset: 'story',
    pages: [
      { id: 'one', els: [{ id: 'old' }] },
      { h: 1920, els: [{ type: 'shape' }] },
    ],
  });
  // The first page still holds an element called `old`, so the one from the template needs another
  // id.
  expect(document.pages[1]?.els[0]?.id).not.toBe('old');
});

test('a copy of a template can have another size, its connectors join the copies, and the template stays as it was', () => {
  const source = {
    w: 500,
    h: 500,
    els: [box('a'), box('b'), { id: 'l', type: 'line', from: 'a', to: 'b' }, { type: 'line', from: 'gone', to: 'b' }],
  };
  const before = structuredClone(source);
  const made = fromTemplate(source, { w: 1000, h: 2000 });
  const [a, b, link, loose] = made?.els ?? [];
  expect(made).toMatchObject({ w: 1000, h: 2000 });
  // A connector's end is renamed along with the element it points to. `gone` belongs to no element
  // of the source, so it stays as written.
  expect([link, loose]).toMatchObject([{ from: a?.id, to: b?.id }, { from: 'gone' }]);
  expect(a?.id).not.toBe('a');
  expect(source).toEqual(before);
  // A size of zero is no size, and the copy falls back to the 500 by 500 of its source.
  expect(fromTemplate(source, { w: 0, h: 0 })).toMatchObject({ w: 500, h: 500 });
  expect([fromTemplate({ els: [box('a')] }), fromTemplate({ w: 5, h: 5, els: [] }), fromTemplate(null)]).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
});

test('what the AI has made goes to the page that asked, which keeps the cast that was not described anew', () => {
  const cast = ['Ann', 'Bo'].map((name) => ({ name, description: `${name} in red`, ref: `https://pictures.example/${name}` }));
  const document = cleanDoc({
    preset: 'square',
    pages: [{ id: 'one', els: [box('a')], look: { style: 'ink', cast } }, { id: 'two' }],
    page: 1,
  });
  // Ann is described as before and keeps her picture, while Bo's new description makes his old
  // picture wrong, so his `ref` goes.
  const look = {
    cast: [
      { name: 'Ann', description: 'Ann in red' },
      { name: 'Bo', description: 'Bo in blue' },
    ],
  };
  designChanges.applyGen(document, { id: 'one', modify: true, page: { els: [box('new')], look } });
  expect(document).toMatchObject({
    page: 1,
    pages: [
      { id: 'one', els: [{ id: 'new' }] },
      { id: 'two', els: [] },
    ],
  });
  expect(document.pages[0]?.look?.cast?.map(({ ref }) => ref)).toEqual(['https://pictures.example/Ann', undefined]);
  // When the page that asked no longer exists, the result becomes a third page and shows at once,
  // so the work is not lost.
  designChanges.applyGen(document, { id: 'gone', page: { els: [box('late')] } });
  expect([document.pages.length, pageOf(document)?.els[0]?.id]).toEqual([3, 'late']);
});

test('a picture goes into its slot without the crop of the one before, and a new one takes half of the page', () => {
  const slot = { id: 'slot', type: 'image', zoom: 3, ox: 0.1, prompt: 'a cat', mask: 'star', w: 50, h: 50 };
  const document = open(slot, { ...slot, id: 'fixed', lock: true });
  designChanges.setPicture(document, { ids: ['slot', 'fixed'], src: 'photo', nw: 400, nh: 200 });
  // The new picture is half of 1080 wide, so 540 by 270 at its own proportions. `at` is its
  // centre: 300 - 270 gives x 30, and 200 - 135 gives y 65.
  const id = designChanges.addImage(document, { src: 'photo', nw: 400, nh: 200, at: { x: 300, y: 200 } });
  const [filled, fixed, added] = document.pages[0]?.els ?? [];
  expect([filled, fixed, added]).toMatchObject([{ src: 'photo', mask: 'star' }, { zoom: 3 }, { id, x: 30, y: 65, w: 540, h: 270 }]);
  // The crop and the prompt must be gone from the filled slot, not just changed, so the keys
  // themselves are compared. The locked slot keeps its three and gets no `src`.
  expect([filled, fixed].map((each) => Object.keys(each ?? {}).filter((key) => /zoom|ox|prompt|src/.test(key)))).toEqual([
    ['src'],
    ['zoom', 'ox', 'prompt'],
  ]);
});

test.each([
  ['two boxes', ['a', 'b'], ['a', 'b']],
  ['a group and a box', ['group:g', 'b'], ['large', 'b']],
  ['two members of one group', ['small', 'large'], undefined],
  ['three things', ['a', 'b', 'large'], undefined],
  ['a box and a line', ['a', 'line'], undefined],
])('an arrow between %s lies behind both', (_name, ids, ends) => {
  // `large` is 100 wide and `small` 10, and an arrow to the group has to end at `large`.
  const group = [box('small', { g: 'g', w: 10, y: 400 }), box('large', { g: 'g', y: 400 })];
  const document = open({ id: 'line', type: 'line' }, ...group, box('a'), box('b', { x: 500 }));
  const id = designChanges.connect(document, { ids });
  const { els = [] } = document.pages[0] ?? {};
  const at = els.findIndex((each) => each.id === id);
  // Where no arrow is expected `ends` is undefined, and so is the left side, because `findIndex`
  // then gives -1.
  expect(at < 0 ? undefined : els[at]).toEqual(ends && expect.objectContaining({ from: ends[0], to: ends[1] }));
  // Later elements lie in front, so both ends need a higher index than the arrow.
  if (ends) expect(ends.every((end) => els.findIndex((each) => each.id === end) > at)).toBe(true);
});

test('new things suit what is on the page', () => {
  const dark = open(box('ground', { w: 1080, h: 1080, fill: '#111827' }), box('a', { fill: '#FFF' }));
  const texts = [
    { id: 't', type: 'text', text: 'Hi', font: 'Lato', size: 90, color: '#ffffff' },
    { id: 'u', type: 'text', text: 'there', font: 'Lora', size: 20 },
  ];
  designChanges.addEls(dark, { els: texts });
  const page = pageOf(dark) as NonNullable<ReturnType<typeof pageOf>>;
  // The text of size 90 decides the heading font and the one of size 20 the body font.
  expect([textColorFor(page), usedFont(page, 'heading'), usedFont(page, 'body')]).toEqual(['#ffffff', 'Lato', 'Lora']);
  // `#FFF` and `#ffffff` are one colour and are listed once, in the long form.
  expect(docColors(page)).toEqual(['#ffffff', '#111827', '#111111']);
});

test('another look keeps where things lie and what they are called', () => {
  const document = open(box('a', { name: 'Sun', x: 40 }), box('b', { lock: true, fill: '#000000' }));
  designChanges.applyTheme(document, {
    els: [
      { id: 'a', fill: '#ff0000', x: 0, name: 'Moon' },
      { id: 'b', fill: '#ff0000' },
    ],
  });
  // The fill is taken over, but not the place or the name, and the locked box keeps even its fill.
  expect(document.pages[0]?.els).toMatchObject([{ name: 'Sun', x: 40, fill: '#ff0000' }, { fill: '#000000' }]);
});

test('who was drawn keeps that drawing, unless they were described anew meanwhile', () => {
  const document = cleanDoc({
    pages: [{ id: 'one', els: [box('a')], look: { cast: ['Ann', 'Bo'].map((name) => ({ name, description: name })) } }],
  });
  // The drawing for `bo` was made from the description `Else`, while the page now says `Bo`, so it
  // must be dropped.
  const drawn = ['Ann', 'Else'].map((description, index) => ({
    id: ['ann', 'bo'][index] ?? '',
    description,
    ref: 'https://pictures.example/a',
  }));
  designChanges.keepDrawings(document, { cast: drawn });
  expect(document.pages[0]?.look?.cast?.map(({ ref }) => ref)).toEqual(['https://pictures.example/a', undefined]);
});

// The picture is 500 by 250 on a page 1200 high. Words from 560 to 640 leave 560 on both sides,
// and the upper room wins with its middle at 280. Words from 500 to 580 leave more below, between
// 580 and 1200, with the middle at 890. In the last row 100 is left at either end, too little for
// 250.
test.each([
  ['in the middle', [], 600],
  ['above words that stand there', [{ y: 560, h: 80 }], 280],
  ['below them, where more room is', [{ y: 500, h: 80 }], 890],
  ['in the middle again where no room is left', [{ y: 100, h: 1000 }], 600],
])('a picture comes %s', (_name, texts, y) => {
  const els = texts.map((place, index) => ({ id: `${index}`, type: 'text', text: 'Fair', x: 300, w: 400, ...place }));
  const document = cleanDoc({ pages: [{ id: 'one', w: 1000, h: 1200, els }] });
  const id = designChanges.addImage(document, { src: 'photo', nw: 400, nh: 200 });
  const picture = document.pages[0]?.els.find((each) => each.id === id);
  expect((picture?.y ?? 0) + (picture?.h ?? 0) / 2).toBe(y);
});

// Case, a plural, a size in numbers and a longer name for the same thing all lead to a key. `post`
// must not pass for the beginning of `poster`, and an empty text matches nothing.
test.each([
  ['a4', 'a4'],
  ['A4 landscape', 'a4-landscape'],
  ['Posters', 'poster'],
  ['1080 × 1920', 'story'],
  ['youtube thumbnail', 'thumbnail'],
  ['visiting card', 'card'],
  ['post', undefined],
  ['graphic', undefined],
  ['', undefined],
])('who writes “%s” means the size %s', (text, key) => expect(sizeCalled(text, PRESETS)?.key).toBe(key));
