import { expect, test, vi } from 'vitest';
import { loadFonts } from './local-fonts.ts';

const widthIn = (family: string) => {
  const context = document.createElement('canvas').getContext('2d') as CanvasRenderingContext2D;
  context.font = `700 40px "${family}", monospace`;
  return context.measureText('Quazel').width;
};

test('a text can be measured in a font as soon as it has loaded', async () => {
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json({ faces: [] }));
  const before = widthIn('Caveat');
  // On a busy machine the first answers are that it is late.
  await expect.poll(() => loadFonts(['Caveat', 'A font of the system', 'a "quoted" one'])).toBe(true);
  await expect.poll(() => widthIn('Caveat')).toBeLessThan(before);
  expect(document.fonts.check('700 1em "Caveat"')).toBe(true);
  expect(await loadFonts([])).toBe(true);
});
