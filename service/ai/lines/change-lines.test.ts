/*
 * Runs lists of changes through changeLines and compares the texts that remain, in order. The
 * first table takes one small board through adding, writing, moving and removing, also in
 * combinations where one change depends on where another has put a line. The second table tells
 * the same sorting in three ways and tries each on a flat table, a board with headings and a tree,
 * which goes through treeLines before and treeOfLines after. Last come plain text, where headings
 * hold nothing, and a number without a line.
 */
import { expect, test } from 'vitest';
import type { LineChange } from '#contract/ai/changes.ts';
import type { ContentLine } from '../writer.ts';
import { changeLines } from './change-lines.ts';
import { treeLines, treeOfLines } from './tree-lines.ts';

/**
 * Headings are counted like other lines here, from 1, so # Done is 4 and Lease is 5.
 */
const board = ['# To do', 'Desks', 'Lamps', '# Done', 'Lease'];

const cases: [what: string, changes: readonly LineChange[], lines: string[]][] = [
  [
    'an added line stands behind the one it names',
    [{ do: 'add', after: 2, text: 'Chairs' }],
    ['# To do', 'Desks', 'Chairs', ...board.slice(2)],
  ],
  ['at the top it stands beneath the first heading', [{ do: 'add', after: 0, text: 'A' }], ['# To do', 'A', ...board.slice(1)]],
  [
    'numbers stay the old ones',
    [
      { do: 'remove', line: 2 },
      { do: 'write', line: 3, text: 'Sofa' },
    ],
    ['# To do', 'Sofa', '# Done', 'Lease'],
  ],
  ['a line moves beneath a heading', [{ do: 'move', line: 2, after: 4 }], ['# To do', 'Lamps', '# Done', 'Desks', 'Lease']],
  [
    'a line that moves may get another text',
    [
      { do: 'move', line: 2, after: 5 },
      { do: 'write', line: 2, text: 'Sofa' },
    ],
    ['# To do', 'Lamps', '# Done', 'Lease', 'Sofa'],
  ],
  [
    'a heading leaves what is beneath another to it',
    [
      { do: 'add', after: 1, text: '# Now' },
      { do: 'add', after: 1, text: 'Chairs' },
      { do: 'move', line: 4, after: 2 },
    ],
    ['# To do', 'Desks', 'Lamps', '# Now', 'Chairs', '# Done', 'Lease'],
  ],
  [
    'what stands behind a new line names that by its place among the new ones',
    [
      { do: 'add', after: 5, text: '# Now' },
      { do: 'add', after: 5, text: '# Later' },
      { do: 'move', line: 2, after: '+1' },
      { do: 'add', after: '+1', text: 'Chairs' },
      { do: 'move', line: 3, after: '+2' },
    ],
    ['# To do', '# Done', 'Lease', '# Now', 'Desks', 'Chairs', '# Later', 'Lamps'],
  ],
  ['a heading takes along what is beneath it', [{ do: 'move', line: 4, after: 0 }], ['# Done', 'Lease', '# To do', 'Desks', 'Lamps']],
  [
    'two columns become one, however their cards are told',
    [
      { do: 'move', line: 2, after: 5 },
      { do: 'move', line: 3, after: 2 },
      { do: 'remove', line: 1 },
    ],
    ['# Done', 'Lease', 'Desks', 'Lamps'],
  ],
  [
    'two lines change places',
    [
      { do: 'move', line: 2, after: 5 },
      { do: 'move', line: 5, after: 1 },
    ],
    ['# To do', 'Lease', 'Lamps', '# Done', 'Desks'],
  ],
  [
    'a line stands where another is removed, and a column takes along what was put into it',
    [
      { do: 'remove', line: 2 },
      { do: 'add', after: 2, text: 'Chairs' },
      { do: 'move', line: 5, after: 3 },
      { do: 'add', after: 4, text: 'Keys' },
      { do: 'move', line: 4, after: 0 },
    ],
    ['# Done', 'Keys', '# To do', 'Chairs', 'Lamps', 'Lease'],
  ],
  [
    'what is named by itself does not go with it',
    [
      { do: 'remove', line: 1 },
      { do: 'move', line: 3, after: 5 },
    ],
    ['# Done', 'Lease', 'Lamps'],
  ],
];

test.each(cases)('%s', (_what, changes, lines) => {
  const changed = changeLines({ title: 'Office', lines: board.map((text) => ({ text })) }, changes);
  expect(changed.lines.map(({ text }) => text)).toEqual(lines);
});

// Four lines that stand as 28, 4, 0.60, 2 from the line `first` on are put into order.
const ways: [how: string, changes: (first: number) => readonly LineChange[]][] = [
  ['one behind the other', (at) => [move(at + 2, at - 1), move(at + 3, at + 2), move(at + 1, at + 3), move(at, at + 1)]],
  ['all behind the same', (at) => [at + 2, at + 3, at + 1, at].map((line) => move(line, at - 1))],
  ['only what has to move', (at) => [move(at + 1, at + 3), move(at, at + 1)]],
];
/**
 * The table above calls this only once a test runs, so it may be defined below it.
 */
const move = (line: number, after: number) => ({ do: 'move', line, after }) as const;
const [cake, pie, roll, bun] = ['Cake | 28', 'Pie | 4', 'Roll | 0.60', 'Bun | 2'];

// All three ways have to end in the order 0.60, 2, 4, 28. Behind the same line, the order of
// telling decides; in the shortest way Pie goes behind Bun and Cake behind Pie, while Roll and Bun
// stay.
test.each(ways)('an order is told %s', (_how, tell) => {
  const rows = [cake, pie, roll, bun];
  const sorted = [roll, bun, pie, cake];
  const linesAfter = (lines: readonly ContentLine[], first: number) =>
    changeLines({ title: '', lines }, tell(first)).lines.map(({ text }) => text);
  // Two column lines come first, so the rows start at 3, and Tea has to stay last although nothing
  // names it.
  const flat = ['Column: What', 'Column: Price', ...rows, 'Tea | 90'].map((text) => ({ text }) as ContentLine);
  expect(linesAfter(flat, 3)).toEqual(['Column: What', 'Column: Price', ...sorted, 'Tea | 90']);
  // The rows start at 4 here, and the line before them is their heading, so whatever goes behind 3
  // must stay above # Done.
  const kanban = ['# To do', 'Rent', '# Doing', ...rows, '# Done', 'Lease'].map((text) => ({ text }) as ContentLine);
  expect(linesAfter(kanban, 4)).toEqual(['# To do', 'Rent', '# Doing', ...sorted, '# Done', 'Lease']);
  const wording = { say: ({ name }: object & { name?: unknown }) => String(name), hear: () => ({}) };
  // The child carries the name of its parent, which shows whether it went along with the right
  // one.
  const leaf = (name: unknown) => ({ name, children: [{ name: `in ${name}`, children: [] }] });
  const lines = treeLines({ name: 'Shop', children: rows.map(leaf) }, wording);
  // Each has another line below it, which goes along.
  const changes = tell(2).map((change) => ({
    ...change,
    ...Object.fromEntries(
      Object.entries(change).flatMap(([key, value]) => (typeof value === 'number' && value > 1 ? [[key, 2 * value - 2]] : [])),
    ),
  })) as LineChange[];
  const tree = treeOfLines(changeLines({ title: '', lines }, changes).lines, wording);
  expect(tree).toMatchObject({ children: sorted.map(leaf) });
});

test('in a text a heading goes alone', () => {
  // With isText all lines have the same level, so removing the first heading keeps Desks, and #
  // More stands right behind Desks instead of after Lamps.
  const text = { title: '', isText: true, lines: board.map((text) => ({ text })) };
  const changes: LineChange[] = [
    { do: 'remove', line: 1 },
    { do: 'add', after: 2, text: '# More' },
  ];
  expect(changeLines(text, changes).lines.map(({ text }) => text)).toEqual(['Desks', '# More', ...board.slice(2)]);
});

test('the model hears that there is no such line', () => {
  // Numbers are looked up before anything is removed or moved, and an unknown one throws instead
  // of being passed over.
  expect(() => changeLines({ title: '', lines: [{ text: 'One' }] }, [{ do: 'remove', line: 2 }])).toThrow('There is no line 2.');
});
