/*
 * Checks the edits of tables: single cases with their expected props, the height after a row comes
 * or goes, pasting of random cells, and merging of two writers' work. Small screens with one table
 * are built for the first three, and each edit changes its screen in place. The merging test goes
 * through the stored text instead, as two people who share a document would, and counts every
 * written word at the end.
 */
import fc from 'fast-check';
import Papa from 'papaparse';
import { expect, test } from 'vitest';
import type { WireframeNode } from '../../../../../../../contract/powerups/wireframe.ts';
import { mergeProperty } from '../../../../model/sharing/merge.ts';
import { randomNumbers } from '../../../../testing/random-edits.ts';
import { storedForm } from '../drawing/stored.ts';
import { changes } from './changes.ts';
import { withDefaultProps } from './merging.ts';
import type { Screen } from './screen.ts';

const look = { theme: 'outline', mode: 'light', accent: '', font: '' } as const;
/**
 * A screen whose only node is the table. Further props are laid over the rows, and another type
 * can stand in for a table, as keyvalue does for fixed columns.
 */
const table = (rows: string[][], props: object = {}, type = 'table'): Screen => ({
  ...{ look, device: 'phone', size: { w: 390, h: 844 } },
  nodes: [{ id: 't', type, x: 0, y: 0, w: 300, h: 116, props: { rows, ...props } }],
});
const two = { columns: ['A', 'B'] };
const id = 't';
const propsOf = ({ nodes: [node] }: Screen) => (node as WireframeNode).props;

// Each case has a name, a screen, an edit and the props expected after it. Row -1 stands for the
// titles: pasting "a,b", "c" and "d" there from column 1 replaces title B, adds two columns, and
// lets the next line's 1 fall into the first row. Tabs part the cells, so the comma stays. Sorting
// reads "$1,200" as an amount, puts blanks last both ways and leaves equal rows as they were. A
// new column's share of 1/3 leaves the shares 0.75 and 0.25 untouched.
test.each<[string, Screen, (screen: Screen) => void, object]>([
  [
    'a pasted block without its empty last lines',
    table([['', '']], two),
    (screen) => changes.pastecells(screen, { id, row: 0, column: 0, text: '1\t 2 \r\n3\t4\n\n' }),
    { columns: ['A', 'B'], rows: [['1', '2'], ['3', '4']] }, // biome-ignore format: a small table
  ],
  [
    'columns for what is pasted beyond the last',
    table([['x', 'y']], two),
    (screen) => changes.pastecells(screen, { id, row: -1, column: 1, text: 'a,b\tc\td\n1' }),
    { columns: ['A', 'a,b', 'c', 'd'], rows: [['x', '1', '', '']] },
  ],
  [
    'what is pasted beyond fixed columns is left out, and has no titles to go to',
    table([['x', 'y']], {}, 'keyvalue'),
    (screen) => changes.pastecells(screen, { id, row: -1, column: 1, text: 'a\n1\t2' }),
    { rows: [['x', '1']] },
  ],
  [
    'amounts in their order, with blanks last',
    table([['$1,200'], [' '], ['$300'], ['-5'], ['']], { columns: ['A'] }),
    (screen) => changes.sortrows(screen, { id, column: 0 }),
    { rows: [['-5'], ['$300'], ['$1,200'], [' '], ['']] },
  ],
  [
    'the other way, with blanks last and equal ones as they were',
    table([['b', '1'], ['', '2'], ['c', '3'], ['B', '4']], two), // biome-ignore format: a small table
    (screen) => changes.sortrows(screen, { id, column: 0, isDown: true }),
    { rows: [['c', '3'], ['b', '1'], ['B', '4'], ['', '2']] }, // biome-ignore format: a small table
  ],
  [
    'the only column and the only row',
    table([['x']], { columns: ['A'] }),
    (screen) => {
      // Both are expected to do nothing, as a table keeps at least one column and one row.
      changes.deletecolumn(screen, { id, at: 0 });
      changes.deleterow(screen, { id, at: 0 });
    },
    { columns: ['A'], rows: [['x']] },
  ],
  [
    'a share for a new column, where each has one',
    table([['x']], { ...two, widths: [0.75, 0.25] }),
    (screen) => changes.insertcolumn(screen, { id, at: 1 }),
    { columns: ['A', 'Column 3', 'B'], rows: [['x', '', '']], widths: [0.75, 1 / 3, 0.25] },
  ],
  [
    'shares of another number of columns',
    table([['x', 'y']], { ...two, widths: [1, 1, 2] }),
    (screen) => changes.insertcolumn(screen, { id }),
    { widths: [1, 1, 2] },
  ],
  [
    'columns in another order',
    table([['x'], ['1', '2']], { ...two, widths: [3, 1] }),
    (screen) => changes.ordercolumns(screen, { id, order: [1, 0] }),
    { columns: ['B', 'A'], rows: [['', 'x'], ['2', '1']], widths: [1, 3] }, // biome-ignore format: a small table
  ],
])('a table keeps or gets %s', (_name, screen, work, expected) => {
  work(screen);
  // Only the props named in a case are compared, so it can leave out what does not matter to it,
  // but a named array has to match in full.
  expect(propsOf(screen)).toMatchObject(expected);
});

test('a table is as high as its rows after one has come or gone', () => {
  const screen = table([['x']], two);
  changes.insertrow(screen, { id, at: 0 });
  // Two rows make 116 and one makes 76, so a row counts for 40.
  expect([screen.nodes[0]?.h, propsOf(screen)?.rows]).toEqual([116, [['', ''], ['x']]]);
  changes.deleterow(screen, { id, at: 0 });
  expect(screen.nodes[0]?.h).toBe(76);
});

test('whatever a spreadsheet copies arrives as it was', () => {
  // Cells are trimmed beforehand because pasting trims them, as the first case above shows. The
  // letters include the quote, the tab and the line break, which a cell can hold only when it is
  // quoted.
  const cell = fc.string({ unit: fc.constantFrom('a', 'é', '"', ',', '\t', '\n', ' ', '|') }).map((text) => text.trim());
  // With two columns or more, even a row of empty cells has a tab in it and so differs from the
  // empty last lines that pasting drops.
  const rows = fc
    .integer({ min: 2, max: 4 })
    .chain((width) => fc.array(fc.array(cell, { minLength: width, maxLength: width }), { minLength: 1, maxLength: 5 }));
  const check = fc.property(rows, (cells) => {
    // One column and one row to begin with, so the paste has to add the others that it needs.
    const screen = table([['old']], { columns: ['A'] });
    changes.pastecells(screen, { id, row: 0, column: 0, text: Papa.unparse(cells, { delimiter: '\t' }) });
    expect(propsOf(screen)?.rows).toEqual(cells);
  });
  fc.assert(check, { numRuns: 500 });
});

test.each([1, 2, 3, 4])('two who write in one table, one menu and one paragraph lose no word (%i)', (seed) => {
  const random = randomNumbers(seed);
  // Just what the merge is given to know of a wireframe: how to fill in defaults, how to store,
  // and which property holds merged text.
  const owner = { withIds: withDefaultProps, withoutIds: storedForm, mergedTexts: ['wireframeData'] } as never;
  const types = ['table', 'tabs', 'text'];
  const nodes = types.map((type) => ({ id: type, type, x: 0, y: 0, w: 300, h: 100 }));
  const written: string[] = [];
  const write = (text: string) => {
    // The stored text brings the nodes, and the empty table lends the look, device and size that
    // the edits may need.
    const screen = { ...table([]), ...JSON.parse(text) } as Screen;
    // The closing w keeps words apart: w1 would also be found in w11, but w1w is not in w11w.
    const word = `w${written.length}w`;
    written.push(word);
    const type = random.pick(types);
    const node = screen.nodes.find((each) => each.id === type) as WireframeNode;
    // Stored screens leave defaults out, so they are filled in to read the words that stand there
    // now.
    const props = (withDefaultProps({ nodes: [node] }) as Screen).nodes[0]?.props as { rows: string[][]; items: string[]; text: string };
    if (type === 'text') changes.write(screen, { id: type, text: `${props.text} ${word}` });
    else if (type === 'tabs') {
      const i = random.next(props.items.length);
      changes.write(screen, { id: type, text: `${props.items[i]} ${word}`, path: { k: 'items', i } });
    } else {
      const [i, j] = [random.next(props.rows.length), random.next(3)];
      changes.write(screen, { id: type, text: `${props.rows[i]?.[j]} ${word}`, path: { k: 'rows', i, j } });
      // Now and then an empty row goes in where the word was written and pushes that row down, so
      // the merge also meets rows that have moved.
      if (random.next(3) === 0) changes.insertrow(screen, { id: type, at: i });
    }
    return JSON.stringify(storedForm(screen));
  };
  let text = JSON.stringify(storedForm({ nodes }));
  // Both writers start from the same text, and each round's merged text is the start of the next:
  // 60 words in 30 rounds.
  for (let round = 0; round < 30; round++) text = mergeProperty(owner, 'wireframeData', text, write(text), write(text));
  // Splitting at a word gives two pieces exactly when it occurs once, so a doubled word fails as
  // well as a lost one.
  for (const word of written) expect(text.split(word), `${word} in ${text}`).toHaveLength(2);
});
