import { expect, test } from 'vitest';
import type { LineChanges } from '../../contract/ai/changes.ts';
import { changeLines } from './lines.ts';

const board = ['# To do', 'Desks', 'Lamps', '# Done', 'Lease'];

const cases: [what: string, changes: LineChanges['changes'], lines: string[]][] = [
  [
    'an added line stands behind the one it names',
    [{ do: 'add', after: 1, text: 'Chairs' }],
    ['# To do', 'Desks', 'Chairs', ...board.slice(2)],
  ],
  [
    'there may be none before it, or fewer lines',
    [
      { do: 'add', after: 0, text: 'A' },
      { do: 'add', after: 9, text: 'B' },
    ],
    ['A', ...board, 'B'],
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
