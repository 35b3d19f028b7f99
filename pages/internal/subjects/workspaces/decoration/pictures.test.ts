/*
 * Fixes the rules for icon files: the last extension counts, in any case of letters, the type must
 * name an image, and one byte more than 5,121,023 is refused.
 */
import { expect, test } from 'vitest';
import { largestIcon } from '#contract/covers.ts';
import { decorationRefusal } from './pictures.ts';

test.each([
  ['a.PNG', 'image/png', 5_121_023, undefined],
  ['a.png', 'image/png', 5_121_024, 'The allowed file size is 5 MB or less. Compress your image before uploading.'],
  ['a.png.svg', 'image/svg+xml', 1, 'Only gif, png, jpg extensions are allowed'],
  ['a.png', 'text/plain', 1, 'Only images are allowed!'],
])('%s of type %s and %i bytes as an icon: %s', (name, type, size, refusal) => {
  expect(decorationRefusal({ name, type, size }, largestIcon)).toBe(refusal);
});
