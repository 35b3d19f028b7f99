/*
 * Checks that merging two edited versions of one text keeps the work of both. Small cases give the
 * base, the two versions and the expected ops, where words, formats, table cells, picture settings
 * and whole lines meet. A longer run then builds lists of numbered words, lets both sides put in
 * words of their own and looks each word up in the merged ops, so that it needs no expected text.
 */
import { expect, test } from 'vitest';
import type { Op } from '#contract/powerups/rich-text.ts';
import { randomNumbers } from '#editor/testing/random-edits.ts';
import { mergeOps } from './merge-ops.ts';

const bold = { bold: true };
/**
 * Row and cells have the same ids in each version, as `mergeItems` pairs them by id and not by
 * position. When one changes the first cell and the other the second, each pair has a side equal
 * to the base, and the changed side is taken.
 */
const table = (...cells: string[]): Op => ({
  insert: {
    qztable: { id: 't', rows: [{ id: 'r', cells: cells.map((text, index) => ({ id: `c${index}`, ops: [{ insert: `${text}\n` }] })) }] },
  },
});
/**
 * The address stays the same, since `signOf` makes the letter for a picture from it: the three
 * versions line up as one letter, and `mergeValue` then goes through the look key by key.
 */
const picture = (look: object): Op => ({ insert: { image: { url: 'a.png', ...look } } });

test.each<[string, Op[], Op[], Op[], Op[]]>([
  [
    'a format and a word of the same line',
    [{ insert: 'one two\n' }],
    [{ insert: 'one ' }, { insert: 'two', attributes: bold }, { insert: '\n' }],
    [{ insert: 'one and two\n' }],
    [{ insert: 'one and ' }, { insert: 'two', attributes: bold }, { insert: '\n' }],
  ],
  [
    'two formats of the same word',
    [{ insert: 'one\n' }],
    [{ insert: 'one', attributes: bold }, { insert: '\n' }],
    [{ insert: 'one', attributes: { italic: true } }, { insert: '\n' }],
    [{ insert: 'one', attributes: { italic: true, bold: true } }, { insert: '\n' }],
  ],
  ['two cells of a table', [table('a', 'b')], [table('mine', 'b')], [table('a', 'theirs')], [table('mine', 'theirs')]],
  [
    'the width and the border of a picture',
    [picture({ border: 'no' }), { insert: '\n' }],
    [picture({ border: 'no', width: '40%' }), { insert: '\n' }],
    [picture({ border: 'yes' }), { insert: '\n' }],
    [picture({ border: 'yes', width: '40%' }), { insert: '\n' }],
  ],
  [
    'a new heading and words beneath it',
    [{ insert: 'Plan\nText\n' }],
    [{ insert: 'Plan' }, { insert: '\n', attributes: { header: 1 } }, { insert: 'Text\n' }],
    [{ insert: 'Plan\nText goes on\n' }],
    [{ insert: 'Plan' }, { insert: '\n', attributes: { header: 1 } }, { insert: 'Text goes on\n' }],
  ],
  [
    'a line at its start, and the lines above it',
    [{ insert: 'One\nTwo\n' }],
    [{ insert: 'One\nNumber Two\n' }],
    [{ insert: 'One\nPasted here\nTwo\n' }],
    [{ insert: 'One\nPasted here\nNumber Two\n' }],
  ],
  [
    'the end of a line, before which one has also written in a blank one',
    [{ insert: 'One\n\nLast two three\n' }],
    [{ insert: 'One\nNew\nLast two three theirs\n\n' }],
    [{ insert: 'One\n\nLast two three mine\n' }],
    [{ insert: 'One\nNew\nLast two three theirs mine\n\n' }],
  ],
  [
    'a line that the other deletes, beside a blank one that the other writes in',
    [{ insert: 'One\n\nthe cat sat here\n' }],
    [{ insert: 'One\n\nthe cat sat here still\n' }],
    [{ insert: 'One\nthe dog sat there\n\n' }],
    [{ insert: 'One\nthe dog sat there\n\nthe cat sat here still\n' }],
  ],
  [
    'the looks of a whole text, and words, a line and the format of another one in it',
    [{ insert: 'One\nTwo\nThree\nFour' }, { insert: '\n', attributes: { header: 1 } }],
    ['One', 'Two', 'Three', 'Four'].flatMap((insert): Op[] => [
      { insert, attributes: bold },
      { insert: '\n', ...(insert === 'Four' && { attributes: { header: 1 } }) },
    ]),
    [{ insert: 'One goes on\nThree' }, { insert: '\n', attributes: { list: 'bullet' } }, { insert: 'Four\nFive\n' }],
    [
      { insert: 'One', attributes: bold },
      { insert: ' goes on\n' },
      { insert: 'Three', attributes: bold },
      { insert: '\n', attributes: { list: 'bullet' } },
      { insert: 'Four', attributes: bold },
      { insert: '\nFive\n' },
    ],
  ],
])('two people change %s', (_name, base, mine, theirs, merged) => {
  expect(mergeOps(base, mine, theirs)).toEqual(merged);
});

test('whatever two have written stays, each word with its own formats', () => {
  const { next, pick } = randomNumbers(5);
  const formats = [undefined, bold, { italic: true }];
  for (let round = 0; round < 300; round++) {
    const words = Array.from({ length: next(30) }, (_, index) => ({
      text: `w${index}`,
      attributes: pick(formats),
      isLast: index % 5 === 4,
    }));
    // Blanks and line feeds carry no format, so a word's format ends with the word. `isLast` moves
    // along with its word when others are put in, and the end of the list gets a line feed in any
    // case: seven words without additions break after the fifth and the seventh.
    const opsOf = (list: typeof words): Op[] =>
      list.flatMap(({ text, attributes, isLast }, index) => [
        { insert: text, ...(attributes && { attributes }) },
        { insert: isLast || index === list.length - 1 ? '\n' : ' ' },
      ]);
    const add = (name: string) => {
      const list = [...words];
      const own = Array.from({ length: 3 }, (_, index) => ({ text: `${name}${index}`, attributes: pick(formats), isLast: false }));
      for (const word of own) list.splice(next(list.length + 1), 0, word);
      return { list, own };
    };
    const [mine, theirs] = [add('mine'), add('other')];
    const merged = mergeOps(opsOf(words), opsOf(mine.list), opsOf(theirs.list));
    for (const { text, attributes } of [...words, ...mine.own, ...theirs.own]) {
      // The word borders keep `w1` from being found in `w10`.
      const found = merged.filter(({ insert }) => typeof insert === 'string' && new RegExp(`\\b${text}\\b`).test(insert));
      // Comparing whole lists checks the count as well: a lost word gives an empty list, one that
      // stands in two ops gives two entries. A plain word expects `[undefined]`, which is not
      // equal to an empty list.
      expect(found.map((op) => op.attributes)).toEqual([attributes]);
    }
  }
});
