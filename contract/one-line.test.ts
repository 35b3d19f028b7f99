/*
 * Checks that foreign blanks, line breaks and marks of direction cannot disturb a single line.
 */
import { expect, test } from 'vitest';
import { inOneLine } from './one-line.ts';

// A lone wide or no-break space stays; longer runs become one plain space.
test.for([
  { text: '議事録\u30002027', line: '議事録\u30002027' },
  { text: '10\u202f000\u00a0€', line: '10\u202f000\u00a0€' },
  { text: '\u3000Plan\u00a0', line: 'Plan' },
  { text: 'Plan\u3000\u3000\u3000of Eve', line: 'Plan of Eve' },
  { text: 'Plan\u2028Eve\r\nsays\tso', line: 'Plan Eve says so' },
  { text: 'Plan\u3164Eve\u2800\ufeff', line: 'Plan Eve' },
  { text: '\u202enalP', line: 'nalP' },
])('$text', ({ text, line }) => {
  expect(inOneLine(text)).toBe(line);
});
