/*
 * Runs table edits on small in-memory screens and compares the props or height they leave behind.
 * Fixed cases come first, then a round trip of generated cells through Papa Parse, then a
 * simulation in which two people edit the same stored text and their versions are merged each
 * round. The edits change the screen they are given, so each check reads that same screen
 * afterwards. The simulation keeps its own record of which words must be present and holds the
 * merged text to it.
 */
import fc from 'fast-check';
import Papa from 'papaparse';
import { expect, test } from 'vitest';
import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import { mergeProperty } from '#editor/model/sharing/merge.ts';
import { randomNumbers } from '#editor/testing/random-edits.ts';
import { storedForm } from '../drawing/stored.ts';
import { wireframeChanges } from './changes.ts';
import { withDefaultProps } from './merging.ts';
import type { WireframeScreen } from './screen.ts';

const look = { theme: 'outline', mode: 'light', accent: '', font: '' } as const;
/**
 * Its one node has the id `t`, which the edits below address. Entries in `props` are spread after
 * `rows`, so they can add columns or widths.
 */
const table = (rows: string[][], props: object = {}, type = 'table'): WireframeScreen => ({
  look,
  device: 'phone',
  size: { w: 390, h: 844 },
  nodes: [{ id: 't', type, x: 0, y: 0, w: 300, h: 116, props: { rows, ...props } }],
});
const two = { columns: ['A', 'B'] };
const id = 't';
const propsOf = ({ nodes: [node] }: WireframeScreen) => (node as WireframeNode).props;

// Row -1 addresses the titles. Pasting `a,b\tc\td\n1` there at column 1 puts three titles from the
// second column on and `1` in row 0 below the first of them; the row is then filled with blanks to
// four cells.
test.each<[string, WireframeScreen, (screen: WireframeScreen) => void, object]>([
  [
    'a pasted block without its empty last lines',
    table([['', '']], two),
    (screen) => wireframeChanges.pastecells(screen, { id, row: 0, column: 0, text: '1\t 2 \r\n3\t4\n\n' }),
    { columns: ['A', 'B'], rows: [['1', '2'], ['3', '4']] }, // biome-ignore format: a small table
  ],
  [
    'columns for what is pasted beyond the last',
    table([['x', 'y']], two),
    (screen) => wireframeChanges.pastecells(screen, { id, row: -1, column: 1, text: 'a,b\tc\td\n1' }),
    { columns: ['A', 'a,b', 'c', 'd'], rows: [['x', '1', '', '']] },
  ],
  [
    'what is pasted beyond fixed columns is left out, and has no titles to go to',
    table([['x', 'y']], {}, 'keyvalue'),
    (screen) => wireframeChanges.pastecells(screen, { id, row: -1, column: 1, text: 'a\n1\t2' }),
    { rows: [['x', '1']] },
  ],
  [
    'amounts in their order, with blanks last',
    table([['$1,200'], [' '], ['$300'], ['-5'], ['']], { columns: ['A'] }),
    (screen) => wireframeChanges.sortrows(screen, { id, column: 0 }),
    { rows: [['-5'], ['$300'], ['$1,200'], [' '], ['']] },
  ],
  [
    'thousands and millions among plain amounts',
    table([['1.2M'], ['900'], ['30k']], { columns: ['A'] }),
    (screen) => wireframeChanges.sortrows(screen, { id, column: 0 }),
    { rows: [['900'], ['30k'], ['1.2M']] },
  ],
  [
    'words with numbers as words',
    table([['B1'], ['A10'], ['A2'], ['Mar 3'], ['Jan 12']], { columns: ['A'] }),
    (screen) => wireframeChanges.sortrows(screen, { id, column: 0 }),
    { rows: [['A2'], ['A10'], ['B1'], ['Jan 12'], ['Mar 3']] },
  ],
  [
    'the other way, with blanks last and equal ones as they were',
    table([['b', '1'], ['', '2'], ['c', '3'], ['B', '4']], two), // biome-ignore format: a small table
    (screen) => wireframeChanges.sortrows(screen, { id, column: 0, isDown: true }),
    { rows: [['c', '3'], ['b', '1'], ['B', '4'], ['', '2']] }, // biome-ignore format: a small table
  ],
  [
    'the only column and the only row',
    table([['x']], { columns: ['A'] }),
    (screen) => {
      // Both deletions are expected to change nothing, as a table keeps at least one column and
      // one row.
      wireframeChanges.deletecolumn(screen, { id, at: 0 });
      wireframeChanges.deleterow(screen, { id, at: 0 });
    },
    { columns: ['A'], rows: [['x']] },
  ],
  [
    'a share for a new column, where each has one',
    table([['x']], { ...two, widths: [0.75, 0.25] }),
    (screen) => wireframeChanges.insertcolumn(screen, { id, at: 1 }),
    { columns: ['A', 'Column 3', 'B'], rows: [['x', '', '']], widths: [0.75, 1 / 3, 0.25] },
  ],
  [
    'shares of another number of columns',
    table([['x', 'y']], { ...two, widths: [1, 1, 2] }),
    (screen) => wireframeChanges.insertcolumn(screen, { id }),
    { widths: [1, 1, 2] },
  ],
  [
    'columns in another order',
    table([['x'], ['1', '2']], { ...two, widths: [3, 1] }),
    (screen) => wireframeChanges.ordercolumns(screen, { id, order: [1, 0] }),
    { columns: ['B', 'A'], rows: [['', 'x'], ['2', '1']], widths: [1, 3] }, // biome-ignore format: a small table
  ],
])('a table keeps or gets %s', (_name, screen, work, expected) => {
  work(screen);
  // Only the props named in `expected` are compared, but a list among them must match in full, so
  // an extra row or cell fails.
  expect(propsOf(screen)).toMatchObject(expected);
});

// The height of 116 stays when a second row comes, and drops by 40 to 76 when that row goes.
test('a table is as high as its rows after one has come or gone', () => {
  const screen = table([['x']], two);
  wireframeChanges.insertrow(screen, { id, at: 0 });
  expect([screen.nodes[0]?.h, propsOf(screen)?.rows]).toEqual([116, [['', ''], ['x']]]);
  wireframeChanges.deleterow(screen, { id, at: 0 });
  expect(screen.nodes[0]?.h).toBe(76);
});

test('whatever a spreadsheet copies arrives as it was', () => {
  // Quotes, tabs and line breaks force Papa Parse to quote a cell. Cells are trimmed beforehand
  // because pasting trims them, as ` 2 ` becoming `2` shows above.
  const cell = fc.string({ unit: fc.constantFrom('a', 'é', '"', ',', '\t', '\n', ' ', '|') }).map((text) => text.trim());
  // With two columns or more, even a blank row contains a tab, so it does not count as an empty
  // last line, which pasting drops. Equal widths matter too, since short rows would come back
  // filled up.
  const rows = fc
    .integer({ min: 2, max: 4 })
    .chain((width) => fc.array(fc.array(cell, { minLength: width, maxLength: width }), { minLength: 1, maxLength: 5 }));
  const check = fc.property(rows, (cells) => {
    // Starting from one cell, the paste has to overwrite `old` and add the columns and rows it
    // lacks.
    const screen = table([['old']], { columns: ['A'] });
    wireframeChanges.pastecells(screen, { id, row: 0, column: 0, text: Papa.unparse(cells, { delimiter: '\t' }) });
    expect(propsOf(screen)?.rows).toEqual(cells);
  });
  fc.assert(check, { numRuns: 500 });
});

/** What an undo takes back: the screen before a step, and what the step made of it. */
interface Step {
  /**
   * Both are whole screens as stored JSON, so a step can be undone by merging the way from `after`
   * back to `before` into whatever the text is by then.
   */
  readonly before: string;
  readonly after: string;
  /** A word that came or went with it. */
  readonly word?: string;
}

test.each([1, 2, 3, 4, 5, 6, 7, 8])('two who write, cut and undo in one table, one menu and one paragraph lose no word (%i)', (seed) => {
  const random = randomNumbers(seed);
  // Default props are filled in for merging because the nodes below start without any; otherwise
  // two first edits would each bring a list of their own.
  const owner = { NAME: 'QZ_Wireframe_ID', withIds: withDefaultProps, withoutIds: storedForm, mergedTexts: ['wireframeData'] } as never;
  const merge = (base: string, changed: string, current: string, isUndo = false) =>
    mergeProperty(owner, 'wireframeData', base, changed, current, isUndo);
  const types = ['table', 'tabs', 'text'];
  const nodes = types.map((type) => ({ id: type, type, x: 0, y: 0, w: 300, h: 100 }));
  let text = JSON.stringify(storedForm({ nodes }));
  // A word that was cut stays here as false, so later rounds also notice if it comes back.
  const shown = new Map<string, boolean>();

  /** All texts of the screen with what writes them. */
  const textsIn = (screen: WireframeScreen) =>
    screen.nodes.flatMap(({ id, type, props }) => {
      // Defaults are needed here as well, or a table without stored rows would offer no cell to
      // write in.
      const {
        rows = [],
        items = [],
        text,
      } = { ...(withDefaultProps({ nodes: [{ id, type, props }] }) as WireframeScreen).nodes[0]?.props } as Partial<Props>;
      return [
        ...(text === undefined || type !== 'text' ? [] : [{ id, text }]),
        ...(type === 'tabs' ? items.map((text, i) => ({ id, text, path: { k: 'items', i } })) : []),
        ...rows.flatMap((cells, i) => cells.map((text, j) => ({ id, text, path: { k: 'rows', i, j } }))),
      ];
    });
  // Works on a screen parsed afresh and leaves the shared `text` alone, so both people in a round
  // start from the same state.
  const step = (work: (screen: WireframeScreen) => string | undefined): Step => {
    const screen = { ...table([]), ...JSON.parse(text) } as WireframeScreen;
    const word = work(screen);
    return { before: text, after: JSON.stringify(storedForm(screen)), ...(word && { word }) };
  };
  const turn = (word: string): Step =>
    step((screen) => {
      const { text, ...place } = random.pick(textsIn(screen));
      wireframeChanges.write(screen, { ...place, text: `${text} ${word}`.trim() });
      shown.set(word, true);
      return word;
    });
  const cut = (word: string): Step =>
    step((screen) => {
      // The place found is passed on whole, path included, so the cut hits the very cell, item or
      // paragraph that holds the word.
      const found = textsIn(screen).find(({ text }) => text.includes(word));
      if (found) wireframeChanges.write(screen, { ...found, text: found.text.replace(new RegExp(` ?${word}`), '').trim() });
      shown.set(word, false);
      return word;
    });
  // `void` makes the work answer undefined, which leaves the step without a word; that is how row
  // insertions are told apart later.
  const insert = () => step((screen) => void wireframeChanges.insertrow(screen, { id: 'table', at: random.next(4) }));

  const people = ['a', 'b'].map((name) => ({ name, steps: [] as Step[], words: 0 }));
  for (let round = 0; round < 40; round++) {
    // What somebody writes at the very moment in which its row goes is lost with that.
    const leaving = random.next(10) < 1 ? people.find(({ steps }) => steps.length > 0 && !steps.at(-1)?.word) : undefined;
    const row = leaving?.steps.pop();
    // Undoing swaps the roles: `after` is the base and `before` the change. It is merged before
    // either person acts, so nobody writes into the row in the same round.
    if (row) text = merge(row.after, row.before, text, true);
    const made = people.map((person) => {
      const own = [...shown].flatMap(([word, isShown]) => (isShown && word.startsWith(person.name) ? word : []));
      const chance = random.next(10);
      // Nothing is popped unless the latest step has a word, so a row insertion is never undone
      // here.
      const last = chance < 3 && person.steps.at(-1)?.word ? person.steps.pop() : undefined;
      if (last) {
        // Flipping serves both kinds of step: undoing a writing removes the word, and undoing a
        // cut brings it back.
        if (last.word) shown.set(last.word, !shown.get(last.word));
        return merge(last.after, last.before, text, true);
      }
      // Without an undo, 0 to 4 cuts one of the person's own words if there is any, 5 inserts a
      // row, and the rest writes. The closing `w` keeps `a1w` from being found inside `a11w`.
      const next =
        chance < 5 && own.length > 0 ? cut(random.pick(own)) : chance === 5 ? insert() : turn(`${person.name}${person.words++}w`);
      person.steps.push(next);
      return next.after;
    }) as [string, string];
    text = merge(text, ...made);
    // Splitting counts the occurrences in the whole stored text, so a word that was doubled by
    // merging fails just like a lost one.
    for (const [word, isShown] of shown) expect(text.split(word).length - 1, `${word} in round ${round}: ${text}`).toBe(isShown ? 1 : 0);
  }
});

/**
 * Read as partial above, since each type of widget has only some of these.
 */
interface Props {
  readonly rows: string[][];
  readonly items: string[];
  readonly text: string;
}
