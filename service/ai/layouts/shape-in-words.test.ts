/*
 * Checks that the answer shape of each writer turns into words without gaps.
 */
import { expect, test } from 'vitest';
import { writers } from '../writers.ts';
import { shapeInWords } from './shape-in-words.ts';

test.each([...writers])('all of what the writer “%s” answers has a form in words', (_name, { answers }) => {
  const words = shapeInWords(answers);
  expect(words).toMatch(/\w/);
  // A colon with nothing or a bare [] behind it is a field whose type got lost.
  expect(words).not.toMatch(/: *(\[\]|;|\}|\||$)/);
});
