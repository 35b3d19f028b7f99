/*
 * Gives areNotes short pasted texts with the answer each must get: lists of ideas pass, while
 * letters, mails, markup and code do not.
 */
import { expect, test } from 'vitest';
import { areNotes } from './are-notes.ts';

const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="40">\n  <path d="M0 0L9 9" />\n</svg>';
const letter = 'Dear Anna,\n\nthank you for yesterday. We go ahead with the second one.\n\nBest regards\nAda';
/**
 * The first line has 51 characters, just over the 50 from which a lower-case next line counts as a
 * broken one.
 */
const mail = 'We have looked at both designs and would like to go\nahead with the second one, as it is calmer.';

// Some rows hang on one rule: "# of users > 100" looks like a heading, but one such line after the
// first is allowed; the program without signs is refused for its indent alone.
test.each([
  ['ideas', 'Faster checkout\nWhere is my parcel?\nDark mode!', true],
  ['a list with its signs', '- Milk\n- Bread\n  - Rye\n1. Eggs', true],
  ['a list with empty lines', 'What went well\n\nDeploys are fast.\n\nThe new board', true],
  ['items with commas and signs', 'Milk,\nBread,\n# of users > 100\nI <3 tests', true],
  [
    'one sentence',
    'We have looked at both designs, and would like to go ahead with the second one. It is calmer, and faster to build.',
    true,
  ],
  ['a letter', letter, false],
  ['a mail with broken lines', mail, false],
  ['long paragraphs', `${'word '.repeat(40)}\n${'word '.repeat(40)}`, false],
  ['markdown', '# Plan\n\n- Sell\n- Buy', false],
  ['markdown that begins with words', 'Plan\n\n**Sell** now\n\n## Next\n- Buy', false],
  ['a drawing', svg, false],
  ['a program', 'const one = 1;\nconsole.log(one);', false],
  ['a program without signs', 'for each in rows:\n    print each\n    next', false],
  ['a style', '.note {\n  color: red\n}', false],
  ['data', '{\n"a": 1,\n"b": 2\n}', false],
])('%s: notes %#', (_, text, isSo) => {
  expect(areNotes(text)).toBe(isSo);
});
