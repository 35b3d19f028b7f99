/*
 * Checks what edits do to a video document: its scenes, recordings, voices, pictures and
 * entrances. Small builders make plain elements and scenes, and `video` passes them through
 * `readVideo`, so a test starts from the form that reading gives. The changes write into the
 * document they are given, which is why a test calls them one after another and then looks at the
 * same object. Some changes act on the scene at index `page`, others on a scene named by its id,
 * and several tests make these two differ.
 */
import { expect, test } from 'vitest';
import { type DesignDocument, pageOf } from './design.ts';
import { boxFor, entranceFor, keepMedia, keepSound, readVideo, shapeFor, videoChanges } from './video.ts';

/**
 * What is in `more` comes last and so wins over the defaults.
 */
const text = (id: string, more = {}) => ({ id, type: 'text', text: 'Hello', x: 100, y: 100, w: 300, size: 80, ...more });
const clip = { id: 'clip', type: 'clip', src: 'https://example.com/a.mp4' };
/**
 * The id of the text follows from that of the scene, so scene "a" holds "a-text" unless `more`
 * brings other `els`.
 */
const scene = (id: string, more = {}) => ({ id, w: 1920, h: 1080, els: [text(`${id}-text`)], ...more });
const video = (...pages: object[]): DesignDocument => readVideo({ page: 0, pages });
const orderOf = ({ pages }: DesignDocument) => pages.map(({ id }) => id).join(' ');

// The two pushes alternate, while a pan or no camera at all is followed by a push in.
test.each([
  ['push-in', 'push-out'],
  ['push-out', 'push-in'],
  ['pan-left', 'push-in'],
  [undefined, 'push-in'],
])('after a scene with the camera %s comes one with %s, on the same ground', (before, after) => {
  // Where `before` is undefined the spread adds nothing, so that scene has no `cam` key at all.
  const document = video(scene('a', { bg: '#ffee00', ...(before && { cam: { fx: before } }) }), scene('b'));
  const id = videoChanges.addPage(document);
  // The new scene comes directly behind the one that shows, not at the end, and then shows itself.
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
  videoChanges.addPage(document);
  // The exact comparison matters here: a `trans` or `cam` with a value would make it fail, where
  // `toMatchObject` would let it pass.
  expect(pageOf(document)).toEqual({ id: expect.any(String), w: 1920, h: 1080, bg: '#ffffff', els: [] });
});

test('a video begins with its first recording, in its shape and length, and a second one gets a scene of its own', () => {
  const document = video();
  const recording = { src: 'https://example.com/a.webm', w: 800, h: 1500, dur: 7.25 };
  expect(videoChanges.addClip(document, recording)).toBeDefined();
  // The height of 1500 grows to 1920, a factor of 1.28, so the width of 800 becomes 1024. The
  // scene lasts 7.3 seconds, a tenth being the finest step, while `vdur` keeps the exact 7.25.
  expect(pageOf(document)).toMatchObject({ w: 1024, h: 1920, dur: 7.3, els: [{ type: 'clip', w: 1024, h: 1920, vw: 800, vdur: 7.25 }] });
  videoChanges.addClip(document, { ...recording, dur: 0.4 });
  // The spread copies only the outer object, so both share one `pages` array and the new scene
  // appears in `document` too. With `page` at 0 it lands behind the first scene, ahead of the one
  // added before it.
  videoChanges.addClip({ ...document, page: 0 }, { ...recording, dur: 300 });
  // The length of a scene is held within bounds: 300 seconds become 120, and 0.4 become 1.
  expect(document.pages.map(({ dur, els }) => [dur, els.length])).toEqual([
    [7.3, 1],
    [120, 1],
    [1, 1],
  ]);
});

test('among other things a recording leaves them room', () => {
  const document = video(scene('a'));
  videoChanges.addClip(document, { src: 'https://example.com/a.webm' });
  // The recording takes 0.6 of each side, 1152 by 648, and stands in the middle: (1920 - 1152) / 2
  // is 384 and (1080 - 648) / 2 is 216.
  expect(document.pages).toMatchObject([{ id: 'a', els: [{ type: 'text' }, { type: 'clip', w: 1152, h: 648, x: 384, y: 216 }] }]);
});

test('the things of copied scenes continue those of the first one', () => {
  const document = video(scene('a', { trans: { fx: 'flash', dur: 1 } }));
  videoChanges.addPage(document, { duplicate: true });
  videoChanges.addPage(document, { duplicate: true });
  const els = document.pages.map((page) => page.els[0]);
  // The original gets a link as well, its own id. The second copy carries that same link on, so
  // all three count as one thing although their ids differ.
  expect(els.map((element) => element?.link)).toEqual(['a-text', 'a-text', 'a-text']);
  expect(new Set(els.map((element) => element?.id)).size).toBe(3);
  expect(document.pages.map(({ trans }) => trans?.fx)).toEqual(['flash', 'morph', 'morph']);
});

test('a copy beside its original is a thing of its own, and one in the next scene continues it', () => {
  const document = video(scene('a', { els: [text('t', { link: 't' })] }), scene('b'));
  // Cloned before anything is pasted, and used twice: a paste that removed the link from the
  // copies themselves would spoil the second one.
  const copies = { els: structuredClone(document.pages[0]?.els) };
  videoChanges.paste(document, { copies });
  videoChanges.paste({ ...document, page: 1 }, { copies });
  // Scene "a" already holds something with the link "t", so the copy there loses it. Scene "b" has
  // none, so the copy keeps it.
  expect(document.pages.map(({ els }) => els.at(-1)?.link)).toEqual([undefined, 't']);
});

// A step beyond either end stops at that end, so "a" by -1 and "c" by 1 change nothing.
test.each([
  ['a', -1, 'a b c'],
  ['a', 1, 'b a c'],
  ['c', 1, 'a b c'],
  ['c', -2, 'c a b'],
])('scene %s goes %i places, and the one that shows stays the same', (id, by, order) => {
  const document = { ...video(scene('a'), scene('b'), scene('c')), page: 1 };
  videoChanges.moveScene(document, { id, by });
  expect(orderOf(document)).toBe(order);
  // `page` is an index, so it has to follow the scene: in "b a c" it goes from 1 to 0, and in "c a
  // b" to 2.
  expect(pageOf(document)?.id).toBe('b');
});

test('all scenes have one size, also one that somebody added while the video got another', () => {
  const document = video(scene('a'), scene('b'));
  videoChanges.resizePage(document, { w: 1080, h: 1920 });
  expect(document.preset).toBe('video-story');
  // The late scene still measures 1920 by 1080, and reading gives it the size of the others.
  const merged = readVideo({ ...document, pages: [...document.pages, scene('late')] });
  expect(merged.pages.map(({ w, h }) => `${w} ${h}`)).toEqual(['1080 1920', '1080 1920', '1080 1920']);
  videoChanges.resizePage(merged, { w: 1000, h: 1920 });
  // A size without a preset of its own must clear the old name, or the document would still claim
  // to be a story.
  expect(merged.preset).toBeUndefined();
});

test('a template changes what a scene shows, and neither its size nor its timing', () => {
  const timing = { dur: 7, trans: { fx: 'flash', dur: 1 }, cam: { fx: 'pan-left' } };
  const document = video(scene('a', timing));
  videoChanges.useTemplate(document, { page: { w: 1000, h: 1000, dur: 2, bg: '#112233', els: [text('new')] } });
  expect(pageOf(document)).toMatchObject({ id: 'a', w: 1920, h: 1080, bg: '#112233', ...timing });
});

test('a scene plays between half a second and two minutes, and a cut is no transition', () => {
  const document = video(scene('a'), scene('b', { trans: { fx: 'fade', dur: 1 }, dur: 3 }));
  // Without an id the change applies to the scene that shows, here "a".
  videoChanges.setScene(document, { dur: 500 });
  videoChanges.setScene(document, { id: 'b', trans: { fx: 'none' }, dur: undefined });
  expect(document.pages[0]?.dur).toBe(120);
  // The key itself has to go, since one that holds undefined would still count as a property.
  expect(document.pages[1]).not.toHaveProperty('trans');
  expect(document.pages[1]).not.toHaveProperty('dur');
});

// Size alone does not decide: at 100 a headline of 40 characters gets "mask", but 120 characters
// only rise. The number counts up although its size is just 40.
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
  videoChanges.autoAnimate(document);
  const [low, high, fixed] = pageOf(document)?.els ?? [];
  // "low" comes first in the list but stands further down, at 600 against 10, so the order of
  // entrances follows the position and not the list.
  expect(low?.anim?.in?.at).toBeGreaterThan(high?.anim?.in?.at as number);
  expect(fixed?.anim).toBeUndefined();
  // Reading the result again changes nothing, so the chosen entrances already have the form in
  // which they are read.
  expect(readVideo(document)).toEqual(document);
});

// A square is as far from 16:9 as from 9:16, and it takes the shape of `doc`, as does a scene
// without a size.
test.each([
  [{ w: 1080, h: 1350 }, 'upright'],
  [{ w: 1080, h: 1080 }, 'wide'],
  [{ w: 1920, h: 1080 }, 'wide'],
  [undefined, 'wide'],
])('of the shapes of a template a scene of %o takes the %s one', (size, title) => {
  const shape = (name: string, w: number, h: number) => ({ title: name, pages: [{ w, h }] });
  // A shape of 0 by 0 has no proportion to compare, since 0 / 0 is NaN, and must not be chosen.
  const template = { doc: shape('wide', 1920, 1080), alts: [shape('none', 0, 0), shape('upright', 1080, 1920)] };
  expect(shapeFor(template, size)).toMatchObject({ title });
});

const picture = { id: 'photo', type: 'image', src: 'a', x: 10, y: 20, w: 300, h: 200, zoom: 2, mask: 'star' };
const sceneSize = { w: 1920, h: 1080 };

// A replacement keeps the box of the old picture, even where the place is the whole scene. A new
// object is a square of 0.6 of the height, 648, in the middle: (1920 - 648) / 2 is 636. A film
// fills the scene even as an object.
test.each([
  [
    { kind: 'image', mode: 'replace', place: 'scene' },
    { x: 10, y: 20, w: 300, h: 200 },
  ],
  [
    { kind: 'image', mode: 'add', place: 'object' },
    { x: 636, y: 216, w: 648, h: 648 },
  ],
  [
    { kind: 'image', mode: 'add', place: 'scene' },
    { x: 0, y: 0, ...sceneSize },
  ],
  [
    { kind: 'video', mode: 'add', place: 'object' },
    { x: 0, y: 0, ...sceneSize },
  ],
] as const)('what is made as %o gets its box', (order, box) => {
  expect(boxFor(order, sceneSize, picture)).toEqual(box);
});

test('what a model has made comes into the scene that it was made for', () => {
  const document = video(scene('a', { els: [text('words'), picture] }), scene('b'));
  // Another scene shows by the time the picture arrives, so its place must come from `scene` and
  // not from `page`.
  document.page = 1;
  const made = { scene: 'a', prompt: 'A kite', box: { x: 0, y: 0, ...sceneSize } };
  const drawn = { src: 'b', nw: 900, nh: 600 };
  expect(videoChanges.placeMade(document, { ...made, instead: 'photo', picture: drawn })).toBe('photo');
  expect(document.pages[0]?.els[1]).toMatchObject({ id: 'photo', src: 'b', mask: 'star', w: 300, prompt: 'A kite' });
  // The zoom belonged to the old picture and goes with it, while mask, box and id stay.
  expect(document.pages[0]?.els[1]).not.toHaveProperty('zoom');
  videoChanges.placeMade(document, { ...made, picture: drawn });
  videoChanges.placeMade(document, { ...made, instead: 'photo', film: { src: 'c', w: 848, h: 480, dur: 5 } });
  // The picture that replaces nothing goes to the front of the list, before the words. The film
  // takes over the box of the photo, not the one in `made`.
  expect(document.pages[0]?.els).toMatchObject([{ type: 'image', w: 1920 }, { id: 'words' }, { type: 'clip', x: 10, w: 300, vdur: 5 }]);
  // A scene plays one film.
  videoChanges.placeMade(document, { ...made, film: { src: 'd' } });
  // Scene "a" has its film by now, so the next one gets a new scene right behind it. "b" moves
  // from index 1 to 2 and still shows.
  expect(document.pages.map(({ els }) => els.length)).toEqual([3, 1, 1]);
  expect(pageOf(document)?.id).toBe('b');
  expect(videoChanges.placeMade(document, { ...made, scene: 'gone', picture: drawn })).toBeUndefined();
});

test('what is read aloud belongs to its line, and stays beside another one that no longer says it', () => {
  const document = video(scene('a', { vo: { text: 'Hello' } }), scene('b'));
  const read = { src: '/a.wav', dur: 2, said: 'Hello', words: [[0, 2, 'Hello']] as [number, number, string][] };
  videoChanges.setVoice(document, { id: 'a', ...read });
  expect(document.pages[0]?.vo).toEqual({ text: 'Hello', at: 0.3, ...read });
  const late = { id: 'a', ...read, src: '/late.wav', said: 'Hi' };
  // The line already has a sound that says its text, so a reading of other words must not replace
  // it.
  videoChanges.setVoice(document, late);
  expect(document.pages[0]?.vo?.src).toBe('/a.wav');
  videoChanges.setScene(document, { id: 'a', vo: { ...document.pages[0]?.vo, text: 'Good morning' } });
  videoChanges.setVoice(document, late);
  // Once the text has changed, the old sound no longer fits, and the late one may take its place.
  // Its `said` is not kept, as "Hi" is not the line either.
  expect(document.pages[0]?.vo).toEqual({ text: 'Good morning', at: 0.3, src: '/late.wav', dur: 2, words: read.words });
  videoChanges.setVoice(document, { id: 'b', ...read });
  // A scene without a line gets none from a reading that arrives for it.
  expect(document.pages[1]).not.toHaveProperty('vo');
});

test('whoever writes a video anew without its sounds leaves them to the lines that stay', () => {
  const voiced = { vo: { text: 'Hello', src: '/a.wav', said: 'Hello', dur: 2 } };
  const old = video(scene('a', voiced), scene('b', voiced));
  old.video = { fps: 60, captions: true, music: { src: '/m.mp3', dur: 9, vol: 0.2, duck: true } };
  const document = video(
    scene('a', { vo: { text: 'Hello' } }),
    scene('b', { vo: { text: 'Bye' } }),
    scene('new', { vo: { text: 'Hello' } }),
  );
  keepSound(document, old);
  // Both the id of the scene and the text must agree: "b" says something else now, and "new" says
  // the same words but is another scene.
  expect(document.pages.map(({ vo }) => vo?.src)).toEqual(['/a.wav', undefined, undefined]);
  // Captions and music come over from the old video, but its rate of 60 does not.
  expect(document.video).toEqual({ ...old.video, fps: 30 });
});

test('pictures and recordings whose addresses were cut short get them back', () => {
  const long = `https://example.com/${'a'.repeat(90)}.jpg`;
  const [image, film] = [
    { id: 'p', type: 'image', src: long, prompt: 'A kite', zoom: 2, nw: 900 },
    { ...clip, src: long, vw: 800, vh: 600, trim: [1, 2], zooms: [{ t0: 1, t1: 2 }], events: 'track' },
  ];
  const old = video(scene('a', { els: [image, film], bgImg: { src: long, op: 1 } }));
  const rewritten = (first: object, second: object) => {
    // The elements now stand in scene "other", so they have to be found by their own ids and not
    // by their scene.
    const document = video(
      scene('other', { bgImg: { src: 'x', op: 1 }, els: [first, second] }),
      scene('a', { els: [], bgImg: { src: long.slice(0, 40), op: 0.5 } }),
    );
    keepMedia(document, old, new Set(['skipped']));
    return document;
  };
  // What the new version says about the look stays, such as the zoom of 3. What describes the file
  // comes from the old one: `nw` is 900 again, and `vw` goes from 1920 back to 800.
  const cut = rewritten({ ...image, src: long.slice(0, 50), zoom: 3, nw: undefined }, { ...clip, src: '', vw: 1920 });
  expect(cut.pages[0]?.els).toMatchObject([
    { src: long, zoom: 3, nw: 900 },
    { src: long, vw: 800, trim: [1, 2], zooms: [{ t0: 1 }], events: 'track' },
  ]);
  expect(cut.pages[1]?.bgImg).toEqual({ src: long, op: 0.5 });
  // Another prompt asks for another picture, so the old address must not return. A complete new
  // address for the recording is kept as well.
  const wanted = rewritten({ ...image, src: '', prompt: 'A lighthouse' }, { ...clip, src: 'https://example.com/new.mp4' });
  expect(wanted.pages[0]?.els.map((element) => Reflect.get(element, 'src'))).toEqual([undefined, 'https://example.com/new.mp4']);
});
