/*
 * Checks the moving pieces as they come out once placed on a scene, not their definitions. The
 * helper put finds a piece by key and places it in the middle of a scene, and most tests look at
 * the elements that it returns. Icons and fonts are loaded once before all tests, because text
 * widths and line breaks depend on them. Scene sizes come from a seeded generator, so that a
 * failure shows up again in the next run.
 */
import { beforeAll, expect, test } from 'vitest';
import { cleanDoc, type DesignElement, type DesignFill, type DesignPage, type ElementOf } from '#contract/powerups/design.ts';
import { boxAround, uprightBox } from '#stage/boxes.ts';
import { getIcons } from '../../design/drawing/icons.ts';
import { fontSpecs, whenFonts } from '../../design/drawing/text/fonts.ts';
import { layoutText, textWidth } from '../../design/drawing/text/layout.ts';
import { LIBRARY } from '../../design/library/catalogue.ts';
import { pieceElements } from '../../design/library/placing.ts';
import { stillTile } from '../moving-tile.ts';
import { look } from './look.ts';
import { MOTION, motionPiece } from './packs.ts';
import { txt } from './words.ts';

const pieces = MOTION.flatMap(({ items }) => items);
const sceneOf = (w: number, h: number, bg: DesignFill = '#ffffff'): DesignPage => ({ id: 'scene', w, h, bg, els: [] });
/**
 * Throws on an unknown key, so that a renamed piece fails with its name and not with an error from
 * deep inside the placing.
 */
const put = (key: string, scene: DesignPage) => {
  const piece = motionPiece(key);
  if (!piece) throw new Error(`There is no ${key}`);
  return pieceElements(piece, scene, { x: scene.w / 2, y: scene.h / 2 });
};

beforeAll(async () => {
  await getIcons();
  const scene = sceneOf(1920, 1080);
  // The fonts to load are read from the pieces themselves, so a new weight needs no change here.
  // Loading may take 30 seconds, within the 60 that the whole step has.
  await whenFonts(fontSpecs({ els: pieces.flatMap(({ key }) => put(key, scene)) }), 30_000);
}, 60_000);

/** Numbers that are the same in each run. */
function random(seed: number) {
  // The seed must not be 0 or a multiple of the modulus, as the state would then stay at 0.
  let state = seed;
  return (least: number, most: number) => {
    // The product stays far below 2 to the power of 53, so the remainder is exact.
    state = (state * 48_271) % 2_147_483_647;
    // Both ends are included. With the seed 5, the first two draws from 240 to 4000 are 891 and
    // 1328.
    return least + (state % (most - least + 1));
  };
}

/** What shows of an element, without its shadow. */
function shownBox(element: DesignElement) {
  const { x, y, w, h, rot = 0 } = element;
  // A text with a ground of its own shows its whole box, as do the other kinds of element.
  if (element.type !== 'text' || element.bg) return uprightBox({ x, y, width: w, height: h, angle: rot });
  // A bare text is often narrower than its box, and the empty rest may lie beyond an edge without
  // being seen.
  const width = Math.min(w, textWidth(element));
  // In a box of 400, words of 300 begin 0, 50 or 100 from the left, by their alignment.
  const left = x + { left: 0, center: (w - width) / 2, right: w - width }[element.align];
  return uprightBox({ x: left, y, width, height: h, angle: rot });
}

/** The pieces that hide a whole scene, until it shows. */
const openers = ['intro-stinger', 'intro-iris'];
const grounds: readonly DesignFill[] = [
  '#ffffff',
  '#111418',
  'none',
  { type: 'linear', angle: 90, stops: ['#0b1020', '#1c7ce2'].map((c, o) => ({ o, c })) },
  { type: 'pattern', kind: 'grid', color: '#ffffff', bg: '#101a2e', size: 40 },
];

test('on a scene of any size and ground a piece is stored as it is made, lies within it, and keeps its lines', () => {
  // Made once, outside the loops, so that each piece and ground gets the next two numbers. A new
  // piece therefore shifts the sizes for those after it.
  const number = random(5);
  for (const { key, fills } of pieces)
    for (const bg of grounds) {
      const scene = sceneOf(number(240, 4000), number(240, 4000), bg);
      const els = put(key, scene);
      const name = `${key} on ${scene.w} × ${scene.h}`;
      expect.soft(cleanDoc({ pages: [{ ...scene, els }] }).pages[0]?.els, name).toEqual(els);
      for (const text of els.filter((element) => element.type === 'text'))
        expect.soft(layoutText(text).lines.length, `${name}: ${text.text}`).toBe(text.text.split('\n').length);
      // These are left out because they may reach past the edges, as the circle of an opener does
      // to cover the corners.
      if (fills === 'back' || openers.includes(key)) continue;
      const { x, y, width, height } = boxAround(els.map(shownBox));
      // The largest overhang on the four sides, negative when all lies inside. Up to 1 is allowed.
      const beyond = Math.max(-x, -y, x + width - scene.w, y + height - scene.h);
      expect.soft(beyond, `${name}: so far beyond an edge`).toBeLessThanOrEqual(1);
    }
});

test('no two pieces of a video have the same key, and each has a tile', () => {
  // The icons are left out of the comparison, and the still pieces are joined with the moving
  // ones, as a key must be unique across both. The filter below lists the repeated keys, so a
  // failure names them.
  const keys = [...LIBRARY.filter(({ id }) => id !== 'icons').flatMap(({ items }) => items), ...pieces].map(({ key }) => key);
  expect(keys.filter((key, index) => keys.indexOf(key) !== index)).toEqual([]);
  for (const piece of pieces) expect.soft(stillTile(piece), piece.key).toMatch(/^<svg [^>]*width="120" height="90".*<\/svg>$/s);
});

/**
 * Offsets are divided by the number of colours, so three stand at 0, 1/3 and 2/3 and none at 1. In
 * the cases below, the second of three and the third of four decide whether the ground is dark.
 */
const stops = (...colors: string[]): DesignFill => ({
  type: 'linear',
  angle: 0,
  stops: colors.map((c, o) => ({ o: o / colors.length, c })),
});

test.each<[string, DesignFill, boolean]>([
  ['a dark colour', '#111418', true],
  ['three digits', '#123', true],
  ['eight digits', '#111418ff', true],
  ['eight digits of a colour that hardly shows', '#11141822', false],
  ['a colour that hardly shows', 'rgba(0,0,0,0.2)', false],
  ['nothing', 'none', false],
  ['three stops', stops('#ffffff', '#000000', '#ffffff'), true],
  ['four stops', stops('#000000', '#000000', '#ffffff', '#000000'), false],
  ['a pattern', { type: 'pattern', kind: 'dots', color: '#ffffff', bg: '#111418', size: 20 }, true],
])('the ground of a scene says whether its pieces are for the dark: %s', (_, bg, isDark) => {
  expect(look({ bg }).dk).toBe(isDark);
});

test('a marker lies under the letters that it marks, in a colour for the ground', () => {
  const colors = ['#ffffff', '#111418'].map((bg) => {
    // Relies on the order in the piece: the marker is second and the word third. The cast checks
    // nothing, so a changed order shows up as a failed comparison.
    const [, marker, word] = put('title-marker', sceneOf(1920, 1080, bg)) as [unknown, ElementOf<'shape'>, ElementOf<'text'>];
    expect(marker.y).toBeGreaterThan(word.y);
    expect(marker.y + marker.h).toBeLessThanOrEqual(word.y + word.h);
    return [marker.fill, word.color];
  });
  expect(colors).toEqual([
    ['#ffc933', '#111418'],
    ['#a37b00', '#ffffff'],
  ]);
});

test('each insertion is a group of its own', () => {
  const scene = sceneOf(1920, 1080);
  // The same piece is placed twice, to show that a group belongs to an insertion and not to a key.
  const groups = ['title-split', 'title-pop', 'title-pop'].map((key) => new Set(put(key, scene).map(({ g }) => g)));
  expect(groups.map(({ size }) => size)).toEqual([1, 1, 1]);
  // Three different groups are needed here as well, since elements without any group would also
  // pass the check above.
  expect(new Set(groups.flatMap((each) => [...each])).size).toBe(3);
});

test.each([
  [1920, 1080, 0.05, 76, 1344],
  [400, 100, 0.01, 12, 280],
])('a text follows the size of its scene of %i × %i', (w, h, factor, size, width) => {
  // The width is 0.7 of the scene's in both cases. In the second, 0.01 of even the longer side is
  // just 4, so the 12 shows that small scenes have a least size.
  expect(txt({ w, h }, 'Words', factor, 700)).toMatchObject({ size, w: width, align: 'center' });
});
