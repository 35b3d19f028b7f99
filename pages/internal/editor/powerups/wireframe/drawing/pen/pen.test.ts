/*
 * Checks the drawing pen at two levels. Some cases turn a pen's notes into SVG text and match its
 * markup, which covers theme, tracing and paint together; others read the notes themselves, where
 * line counts and bar widths are still plain values.
 */
import { expect, test } from 'vitest';
import { look } from '../looks/themes.ts';
import { lineH } from '../words/measure.ts';
import { Definitions } from './definitions.ts';
import { WidgetPen } from './pen.ts';
import { bars } from './pieces.ts';
import { rng } from './sketch.ts';
import { writeNotes } from './svg.ts';

/**
 * A fixed seed and picture name keep wobble and ids from depending on how many pictures were made
 * before.
 */
function written(theme: string, draw: (pen: WidgetPen) => void): string {
  const pen = new WidgetPen(200, 200, look(theme));
  draw(pen);
  return writeNotes(pen.notes, { theme: pen.theme, seed: 'a', defs: new Definitions('test') });
}

// The four seeds must all start the same sequence, compared to ten decimals.
test('a hand has the same numbers in every version', () => {
  for (const seed of ['x', '', 0, undefined]) {
    const next = rng(seed);
    expect([next(), next(), next()].map((number) => number.toFixed(10))).toEqual(['0.4801359330', '0.1092584864', '0.8231615843']);
  }
});

const gradient = 'linear-gradient(90deg, #ff0000, #00ff00)';

// Bounding-box gradients do not paint on a line without width, hence the box: x is 10 - 4 / 2 = 8,
// and height is 100 + 4 = 104. Radii 4.9 and 5 sit on both sides of the limit for tracing by hand.
test.each([
  [
    'a straight line with a gradient is a box',
    'hifi',
    (pen: WidgetPen) => pen.line(10, 0, 10, 100, { stroke: gradient, sw: 4 }),
    /^<rect x="8" y="-2" width="4" height="104" rx="2" fill="url/,
  ],
  ['small circles are drawn clean by hand', 'sketch', (pen: WidgetPen) => pen.circle(50, 50, 4.9), /^<circle[^>]*stroke="#[^>]*>$/],
  ['larger ones are traced twice', 'sketch', (pen: WidgetPen) => pen.circle(50, 50, 5), /^(<path [^>]*Z"[^>]*>){2}$/],
  [
    'both traces are dashed',
    'sketch',
    (pen: WidgetPen) => pen.rect(0, 0, 50, 50, { r: 1, dash: '5 4' }),
    /^(<path [^>]*stroke-dasharray="5 4"[^>]*>){2}$/,
  ],
  ['what has no size is not drawn', 'hifi', (pen: WidgetPen) => pen.rect(0, 0, -4, 50), /^$/],
  ['small capitals stand apart', 'poster', (pen: WidgetPen) => pen.text(0, 0, 'ok', { size: 12 }), /letter-spacing="0.8"[^>]*>OK</],
  ['words that do not fit are cut', 'hifi', (pen: WidgetPen) => pen.text(0, 0, 'A long sentence', { maxW: 40 }), />A l\w*…</],
])('%s', (_, theme, draw, expected) => expect(written(theme, draw)).toMatch(expected));

// The second line appears somewhere between 1.65 and 1.75 lines of room, so a line need not fit
// whole.
test.each([
  [1.65, 1],
  [1.75, 2],
])('%d lines of room show %d lines, the last one with an ellipsis', (room, count) => {
  const pen = new WidgetPen(60, 200, look('hifi'));
  pen.lines(0, 0, 60, room * lineH(13), 'one two three four five six seven eight nine');
  const [note] = pen.notes;
  const lines = note?.k === 'text' && note.multi ? note.lines : [];
  expect(lines).toHaveLength(count);
  expect(lines.at(-1)?.at(-1)?.t).toMatch(/…$/);
});

// A note that is no rect would yield false and fail the comparison.
test('bars stand for lines of words', () => {
  const pen = new WidgetPen(100, 40, look('hifi'));
  bars(pen, 0, 0, 100, 40);
  expect(pen.notes.map((note) => note.k === 'rect' && Math.round(note.w))).toEqual([85, 92, 60]);
});
