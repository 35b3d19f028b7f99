/*
 * Checks the drawing code from its registry to its output: random props and sizes for drawing,
 * then fixed cases for defaults, editable words, stored lists and tables, axes, the catalogue and
 * icons. Many cases go through the real `WIDGETS`, so a change to a widget's defaults, its order
 * in a category or its description can fail a test here. Where words are edited, `parts` finds
 * them with their paths, and `setPart` and `partValue` write and read by such paths.
 */
import { array, assert, constantFrom, integer, property } from 'fast-check';
import { expect, test } from 'vitest';
import { catalog, catalogText, commonWidgets } from './catalogue.ts';
import { drawWidget } from './drawn.ts';
import { iconNamed, iconSvg } from './icons.ts';
import { look, THEMES } from './looks/themes.ts';
import { parts, partValue, picBox, setPart, type TextPart } from './parts.ts';
import { choiceProp, type Prop, prop, propKind } from './props.ts';
import { defaults, textProp, WIDGETS, withDefaults } from './registry.ts';
import { nodesSvg } from './screen.ts';
import { listOf, rowsOf, valueTicks } from './values.ts';
import { widget } from './widget.ts';

/**
 * Taken from the registry, so a new widget joins the random test by itself.
 */
const types = [...WIDGETS.keys()];

/** What people, generated screens and other versions may leave in a prop. */
const values = constantFrom(
  undefined,
  '',
  'word',
  'a|b',
  'https://example.com/a.png',
  [],
  ['one', ''],
  [['a'], ['b', 'c']],
  -7,
  0,
  0.5,
  1e9,
  true,
  false,
);

test('every widget can be drawn in every theme and size, whatever its props hold', () => {
  const check = property(
    constantFrom(...types),
    constantFrom(...Object.keys(THEMES)),
    integer({ min: 0, max: 700 }),
    integer({ min: 0, max: 300 }),
    array(values, { minLength: 10, maxLength: 10 }),
    (type, theme, w, h, given) => {
      // The ten random values go to the props by position, whatever kind each prop expects. A
      // widget with more than ten props gets undefined for the rest.
      const props = Object.fromEntries(Object.keys(WIDGETS.get(type)?.props ?? {}).map((key, index) => [key, given[index]]));
      const svg = nodesSvg({ nodes: [{ id: 'a', type, x: 0, y: 0, w, h, props }] }, theme);
      // Failed arithmetic ends up as a word in the markup, and a box too small for its margins as
      // a negative size. Both are looked for in the text, since the drawing itself would not
      // throw.
      expect(svg).not.toMatch(/NaN|undefined|Infinity|(width|height|r|rx|ry)="-|stroke-dasharray="5 4"/);
      // A stored 1e9 must not become the number of things to draw.
      expect(svg.length).toBeLessThan(200_000);
    },
  );
  assert(check, { numRuns: 5000 });
});

test('stored props of the wrong kind give way to the defaults, which nothing changes', () => {
  const props = { variant: 'huge', text: 7, icon: null };
  // Three ways to recover: an unknown choice falls back to the default, a number becomes its text,
  // and null becomes an empty text.
  expect(withDefaults({ type: 'button', props })).toMatchObject({ variant: 'primary', text: '7', icon: '' });
  expect(withDefaults({ type: 'checkbox', props: { checked: '1' } }).checked).toBe(true);
  expect(withDefaults({ type: 'checkbox', props: { checked: 'yes' } }).checked).toBe(false);
  expect(withDefaults({ type: 'sidebar', props: { active: 'second' } }).active).toBe(0);
  // Changes the list that one call returned, then asks again: the second answer must still equal
  // the registry's own default.
  (defaults('table').rows as string[][])[0]?.push('more');
  expect(defaults('table').rows).toEqual(WIDGETS.get('table')?.props.rows?.d);
  expect(withDefaults({ type: 'nothing', props })).toEqual({});
});

test('a widget gets the props that its kind has', () => {
  const draw = () => {};
  const size = { label: 'New', w: 10, h: 10 };
  const { props } = widget({ ...size, props: { text: prop('', { para: true }) }, lift: true, stack: true, fit: () => 10, draw });
  // The order counts here too: the given props come first, then those that `widget` adds for
  // words, `lift` and `stack`, in that order.
  expect(Object.entries(props).map(([key, each]) => [key, (each as Prop).d])).toEqual([
    ['text', ''],
    ['textSize', 'regular'],
    ['shadow', 'none'],
    ['clip', false],
  ]);
  // `fit` is given and the prop is a paragraph, and it takes both to set `refit`.
  expect(props.text?.refit).toBe(true);
  expect(Object.keys(widget({ ...size, props: { text: '' }, textSize: false, draw }).props)).toEqual(['text']);
  // A choice holds no free words, so it brings no text size with it.
  expect(Object.keys(widget({ ...size, props: { level: choiceProp(['a', 'b']) }, draw }).props)).toEqual(['level']);
});

test('the main words of a widget are found by the names that they usually have', () => {
  expect(['button', 'card', 'input', 'navbar', 'box', 'image'].map(textProp)).toEqual([
    'text',
    'title',
    'label',
    'brand',
    undefined,
    undefined,
  ]);
});

/**
 * Writes a path as one text: { k: 'items', i: 0, j: 1 } becomes "items.0.1".
 */
const pathsOf = (found: readonly TextPart[]) => found.map(({ path }) => Object.values(path).join('.'));

test('words that are drawn lead to the props that hold them', () => {
  // The first two items are the same, so their words alone can't tell which one was drawn; each
  // must still lead to its own index. "Bo" has no second cell, so its path ends at the item.
  const items = ['Ada · Poet', 'Ada · Poet', 'Bo'];
  expect(pathsOf(parts({ type: 'list', w: 300, h: 200, props: { items } }, 'outline'))).toEqual([
    'items.0.0',
    'items.0.1',
    'items.1.0',
    'items.1.1',
    'items.2',
  ]);
  // The row repeats the titles, which must be matched to `columns` first and to the cells after
  // that.
  const rows = [['Name', 'x']];
  const table = { type: 'table', w: 400, h: 100, props: { columns: ['Name', 'x'], rows } };
  expect(pathsOf(parts(table, 'outline'))).toEqual(['columns.0', 'columns.1', 'rows.0.0', 'rows.0.1']);
  // The label is the same as the words that the field shows, and is drawn after them.
  const field = { type: 'input', w: 200, h: 60, props: { label: 'Name', placeholder: 'Name', labelPos: 'floating' } };
  expect(pathsOf(parts(field, 'hifi'))).toEqual(['placeholder', 'label']);
  // What stands in the field is not its placeholder, which may be the same and is not drawn.
  const filled = { ...field, props: { label: 'Name', placeholder: 'Ada', value: 'Ada' } };
  for (const theme of ['hifi', 'fluent', 'android']) expect(pathsOf(parts(filled, theme))).toEqual(['label']);
});

// The button is 140 wide and its words get a box of 60 around the middle: x is 40, and 40 + 30 =
// 70.
test('words are edited where they stand', () => {
  const [title] = parts({ type: 'button', w: 140, h: 40, props: { text: 'Go', textSize: 'large' } }, 'poster') as [TextPart];
  expect(title).toMatchObject({ size: 16.3, upper: true, anchor: 'middle', weight: 600, color: '#ffffff' });
  // There is room to type in.
  expect([title.w, title.x + title.w / 2]).toEqual([60, 70]);
  const [text] = parts({ type: 'text', w: 200, h: 60 }, 'outline') as [TextPart];
  expect(text).toMatchObject({ multi: true, rich: true, lineH: 20, x: 0, y: 0, w: 200 });
});

// The first letter sets the direction: the digit before the Hebrew word doesn't count, while
// "Hello" makes a mixed text start on the left. An alignment that is given wins over the
// direction.
test.each([
  ['text', { text: 'مرحبا بكم' }, 'end'],
  ['heading', { text: '1. שלום' }, 'end'],
  ['quote', { text: 'مرحبا بكم' }, 'end'],
  ['text', { text: 'مرحبا بكم', align: 'left' }, 'start'],
  ['text', { text: 'مرحبا بكم', align: 'middle' }, 'middle'],
  ['text', { text: 'Hello, مرحبا' }, 'start'],
  ['input', { label: 'الاسم' }, 'end'],
  // What follows a mark stays beside it.
  ['checkbox', { text: 'تذكرني' }, 'start'],
])('a %s of %j begins at its %s', (type, props, anchor) => {
  const [text] = parts({ type, w: 300, h: 96, props }, 'outline');
  expect(text?.anchor).toBe(anchor);
});

// In a path, `k` names the prop, `i` the item and `j` the cell. A write keeps the sign that the
// item already has between its cells, adds empty items up to the index, and does nothing for a
// prop that the widget doesn't have.
test.each([
  ['button', undefined, { k: 'text' }, { text: 'New' }],
  ['list', ['a · b', 'c|d'], { k: 'items', i: 0, j: 1 }, { items: ['a · New', 'c|d'] }],
  ['list', ['a · b', 'c|d'], { k: 'items', i: 1, j: 2 }, { items: ['a · b', 'c|d|New'] }],
  ['list', 'a, b', { k: 'items', i: 3 }, { items: ['a', 'b', '', 'New'] }],
  ['table', undefined, { k: 'unknown', i: 1 }, {}],
])('writes into %s %j at %j', (type, items, path, expected) => {
  const node = { type, props: items ? { items } : {} };
  setPart(node, path, 'New');
  expect(node.props).toEqual(expected);
  // The unknown prop is left out, as nothing was written that could be read back.
  if (Object.keys(expected).length) expect(partValue(node.props, path)).toBe('New');
});

test('a cell beyond the table makes the rows and cells before it', () => {
  const node = { type: 'table', props: { rows: [['a']] } };
  setPart(node, { k: 'rows', i: 2, j: 1 }, 'New');
  // Row 1 is added empty, and row 2 gets an empty cell before the new one.
  expect(node.props.rows).toEqual([['a'], [], ['', 'New']]);
});

test('the picture of a widget is found on the screen, also a round one', () => {
  const place = { x: 100, y: 50, w: 200, h: 100 };
  expect(picBox({ ...place, type: 'image' }, 'outline')).toEqual(place);
  // The circle is as wide as the shorter side, 100, and centred in the 200: x is 100 + 50.
  expect(picBox({ ...place, type: 'image', props: { corners: 'circle' } }, 'outline')).toEqual({ x: 150, y: 50, w: 100, h: 100 });
  expect(picBox({ ...place, type: 'button' }, 'outline')).toBeUndefined();
});

// A dot without spaces around it is part of the words, so "1·2" stays one cell. Blank text gives
// no rows, and null an empty cell.
test.each([
  [
    'a|b\nc| d',
    [
      ['a', 'b'],
      ['c', 'd'],
    ],
  ],
  [['Name · Role'], [['Name', 'Role']]],
  [['1·2'], [['1·2']]],
  ['  ', []],
  [[['a', null]], [['a', '']]],
])('reads the table %j', (stored, rows) => expect(rowsOf(stored)).toEqual(rows));

// For 130, a quarter is 32.5, which rounds up to a step of 50, and three steps reach 150. Zero and
// negative values get the axis of 1.
test.each([
  [0, 1, 0.25, [0, 0.25, 0.5, 0.75, 1]],
  [7, 8, 2, [0, 2, 4, 6, 8]],
  [130, 150, 50, [0, 50, 100, 150]],
  [-5, 1, 0.25, [0, 0.25, 0.5, 0.75, 1]],
])('an axis for %d', (value, max, step, ticks) => expect(valueTicks(value)).toEqual({ max, step, ticks }));

test('a preset follows its widget where that belongs, and not where it is only listed', () => {
  // Lists a category in its order, with a preset under its own name instead of its widget's.
  const keys = (id: string) =>
    catalog()
      .find((category) => category.id === id)
      ?.items.map(({ key, preset }) => preset ?? key);
  expect(keys('layout')?.slice(0, 3)).toEqual(['box', 'row', 'column']);
  expect(keys('blocks')).toContain('card');
});

test('the usual widgets of a screen all fit into it', () => {
  const phone = commonWidgets({ w: 390, h: 844 });
  expect(phone).toContain('list');
  expect(phone).not.toContain('table');
  expect(commonWidgets()).toContain('table');
});

test('what agents are told names each widget with its props', () => {
  const lines = catalogText().split('\n');
  // The bracket after the key keeps one name from matching a longer one that begins with it.
  const lineOf = (key: string) => lines.find((line) => line.startsWith(`  ${key} (`));
  expect(lineOf('checkbox')).toBe('  checkbox (180x24): text:string, checked:boolean');
  expect(lineOf('heading')).toBe('  heading (320 wide, auto height): text:string, level:h1|h2|h3|h4|h5|h6, align:start|middle|end');
  expect(lineOf('list')).toContain(
    'items:string[] e.g. ["Ada Lovelace · Wrote the first computer program","Grace Hopper · Built the first comp... (',
  );
  const style = lines.find((line) => line.startsWith('STYLE: ')) ?? '';
  expect(style).toContain(
    '(size, weight, italic, leading, tracking apply in every theme, the rest on the sketch, hifi, android, fluent, glass, poster themes only)',
  );
  // No full stop may lie between the two, so the widget must be named in the same sentence as the
  // field.
  expect(style).toMatch(/ accent paints [^.]*button/);
  expect(style).not.toMatch(/ icon paints [^.]*checkbox/);
});

test('every icon that a widget or a category names is there', () => {
  const named = [...WIDGETS.values()].flatMap(({ props }) =>
    Object.values(props)
      .filter(({ icon }) => icon)
      .flatMap(({ d }) => listOf(d)),
  );
  // Empty names are dropped, because an icon prop may have no icon by default.
  const all = [...named, ...catalog().map(({ icon }) => icon)].filter(Boolean);
  // Comparing the list of missing names, not a yes or no, shows in a failure which icons they are.
  expect(all.filter((name) => !iconNamed(name))).toEqual([]);
  expect(iconSvg('PLUS', 20)).toContain('width="20"');
  expect(iconSvg('no such icon')).toContain('<circle');
});

test('kinds of props follow from their defaults', () => {
  // An empty list has no item to tell its kind and counts as a list of texts.
  expect([prop([]), prop([['a']]), prop([1]), prop(1), prop('', {})].map(propKind)).toEqual([
    'string[]',
    'string[][]',
    'number[]',
    'number',
    'string',
  ]);
});

test('notes are kept until the widget or its look changes', () => {
  const button = { type: 'button', w: 100, h: 40, props: { text: 'Go' } };
  // The copy is another object with equal content, so the result must depend on what the node
  // holds and not on which object it is.
  expect(drawWidget({ ...button }, look('hifi'))).toBe(drawWidget(button, look('hifi')));
  expect(drawWidget({ ...button, w: 101 }, look('hifi'))).not.toBe(drawWidget(button, look('hifi')));
});
