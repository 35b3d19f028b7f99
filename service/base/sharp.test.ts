/*
 * Checks that sharp gives up an overlong drawing without harm to the picture asked for right after
 * it.
 */
import { expect, test } from 'vitest';
import { sharp } from './sharp.ts';

const drawing = (content: string, size = 'width="40" height="30"') =>
  Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" ${size}>${content}</svg>`);

/** A kilobyte that says a million words. */
const nested = Array.from({ length: 6 }, (_, depth) => `<g id="a${depth + 1}">${`<use href="#a${depth}"/>`.repeat(10)}</g>`).join('');
/**
 * Each group uses the one before ten times: a1 shows ten words, a6 a million, and all seven groups
 * together 1,111,111. The empty size leaves out width and height.
 */
const endless = drawing(`<g id="a0"><text>word</text></g>${nested}`, '');

test('a drawing that takes for ever is given up, also where only its size is asked for, and the next one is read', async () => {
  const red = sharp(drawing('<rect width="40" height="30" fill="red"/>'));
  // Both are started before either is awaited, so the second must succeed despite the first.
  const asked = [sharp(endless).metadata(), red.resize(20).png().toBuffer({ resolveWithObject: true })] as const;
  await expect(asked[0]).rejects.toThrow('This picture takes too much time or memory.');
  expect((await asked[1]).info).toMatchObject({ format: 'png', width: 20, height: 15 });
  // The steps before have left it as it was.
  expect(await red.metadata()).toMatchObject({ format: 'svg', width: 40, height: 30 });
  await expect(sharp(Buffer.from('no picture')).stats()).rejects.toThrow('unsupported image format');
});
