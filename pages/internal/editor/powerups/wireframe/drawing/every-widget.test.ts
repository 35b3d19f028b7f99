/*
 * Checks the drawing of each widget in the registry against what the browser measures, in each
 * theme. The fonts are loaded first, since the notes that drawWidget returns carry widths worked
 * out beforehand. One test renders the same node as SVG and pairs its text elements with the notes
 * in order; the others look at notes or parts alone, for words that must be dropped, kept or held
 * apart. The loops over all widgets gather their findings in a list, so that one run names each
 * widget that fails.
 */
import '@fontsource-variable/inter/opsz.css';
import { beforeAll, expect, test } from 'vitest';
import stored from './defaults.json';
import { drawWidget } from './drawn.ts';
import { look, THEMES, type ThemeId } from './looks/themes.ts';
import { parts } from './parts.ts';
import type { Note } from './pen/notes.ts';
import { defaults, WIDGETS } from './registry.ts';
import { nodesSvg } from './screen.ts';
import { loadFont } from './words/fonts.ts';

const themes = Object.keys(THEMES) as ThemeId[];

beforeAll(() => Promise.all(themes.map((theme) => loadFont(look(theme).metricFont as string))));

test('the defaults stay as they are: saved screens leave them out', () => {
  // A changed default would alter the screens that rely on it, so an intended change has to go
  // into the stored JSON too. toEqual ignores keys whose value is undefined.
  expect(Object.fromEntries(Array.from(WIDGETS.keys(), (type) => [type, defaults(type)]))).toEqual(stored);
});

type Words = Extract<Note, { k: 'text' }>;

/** The places at which the words of a note are said to be, line by line. */
function placesOf(note: Words): { x: number; y: number; text: string }[] {
  // Lines of a multi-line note share a box: with x 10 and w 100, the anchor lies at 10 for start,
  // 60 for middle and 110 for end.
  const at = (x: number, w: number) => (note.anchor === 'middle' ? x + w / 2 : note.anchor === 'end' ? x + w : x);
  // The x of a single line is already its anchor point, and its y the middle of the line.
  if (!note.multi) return [{ x: note.x, y: note.y, text: note.text }];
  // Empty lines go only after the places are worked out, so that later ones keep their height:
  // with a lineH of 20, the third line is at y + 50 even if the second is empty.
  return note.lines
    .map((line, index) => ({ x: at(note.x, note.w), y: note.y + (index + 0.5) * note.lineH, text: line.map(({ t }) => t).join('') }))
    .filter(({ text }) => text);
}

/** Letters that the tables of a font lack, and bold capitals, are as wide as others on average. */
const tolerance = (w: number) => 3 + 0.08 * w;

/**
 * The left edge is derived from the width that the browser reports, so a wrong measure counts as
 * mismeasured and not also as a wrong place. The w of a multi-line note is that of its box, so it
 * is not compared.
 */
function compare(element: SVGTextElement, note: Words, { x, y, text }: ReturnType<typeof placesOf>[number]) {
  const box = element.getBBox();
  const left = x - box.width * { start: 0, middle: 0.5, end: 1 }[note.anchor];
  return {
    text: box,
    other: element.textContent !== text,
    elsewhere: Math.abs(box.x - left) > 3 || Math.abs(box.y + box.height / 2 - y) > 4,
    mismeasured: !note.multi && Math.abs(box.width - note.w) > tolerance(note.w),
  };
}

test.each(themes)('in %s, words take the room that was measured for them', (theme) => {
  // getBBox needs an element that is laid out, hence the svg is put into the document.
  const picture = document.body.appendChild(document.createElementNS('http://www.w3.org/2000/svg', 'svg'));
  const wrong: string[] = [];
  for (const [type, { w, h }] of WIDGETS) {
    const node = { id: 'a', type, x: 0, y: 0, w, h };
    picture.innerHTML = nodesSvg({ nodes: [node] }, theme);
    const elements = [...picture.querySelectorAll('text')];
    for (const note of drawWidget(node, look(theme)).notes) {
      // Each place takes the next text element, so notes and elements must come in the same order
      // and number; notes of other kinds take none.
      for (const place of note.k === 'text' ? placesOf(note) : []) {
        const { text, ...problems } = compare(elements.shift() as SVGTextElement, note as Words, place);
        const beyond = text.x < -3 || text.x + text.width > w + 3 || text.y < -4 || text.y + text.height > h + 4;
        // Keeps the names of the problems that are true; the box itself was taken out as text
        // before.
        const found = Object.entries({ ...problems, beyond }).flatMap(([problem, is]) => (is ? problem : []));
        if (found.length) wrong.push(`${type}, ${place.text}: ${found}`);
      }
    }
    // An element left over is a text that no note accounts for, and would make the pairs above
    // meaningless.
    expect(elements).toEqual([]);
  }
  picture.remove();
  expect(wrong).toEqual([]);
});

const shown = (type: string, w: number, h: number, props: Record<string, unknown>, theme = 'hifi') =>
  drawWidget({ type, w, h, props }, look(theme)).notes.flatMap((note) => (note.k === 'text' ? note.text : []));

// The lists are compared whole and in drawing order, so an extra word fails as much as a missing
// one. In the first case the long tab is left out, yet the shorter one after it is still drawn.
test.each([
  ['a later tab may still fit', 'tabs', 150, 40, { items: ['One', 'A very long one', 'Two'] }, 'hifi', ['One', 'Two']],
  ['a low form has fewer fields', 'form', 320, 200, {}, 'hifi', ['Sign in', 'Email', 'Continue', 'Forgot password?']],
  ['a low card keeps its words rather than its action', 'card', 320, 200, { body: 'Body' }, 'android', ['Card title', 'Body']],
  [
    'without a picture there is room for both',
    'card',
    320,
    200,
    { body: 'Body', image: false },
    'android',
    ['Card title', 'Body', 'Read more'],
  ],
  ['avatars make room for the number of others', 'avatarstack', 100, 40, {}, 'hifi', ['AL', 'BK', '+8']],
  ['a page that is not there is not marked', 'pagination', 280, 36, { pages: 20, active: 0 }, 'hifi', [...'123456789']],
] as const)('%s', (_, type, w, h, props, theme, words) => expect(shown(type, w, h, props, theme)).toEqual(words));

test.each([
  ['iosalert', 'hifi', { primary: 'OK', secondary: 'OK' }],
  ['modal', 'glass', { primary: 'OK', secondary: 'OK' }],
  ['modal', 'android', { primary: 'OK', secondary: 'OK' }],
])('the buttons of %s in %s keep their own words, also when these are the same', (type, theme, props) => {
  // Both labels read OK, so only the path tells which prop a part belongs to. Sorted by x, the
  // secondary button must be on the left.
  const buttons = parts({ type, w: 300, h: 200, props }, theme).filter(({ path }) => path.k in props);
  expect(buttons.sort((one, other) => one.x - other.x).map(({ path }) => path.k)).toEqual(['secondary', 'primary']);
});

test('a carousel has as many dots as fit, whatever its number says', () => {
  const { notes } = drawWidget({ type: 'carousel', w: 140, h: 100, props: { slides: 1e12 } }, look('hifi'));
  // The dots are recognised by their width of 8.
  expect(notes.filter((note) => note.k === 'ellipse' && note.w === 8)).toHaveLength(10);
});

test('no avatar of a group covers the letters of another', () => {
  const { notes } = drawWidget({ type: 'avatarstack', w: 168, h: 40, props: { initials: ['MW', 'WM', 'MM'] } }, look('hifi'));
  const circles = notes.filter((note) => note.k === 'ellipse');
  // Takes x as the middle of the letters, so half the width further is their right end.
  const ends = notes.flatMap((note) => (note.k === 'text' ? note.x + note.w / 2 : []));
  // The last avatar has none after it. A missing circle counts as 0, which makes the comparison
  // fail instead of passing unnoticed.
  for (const [index, end] of ends.slice(0, -1).entries()) expect(end).toBeLessThan(circles[index + 1]?.x ?? 0);
});

test.each(themes)('in %s, long labels stay in their widget, and none lies over another', (theme) => {
  const long = 'Donaudampfschifffahrtsgesellschaft';
  const wrong: string[] = [];
  for (const [type, { w, h, props }] of WIDGETS) {
    // Only free text is replaced: names of icons and values from a fixed list would no longer be
    // valid.
    const words = Object.entries(props).filter(([, { d, icon, enum: values }]) => typeof d === 'string' && !icon && !values);
    const { notes } = drawWidget({ type, w, h, props: Object.fromEntries(words.map(([key]) => [key, long])) }, look(theme));
    const lines = notes.flatMap((note) => {
      if (note.k !== 'text' || note.multi) return [];
      const left = note.x - note.w * { start: 0, middle: 0.5, end: 1 }[note.anchor];
      return [{ left, right: left + note.w, y: note.y }];
    });
    // Each pair is compared once, and only if both lines have exactly the same y; lines that
    // merely touch do not count as overlapping.
    const isOver = lines.some((one, index) =>
      lines.slice(index + 1).some((other) => other.y === one.y && other.left < one.right && one.left < other.right),
    );
    if (isOver || lines.some(({ left, right }) => left < -1 || right > w + 1)) wrong.push(type);
  }
  expect(wrong).toEqual([]);
});
