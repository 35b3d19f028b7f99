import { expect, test } from 'vitest';
import { type DesignDocument, pageOf } from './design.ts';
import { changes, entranceFor, readVideo, shapeFor } from './video.ts';

const text = (id: string, more = {}) => ({ id, type: 'text', text: 'Hello', x: 100, y: 100, w: 300, size: 80, ...more });
const clip = { id: 'clip', type: 'clip', src: 'https://example.com/a.mp4' };
const scene = (id: string, more = {}) => ({ id, w: 1920, h: 1080, els: [text(`${id}-text`)], ...more });
const video = (...pages: object[]): DesignDocument => readVideo({ page: 0, pages });
const orderOf = ({ pages }: DesignDocument) => pages.map(({ id }) => id).join(' ');

test.each([
  ['push-in', 'push-out'],
  ['push-out', 'push-in'],
  ['pan-left', 'push-in'],
  [undefined, 'push-in'],
])('after a scene with the camera %s comes one with %s, on the same ground', (before, after) => {
  const document = video(scene('a', { bg: '#ffee00', ...(before && { cam: { fx: before } }) }), scene('b'));
  const id = changes.addPage(document);
  expect(orderOf(document)).toBe(`a ${id} b`);
  expect(pageOf(document)).toMatchObject({
    id,
    w: 1920,
    bg: '#ffee00',
    trans: { fx: 'morph', dur: 0.8 },
    cam: { fx: after, amt: 0.6 },
    els: [],
  });
});

test('after a recording comes a white scene that simply begins', () => {
  const document = video(scene('a', { bg: '#ffee00', els: [clip], cam: { fx: 'push-in' } }));
  changes.addPage(document);
  expect(pageOf(document)).toEqual({ id: expect.any(String), w: 1920, h: 1080, bg: '#ffffff', els: [] });
});

test('a video begins with its first recording, in its shape and length, and a second one gets a scene of its own', () => {
  const document = video();
  const recording = { src: 'https://example.com/a.webm', w: 800, h: 1500, dur: 7.25 };
  expect(changes.addClip(document, recording)).toBeDefined();
  expect(pageOf(document)).toMatchObject({ w: 1080, h: 1920, dur: 7.3, els: [{ type: 'clip', w: 1080, h: 1920, vw: 800, vdur: 7.25 }] });
  changes.addClip(document, { ...recording, dur: 0.4 });
  changes.addClip({ ...document, page: 0 }, { ...recording, dur: 300 });
  expect(document.pages.map(({ dur, els }) => [dur, els.length])).toEqual([
    [7.3, 1],
    [120, 1],
    [1, 1],
  ]);
});

test('among other things a recording leaves them room', () => {
  const document = video(scene('a'));
  changes.addClip(document, { src: 'https://example.com/a.webm' });
  expect(document.pages).toMatchObject([{ id: 'a', els: [{ type: 'text' }, { type: 'clip', w: 1152, h: 648, x: 384, y: 216 }] }]);
});

test('the things of copied scenes continue those of the first one', () => {
  const document = video(scene('a', { trans: { fx: 'flash', dur: 1 } }));
  changes.addPage(document, { duplicate: true });
  changes.addPage(document, { duplicate: true });
  const els = document.pages.map((page) => page.els[0]);
  expect(els.map((element) => element?.link)).toEqual(['a-text', 'a-text', 'a-text']);
  expect(new Set(els.map((element) => element?.id)).size).toBe(3);
  expect(document.pages.map(({ trans }) => trans?.fx)).toEqual(['flash', 'morph', 'morph']);
});

test('a copy beside its original is a thing of its own, and one in the next scene continues it', () => {
  const document = video(scene('a', { els: [text('t', { link: 't' })] }), scene('b'));
  const copies = { els: structuredClone(document.pages[0]?.els) };
  changes.paste(document, { copies });
  changes.paste({ ...document, page: 1 }, { copies });
  expect(document.pages.map(({ els }) => els.at(-1)?.link)).toEqual([undefined, 't']);
});

test.each([
  ['a', -1, 'a b c'],
  ['a', 1, 'b a c'],
  ['c', 1, 'a b c'],
  ['c', -2, 'c a b'],
])('scene %s goes %i places, and the one that shows stays the same', (id, by, order) => {
  const document = { ...video(scene('a'), scene('b'), scene('c')), page: 1 };
  changes.moveScene(document, { id, by });
  expect(orderOf(document)).toBe(order);
  expect(pageOf(document)?.id).toBe('b');
});

test('all scenes have one size, also one that somebody added while the video got another', () => {
  const document = video(scene('a'), scene('b'));
  changes.resizePage(document, { w: 1080, h: 1920 });
  expect(document.preset).toBe('video-story');
  const merged = readVideo({ ...document, pages: [...document.pages, scene('late')] });
  expect(merged.pages.map(({ w, h }) => `${w} ${h}`)).toEqual(['1080 1920', '1080 1920', '1080 1920']);
  changes.resizePage(merged, { w: 1000, h: 1920 });
  expect(merged.preset).toBeUndefined();
});

test('a template changes what a scene shows, and neither its size nor its timing', () => {
  const timing = { dur: 7, trans: { fx: 'flash', dur: 1 }, cam: { fx: 'pan-left' } };
  const document = video(scene('a', timing));
  changes.useTemplate(document, { page: { w: 1000, h: 1000, dur: 2, bg: '#112233', els: [text('new')] } });
  expect(pageOf(document)).toMatchObject({ id: 'a', w: 1920, h: 1080, bg: '#112233', ...timing });
});

test('a scene plays between half a second and two minutes, and a cut is no transition', () => {
  const document = video(scene('a'), scene('b', { trans: { fx: 'fade', dur: 1 }, dur: 3 }));
  changes.setScene(document, { dur: 500 });
  changes.setScene(document, { id: 'b', trans: { fx: 'none' }, dur: undefined });
  expect(document.pages[0]?.dur).toBe(120);
  expect(document.pages[1]).not.toHaveProperty('trans');
  expect(document.pages[1]).not.toHaveProperty('dur');
});

test.each([
  ['1,200+', 40, 'count'],
  ['Forty characters for the great headline!', 100, 'mask'],
  ['A line below it', 50, 'words'],
  ['x'.repeat(120), 100, 'rise'],
  ['small print', 20, 'rise'],
])('"%s" in size %i comes in by itself as "%s"', (words, size, entrance) => {
  const [element] = video(scene('a', { els: [text('t', { text: words, size })] })).pages[0]?.els ?? [];
  expect(element && entranceFor(element, { w: 1920, h: 1080 }, 100)).toBe(entrance);
});

test('a video chooses entrances for what is not locked, one after the other', () => {
  const els = [text('low', { y: 600 }), text('high', { y: 10 }), text('fixed', { lock: true })];
  const document = video(scene('a', { els }));
  changes.autoAnimate(document);
  const [low, high, fixed] = pageOf(document)?.els ?? [];
  expect(low?.anim?.in?.at).toBeGreaterThan(high?.anim?.in?.at as number);
  expect(fixed?.anim).toBeUndefined();
  expect(readVideo(document)).toEqual(document);
});

test.each([
  [{ w: 1080, h: 1350 }, 'upright'],
  [{ w: 1080, h: 1080 }, 'wide'],
  [{ w: 1920, h: 1080 }, 'wide'],
  [undefined, 'wide'],
])('of the shapes of a template a scene of %o takes the %s one', (size, title) => {
  const shape = (name: string, w: number, h: number) => ({ title: name, pages: [{ w, h }] });
  const template = { doc: shape('wide', 1920, 1080), alts: [shape('none', 0, 0), shape('upright', 1080, 1920)] };
  expect(shapeFor(template, size)).toMatchObject({ title });
});
