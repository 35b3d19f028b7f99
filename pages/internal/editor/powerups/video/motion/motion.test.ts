/*
 * Checks the motion of videos on small documents whose results can be worked out by hand: when
 * scenes play, how cameras, elements and transitions move, and what captions, sound and recordings
 * do at a time. Most tests ask pure functions for a few chosen times, often just before and after
 * a change. The helpers below send their input through readVideo, so the functions get complete
 * elements and pages, as they would from a real document.
 */
import { expect, test } from 'vitest';
import type { DesignElement, DesignPage, ElementOf } from '#contract/powerups/design.ts';
import { MAX_TOTAL, readVideo } from '#contract/powerups/video.ts';
import { camAt, camFlow } from './camera.ts';
import { captionAt, captionBox, drawCaption } from './captions.ts';
import { barBox, maskBox } from './element.ts';
import { frameInner } from './frame.ts';
import { keyFrames } from './key-frames.ts';
import { morphPairs } from './morph.ts';
import { countedText, partial } from './partial.ts';
import { autoZooms, camera, cameraMatrix, cleanEvents, cursor, ripples } from './recordings.ts';
import { locate, scenes, total } from './scenes.ts';
import { audioPlan, gainAt } from './sound.ts';
import { state, wholesOf } from './state.ts';
import { transPlan } from './transitions.ts';

const fade = { fx: 'fade', dur: 2 };
/**
 * Pages get the ids s0, s1 and so on, and a size of 1000 by 500, which makes shares of the frame
 * easy to read. A test can replace any of these.
 */
const video = (...pages: object[]) => readVideo({ pages: pages.map((page, index) => ({ id: `s${index}`, w: 1000, h: 500, ...page })) });
/**
 * The type is only claimed by the caller; nothing checks that it fits the elements given.
 */
const elements = <Elements>(...els: object[]) => (video({ els }).pages[0] as DesignPage).els as Elements;
/**
 * The recording has the size of its box, so one of its pixels is one unit of the page.
 */
const clip = (fields: object) =>
  elements<[ElementOf<'clip'>]>({ id: 'c', type: 'clip', x: 0, y: 0, w: 1000, h: 500, vw: 1000, vh: 500, ...fields })[0];

test('scenes follow one another, and what lies beyond the longest length never plays', () => {
  // The second transition asks for 2 seconds but its scene has 1.5, so it is cut to that. The
  // third scene gives no length and gets 4 seconds, and "none" counts as no transition.
  const some = video({ dur: 3, trans: fade }, { dur: 1.5, trans: fade }, { trans: { fx: 'none', dur: 1 } });
  expect(scenes(some)).toEqual([
    { i: 0, t0: 0, dur: 3, keep: true },
    { i: 1, t0: 3, dur: 1.5, trans: { fx: 'fade', dur: 1.5 }, keep: false },
    { i: 2, t0: 4.5, dur: 4, keep: false },
  ]);
  // The second scene starts at 3, so 3.75 is 0.75 into it, and half of its transition of 1.5.
  expect(locate(some, 3.75)).toMatchObject({ i: 1, lt: 0.75, from: { i: 0, k: 0.5, d: 1.5, fx: 'fade' } });
  // Times before the start and after the end are pulled to the nearest moment; only a video
  // without pages has none.
  expect([locate(some, -1)?.lt, locate(some, 99)?.lt, locate(video(), 1)]).toEqual([0, 4, undefined]);
  // Five scenes of 110 fill 550 seconds. The sixth keeps the 50 that are left, and the seventh
  // gets 0, so no time ever leads to it.
  const long = video(...Array.from({ length: 7 }, () => ({ dur: 110 })));
  expect([total(long), scenes(long)[5]?.dur, scenes(long)[6]?.dur, locate(long, MAX_TOTAL - 1)?.i]).toEqual([MAX_TOTAL, 50, 0, 5]);
});

test('one camera leads through a transition without a jump, and never shows an edge', () => {
  const some = video({ dur: 2, cam: { fx: 'pan-left', amt: 2 } }, { dur: 2, trans: { fx: 'fade', dur: 1 }, cam: { fx: 'push-in' } });
  const [first, second] = some.pages as [DesignPage, DesignPage];
  // Twenty steps of 0.0499999 end just short of 3, where the transition would be over and the last
  // pose would no longer belong to it.
  const poses = Array.from({ length: 21 }, (_, step) => camFlow(some, locate(some, 2 + step * 0.0499999)));
  expect(poses[0]).toMatchObject({ k: expect.closeTo(1.16), tx: expect.closeTo(-72) });
  expect(camAt(first, 2, 2)).toMatchObject({ k: 1.16, tx: -72 });
  // At the end of the transition the shared camera has to meet the one of the second scene, which
  // is then 1 second old.
  expect(poses.at(-1)).toMatchObject({ k: expect.closeTo(camAt(second, 1, 2)?.k ?? 0, 3), tx: expect.closeTo(0, 1) });
  for (const pose of poses) {
    if (typeof pose !== 'object') throw new Error('no camera');
    // Scaled by k about the middle, a frame 1000 wide has (k - 1) * 500 to spare on each side. At
    // 1.16 that is 80, so a shift of 72 shows no edge.
    expect(Math.abs(pose.tx)).toBeLessThanOrEqual((pose.k - 1) * 500 + 1e-9);
  }
  // A scene with a recording gets no camera of its own, nor a shared one while it comes in.
  const withClip = video({}, { trans: fade, els: [{ type: 'clip' }], cam: { fx: 'push-in' } });
  expect([camFlow(withClip, locate(withClip, 4.5)), camAt(withClip.pages[1] as DesignPage, 1, 4)]).toEqual([undefined, undefined]);
});

test('an element waits, comes in, stays and leaves, unless the next scene takes it away', () => {
  const anim = { in: { fx: 'fade', at: 1, dur: 1, ease: 'linear' }, out: { fx: 'fade', dur: 1, ease: 'linear' } };
  const [element] = elements<[DesignElement]>({ type: 'shape', anim });
  // The scene lasts 4 seconds: the entrance runs from 1 to 2 and the exit from 3 to 4, so 1.5 and
  // 3.5 lie halfway through them.
  const opacities = [0.9, 1.5, 2.5, 3.5, 4].map((lt) => state(element, lt, 4).op);
  expect(opacities).toEqual([0, 0.5, 1, 0.5, 0]);
  // The last argument turns exits off, as in a scene that a transition takes away.
  expect(state(element, 4, 4, true).op).toBe(1);
});

test('things slide in from the side that the motion names, and out to it', () => {
  const slide = { fx: 'slide-left', dur: 1 };
  const [element] = elements<[DesignElement]>({ type: 'shape', anim: { in: slide, out: slide } });
  // One time lies within the entrance and one within the exit; a negative shift is to the left in
  // both.
  for (const lt of [0.2, 3.8]) expect(state(element, lt, 4).tx).toBeLessThan(0);
});

test('what is grouped and moves alike stays together, however large its parts are', () => {
  const anim = { in: { fx: 'rise', dur: 1 }, emph: { fx: 'float', dur: 1 } };
  const [body, button, other] = elements<[DesignElement, DesignElement, DesignElement]>(
    { id: 'body', type: 'shape', w: 300, h: 600, g: 'phone', anim },
    { id: 'button', type: 'shape', w: 40, h: 10, g: 'phone', anim },
    { id: 'other', type: 'shape', w: 40, h: 10, anim },
  );
  const whole = wholesOf([body, button, other]);
  // 0.3 falls into the rise and 1.3 into the floating after it, so both kinds of motion are
  // compared.
  const heights = [0.3, 1.3].map((lt) => [body, button, other].map((each) => state(each, lt, 4, false, whole(each)).ty));
  for (const [large, small, alone] of heights) {
    expect(small).toBe(large);
    expect(Math.abs(alone as number)).toBeLessThan(Math.abs(large as number));
  }
  // What grows keeps its place on what it stands on.
  const popping = { in: { fx: 'pop', dur: 1 } };
  const [card, face, beside] = elements<[DesignElement, DesignElement, DesignElement]>(
    { id: 'card', type: 'shape', x: 0, y: 0, w: 400, h: 100, g: 'card', anim: popping },
    { id: 'face', type: 'shape', x: 0, y: 0, w: 100, h: 100, g: 'card', anim: popping },
    { id: 'beside', type: 'shape', x: 500, y: 0, w: 100, h: 100, g: 'card', anim: popping },
  );
  const part = wholesOf([card, face, beside]);
  // The left edge after scaling: the middle, moved by tx, less half of the scaled width. Card and
  // face both start at 0, and must still share that edge while they grow.
  const edges = [card, face].map((each) => {
    const { sc, tx } = state(each, 0.2, 4, false, part(each));
    return each.x + each.w / 2 + tx - (each.w / 2) * sc;
  });
  expect(edges[1]).toBeCloseTo(edges[0] as number);
  // It has the same group but lies next to the card, not on it, so it grows about its own middle
  // and is not shifted.
  expect(state(beside, 0.2, 4, false, part(beside)).tx).toBe(0);
});

// Signs, separators and decimals stay as written while the number runs. From 3 to 1 each number
// holds for a third of the way: 0.6 still reads 2 and 0.7 already reads 1, where rounding 1.8 and
// 1.6 would give 2 for both.
test.each([
  ['12,500', 0, 0.5, '6,250'],
  ['$1,284 a day', 0, 0.5, '$642 a day'],
  ['98%', 90, 0.5, '94%'],
  ['4.2s', 0, 0.5, '2.1s'],
  ['1', 3, 0.3, '3'],
  ['1', 3, 0.6, '2'],
  ['1', 3, 0.7, '1'],
  ['1,250,000+', 0, 1, '1,250,000+'],
  ['-3 °C', 0, 0, '0 °C'],
  ['no number', 0, 0.5, 'no number'],
])('"%s" counts as it is written', (text, from, frac, expected) => {
  expect(countedText(text, from, frac)).toBe(expected);
});

test('a chart grows on the scale that it has in the end', () => {
  const data = [
    { label: 'a', value: 72 },
    { label: 'b', value: 4.2 },
  ];
  const [chart] = elements<[DesignElement]>({ type: 'chart', kind: 'bar', data, anim: { in: { fx: 'count' } } });
  // Halfway the values are halved, but the scale keeps its final 72. If it followed the values,
  // the longest bar would have its full length from the start.
  expect(partial(chart, { frac: 0.5 })).toEqual({
    data: [
      { label: 'a', value: 36 },
      { label: 'b', value: 2.1 },
    ],
    max: 72,
  });
  // Pieces of a pie fill it together.
  expect(partial({ ...chart, kind: 'pie' } as DesignElement, { frac: 0.5 })).toMatchObject({ whole: 76.2 });
  // Nothing is replaced once the count is done, so the element is drawn as it stands.
  expect(partial(chart, { frac: 1 })).toBeUndefined();
});

test('scenes share copies, and what looks the same', () => {
  const text = (id: string, words: string, more = {}) => ({ id, type: 'text', text: words, ...more });
  const some = video(
    { els: [text('a', 'Old words'), text('b', 'Our  **Plan**'), { id: 'r', type: 'shape', fill: '#ff0000' }] },
    { els: [text('c', 'New words', { link: 'a' }), text('d', 'our plan'), { id: 's', type: 'shape', fill: '#00ff00' }] },
  );
  const pairs = morphPairs(some.pages[0] as DesignPage, some.pages[1] as DesignPage);
  // The first pair is found by its link, though the words differ. The second is found by its
  // words, once marks, double spaces and capitals are gone. The shapes differ in fill, so they
  // stay apart.
  expect(pairs.map(([old, fresh]) => [old.id, fresh.id])).toEqual([
    ['a', 'c'],
    ['b', 'd'],
  ]);
});

test('transitions open, sweep and flash', () => {
  const plan = (kind: string, p: number, bg = '#ffffff') => transPlan(kind, p, 800, 600, { color: '#123456' }, { bg });
  // From the middle of 800 by 600 a corner is 500 away, so this radius just uncovers everything.
  expect([plan('circle', 0), plan('circle', 1)]).toMatchObject([{ inClip: { r: 0 } }, { inClip: { r: 500 } }]);
  expect([plan('whip', 0).blur, plan('whip', 1).blur]).toEqual([0, expect.closeTo(0)]);
  // The scenes change places at once, between these two moments, and never show together.
  expect([plan('blocks', 0.57).show, plan('blocks', 0.58).show]).toEqual(['old', 'new']);
  expect(plan('blocks', 0.5, '#101010').bars?.map(({ color }) => color)).toEqual(['#123456', '#ffffff']);
  expect([0, 0.5, 1].map((p) => plan('flash', p).white)).toEqual([0, 1, 0]);
});

test('a bar covers the words of a text before they show; pictures keep their corners', () => {
  const anim = { in: { fx: 'bar', dur: 1 } };
  const [text, picture] = elements<[ElementOf<'text'>, ElementOf<'image'>]>(
    { id: 't', type: 'text', text: 'Hi', size: 40, x: 100, y: 0, w: 600, align: 'right', anim },
    { id: 'p', type: 'image', x: 0, y: 0, w: 100, h: 50, radius: 40 },
  );
  const { x, w } = barBox(text);
  // The words end at 700, the right edge of the box, and the bar reaches 4 beyond. It is as wide
  // as "Hi", not as the 600 of the box.
  expect([x + w, w < 100]).toEqual([704, true]);
  // A radius of 40 does not fit a height of 50, so it is cut to half of that.
  expect(maskBox(picture, 'exact')).toEqual({ x: 0, y: 0, w: 100, h: 50, r: 25 });
  // The words stay hidden in the first half, while the bar grows over them, and show once it
  // starts to uncover them.
  expect([state(text, 0.25, 4), state(text, 0.75, 4), state(text, 1, 4)].map(({ op, bar }) => [op, bar])).toEqual([
    [0, 0.25],
    [1, 0.75],
    [1, undefined],
  ]);
});

test('captions are read in short lines, without a gap between them', () => {
  // One word a second, each lasting half of it. The voice starts at 1, so "One" is said at 1 and
  // "g" at 13.
  const words = ['One', 'two', 'three', 'four,', 'five', 'six?', 'a', 'b', 'c', 'd', 'e', 'f', 'g'].map((word, at) => [at, at + 0.5, word]);
  const vo = { text: 'x', src: '/voice.mp3', at: 1, dur: 13, words };
  const some = { ...video({ dur: 20, vo }), video: { fps: 30 as const, captions: true as const } };
  const lineAt = (t: number) => captionAt(some, t)?.words.join(' ');
  // A line comes slightly before its first word and stays until the next one comes. Lines end at a
  // comma or question mark, or after six words here; the last one goes when the voice ends at 14.
  expect([0.9, 0.96, 4.9, 5, 7, 12.9, 13, 13.9, 14.1].map(lineAt)).toEqual([
    undefined,
    'One two three four,',
    'One two three four,',
    'five six?',
    'a b c d e f',
    'a b c d e f',
    'g',
    'g',
    undefined,
  ]);
  // Before the first word is said there is none to mark, hence -1. At 3.2 the third word has
  // begun, which has index 2.
  expect([captionAt(some, 0.96)?.said, captionAt(some, 3.2)?.said]).toEqual([-1, 2]);
  expect(frameInner(some, 2)).toContain('three');
  expect(captionAt({ ...some, video: { fps: 30 } }, 2)).toBeUndefined();
});

test.each(['band', 'highlight', 'pop'])('captions can be read however long their words are, in the look "%s"', (style) => {
  const words = ['Donaudampfschifffahrtsgesellschaftskapit', 'trifft', 'den', 'Bezirksschornsteinfegermeister', 'am', 'Hafen'];
  for (const [w, h] of [
    [1080, 1920],
    [1080, 1080],
    [1920, 1080],
  ] as const) {
    const drawn = new DOMParser().parseFromString(`<svg>${drawCaption({ page: 0, words, said: 1 }, w, h, style)}</svg>`, 'text/html');
    const valuesOf = (name: string) => Array.from(drawn.querySelectorAll('text'), (text) => Number(text.getAttribute(name)));
    const [size = 0] = valuesOf('font-size');
    expect(size).toBeGreaterThan(24);
    expect(Math.min(...valuesOf('x'))).toBeGreaterThanOrEqual(0.04 * w);
    // The y of a text is its baseline, so about one font size is taken off to find the top of the
    // letters, which must stay within the box.
    expect(Math.min(...valuesOf('y')) - 1.05 * size).toBeGreaterThan(captionBox(w, h).y);
  }
});

test('music makes way for voices, goes on until the end, and fades', () => {
  // Pairs of time and gain. Two at the same time make a jump: at 3 itself the earlier one still
  // holds, and after the last pair its gain goes on. Without pairs the gain is 1.
  const step = [
    [0, 1],
    [3, 1],
    [3, 0.2],
    [5, 0.2],
  ] as const;
  expect([gainAt(step, 3), gainAt(step, 3.01), gainAt([], 1), gainAt(step, 9)]).toEqual([1, 0.2, 1, 0.2]);
  const vo = { text: 'x', src: '/voice.mp3', at: 1, dur: 2 };
  const music = { src: '/music.mp3', dur: 4, vol: 0.8, duck: true };
  const { items } = audioPlan({ ...video({ dur: 6, vo }), video: { fps: 30, music } });
  // The music is 4 seconds long and the video 6, so it is played again from 4 and cut after 2.
  expect(items.map(({ src, at, dur }) => [src, at, dur])).toEqual([
    ['/voice.mp3', 1, 2],
    ['/music.mp3', 0, 4],
    ['/music.mp3', 4, 2],
  ]);
  // Read in the time of the whole video: 0.8 before the voice, a quarter of that under it, 0.8
  // again after it, and silence at the end.
  const gains = [0.5, 2, 4, 6].map((t) => gainAt(items[1]?.env, t));
  expect(gains).toEqual([0.8, expect.closeTo(0.2), 0.8, 0]);
});

test('a recording comes nearer where it was clicked, and shows the pointer', () => {
  const rows = (list: unknown[]) => ({ surface: 'browser', w: 100, h: 50, samples: list, clicks: list });
  // The rows are out of order and one has no valid time; they must come out sorted and without it.
  const track = cleanEvents(
    rows([
      [6000, 50, 25],
      [1000, 10, 10],
      [2000, 30, 20],
      ['x', 1, 1],
    ]),
  );
  expect(track?.clicks.map(([ms]) => ms)).toEqual([1000, 2000, 6000]);
  expect(cleanEvents({ ...rows([]), w: 0 })).toBeUndefined();
  // The clicks at 1 and 2 seconds are close enough to share one zoom, aimed at the middle between
  // them. The one at 6 has its own, which is cut off where the recording ends, at 7.
  expect(autoZooms(clip({ vdur: 7 }), track)).toEqual([
    { t0: 0.5, t1: 3.4, x: 0.2, y: 0.3, s: 1.6 },
    { t0: 5.5, t1: 7, x: 0.5, y: 0.5, s: 1.6 },
  ]);
  const shown = clip({ vdur: 7, zooms: autoZooms(clip({ vdur: 7 }), track), screen: { zoom: true, cursor: 1, ripple: true } });
  expect([camera(shown, 2).s, camera(shown, 4.5).s, camera({ ...shown, screen: {} }, 2).s]).toEqual([1.6, 1, 1]);
  const video = { x: 0, y: 0, w: 1000, h: 500 };
  const { k, tx } = cameraMatrix(shown, { video }, { s: 1.3, x: 0.2, y: 0.5, w: 1 });
  // The point at 200 is 300 away from the middle of the frame, and moves 45% of that way, to 335.
  expect(k * 200 + tx).toBeCloseTo(200 + 300 * 0.45);
  // Halfway between two samples a second apart the pointer still stands at the first.
  expect([cursor(shown, track, 1.5), cursor(shown, track, 2)]).toEqual([
    { x: 0.1, y: 0.2 },
    { x: 0.3, y: 0.4 },
  ]);
  // The ring starts with the click at 1 and is gone after about 0.6 seconds.
  expect([0.99, 1, 1.59, 1.61].map((t) => ripples(shown, track, t).length)).toEqual([0, 1, 1, 0]);
});

test('key frames leave out what lies on a straight way', () => {
  // The value climbs to 50 until halfway and then rests, so 0.25 lies on the way up and 0.75
  // repeats its neighbours. Neither needs a key frame.
  const samples = [0, 0.25, 0.5, 0.75, 1].map((at) => ({ at, value: `translate(${Math.min(at, 0.5) * 100},0)` }));
  expect(keyFrames('transform', samples)).toBe(
    '0%{transform:translate(0px,0px)}50%{transform:translate(50px,0px)}100%{transform:translate(50px,0px)}',
  );
  expect(
    keyFrames(
      'opacity',
      [0, 1].map((at) => ({ at, value: '1' })),
    ),
  ).toBeUndefined();
});
