/*
 * Draws each widget in each theme in a real page and compares the browser's own text boxes with
 * the places and widths in the drawing's notes. Every line of words expected from the notes is
 * paired with the next text element of the picture, so both have to come in the same order.
 * Another test holds the defaults against a stored copy.
 */
import '@fontsource-variable/inter/opsz.css';
import { beforeAll, expect, test } from 'vitest';
import stored from './defaults.json';
import { drawn } from './drawn.ts';
import { look, THEMES, type ThemeId } from './looks/themes.ts';
import type { Note } from './pen/notes.ts';
import { defaults, WIDGETS } from './registry.ts';
import { nodesSvg } from './screen.ts';
import { loadFont } from './words/fonts.ts';

const themes = Object.keys(THEMES) as ThemeId[];

// Words are measured and drawn by these fonts, so no test may start before they are there.
beforeAll(() => Promise.all(themes.map((theme) => loadFont(look(theme).metricFont as string))));

test('the defaults stay as they are: saved screens leave them out', () => {
  expect(Object.fromEntries(Array.from(WIDGETS.keys(), (type) => [type, defaults(type)]))).toEqual(stored);
});

type Words = Extract<Note, { k: 'text' }>;

/** Where the words of a note are said to be, line by line. */
function placesOf(note: Words): { x: number; y: number; text: string }[] {
  const at = (x: number, w: number) => (note.anchor === 'middle' ? x + w / 2 : note.anchor === 'end' ? x + w : x);
  if (!note.multi) return [{ x: note.x, y: note.y, text: note.text }];
  // A line's middle lies half a line below its top: with y 10 and lineH 20, the lines are at 20
  // and 40. Empty lines are left out only after this, so those below them keep their places.
  return note.lines
    .map((line, index) => ({ x: at(note.x, note.w), y: note.y + (index + 0.5) * note.lineH, text: line.map(({ t }) => t).join('') }))
    .filter(({ text }) => text);
}

/** Letters that the tables of a font lack, and bold capitals, are as wide as others on average. */
const tolerance = (w: number) => 3 + 0.08 * w;

function compare(element: SVGTextElement, note: Words, { x, y, text }: ReturnType<typeof placesOf>[number]) {
  const box = element.getBBox();
  // For a middle anchor at 100 and a box 40 wide, the left edge should be at 80.
  const left = x - box.width * { start: 0, middle: 0.5, end: 1 }[note.anchor];
  return {
    text: box,
    other: element.textContent !== text,
    elsewhere: Math.abs(box.x - left) > 3 || Math.abs(box.y + box.height / 2 - y) > 4,
    mismeasured: !note.multi && Math.abs(box.width - note.w) > tolerance(note.w),
  };
}

test.each(themes)('in %s, words take the room that was measured for them', (theme) => {
  // The picture hangs in the page because getBBox needs an element that is rendered.
  const picture = document.body.appendChild(document.createElementNS('http://www.w3.org/2000/svg', 'svg'));
  const wrong: string[] = [];
  for (const [type, { w, h }] of WIDGETS) {
    const node = { id: 'a', type, x: 0, y: 0, w, h };
    picture.innerHTML = nodesSvg({ nodes: [node] }, theme);
    const elements = [...picture.querySelectorAll('text')];
    for (const note of drawn(node, look(theme)).notes) {
      for (const place of note.k === 'text' ? placesOf(note) : []) {
        const { text, ...problems } = compare(elements.shift() as SVGTextElement, note as Words, place);
        const beyond = text.x < -3 || text.x + text.width > w + 3 || text.y < -4 || text.y + text.height > h + 4;
        const found = Object.entries({ ...problems, beyond }).flatMap(([problem, is]) => (is ? problem : []));
        // Collected and not thrown at once, so that one run names the faults of all widgets in a
        // theme.
        if (found.length) wrong.push(`${type}, ${place.text}: ${found}`);
      }
    }
    // Elements left over were drawn without a note to account for them.
    expect(elements).toEqual([]);
  }
  picture.remove();
  expect(wrong).toEqual([]);
});
