/*
 * Checks how scenes sent by an agent become playable pages. Plain objects go through fromScenes,
 * while the other tests build pages with cleanPage and hand them to tidyGen or unstack. Those two
 * change their pages in place, so the assertions read the same objects afterwards.
 */
import { expect, test } from 'vitest';
import { cleanCam, cleanPage, type DesignPage } from '../design.ts';
import { fromScenes, tidyGen, unstack } from './generated.ts';

const made = (given: object) => fromScenes(given) as { pages: Record<string, unknown>[]; musicAsk?: string };
const text = (id: string, fields: object) => ({ type: 'text', id, text: id, size: 40, x: 100, w: 400, ...fields });
const scene = (fields: object): DesignPage => cleanPage({ w: 1920, h: 1080, ...fields });

test('what is no list of scenes comes back as it is', () => {
  // toBe demands the very same value, not an equal one. A list of pages wins even when scenes are
  // there too.
  for (const given of ['text', [1], { pages: [], scenes: [] }, { title: 'x' }, undefined]) expect(fromScenes(given)).toBe(given);
});

test('scenes of an agent become those of a video', () => {
  const els: unknown[] = [];
  const { pages, musicAsk } = made({
    w: 'wide',
    look: { style: 'ink' },
    music: ` ${'a'.repeat(500)} `,
    scenes: [
      'no scene',
      { dur: 3 },
      { els, trans: { fx: 'fade' }, say: '  ' },
      { els, w: 1080, h: 1920, trans: { fx: 'slide' }, say: 'One', vo: { text: 'Two', at: 1 }, id: 'b', look: { style: 'oil' } },
      { els, vo: { text: ' Three ' } },
    ],
  });
  // Entries without els drop out before counting, so the fade belongs to the first scene and goes.
  // Blank speech gives no vo, and say wins over vo.text while vo.at stays.
  expect(pages).toEqual([
    { w: 1920, h: 1080, els, look: { style: 'ink' } },
    { w: 1080, h: 1920, els, id: 'b', look: { style: 'oil' }, trans: { fx: 'slide' }, vo: { text: 'One', at: 1 } },
    { w: 1920, h: 1080, els, look: { style: 'ink' }, vo: { text: ' Three ' } },
  ]);
  // Trimming comes before the cut, so the leading space takes none of the 300 characters.
  expect(musicAsk).toBe('a'.repeat(300));
  expect(made({ scenes: [], music: ' ' })).not.toHaveProperty('musicAsk');
});

const loop = (fx: string) => ({ emph: { fx, dur: 1 } });

test('one thing goes on moving in a scene, and those that would stand still have a camera', () => {
  const pages = [
    scene({ els: ['float', 'pulse', 'spin'].map((fx) => text(fx, { anim: loop(fx) })) }),
    scene({ els: [text('a', { anim: loop('drift') })] }),
    scene({ els: [{ type: 'clip', x: 0, y: 0, w: 100, h: 100 }] }),
    scene({ cam: { fx: 'pan-left' } }),
    scene({}),
  ];
  expect(tidyGen(pages, cleanCam)).toBe(pages);
  expect(pages[0]?.els.map(({ anim }) => anim?.emph?.fx)).toEqual(['float', undefined, undefined]);
  const push = (fx: string) => ({ fx, amt: 0.6 });
  // A drift counts as camera movement, unlike a float. The last scene has index 4, and even ones
  // push in.
  expect(pages.map(({ cam }) => cam)).toEqual([push('push-in'), undefined, undefined, { fx: 'pan-left' }, push('push-in')]);
  expect(tidyGen([scene({})])[0]?.cam).toBeUndefined();
});

// In the first case dur is 0.6 * 3 = 1.8, and at is 0.75 * 3 - 1.8 = 0.45. In the second, all move
// by 1 - 0.4 * 0.5 = 0.8, which keeps their spacing.
test.each([
  ['one that is too long and too late', 3, undefined, [{ at: 2, dur: 2 }], [[0.45, 1.8]]],
  [
    'those behind a transition',
    9,
    { fx: 'fade', dur: 0.5 },
    [{ at: 1 }, { at: 1.3 }],
    [
      [0.2, 0.6],
      [0.5, 0.6],
    ],
  ],
  ['one that begins in time', 9, { fx: 'fade', dur: 0.5 }, [{ at: 0.1 }], [[0.1, 0.6]]],
])('entrances fit their scene: %s', (_, dur, trans, given, wanted) => {
  const page = scene({ dur, trans, els: given.map((each, index) => text(`${index}`, { anim: { in: { fx: 'fade', ...each } } })) });
  tidyGen([page]);
  expect(page.els.map(({ anim }) => [anim?.in?.at, anim?.in?.dur])).toEqual(wanted);
});

test('texts that lie on the one above them go down, unless that is far or they stand beside it', () => {
  const placesOf = (...fields: object[]) => {
    const page = scene({ els: fields.map((each, index) => text(`${index}`, { h: 50, ...each })) });
    unstack(page);
    return page.els.map(({ y }) => y);
  };
  // The gap is 0.3 * 40 = 12, so the lower text goes to 100 + 50 + 12.
  expect(placesOf({ y: 100 }, { y: 140 })).toEqual([100, 162]);
  expect(placesOf({ y: 100 }, { y: 140 }, { y: 190 })).toEqual([100, 162, 224]);
  // They share 100 of 400 in width, below the 30 percent that counts as stacked.
  expect(placesOf({ y: 100 }, { y: 140, x: 400 })).toEqual([100, 140]);
  // The push would be 372, beyond a quarter of the height, 270.
  expect(placesOf({ y: 100, h: 400 }, { y: 140 })).toEqual([100, 140]);
  expect(placesOf({ y: 100 }, { y: 140, rot: 5 })).toEqual([100, 140]);
});
