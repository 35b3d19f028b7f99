/*
 * Tests the style guide in a browser, partly through the buttons of the spec panel on a canvas and
 * partly by calling the exports and helpers directly. The canvas tests find a button by the
 * colour, font or picture that it names, so a replacement shows as a button with a new name. Steps
 * within such a test build on each other, and the order of the clicks matters.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import type { QZ_SVGIcon } from '../../components/artwork/QZ_SVGIcon.ts';
import type { QZ_ImageComp } from '../../components/pictures/QZ_ImageComp.ts';
import type { QZ_Rectangle2 } from '../../components/shapes/QZ_Rectangle2.ts';
import { canvasAtHand } from '../../testing/canvas-at-hand.ts';
import { fakeService } from '../../testing/fake-service.ts';
import { icons } from '../artwork/feature.ts';
import { fonts } from '../fonts/feature.ts';
import { specs } from '../specs/feature.ts';
import { insertThumbnailInUrl, toGuideColor } from './analysis.ts';
import { exportFormats, generateColorName, getFontDisplayName } from './exports.ts';
import { styleGuide } from './feature.ts';

/**
 * The match is exact, so that "Sun" does not also find "Replace sun.svg".
 */
const button = (name: string) => screen.getByRole('button', { name, exact: true });

test('a colour, a font and an icon are each replaced on all of the page in one step', async () => {
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24"><path/></svg>';
  fakeService({ listArtwork: () => [{ n: 'sun.svg', l: 'sun' }] }, { '.svg': svg });
  const { page, add } = await canvasAtHand(specs, styleGuide, fonts, icons);
  // The short "#abc" is read as "#AABBCC" and counts together with the font colour of the next
  // box, which makes the 2 expected below.
  const one = await add<QZ_Rectangle2>('QZ_Rectangle2', { text: 'One', fillColors: ['#abc', '#123456'] });
  const two = await add<QZ_Rectangle2>('QZ_Rectangle2', { text: 'Two', fontColor: '#AABBCC' });
  // Both icons have the same address, so the guide lists it once and a single replacement has to
  // reach the two of them.
  const pictures = await Promise.all([1, 2].map(() => add<QZ_SVGIcon>('QZ_SVGIcon', { SVGUrl: '/svg/default/moon.svg' })));
  // Neither its hidden text nor the border of its empty box counts.
  await add<QZ_ImageComp>('QZ_ImageComp', { imageID: '/illustrations/test/hills.svg' });
  // With no text, no fill and no border line, this box adds nothing to the colours counted below.
  const noLines = Array(5).fill('none') as never;
  await add<QZ_Rectangle2>('QZ_Rectangle2', { text: '', fillType: 'none', borderType: noLines });
  await button('Spec').click();
  await button('Replace #AABBCC on this page').click();
  // The second colour of a solid fill is not seen.
  expect(qz_main.specsController?.analyzePage().colors).toEqual([
    { hex: '#333333', count: 3 },
    { hex: '#AABBCC', count: 2 },
    { hex: '#FFFFFF', count: 1 },
  ]);
  await button('Red, #E5484D').click();
  await userEvent.keyboard('{Escape}');
  // Only the matching entry changes, whichever property holds it. The unseen "#123456" keeps its
  // place in the list.
  expect([one.fillColors, two.fontColor]).toEqual([['#E5484D', '#123456'], '#E5484D']);

  // The button is named by the font and its count. The box with the empty text has no font in the
  // guide, so the count stays at 2.
  await button('Source Sans Pro 2').click();
  await button('Lato').click();
  await button('Replace moon.svg').click();
  await button('Sun').click();
  await expect.element(button('Replace sun.svg')).toBeVisible();
  expect([one.fontType, two.fontType, ...pictures.map(({ SVGUrl }) => SVGUrl)]).toEqual([
    'lato',
    'lato',
    ...Array(2).fill('/svg/default/sun.svg'),
  ]);
  // Three replacements make three steps, although each changed two components. The six components
  // are two boxes with text, two icons, the image and the empty box.
  expect([page.undo.length, page.childComponents.data.length]).toEqual([3, 6]);
  // Undoing takes back the last step alone, the icon, and the panel has to follow.
  await userEvent.keyboard('{Control>}z{/Control}');
  await expect.element(button('Replace moon.svg')).toBeVisible();
});

test('an image gives way to one of the library, and keeps its size', async () => {
  const { add } = await canvasAtHand(specs, styleGuide);
  Object.assign(qz_main, { imageController: { pick: async () => ({ id: 'new', width: 400, height: 400 }) } });
  const image = await add<QZ_ImageComp>('QZ_ImageComp', { imageID: 'old', esize: { width: 80, height: 40 } });
  await button('Spec').click();
  await button('Replace old').click();
  // Waiting for the new name comes first, because the picture is replaced asynchronously and the
  // next line reads the component only once.
  await expect.element(button('Replace new')).toBeVisible();
  expect([image.imageID, image.esize]).toEqual(['new', { width: 80, height: 40 }]);
});

const empty = { colors: [], fonts: [], images: [], icons: [] };
/**
 * White and black have lumas of 255 and 0, so they give one "light" and one "dark" name.
 */
const guide = (fontType: string) => ({
  ...empty,
  colors: ['#FFFFFF', '#000000'].map((hex) => ({ hex, count: 1 })),
  fonts: [{ fontType, count: 1 }],
});

test('the three exports', () => {
  const { css, json, tailwind } = exportFormats;
  const head = '/* Style Guide - CSS Variables */\n/* Generated from Quazel Lattico */\n\n:root {\n';
  expect(css.write(empty)).toBe(`${head}}\n`);
  expect(css.write(guide('opensans'))).toBe(
    `${head}  /* Colors */\n  --color-light-1: #FFFFFF;\n  --color-dark-2: #000000;\n\n  /* Fonts */\n  --font-opensans: "Open Sans", sans-serif;\n}\n`,
  );
  expect(JSON.parse(json.write(guide('DM Sans'))).brand).toMatchObject({
    colors: { 'dark-2': { value: '#000000', type: 'color' } },
    fonts: { 'dm-sans': { value: 'DM Sans', type: 'fontFamily' } },
  });
  // The end of the colours is followed directly by the end of "extend", which shows that no empty
  // font block is written.
  expect(tailwind.write({ ...guide(''), fonts: [] })).toContain(
    "'light-1': '#FFFFFF',\n          'dark-2': '#000000'\n        }\n      },\n    }\n",
  );
});

test('the name of a font stays a name in exported code', () => {
  // Holds what would end a string in either language: both kinds of quote, a backslash and a line
  // break, with brackets and braces to close what surrounds it.
  const name = `a'], x: ['"; } body { color: red \\\n`;
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(exportFormats.css.write(guide(name)));
  // One rule with three declarations, two colours and the font. A name that broke out would change
  // the number of rules or declarations.
  expect(Array.from(sheet.cssRules, (rule) => (rule as CSSStyleRule).style.length)).toEqual([3]);
  const module = { exports: { theme: { extend: { fontFamily: {} } } } };
  // Running the exported text undoes its escapes, so the name must come back character for
  // character.
  new Function('module', exportFormats.tailwind.write(guide(name)))(module);
  expect(Object.values(module.exports.theme.extend.fontFamily)).toEqual([[name, 'sans-serif']]);
});

// Each row holds a function, its input and the answer. The two greys lie exactly on the limits of
// 200 and 100, and an address without a slash has no folder to put the thumbnails in.
test.each<[(text: string) => unknown, string, unknown]>([
  [toGuideColor, '#FF000080', undefined],
  [toGuideColor, 'rgb(0, 0, 0)', undefined],
  [(hex) => generateColorName(hex, 1), '#C8C8C8', 'mid-2'],
  [(hex) => generateColorName(hex, 1), '#646464', 'dark-2'],
  [getFontDisplayName, '', 'Unknown Font'],
  [getFontDisplayName, 'Hand-written font', 'Architects Daughter'],
  [getFontDisplayName, 'ui-monospace', 'System UI Mono'],
  [getFontDisplayName, 'openSans', 'Open Sans'],
  [getFontDisplayName, 'my-font', 'My font'],
  [insertThumbnailInUrl, 'a/b/c.png', 'a/b/thumbnails/c.png'],
  [insertThumbnailInUrl, 'a/b/c.svg', 'a/b/c.svg'],
  [insertThumbnailInUrl, 'c.png', 'c.png'],
])('names and addresses %#', (work, given, answer) => expect(work(given)).toBe(answer));
