/*
 * Checks how recordings enter a video and get scenes, lengths, zooms and places. Most tests build
 * a document with `video`, which passes through `readVideo`, change it in place through
 * `videoChanges`, and then look at its pages and elements. The rest call the length functions
 * directly, or let `takeWebClips` empty the places in an AI answer before that answer is read as a
 * document.
 */
import { expect, test } from 'vitest';
import { clipLength, lengthFor, readVideo, takeWebClips, videoChanges } from '../video.ts';

/**
 * `more` is spread last, so a test can override the length or the address.
 */
const clip = (id: string, more = {}) => ({ id, type: 'clip', src: `https://example.com/${id}.webm`, w: 800, h: 450, vdur: 5, ...more });
const picture = { id: 'picture', type: 'image', src: 'https://example.com/a.png' };
const video = (els: object[], more = {}) => readVideo({ pages: [{ id: 'a', w: 1920, h: 1080, bg: '#ffee00', els, ...more }] });

test('what is pasted onto a scene with a recording stays there, and each further recording gets a scene of its own', () => {
  const document = video([clip('first')]);
  // The picture stays on the scene that shows, while the clips move out. Their lengths are held
  // between 1 and 120 seconds: 0.4 becomes 1 and 300 becomes 120. A length of 0 counts as unknown
  // and takes that of the scene that shows, here 4.
  const copies = { els: [clip('one', { vdur: 0.4 }), picture, clip('two', { vdur: 300 }), clip('three', { vdur: 0 })] };
  const selected = videoChanges.paste(document, { copies });
  expect(document.pages.map(({ dur, bg, els }) => [dur, bg, els.map(({ type }) => type).join()])).toEqual([
    [undefined, '#ffee00', 'clip,image'],
    [1, '#ffee00', 'clip'],
    [120, '#ffee00', 'clip'],
    [4, '#ffee00', 'clip'],
  ]);
  // The first added scene shows afterwards, and its clip is what is selected.
  expect([document.page, selected]).toEqual([1, [document.pages[1]?.els[0]?.id]]);
  // Reading the result again must change nothing.
  expect(readVideo(document)).toEqual(document);
});

test('an empty scene plays as long as the recording that it gets', () => {
  const document = video([]);
  videoChanges.addClip(document, { src: 'https://example.com/a.webm', dur: 7.25 });
  expect(document.pages.map(({ dur }) => dur)).toEqual([7.3]);
});

test('a full video takes the others of what is added, and no recording', () => {
  const document = video([clip('first')]);
  // Ends once `addPage` answers nothing, which is at 50 scenes.
  while (videoChanges.addPage(document));
  // The scene that shows must be the one with the recording, since that is what sets further clips
  // apart.
  document.page = 0;
  videoChanges.addEls(document, { els: [clip('one'), picture] });
  expect([document.pages.length, document.pages[0]?.els.map(({ type }) => type)]).toEqual([50, ['clip', 'image']]);
  expect(videoChanges.addClip(document, { src: 'https://example.com/b.webm' })).toBeUndefined();
});

const zoom = (t0: number, t1: number) => ({ t0, t1, x: 0.5, y: 0.5, s: 1.6 });

// Zoom times count from the start of the trim, which is 2 at first. Beginning at 3 moves them by
// -1: 0.5 to 1.9 becomes -0.5 to 0.9, and 0.2 to 0.8 is dropped because it ends before 0. An
// earlier end moves nothing, so the zoom at 9 is kept though only 4 seconds play.
test.each([
  [
    'begins later',
    [3, 20],
    [
      [-0.5, 0.9],
      [8, 9],
    ],
  ],
  [
    'ends earlier',
    [2, 6],
    [
      [0.5, 1.9],
      [0.2, 0.8],
      [9, 10],
    ],
  ],
  [
    'begins earlier',
    [0, 20],
    [
      [2.5, 3.9],
      [2.2, 2.8],
      [11, 12],
    ],
  ],
])('zooms stay where they are in a recording that %s', (_, trim, left) => {
  const document = video([clip('c', { vdur: 20, trim: [2, 20], zooms: [zoom(0.5, 1.9), zoom(0.2, 0.8), zoom(9, 10)] })]);
  videoChanges.applyProps(document, { els: [{ id: 'c', trim }] });
  const [element] = document.pages[0]?.els ?? [];
  expect(element?.type === 'clip' && element.zooms?.map(({ t0, t1 }) => [t0, t1])).toEqual(left);
});

test('all zooms get the depth that is chosen, and those that are given stay', () => {
  const document = video([clip('c', { zooms: [zoom(0, 1)] })]);
  videoChanges.applyProp(document, { ids: ['c'], key: 'screen', value: { zoom: true, depth: 2.5 } });
  expect(document.pages[0]?.els[0]).toMatchObject({ zooms: [{ s: 2.5 }] });
  // Zooms given along with a trim are taken as they are. Moved by the new start of 1, this one
  // would end at 0 and be dropped.
  videoChanges.applyProps(document, { els: [{ id: 'c', trim: [1, 5], zooms: [zoom(0, 1)] }] });
  expect(document.pages[0]?.els[0]).toMatchObject({ zooms: [{ t0: 0, s: 1.6 }] });
});

// The trim counts before the full length: 8.25 - 1 is 7.25, rounded to 7.3.
test.each([
  [{ vdur: 12.04 }, 12],
  [{ vdur: 300 }, 120],
  [{ vdur: 9, trim: [1, 8.25] as [number, number] }, 7.3],
])('a scene for %o is as long as what plays of it', (recording, length) => {
  expect(lengthFor(recording)).toBe(length);
  expect(clipLength({})).toBe(0);
});

test('an answer of the AI names recordings of the web, which leave their places until they come', () => {
  // The prefix matches in either case and after spaces, and the address ends at the next `::`. An
  // id with a space is replaced, and plain http is left alone.
  const els = [
    clip('one', { src: ' WEB::https://example.com/a.mp4::a cat' }),
    clip('no id', { src: 'web::https://example.com/b.mp4' }),
    clip('plain', { src: 'web::http://example.com/c.mp4' }),
  ];
  const made = { pages: [{ els }] };
  const [first, second, third] = takeWebClips(made);
  expect(first).toEqual({ id: 'one', url: 'https://example.com/a.mp4' });
  expect(second).toEqual({ id: expect.stringMatching(/^webclip2[a-z\d]{5}$/), url: 'https://example.com/b.mp4' });
  expect([third, els.map(({ src }) => src)]).toEqual([undefined, ['', '', 'web::http://example.com/c.mp4']]);
});

test('recordings of the web come into their own scenes, also where an answer calls all of them the same', () => {
  const scene = (src: string) => ({ els: [clip('clip', { src: `web::https://example.com/${src}` })] });
  const made = { pages: [scene('a.mp4'), scene('b.mp4')] };
  const found = takeWebClips(made);
  const document = readVideo(made);
  // Both clips got new ids, as the ids are compared before the first is changed. Otherwise both
  // recordings would land in the first scene.
  for (const { id, url } of found) videoChanges.placeWebClip(document, { id, src: url });
  expect(document.pages.map(({ els }) => els[0])).toMatchObject([
    { src: 'https://example.com/a.mp4' },
    { src: 'https://example.com/b.mp4' },
  ]);
});

test('the backdrop of a recording is any fill', () => {
  const bg = {
    type: 'linear',
    angle: 90,
    stops: [
      { o: 0, c: '#112233' },
      { o: 1, c: '#445566' },
    ],
  };
  expect(video([clip('c', { screen: { bg } })]).pages[0]?.els).toMatchObject([{ screen: { bg } }]);
});

// The square covers far less than 80% of the scene, so the recording fits inside: 400 wide gives
// 225 high, and y is 100 + 175 / 2, rounded to 188.
test.each([
  [
    { x: 100, y: 100, w: 400, h: 400 },
    { x: 100, y: 188, w: 400, h: 225, screen: { radius: 12, shadow: 0.25 } },
  ],
  [
    { x: 0, y: 0, w: 1920, h: 1080 },
    { x: 0, y: 0, w: 1920, h: 1080, screen: { chrome: 'none', bg: '#111418' } },
  ],
])('a recording of the web comes into its place %o', (box, placed) => {
  const document = video([clip('c', { src: '', ...box })]);
  const found = { src: 'https://example.com/a.mp4', w: 1920, h: 1080, dur: 8, title: 'Cat' };
  expect(videoChanges.placeWebClip(document, { id: 'gone', ...found })).toBe(false);
  expect(videoChanges.placeWebClip(document, { id: 'c', ...found })).toBe(true);
  // Dropping a place that has been filled leaves the recording there.
  videoChanges.dropWebClip(document, { id: 'c' });
  expect(document.pages[0]?.els).toMatchObject([{ id: 'c', src: found.src, vdur: 8, name: 'Cat', ...placed }]);
});
