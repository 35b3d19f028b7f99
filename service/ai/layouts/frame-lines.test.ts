/*
 * Runs small layouts through `readFrame`, changes the lines it gives, and compares what
 * `writeFrame` answers. That answer holds only differences, so an expected list also proves that
 * the pieces missing from it stayed as they were. Lines find their pieces again by `of`, which is
 * why the tests pass on the lines they read and give new ones no `of`.
 */
import { expect, test } from 'vitest';
import { readFrame, writeFrame } from './frame-lines.ts';
import { screenLookOf } from './screen-look.ts';

const text = (id: string, y: number, words: string) => ({ id, t: 'QZ_Text', x: 20, y, w: 200, h: 30, text: words });
/**
 * `b` comes before `a` here but lies lower, so reading must sort by place. The ground has no words
 * and shows up only as a colour.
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
  // Colours follow by the area they fill: the ground has 400 × 160 = 64000, the button 100 × 40 =
  // 4000.
  expect(lines.map((line) => line.text)).toEqual([
    'Summer\\nparty',
    "From 6 pm & late, don't go",
    'Join | colour: #cc4400',
    'Background colour: #ffeecc',
    'Button colour: #cc4400',
  ]);
});

/**
 * Works on a copy of the array, but its entries are still the shared ones, so a case must replace
 * a line and not write into it.
 */
const changed = (change: (all: typeof lines) => unknown) => {
  const all = [...lines];
  change(all as never);
  const { c, removed } = JSON.parse(String(writeFrame({ title: '', lines: all }, layout).generatedui));
  return { c, removed };
};

// Colours are written before texts, so `ground` precedes `a` in the answer. The added button takes
// the look of "Join", whose line it follows, and ends at 162 + 40 = 202, below the old ground of
// 160.
test.each([
  ['nothing', () => {}, { c: [], removed: [] }],
  [
    'a text and a colour',
    (all) => {
      Object.assign(all, { 0: { ...all[0], text: 'Winter\\n<party>' }, 3: { ...all[3], text: 'Background colour: #0000ff' } });
    },
    {
      c: [
        { id: 'ground', fc: ['#0000ff'] },
        { id: 'a', text: 'Winter\n&lt;party&gt;' },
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

test('a colour can have a name, and what is none is told', () => {
  const { c } = changed((all) => Object.assign(all, { 3: { ...all[3], text: 'Background colour: navy' } }));
  expect(c).toEqual([{ id: 'ground', fc: ['#000080'] }]);
  expect(() => changed((all) => Object.assign(all, { 2: { ...all[2], text: 'Join | colour: as before' } }))).toThrow('is no colour');
});

test('a further screen takes over device, menu and colours, as they are now', () => {
  const bar = { t: 'QZ_Rectangle2', x: 0, y: 0, w: 1280, h: 61, text: '', fc: ['#ffffff'] };
  const ground = { ...bar, h: 900, fc: ['#EEEEFF'] };
  const menu = ['Shop', 'Orders', 'Stock'].map((words, index) => ({ ...text('', 20, words), x: 30 + 100 * index }));
  // The first word of the bar is expected as the brand, the others as the menu.
  const pieces = [ground, bar, ...menu, text('', 200, 'Hello'), { ...text('', 300, 'Buy'), t: 'QZ_Button2', fc: ['#7700aa'] }];
  const look = { device: 'desktop', brand: 'Shop', menu: ['Orders', 'Stock'], ground: '#EEEEFF', accent: '#7700aa' };
  expect(screenLookOf({ c: pieces })).toEqual(look);
  expect(screenLookOf({ c: [] })).toMatchObject({ device: 'mobile', menu: [] });
});

test('a further field of a form comes whole, and what stands below makes room', () => {
  const field = { id: 'field', t: 'QZ_TextInput2', x: 20, y: 56, w: 200, h: 40, text: '' };
  const send = { id: 'send', t: 'QZ_Button2', x: 20, y: 112, w: 200, h: 40, text: 'Send' };
  // The empty field has no line of its own, yet must not count as removed. The ground is tall
  // enough at 400 to stay out of the answer.
  const form = { c: [{ ...layout.c[0], h: 400 }, text('name', 20, 'Name'), field, send] };
  const [name, ...rest] = readFrame(form).lines;
  const written = writeFrame({ title: '', lines: [name as never, { text: 'Phone' }, ...rest] }, form);
  // The new field lies 36 below its label, as 56 lies below 20 in the old pair, and "Send" goes
  // down by 84.
  expect(JSON.parse(String(written.generatedui)).c).toMatchObject([
    { id: 'send', y: 196 },
    { t: 'QZ_Text', y: 108, text: 'Phone' },
    { t: 'QZ_TextInput2', y: 144, text: '' },
  ]);
});

test('what is added to a column of notes is a note there', () => {
  const note = (id: string, x: number, y: number) => ({ id, t: 'QZ_Note2', x, y, w: 180, h: 130, text: id });
  // With notes present, lines are sorted by x and then y, so each column is read to its end before
  // the next.
  const notes = {
    c: [text('Good', 0, 'Good'), { ...text('Bad', 0, 'Bad'), x: 240 }, note('a', 20, 40), note('b', 240, 40), note('c', 20, 190)],
  };
  const [good, ...rest] = readFrame(notes).lines;
  expect([good, ...rest].map((line) => line?.text)).toEqual(['Good', 'a', 'c', 'Bad', 'b']);
  const written = writeFrame({ title: '', lines: [good as never, { text: 'Lunch' }, ...rest] }, notes);
  // Though its line follows the heading, "Lunch" becomes a note below `a`, at the old place of
  // `c`, which moves down by 150.
  expect(JSON.parse(String(written.generatedui)).c).toMatchObject([
    { id: 'c', y: 340 },
    { t: 'QZ_Note2', x: 20, y: 190, text: 'Lunch' },
  ]);
});

test('what is added to a menu stands behind its last entry', () => {
  const menu = ['Home', 'Orders', 'Stock'].map((words, index) => ({ ...text(words, 20, words), x: 20 + 80 * index, w: 60 }));
  const shop = { c: [{ ...layout.c[0], w: 1280 }, ...menu] };
  const [home, ...rest] = readFrame(shop).lines;
  const written = writeFrame({ title: '', lines: [home as never, { text: 'Team' }, ...rest] }, shop);
  // "Stock" ends at 180 + 60 = 240, so 256 is behind it in the same row, although the new line
  // follows "Home".
  expect(JSON.parse(String(written.generatedui)).c).toMatchObject([{ x: 256, y: 20, text: 'Team' }]);
});
