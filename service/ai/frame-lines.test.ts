/*
 * Checks the round trip between a frame and the lines that a model reads and changes. One small
 * layout is read once; each case alters a copy of its lines, writes them against the same layout
 * and compares only the pieces that come back. The last two tests cover what a new screen takes
 * from a frame: its look from the pieces, its device from prompt and width.
 */
import { expect, test } from 'vitest';
import { readFrame, writeFrame } from './frame-lines.ts';
import { deviceOf, screenLookOf } from './screen-look.ts';

const text = (id: string, y: number, words: string) => ({ id, t: 'QZ_Text', x: 20, y, w: 200, h: 30, text: words });
/**
 * `b` comes before `a` though it lies lower, so the expected lines depend on the sort by `y`. The
 * ground covers 400 × 160 = 64000 and the button 100 × 40 = 4000, which puts the ground's colour
 * first.
 */
const layout = {
  c: [
    { id: 'ground', t: 'QZ_Rectangle2', x: 0, y: 0, w: 400, h: 160, text: '', fc: ['#FFEECC'] },
    text('b', 60, 'From <b>6&nbsp;pm</b> &amp; late, don&#039;t go'),
    text('a', 20, 'Summer<br>party'),
    { id: 'go', t: 'QZ_Button2', x: 20, y: 110, w: 100, h: 40, text: 'Join', fc: ['#cc4400'] },
  ],
};
const lines = readFrame(layout).lines;

test('a model reads the words from the top, then the colours', () => {
  expect(lines.map((line) => line.text)).toEqual([
    ...['Summer / party', "From 6 pm & late, don't go", 'Join', 'Background colour: #ffeecc', 'Button colour: #cc4400'],
  ]);
});

const changed = (change: (all: typeof lines) => unknown) => {
  // The cases splice and assign, so they get a copy; otherwise one case would change the lines of
  // the next.
  const all = [...lines];
  change(all as never);
  const { c, removed } = JSON.parse(String(writeFrame({ title: '', lines: all }, layout).generatedui));
  return { c, removed };
};

test.each([
  ['nothing', () => {}, { c: [], removed: [] }],
  [
    'a text and a colour',
    (all) => {
      // The spread keeps `of`, by which a line finds its piece again. Without it the line would
      // count as new and the old text as removed.
      Object.assign(all, { 0: { ...all[0], text: 'Winter / <party>' }, 3: { ...all[3], text: 'Background colour: #0000ff' } });
    },
    {
      c: [
        { id: 'a', text: 'Winter\n&lt;party&gt;', fontColor: '#ffffff' },
        { id: 'ground', fc: ['#0000ff'] },
        { id: 'b', fontColor: '#ffffff' },
      ],
      removed: [],
    },
  ],
  ['a text less', (all) => all.splice(1, 1), { c: [], removed: [{ id: 'b' }] }],
  [
    'a text more, for which the ground grows',
    (all) => all.splice(3, 0, { text: 'Leave' }),
    {
      c: [
        { id: 'ground', h: 222 },
        { t: 'QZ_Button2', x: 20, y: 162, w: 100, h: 40, text: 'Leave', fc: ['#cc4400'] },
      ],
      removed: [],
    },
  ],
] as [string, (all: { text: string; of?: unknown }[]) => unknown, object][])('a change of %s names only that', (_, change, expected) => {
  expect(changed(change as never)).toEqual(expected);
});

test('a further screen takes over device, menu and colours, as they are now', () => {
  const bar = { t: 'QZ_Rectangle2', x: 0, y: 0, w: 1280, h: 61, text: '', fc: ['#ffffff'] };
  const ground = { ...bar, h: 900, fc: ['#EEEEFF'] };
  // The words stand at x = 30, 130 and 230 in the bar; the first is expected as the brand, the
  // others as the menu.
  const menu = ['Shop', 'Orders', 'Stock'].map((words, index) => ({ ...text('', 20, words), x: 30 + 100 * index }));
  const pieces = [ground, bar, ...menu, text('', 200, 'Hello'), { ...text('', 300, 'Buy'), t: 'QZ_Button2', fc: ['#7700aa'] }];
  const look = { device: 'desktop', brand: 'Shop', menu: ['Orders', 'Stock'], ground: '#EEEEFF', accent: '#7700aa' };
  expect(screenLookOf({ c: pieces })).toEqual(look);
  expect(screenLookOf({ c: [] })).toMatchObject({ device: 'mobile', menu: [] });
});

test.each([
  ['A list of things', 390, { device: 'mobile', viewportWidth: 390 }],
  ['A list of things', 820, { device: 'desktop', viewportWidth: 820 }],
  ['A web page with a list', 390, undefined],
  ['A list of things', undefined, undefined],
])('"%s" for a frame of %s is a screen for %o', (userPrompt, width, device) => {
  expect(deviceOf({ userPrompt, modifyData: { width } })).toEqual(device);
});
