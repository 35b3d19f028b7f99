/*
 * Assigns stored property values to components, puts them into the live document and compares what
 * the browser computes from them, so the expected values are in the browser's normalised form,
 * such as `rgb(51, 51, 51)`. Styles are read from a drawn rectangle, and outlines are probed by
 * hit tests on kinds loaded by name. Two further tests need no drawing: one looks up kind names,
 * the other places lines of text by their direction.
 */
import { beforeEach, expect, test } from 'vitest';
import { QZ_Rectangle2 } from '../shapes/QZ_Rectangle2.ts';
import { kindNames, loadKind } from './kinds.ts';
import { placeInRow } from './properties.ts';

beforeEach(() => {
  // Reading an undeclared global throws, while a missing member of an empty object is merely
  // undefined.
  Object.assign(globalThis, { qz_main: {} });
});

const shadow = (shadowType: string) => ({ shadowType });
const css = (declarations: object) => ({ cssJson: JSON.stringify({ rectangle_css: declarations }) });

/**
 * Each look names only the properties that matter to its case. In `#00000033` the last pair is the
 * opacity: 0x33 is 51, and 51 / 255 = 0.2, times the final 1.
 */
const cases: [values: object, look: Record<string, string>][] = [
  [shadow('bottom'), { boxShadow: 'rgb(51, 51, 51) 0px 5px 5px -5px' }],
  [shadow('custom::0::5::5::0::#000000::0.2'), { boxShadow: 'rgba(0, 0, 0, 0.2) 0px 5px 5px 0px' }],
  [shadow('custom::-8::3::4::2::#00000033::1'), { boxShadow: 'rgba(0, 0, 0, 0.2) -8px 3px 4px 2px' }],
  [shadow('custom::0::5::5::0::#000000'), { boxShadow: 'none' }],
  [
    { fillColors: ['#FF0000', '#0000FF'], fillAlpha: 0.5 },
    { backgroundColor: 'rgba(255, 0, 0, 0.5)', backgroundImage: 'none' },
  ],
  [
    { fillColors: ['#FF0000', '#0000FF'], fillType: 'linear-horizontal' },
    { backgroundImage: 'linear-gradient(to right, rgb(255, 0, 0), rgb(0, 0, 255))' },
  ],
  [{ fillType: 'none' }, { backgroundColor: 'rgba(0, 0, 0, 0)', backgroundImage: 'none' }],
  [
    { borderWidth: [9, 1, 2, 3, 4], borderType: Array(5).fill('dotted') },
    { borderWidth: '1px 2px 3px 4px', borderStyle: 'dotted' },
  ],
  [{ borderShow: false }, { borderStyle: 'none' }],
  // The user's CSS wins; each value ends where it should, and what is broken or leads out of the component is left out.
  [css({ border: '3px solid red', 'font-size': '30px !important' }), { borderWidth: '3px', fontSize: '30px' }],
  [css({ color: 'red; opacity: 0', position: 'fixed', width: 'wide' }), { color: 'rgb(255, 0, 0)', opacity: '1', position: 'static' }],
  [
    { isGoogleFontUsed: true, fontType: 'a"; position: fixed; b: "', borderType: Array(5).fill('solid; opacity: 0') },
    { position: 'static', opacity: '1' },
  ],
  [{ cssJson: 'broken' }, { color: 'rgb(51, 51, 51)' }],
];

test.each(cases)('%o looks like %o, from the start or later, and like before when it is taken back', (values, look) => {
  expect(looksOf(draw(values))).toMatchObject(look);
  const rectangle = draw({});
  const before = looksOf(rectangle);
  // The old values must be read before the assignment below, since the last step puts them back on
  // the same rectangle.
  const old = Object.fromEntries(Object.keys(values).map((name) => [name, Reflect.get(rectangle, name)]));
  expect(looksOf(Object.assign(rectangle, values))).toMatchObject(look);
  expect(looksOf(Object.assign(rectangle, old))).toEqual(before);
});

/** What is filled of a box of 200 by 100: at its corners, in the middles of its sides, and in its middle. */
const shapes = {
  QZ_Rectangle2: '### ### ###',
  QZ_Circle2: '.#. .#. .#.',
  QZ_Ellipse2: '.#. ### .#.',
  QZ_Rhombus: '.#. ### .#.',
  QZ_Triangle2: '.#. .#. ###',
  QZ_Text: '... ... ...',
};

test.each(Object.entries(shapes))('%s has the shape %s', async (name, shape) => {
  const { Component } = await loadKind(name);
  const { element } = Object.assign(new Component(), { eid: 'a', width: 200, height: 100 });
  document.body.replaceChildren(element);
  const { x, y } = element.getBoundingClientRect();
  // A point counts as filled when the topmost element there, or an ancestor with an inline
  // background, belongs to the component; otherwise `contains` gets null or an outsider and gives
  // false.
  const fills = (across: number, down: number) =>
    element.contains(document.elementFromPoint(x + across, y + down)?.closest('[style*="background"]') ?? null) ? '#' : '.';
  // The points lie 3% inside the edges. Halfway down, an upright triangle spans 50 to 150, so 6
  // and 194 miss it; at 97 it spans 3 to 197 and all three hit.
  expect([3, 50, 97].map((down) => [6, 100, 194].map((across) => fills(across, down)).join('')).join(' ')).toBe(shape);
});

function draw(values: object): QZ_Rectangle2 {
  const rectangle = Object.assign(new QZ_Rectangle2(), { eid: 'a', text: 'Text' }, values);
  document.body.replaceChildren(rectangle.element);
  return rectangle;
}

function looksOf(rectangle: QZ_Rectangle2): Record<string, string> {
  rectangle.renderNow();
  const style = getComputedStyle(rectangle.element.firstElementChild as Element);
  const names = 'boxShadow backgroundColor backgroundImage borderWidth borderStyle fontSize color opacity position'.split(' ');
  // A computed style is live, so its values are copied; otherwise `before` would change along with
  // the rectangle.
  return Object.fromEntries(names.map((name) => [name, style[name as 'color']]));
}

test('pages of older versions find the kinds that nothing offers any more', () => {
  const lines = ['QZ_Arrow', 'QZ_Arrow2a', 'QZ_Arrow3', 'QZ_Arrow3a', 'QZ_LineDisc'];
  expect(kindNames).toEqual(expect.arrayContaining([...lines, 'QZ_Note', 'QZ_ProgressBar', 'QZ_Icon_html']));
});

// Markup and leading digits do not decide the direction: the first letter does, unless the left is
// kept by choice.
test.each([
  ['مرحبا', false, 'end'],
  ['<b>1. שלום</b>', false, 'end'],
  ['مرحبا', true, 'start'],
  ['Hello, مرحبا', false, 'start'],
])('a line of %s, at the left by choice: %s, stands at the %s of its row', (text, keepsLeft, place) => {
  expect(placeInRow({ text, keepsLeft, textAlign: 'left' })).toBe(place);
});
