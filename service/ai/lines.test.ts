/*
 * Feeds changes to changeLines as a model would tell them and compares the lines that come out, in
 * order. A small board serves for adding, writing, moving and removing, and two further tests
 * shift dates and recolour. All changes in one list speak of the numbers from before, so an
 * earlier one doesn't renumber a later one.
 */
import { expect, test } from 'vitest';
import type { LineChanges } from '#contract/ai/changes.ts';
import { changeLines } from './lines.ts';

/**
 * Headings count from 101 and other lines from 1, so these have the numbers 101, 1, 2, 102 and 3.
 */
const board = ['# To do', 'Desks', 'Lamps', '# Done', 'Lease'];

/**
 * A heading added after 101 goes behind Lamps, the last line before the next heading, and Chairs,
 * also told after 101, follows it there. A number too high for an add, like 9, means the end.
 */
const cases: [what: string, changes: LineChanges['changes'], lines: string[]][] = [
  [
    'an added line stands behind the one it names',
    [{ do: 'add', after: 1, text: 'Chairs' }],
    ['# To do', 'Desks', 'Chairs', ...board.slice(2)],
  ],
  [
    'at the top it stands beneath the first heading; there may be fewer lines',
    [
      { do: 'add', after: 0, text: 'A' },
      { do: 'add', after: 9, text: 'B' },
    ],
    ['# To do', 'A', ...board.slice(1), 'B'],
  ],
  [
    'numbers stay the old ones',
    [
      { do: 'remove', id: 1 },
      { do: 'write', id: 2, text: 'Sofa' },
    ],
    ['# To do', 'Sofa', '# Done', 'Lease'],
  ],
  ['a line moves beneath a heading', [{ do: 'move', id: 1, after: 102 }], ['# To do', 'Lamps', '# Done', 'Desks', 'Lease']],
  [
    'a heading leaves what is beneath another to it',
    [
      { do: 'add', after: 101, text: '# Now' },
      { do: 'add', after: 101, text: 'Chairs' },
      { do: 'move', id: 102, after: 1 },
    ],
    ['# To do', 'Desks', 'Lamps', '# Now', 'Chairs', '# Done', 'Lease'],
  ],
  ['a heading takes along what is beneath it', [{ do: 'move', id: 102, after: 0 }], ['# Done', 'Lease', '# To do', 'Desks', 'Lamps']],
  [
    'what is named by itself does not go with it',
    [
      { do: 'remove', id: 101 },
      { do: 'move', id: 2, after: 3 },
    ],
    ['# Done', 'Lease', 'Lamps'],
  ],
  [
    'what names no line does nothing',
    [
      { do: 'remove', id: 0 },
      { do: 'write', id: 9, text: 'X' },
      { do: 'move', id: 7, after: 1 },
    ],
    board,
  ],
];

test.each(cases)('%s', (_what, changes, lines) => {
  const changed = changeLines({ title: 'Office', lines: board.map((text) => ({ text })) }, { title: null, changes });
  expect(changed.lines.map(({ text }) => text)).toEqual(lines);
});

test('dates go to other days: of one line, of what is beneath a heading, or of all', () => {
  // The dates lie at the end of a month and of a year, so seven days have to carry over:
  // 2027-12-31 becomes 2028-01-07.
  const dated = ['# To do', 'Desks (2027-02-27 to 2027-03-01)', 'Lamps', '# Done', 'Lease (2027-12-31)'].map((text) => ({ text }));
  const after = (id: number, days: number) =>
    changeLines({ title: '', lines: dated }, { title: null, changes: [{ do: 'shift', id, days }] }).lines.map(({ text }) => text);
  const [desks, lease] = ['Desks (2027-03-06 to 2027-03-08)', 'Lease (2028-01-07)'];
  expect(after(0, 7)).toEqual(['# To do', desks, 'Lamps', '# Done', lease]);
  // Lamps has no date, so shifting the whole first heading equals shifting Desks alone.
  expect(after(101, 7)).toEqual(after(1, 7));
  expect(after(102, 7)).toEqual([...dated.slice(0, 4).map(({ text }) => text), lease]);
});

test('a colour changes by its name, whatever line the model says', () => {
  const lines = ['Party', 'Come!', 'Background colour: #ffffff'].map((text) => ({ text }));
  const text = 'Background colour: #000080';
  for (const change of [{ do: 'write', id: 2, text } as const, { do: 'add', after: 3, text } as const])
    expect(changeLines({ title: '', lines }, { title: null, changes: [change] }).lines).toEqual([...lines.slice(0, 2), { text }]);
});
