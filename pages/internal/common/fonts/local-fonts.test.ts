import '#styles/index.css';
import wideFont from '@fontsource/jetbrains-mono/files/jetbrains-mono-latin-400-normal.woff2?url';
import { render } from 'lit';
import { expect, test, vi } from 'vitest';
import { fontSample } from './font-sample.ts';
import { addCustomFamily, loadFonts } from './local-fonts.ts';

const file = fetch(wideFont).then((answer) => answer.arrayBuffer());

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

test('the page hears of a font of the web when its usual letters are there: it lays out all its texts anew for each that comes later', async () => {
  const face = { url: new URL(wideFont, location.href).href, weight: '400', style: 'normal', unicodeRange: 'U+0000-00FF, U+2000-206F' };
  const faces = [face, { ...face, weight: '300' }, { ...face, unicodeRange: 'U+0400-045F' }];
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json({ faces }));
  const add = document.fonts.add.bind(document.fonts);
  const states: string[] = [];
  vi.spyOn(document.fonts, 'add').mockImplementation((face) => {
    states.push(face.status);
    return add(face);
  });
  const told: string[] = [];
  document.fonts.addEventListener('loadingdone', ({ fontfaces }) => told.push(...fontfaces.map((each) => each.family.replaceAll('"', ''))));
  expect(await loadFonts(['Wide on the web'])).toBe(true);
  expect(states).toEqual(['loaded', 'unloaded', 'unloaded']);
  expect(told).toContain('Wide on the web');
});

test.each([
  ['a font of the web', 'Wide Letters'],
  ['an uploaded font', 'Wide up.ttf!'],
])('a list shows %s in its own letters, and the page, which would lay out all its texts anew, never hears of it', async (_case, family) => {
  const face = { url: new URL(wideFont, location.href).href, weight: '400', style: 'normal' };
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json({ faces: family === 'Wide Letters' ? [face] : [] }));
  if (family !== 'Wide Letters') addCustomFamily(family, () => file);
  render(fontSample(family), document.body);
  await expect.poll(() => document.querySelector('.qz-sample')?.textContent).toBe(family);
  const picture = new Image();
  [, picture.src = ''] = /url\((.+)\)/.exec(document.querySelector('.qz-sample')?.getAttribute('style') ?? '') ?? [];
  await picture.decode();
  // Each letter of that font is 0.6 times as wide as it is high, and after the last there is room for half of one.
  expect(picture.width).toBe(Math.ceil((12 * 0.6 + 0.5) * 17 * devicePixelRatio));
  expect([...document.fonts].map((each) => each.family)).not.toContain(family);
});
