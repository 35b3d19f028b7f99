/*
 * Runs `changeLines` on small lists of lines and compares only the texts that come out. Numbers in
 * a change count from 1 among the old lines, 0 is the top, and "+1" is the first added line. The
 * table works on one board, where a heading takes its lines along; the tests after it cover a
 * text, where it does not, and a number with no line.
 */
import { expect, test } from 'vitest';
import type { LineChange } from '#contract/ai/changes.ts';
import { changeLines } from './lines.ts';

const board = ['# To do', 'Desks', 'Lamps', '# Done', 'Lease'];

/**
 * In the case with "+2", "# Now" is "+1" and "# Later" is "+2". Desks and Chairs both go behind
 * "+1" and keep the order of their changes.
 */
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

test('in a text a heading goes alone', () => {
  const text = { title: '', isText: true, lines: board.map((text) => ({ text })) };
  const changes: LineChange[] = [
    { do: 'remove', line: 1 },
    { do: 'add', after: 2, text: '# More' },
  ];
  expect(changeLines(text, changes).lines.map(({ text }) => text)).toEqual(['Desks', '# More', ...board.slice(2)]);
});

test('the model hears that there is no such line', () => {
  expect(() => changeLines({ title: '', lines: [{ text: 'One' }] }, [{ do: 'remove', line: 2 }])).toThrow('There is no line 2.');
});
