/*
 * Checks where things are placed around and in frames, and what designs and wireframes tell about
 * their contents. The first two groups are plain arithmetic on the shared `frame`. The last two
 * put components on a canvas, and their steps build on one another, so the order of calls matters.
 * The styles are loaded because one test measures elements as the browser lays them out.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { canvasAtHand, nextFrame } from '#editor/testing/canvas-at-hand.ts';
import { dropPoint } from '../place-in-frame.ts';
import { freeSpotBeside } from './free-spot.ts';
import type { QZ_DesignFrame_ID } from './QZ_DesignFrame_ID.ts';
import type { QZ_WireframeLite_ID } from './QZ_WireframeLite_ID.ts';

const box = (x: number, y: number, width: number, height: number) => ({ x, y, width, height });
/**
 * Reaches to x 300 and y 400, the edges that the expected numbers start from.
 */
const frame = box(100, 100, 200, 300);

// The gap is 80, so an empty surrounding gives 300 + 80 = 380. An obstacle up to 690 gives 770.
// One at 620 is just 40 from a frame ending at 580, so the spot moves to 720 + 80 = 800. In the
// fourth case 770 would run into the box at 800, hence 980, although that box comes first in the
// list.
test.each([
  ['nothing', [], 380],
  ['what lies in its way', [box(390, 100, 300, 50)], 770],
  ['what is nearer than the gap', [box(620, 120, 100, 50)], 800],
  ['one behind the other', [box(800, 120, 100, 50), box(390, 100, 300, 50)], 980],
  ['what ends where it begins', [box(390, 0, 300, 100)], 380],
  ['what has no size', [box(390, 100, 0, 50)], 380],
])('beside %s a frame has a free spot', (_, others, x) => {
  expect(freeSpotBeside(frame, frame, others)).toEqual({ x, y: 100 });
});

test('added items lie in the middle of what one sees of the frame, each a little further', () => {
  // Of the frame, x 200 to 300 and y 100 to 250 are in view, with the middle at 250, 175. The
  // count adds 20 both ways for each step.
  expect([1, 2].map((count) => dropPoint(frame, box(200, 0, 1000, 250), count))).toEqual([
    { x: 270, y: 195 },
    { x: 290, y: 215 },
  ]);
  // Nothing of the frame is in view here, so the middle of the whole frame counts.
  expect(dropPoint(frame, box(900, 900, 100, 100), 0)).toEqual({ x: 200, y: 250 });
});

test('a design tells what it holds, and fits what the browser draws', async () => {
  const { add } = await canvasAtHand();
  const design = await add<QZ_DesignFrame_ID>('QZ_DesignFrame_ID', { x: 50, y: 50 } as never);
  // The title takes 26 of the 506, which leaves 480.
  expect(design.getModifyPrompt('more')).toEqual({ prompt: 'more', modifyData: { width: 640, height: 480, modify: false } });
  expect(design.getLocalModifyPrompt()).toBeNull();
  const text = await add('QZ_Text', { x: 70, y: 100, text: 'Party', esize: { width: 280, height: 150 } } as never);
  // Measured from the content's corner: 70 - 50 = 20, and 100 - 50 - 26 = 24. No connector leads
  // to the text, so it has no id.
  expect(design.getModifyDesignData()?.c).toEqual([{ t: 'QZ_Text', x: 20, y: 24, w: 280, h: 150, text: 'Party' }]);
  design.fitFrameToChildren();
  // The text ends at 350, 250, and the frame begins at 50, 50.
  expect(design.esize).toEqual({ width: 300, height: 200 });
  // The elements are measured after the browser has had a frame to draw the new size.
  await nextFrame();
  const [outer, inner] = [design, text].map(({ element }) => element.getBoundingClientRect());
  expect([outer?.right, outer?.bottom]).toEqual([inner?.right, inner?.bottom]);
  const prompt = design.getLocalModifyPrompt('', 'x'.repeat(40_000)) ?? '';
  expect(prompt).toContain('Requested change: improve this design. Apply ONLY');
  expect(prompt).toContain('Compose it at 300 by 174 so the frame keeps its size. The JSON');
  // A design given as a string goes in without quotes, and the one line break stands right before
  // it, so the second part is exactly the shortened design.
  expect(prompt.split('\n')[1]).toHaveLength(30_000);
});

test('a wireframe keeps the width of its screen, and says why it cannot be changed', async () => {
  const { add } = await canvasAtHand();
  const wireframe = await add<QZ_WireframeLite_ID>('QZ_WireframeLite_ID', { x: 0, y: 0 } as never);
  // Lies right below the title, so fitting gives a height of 26 + 100 = 126.
  await add('QZ_Rectangle2', { x: 0, y: 26, esize: { width: 500, height: 100 } } as never);
  wireframe.fitFrameToChildren();
  expect(wireframe.width).toBe(500);
  // From here on the pinned width wins over the 500 of the rectangle, while the height still
  // follows the contents.
  wireframe._pinnedFrameWidth = 390;
  wireframe.fitFrameToChildren();
  expect(wireframe.esize).toEqual({ width: 390, height: 126 });
  // 345678 characters are told as 346K, rounded to thousands.
  const reasons = ['toolarge:412:345678', 'error', ''].map((modifyDataFailure) =>
    Object.assign(wireframe, { modifyDataFailure }).getModifyFailureMessage(),
  );
  expect(reasons).toEqual([
    'This wireframe is too large for AI modify (412 components, 346K of data - the limit is 300K).\n\nDelete or ungroup some elements, or generate a simpler screen, and try again.',
    'The wireframe could not be read for modification. See the browser console for details.',
    "There is no wireframe content to modify yet. Use 'Generate wireframe' to create one first.",
  ]);
  // With the tab "icons" the name goes to `lastIconPack` alone, so `savedPack` still falls back to
  // "featured".
  wireframe.rememberPalettePack('phosphor', 'icons');
  expect([wireframe.getPaletteConfig().savedPack, wireframe.lastIconPack, wireframe.onPage?.undo.length]).toEqual([
    'featured',
    'phosphor',
    2,
  ]);
});
