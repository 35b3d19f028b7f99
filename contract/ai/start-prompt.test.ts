/*
 * Sends random starts through writeStart and back through readStart, then reads fixed answers that
 * lack the first line writeStart puts before the words.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { readStart, writeStart } from './start-prompt.ts';

/**
 * Pieces that could upset the parsing: the prefixes, the line break that ends the first line, and
 * U+2028, which JSON leaves raw and a dot matches only under the `s` flag.
 */
const forms = [
  'prompt-cached**',
  'fileai::',
  'textai::',
  'conceptbuilder::',
  'opendialog::',
  '\n',
  '"',
  '<b>&amp;',
  '🚀',
  '\u2028',
  '\r\n',
];
const typed = fc.array(fc.oneof(fc.constantFrom(...forms), fc.string({ unit: 'grapheme' }))).map((parts) => parts.join(''));

test('whatever somebody types arrives as it was typed, alone and beside a file', () => {
  const document = fc.record({ name: typed, text: typed });
  // At most one companion each, since writeStart writes only the first it finds.
  const start = fc.oneof(
    fc.record({ words: typed }),
    fc.record({ words: typed, picture: fc.uuid() }),
    fc.record({ words: typed, document }),
    fc.record({ words: typed, persona: fc.uuid() }),
    fc.record({ words: typed, dialog: fc.constant('conceptbuildergen' as const) }),
  );
  fc.assert(fc.property(start, (given) => void expect(readStart(writeStart(given))).toEqual(given)));
});

// A prefix counts only at the very start, so “Say prompt-cached**t1” stays words.
test.each([
  ['', undefined],
  ['A mind map\nabout bees', { words: 'A mind map\nabout bees' }],
  ['prompt-cached**t1', { words: '', template: 't1' }],
  ['prompt-cached**', { words: '', template: '' }],
  ['Say prompt-cached**t1', { words: 'Say prompt-cached**t1' }],
  ['fileai::u1', { words: '', picture: 'u1' }],
  ['opendialog::connectors', { words: '', dialog: 'connectors' }],
])('another service that answers %j means %j', (answer, start) => expect(readStart(answer)).toEqual(start));
