/*
 * Checks how text becomes lines, sizes and SVG, from the marks in a paragraph to letters that fall
 * one by one. Elements go through the contract's own cleaning first, then into layout, fitting or
 * drawing, and the results are read back as plain values, tspan attributes or pixels. Expected
 * widths are mostly measured with the same code instead of written down, so they follow whatever
 * font is at hand. It needs a real browser with canvas, fonts and SVG layout.
 */
import { expect, test, vi } from 'vitest';
import { runsOf } from '#contract/powerups/design/marks.ts';
import { cleanEl, cleanPage, type ElementOf } from '#contract/powerups/design.ts';
import { newDrawing } from '../drawing.ts';
import { curveOf } from './curve.ts';
import { textSvg } from './draw-text.ts';
import { fitText } from './fitting.ts';
import { fontSpecs, whenFonts } from './fonts.ts';
import { fitTextHeights, layoutText, textHeight, textWidth } from './layout.ts';
import { measure, vmetrics } from './measure.ts';

/**
 * The later spread lets `more` replace the size of 20 and the width of 200. The id matters too: it
 * turns up in the names of definitions, as in `url(#d-a-tf)`.
 */
const textOf = (text: string, more: object = {}) =>
  cleanEl({ id: 'a', type: 'text', text, size: 20, w: 200, ...more }) as ElementOf<'text'>;
const linesOf = (text: string, more?: object) => layoutText(textOf(text, more)).lines.map(({ t }) => t);

test.each([
  ['Make every day ==count==', [{ t: 'Make every day ' }, { t: 'count', a: true }]],
  [
    '**one *two* three**',
    [
      { t: 'one ', b: true },
      { t: 'two', b: true, i: true },
      { t: ' three', b: true },
    ],
  ],
  [
    '**a****b**',
    [
      { t: 'a', b: true },
      { t: 'b', b: true },
    ],
  ],
  ['20 % off*', [{ t: '20 % off*' }]],
  ['2 * 3 = 6, 2*3*4 = 24, a == b', [{ t: '2 * 3 = 6, 2*3*4 = 24, a == b' }]],
  ['**Hotel** ****', [{ t: 'Hotel', b: true }, { t: ' ****' }]],
  ['**a\nb** and *c*', [{ t: '**a\nb** and ' }, { t: 'c', i: true }]],
  [String.raw`\*not leaning\*`, [{ t: '*not leaning*' }]],
])('the runs of %s', (paragraph, runs) => {
  // Only marks that pair up within one line switch a style. A lone `*`, a sign between spaces,
  // four stars around nothing and a pair cut by a line break all stay as text, and a backslash
  // keeps a star literal.
  expect(runsOf(paragraph)).toEqual(runs);
});

test.each([
  ['lines end where words do', 'aaaa bbbb  cccc dddd', 'aaaa bbbb', ['aaaa bbbb', 'cccc dddd']],
  ['not within "and/or"', 'aaaaa and/or', 'aaaaa and/', ['aaaaa', 'and/or']],
  ['nor a word that has room without the space after it', 'mmmmmmmm a', 'mmmmmmmm', ['mmmmmmmm', 'a']],
  ['a word without room is broken', 'mmmmmmmm', 'mmmm', ['mmmm', 'mmmm']],
  ['lines of Thai too', 'สวัสดีชาวโลก', 'สวัสดีชาว', ['สวัสดีชาว', 'โลก']],
  ['a vowel stays with its consonant', 'เก้าอี้', 'เก้า', ['เก้า', 'อี้']],
  ['marks take no room', '**aaaa** **bbbb**', 'aaaa bbbb', ['aaaa bbbb']],
  ['an empty line stays', 'a\n\nb', 'aaaa', ['a', '', 'b']],
])('%s', (_name, text, room, lines) => {
  // The third column is a text whose width becomes the room. Since `measure` knows nothing of
  // marks, a text with bold marks is measured at weight 700.
  const { t, ...face } = { t: room, font: 'Inter', size: 20, weight: text.includes('**') ? 700 : 400 };
  // The extra 0.1 pixel keeps a line that fits exactly from breaking through rounding.
  expect(linesOf(text, { w: measure(t, face) + 0.1 })).toEqual(lines);
});

// The first layout measures in a fallback face, and widths are remembered by face and text. The
// new face is loaded before it is added, so the changed count of `document.fonts` has to show that
// those widths are out of date.
test('a text is measured anew when a font has joined the page', async () => {
  const text = textOf('mmmm mmmm mmmm', { font: 'Own' });
  const before = layoutText(text).lines[0]?.w;
  const file = 'url(/node_modules/@fontsource/anton/files/anton-latin-400-normal.woff2)';
  document.fonts.add(await new FontFace('Own', file).load());
  expect(layoutText(text).lines[0]?.w).not.toBe(before);
});

test('a list numbers its items, not its lines', () => {
  // At 130 pixels the first item wraps into two lines. The wrapped line and the empty one carry no
  // marker, and the empty one uses up no number, so "second" gets 2.
  const { lines, indent } = layoutText(textOf('first thing here\n\nsecond', { list: 'number', w: 130 }));
  expect([lines.map(({ marker }) => marker), indent > 10]).toEqual([['1.', undefined, undefined, '2.'], true]);
});

test('the items of an Arabic list have their numbers at the right', () => {
  const group = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
  group.innerHTML = textSvg(textOf('One (1).\nالأحد (1).', { list: 'number', align: 'right', font: 'Inter' }), newDrawing('d-'));
  // Outside the document, `getBoundingClientRect` would answer only zeros.
  document.body.append(group);
  const places = Array.from(group.querySelectorAll('tspan'), (span) => [span.textContent, span.getBoundingClientRect()] as const);
  // Comparisons with NaN are false, so a span that is not found fails the test.
  const leftOf = (words: string) => places.find(([text]) => text === words)?.[1].left ?? Number.NaN;
  expect([leftOf('1.') < leftOf('One (1).'), leftOf('.2') > leftOf('الأحد (1).')]).toEqual([true, true]);
  group.remove();
});

test('a text is as high as its lines, and as wide as its words', () => {
  const text = textOf('a b\nc', { lh: 1.5, ls: 0.5, w: 500 });
  // Two lines of 20 × 1.5 make 60, and the wider line gives the width.
  expect([textHeight(text), textWidth(text)]).toEqual([60, measure('a b', text)]);
  // Spacing is a share of the size and counts after the last letter too: 0.5 × 20 × 2 letters =
  // 20.
  expect(measure('ab', text) - measure('ab', { ...text, ls: 0 })).toBe(20);
});

test('a text on an arc fills a band of its circle', () => {
  const text = textOf('half a circle', { curve: 50, size: 100 });
  const { ascent, descent } = vmetrics(text);
  const curve = curveOf(text);
  // A curve of 50 is half a circle, so the text's length equals π times the radius.
  const radius = measure('half a circle', text) / Math.PI;
  expect(curve?.radius).toBeCloseTo(radius);
  expect([curve?.w, curve?.h]).toEqual([2 * (radius + ascent * 100), radius + ascent * 100]);
  // Bent the other way, the letters have their feet on the outer side, so the descent widens the
  // band instead of the ascent.
  expect(curveOf({ ...text, curve: -50 })?.h).toBeCloseTo(radius + descent * 100);
  expect([curveOf(textOf(' ', { curve: 50 })), curveOf(textOf('x'))]).toEqual([undefined, undefined]);
  const page = cleanPage({ els: [{ ...text, x: 0, w: 100 }] });
  fitTextHeights(page);
  // The box may change its width to fit the arc, but its middle stays where it was, at 0 + 100 /
  // 2.
  expect((page.els[0]?.x ?? 0) + (page.els[0]?.w ?? 0) / 2).toBeCloseTo(50, 1);
});

test('answers of AI get smaller letters, down to a limit', () => {
  const word = textOf('mmmm', { size: 40 });
  const fit = (w: number, wanted = 0, text = 'mmmm') => {
    const page = cleanPage({ els: [{ ...word, text, w }] });
    fitText(page, () => wanted);
    return (page.els[0] as ElementOf<'text'>).size;
  };
  const wide = measure('mmmm', word);
  // Double the room leaves 40 alone. At 0.76 of the width at most 30.4 would fit, and the result
  // is just below. Half the width would call for 20, but shrinking stops at 22.
  expect([fit(wide * 2), fit(wide * 0.76), fit(wide / 2)]).toEqual([40, 29.7, 22]);
  expect(fit(wide * 2, 60, 'mm mm mm mm mm mm')).toBeLessThan(40);
});

test('an outline lies behind the letters, or is all there is of them; an echo has one colour', () => {
  const inks = (more: object) => {
    const svg = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
    svg.innerHTML = textSvg(textOf('a ==b==', { color: '#111111', accent: '#222222', ...more }), newDrawing('d-'));
    // `join` turns an absent attribute into an empty string, hence the trailing spaces in the
    // expected values.
    return Array.from(svg.querySelectorAll('tspan'), (span) =>
      ['fill', 'stroke', 'paint-order'].map((name) => span.getAttribute(name)).join(' '),
    );
  };
  const stroke = { color: '#333333', w: 2 };
  expect(inks({ stroke })).toEqual(['#111111 #333333 stroke', '#222222 #333333 stroke']);
  // The echo is drawn first and so comes first in the list, with one colour for both runs.
  expect(inks({ stroke, hollow: true, echo: { color: '#444444' } })).toEqual([
    ...Array(2).fill('none #444444 '),
    ...Array(2).fill('none #333333 '),
  ]);
  // An echo without a colour takes the text's own, even for the accent. In the text itself the
  // gradient fills only the plain run.
  expect(inks({ fill: { stops: ['#000', '#fff'] }, echo: {} })).toEqual(['#111111  ', '#111111  ', 'url(#d-a-tf)  ', '#222222  ']);
});

async function pixelsOf(text: ElementOf<'text'>): Promise<Uint8ClampedArray[]> {
  const drawing = newDrawing('t');
  const content = textSvg(text, drawing);
  // An SVG used as a picture cannot reach the page's definitions, so they have to travel inside
  // it.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="200" height="80"><defs>${drawing.defs.join('')}</defs>${content}</svg>`;
  const picture = Object.assign(new Image(), { src: `data:image/svg+xml,${encodeURIComponent(svg)}` });
  await picture.decode();
  const context = new OffscreenCanvas(200, 80).getContext('2d') as OffscreenCanvasRenderingContext2D;
  context.drawImage(picture, 0, 0);
  const { data } = context.getImageData(0, 0, 200, 80);
  // One entry of red, green, blue and alpha for each pixel, row by row, so the same index in two
  // pictures is the same place.
  return Array.from({ length: data.length / 4 }, (_, at) => data.slice(4 * at, 4 * at + 4));
}

test('a line below or through words has their colour', async () => {
  const pixels = await pixelsOf(textOf('llll', { color: '#ff0000', deco: 'strike', size: 60, weight: 900 }));
  // Pixels at the edges are partly transparent and their colours may be rounded, so only opaque
  // ones count.
  const solid = pixels.filter(([, , , alpha]) => alpha === 255);
  expect(new Set(solid.map(([red, green, blue]) => `${red},${green},${blue}`))).toEqual(new Set(['255,0,0']));
});

test.each([{}, { curve: 10 }, { deco: 'underline' }])(
  'hollow letters have nothing within, of whatever pieces their font makes them: %j',
  async (more) => {
    const look = { size: 60, weight: 900, ...more };
    const [solid, hollow] = await Promise.all([
      pixelsOf(textOf('kite', look)),
      pixelsOf(textOf('kite', { ...look, stroke: { color: '#111111', w: 3 }, hollow: true })),
    ]);
    // Without this, an empty picture would pass the check below.
    expect(hollow.filter(([, , , alpha]) => alpha === 255).length).toBeGreaterThan(300);
    // Wherever the solid letter is opaque, the hollow one may have next to nothing: the stroke has
    // to stay outside the shape, with no seams where parts of a letter overlap.
    expect(hollow.filter(([, , , alpha = 0], at) => alpha > 10 && solid[at]?.[3] === 255).length).toBe(0);
  },
);

test('letters fall into place one after another', () => {
  const spans = (k: number) => {
    const svg = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
    svg.innerHTML = textSvg({ ...textOf('ab\nc', { size: 100 }), letters: { k, span: 2 } }, newDrawing('d-'));
    return Array.from(svg.querySelectorAll('tspan'), (span) => [
      span.textContent,
      span.getAttribute('dy'),
      span.getAttribute('fill-opacity'),
      span.hasAttribute('y'),
    ]);
  };
  // `dy` adds to the shift of the letter before. With both at -60, "b" needs none, while "c"
  // starts a new line and carries the whole -60.
  expect(spans(0)).toEqual([
    ['a', '-60', '0', true],
    ['b', null, '0', false],
    ['c', '-60', '0', true],
  ]);
  expect(spans(1)).toEqual([
    ['a', null, null, true],
    ['b', null, null, false],
    ['c', null, null, true],
  ]);
  // With 3 letters and a span of 2, "a" is at 0.3 × 5 / 2 = 0.75 and has overshot to 3.85. "b" is
  // at 0.25, a shift of -10.96, so its `dy` is -10.96 - 3.85 = -14.81 and its opacity 0.5. "c" has
  // not begun.
  expect(spans(0.3)).toMatchObject([
    ['a', '3.85', null, true],
    ['b', '-14.81', '0.5', false],
    ['c', '-60', '0', true],
  ]);
});

test('on an arc, the letters of an echo fall together with their own', () => {
  const svg = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
  svg.innerHTML = textSvg({ ...textOf('abc', { size: 100, curve: 20, echo: {} }), letters: { k: 0.5, span: 2 } }, newDrawing('d-'));
  const [echo, own] = Array.from(svg.querySelectorAll('text'), (text) =>
    Array.from(text.querySelectorAll('tspan'), (span) => [span.textContent, span.getAttribute('dy')]),
  );
  // Two empty lists would be equal as well, so the count is checked first.
  expect(own).toHaveLength(3);
  expect(own).toEqual(echo);
});

test('a page names the faces that it needs, and waits no longer than it is told to', async () => {
  const page = cleanPage({
    els: [
      textOf('plain **bold**', { font: 'Lato', weight: 300 }),
      textOf('more', { font: 'Lato', weight: 300 }),
      { type: 'chart', font: 'Anton' },
    ],
  });
  // Each face is named once, in order of first use: the second text adds nothing, the bold run
  // adds weight 700, and a chart asks for both 400 and 700.
  expect(fontSpecs(page).map(({ font, weight, italic }) => `${font} ${weight} ${italic}`)).toEqual([
    'Lato 300 false',
    'Lato 700 false',
    'Anton 400 false',
    'Anton 700 false',
  ]);
  // A request that never settles leaves the limit of 50 milliseconds as the way out. The bound
  // below is generous, so a slow machine does not fail it.
  vi.spyOn(globalThis, 'fetch').mockReturnValue(new Promise(() => {}));
  const start = performance.now();
  await whenFonts([{ font: 'Never' }], 50);
  expect(performance.now() - start).toBeLessThan(15_000);
});
