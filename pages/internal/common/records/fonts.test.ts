/*
 * Checks that a project id from the source is kept for an uploaded font and otherwise stays null.
 */
import { expect, test } from 'vitest';
import { QZ_Font } from './fonts.ts';

test.each([
  { isCustomFont: false, projectid: null },
  { isCustomFont: true, projectid: 'p' },
])('a font belongs to a project only when it was uploaded: $isCustomFont', ({ isCustomFont, projectid }) => {
  const font = new QZ_Font().cast({ type: 'Inter', isCustomFont, projectid: 'p' });
  expect(font).toMatchObject({ type: 'Inter', isCustomFont, projectid });
});
