/*
 * Decodes one word from three encodings; the lone byte 0xfc is no valid UTF-8 and so falls back to
 * `windows-1252`.
 */
import { expect, test } from 'vitest';
import { readTextFile } from './read-text-file.ts';

test.each([
  ['UTF-8 with a mark', [0xef, 0xbb, 0xbf, 0x47, 0xc3, 0xbc]],
  ['UTF-16 of a spreadsheet program', [0xff, 0xfe, 0x47, 0, 0xfc, 0]],
  ['the letters of western Windows', [0x47, 0xfc]],
])('a text in %s has its umlauts', async (_form, bytes) => {
  expect(await readTextFile(new Blob([Uint8Array.from(bytes)]))).toBe('Gü');
});
