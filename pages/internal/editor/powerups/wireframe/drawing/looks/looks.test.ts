/*
 * Pins down how styles, gradients, shadows and themes turn into what is drawn. The first tests
 * take single values through their parsers; later ones draw whole widgets and read size and colour
 * from the notes. Several compare theme objects by identity, so they also hold the theme functions
 * to returning the same object for the same input.
 */
import { expect, test } from 'vitest';
import { drawWidget, nodeTheme } from '../drawn.ts';
import { gradientDefs } from '../pen/definitions.ts';
import { drawnProps } from '../registry.ts';
import { contrast, gradientOf, readableInk } from './colors.ts';
import { shadowPrimitives, shadowSpec } from './shadows.ts';
import { type StyleKey, styleValue } from './style.ts';
import { colorUses, fitStyle, followed, hasTypography, styleNatural, styleUses } from './style-uses.ts';
import { look, themeFor } from './themes.ts';

// Undefined means that the value is refused. Numbers are clamped and rounded to two decimals, and
// a gradient is accepted for accent but not for icon. The font names with quotes, braces or
// backslashes try to break out of a CSS string, while a plain apostrophe is fine; toString must
// not be found as an inherited key.
test.each([
  ['radius', 300, 100],
  ['radius', '12.345', 12.35],
  ['radius', 'abc', undefined],
  ['radius', '', undefined],
  ['weight', 650, undefined],
  ['italic', 'true', undefined],
  ['icon', 'linear-gradient(90deg, #ff0000, #00ff00)', undefined],
  ['accent', 'linear-gradient(to right, #FF0000, #00ff00)', 'linear-gradient(90deg, #ff0000, #00ff00)'],
  ['text', ' #ABC ', '#abc'],
  ['font', "Arial'; x", undefined],
  ['font', "Ada's Hand-Writing (2), bold.v1.woff2", "Ada's Hand-Writing (2), bold.v1.woff2"],
  ['font', '";}*{display:none}.ttf', undefined],
  ['font', String.raw`x\', url(x).ttf`, undefined],
  ['toString', '#fff', undefined],
])('the style %s takes %j as %j', (key, value, expected) => expect(styleValue(key, value)).toBe(expected));

// Stops beyond the third are cut off, and a named colour is no stop, which leaves the last case
// with one, too few. Rounding follows the wrap at 360, so 359.6 gives 360 and not 0; -90 wraps to
// 270.
test.each([
  ['linear-gradient(#111111, #222222, #333333, #444444)', 180, 3],
  ['linear-gradient(-90deg, #111111, #222222)', 270, 2],
  ['linear-gradient(359.6deg, #111111, #222222)', 360, 2],
  ['LINEAR-GRADIENT(to bottom right, #111111, #222222)', 135, 2],
  ['linear-gradient(#111111, red)', undefined, undefined],
])('%s', (text, angle, stops) => {
  expect([gradientOf(text)?.angle, gradientOf(text)?.stops.length]).toEqual([angle, stops]);
});

test('a gradient runs across its box', () => {
  const down = gradientOf('linear-gradient(180deg, #111111, #222222, #333333)') as NonNullable<ReturnType<typeof gradientOf>>;
  // At 180 degrees the line runs from the top middle to the bottom middle, and the second of three
  // stops lies halfway.
  expect(gradientDefs({ a: down })).toMatch(/x1="0.5" y1="0" x2="0.5" y2="1".*offset="0.5" stop-color="#222222"/);
});

test('a colour that a widget does not paint with goes to one that it does', () => {
  expect([...colorUses('checkbox')]).toEqual(['accent', 'line']);
  // The first free colour in the order of COLOR_KEYS takes it over; radius is no colour and stays.
  expect(fitStyle('checkbox', { surface: '#111111', radius: 3 })).toEqual({ accent: '#111111', radius: 3 });
  // With accent and line both set, nothing is free and the surface is dropped.
  expect(fitStyle('checkbox', { surface: '#111111', accent: '#222222', line: '#333333' })).toEqual({ accent: '#222222', line: '#333333' });
  expect(fitStyle('nothing', { surface: '#111111' })).toEqual({ surface: '#111111' });
});

test('a prop gives way to the style that it would hide', () => {
  expect(followed('button', { radius: 4 })).toEqual({ corners: 'auto' });
  // A pill would hide the radius, but styleUses applies the followed props while it probes, so the
  // radius still counts.
  expect(styleUses({ type: 'button', w: 100, h: 40, props: { corners: 'pill' } }, 'hifi')).toContain('radius' satisfies StyleKey);
});

test('words can be larger and of another colour, in each theme as it allows', () => {
  // Gives size and colour of each text note in drawing order, so index 0 is the first text drawn.
  const words = (theme: string, style: Record<string, unknown>, props = {}) => {
    const node = { type: 'card', w: 280, h: 280, style, props };
    return drawWidget(node, look(theme)).notes.flatMap((note) => (note.k === 'text' ? [[note.size, note.color]] : []));
  };
  expect(words('hifi', { size: 32, text: '#ff0000' })[0]).toEqual([32, '#ff0000']);
  expect(words('hifi', { text: '#ff0000' })[1]?.[1]).not.toBe('#ff0000');
  expect(words('hifi', { text: '#ff0000' }, { textSize: 'small' })[0]).toEqual([13.6, '#ff0000']);
  // A size in the style wins over the textSize prop, which alone gave 13.6 above.
  expect(words('hifi', { size: 32, text: '#ff0000' }, { textSize: 'large' })[0]).toEqual([32, '#ff0000']);
  // This theme takes the size but keeps its own text colour.
  expect(words('outline', { size: 32, text: '#ff0000' })[0]).toEqual([32, look('outline').text]);
});

test('the panel shows what a number is while nobody has set it', () => {
  const node = { type: 'button', w: 100, h: 40, props: { textSize: 'large' }, style: { radius: 3 } };
  // The radius is 8 although 3 is set, because the key is blanked before looking; the size does
  // follow the large textSize. An accent is not a number, and an unknown key has no value.
  expect(['radius', 'lineW', 'size', 'accent', 'nothing'].map((key) => styleNatural(node, 'hifi', key))).toEqual([
    8,
    1,
    16.3,
    undefined,
    undefined,
  ]);
  expect(['button', 'image', 'nothing'].map(hasTypography)).toEqual([true, false, false]);
});

test('a widget without a style of its own is drawn in the theme itself', () => {
  const theme = look('hifi');
  // An unknown style key must not lead to a copy of the theme, hence toBe.
  expect(nodeTheme(theme, { type: 'button', style: { nothing: 1 } }, drawnProps('button'))).toBe(theme);
  expect(themeFor('hifi')).toBe(theme);
  expect(themeFor('hifi', { edit: true })).toBe(themeFor(theme, { edit: true }));
});

test('shadows are stronger in the dark, and solid on posters', () => {
  // Dark mode multiplies by 2.2: 0.08 becomes 0.176 and 0.16 becomes 0.352. Rounding hides
  // floating-point remainders.
  expect(shadowSpec(look({ theme: 'hifi', mode: 'dark' }), 'raised')?.map(({ opacity }) => Math.round(opacity * 1000))).toEqual([176, 352]);
  expect(shadowSpec(look('poster'), 'soft')).toMatchObject([{ dx: 3, dy: 3, blur: 0, opacity: 1 }]);
  expect(shadowSpec(look('hifi'), 'none')).toBeUndefined();
  expect(shadowPrimitives(shadowSpec(look('poster'), 'soft') ?? [])).not.toContain('Blur');
});

test('words can be read on every accent', () => {
  // The list mixes dark, light and middling colours; the grey is close to the ratio of 3 at which
  // readableInk changes from white to dark.
  for (const color of ['#000000', '#ffcd3c', '#2f5fe0', '#d2bcfd', '#888888'])
    expect(contrast(readableInk(color), color)).toBeGreaterThan(3);
});
