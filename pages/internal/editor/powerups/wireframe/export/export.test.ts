/*
 * Checks what leaves a wireframe, from single colours and boxes up to whole screens. Small cases
 * share one table that compares a made value with an expected one; larger ones build plain node
 * objects and send them through layers, paint, outlineTree or prompt. What paint returns is parsed
 * again by readPaint, so those tests see the values as they are after a trip through JSON. The
 * last test replaces the global fetch and puts it back when it ends.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { PAINT_TAG, type PaintObject } from '#contract/paint-object.ts';
import { fetchPictures } from '../../base/fetch-pictures.ts';
import { fontFields } from '../drawing/looks/themes.ts';
import { WIDGETS } from '../drawing/registry.ts';
import { paintInt, parseColor } from './colors.ts';
import { type ExportOptions, layers, type WidgetLayer } from './layers.ts';
import { outlineTree, prompt } from './outline.ts';
import { paint, paintRect } from './paint.ts';
import { familyOf } from './words.ts';

/**
 * A box of 20 x 10 with a black outline and no fill, unless rest says otherwise. The cast to never
 * lets it stand for a parameter of any type.
 */
const rect = (rest: object) => ({ k: 'rect', x: 0, y: 0, w: 20, h: 10, r: 0, fill: 'none', stroke: '#000000', sw: 1, ...rest }) as never;
/**
 * Undefined when paintRect returns an empty list, so a box that is missing fails the comparison
 * instead of throwing.
 */
const stylesOf = (note: object) => paintRect(rect(note), 0, 0)[0]?.container.styles;

test.each<[string, unknown, unknown]>([
  [
    'colours as drawings have them',
    ['#abc', '#abcd', '#abcde', 'rgb(10 20 30 / 0.5)', 'rgba(1,2)', 'transparent', 'none', 'Red', 'nocolour'].map((text) => {
      // A text that parses to nothing has no a and gives an empty entry. Five hex digits fit
      // neither pattern, rgba(1,2) lacks its blue, and an opacity of 0.5 makes 127.5, which rounds
      // to 128.
      const { r, g, b, a } = parseColor(text) ?? {};
      return a === undefined ? '' : [r, g, b, Math.round(a * 255)].join();
    }),
    ['170,187,204,255', '170,187,204,221', '', '10,20,30,128', '', '', '', '255,0,0,255', ''],
  ],
  [
    'a packed colour',
    [paintInt('#ff0000', 0.5), paintInt('none'), paintInt('linear-gradient(90deg, #00ff00, #000000)')],
    [0xff000080, 0, 0x00ff00ff],
  ],
  ['the widths of outlines', [0.5, 1, 1.5, 2, 2.5].map((sw) => stylesOf({ sw })?.borderTopWidth), [1, 1, 1, 2, 2]],
  ['a box with nothing to see', paintRect(rect({ sw: 0 }), 0, 0), []],
  [
    'corners no box can have',
    [stylesOf({ r: 12 })?.borderTopLeftRadius?.number, stylesOf({ k: 'ellipse', w: 100, h: 40 })?.borderTopLeftRadius?.number],
    [5, 20],
  ],
  [
    'families',
    ["'Work Sans', -apple-system, sans-serif", 'system-ui, sans-serif', fontFields("Ada's, bold.ttf").font].map((font) =>
      familyOf({ font }),
    ),
    ['Work Sans', 'Inter', "Ada's, bold.ttf"],
  ],
])('%s', (_, made, expected) => expect(made).toEqual(expected));

/**
 * The tag stands before the JSON and has to be cut off before parsing.
 */
const readPaint = (text: string) => JSON.parse(text.slice(PAINT_TAG.length)) as { sketchy: boolean; width: number; paint: PaintObject[] };
const bare: ExportOptions = { device: 'none', w: 400, h: 300 };

test('a field takes its words along, and its label stands above it', () => {
  const input = { id: 'a', type: 'input', x: 10, y: 20, w: 200, h: 64, props: { label: 'Name', placeholder: 'Ada' } };
  const tick = { id: 'b', type: 'checkbox', x: 10, y: 100, w: 200, h: 24, props: { text: 'Stay', checked: false } };
  const { paint: objects, width } = readPaint(paint({ nodes: [input, tick] }, bare));
  expect([width, objects[0]?.container.pageBackgroundColor]).toEqual([400, 0xffffffff]);
  // A control has its words in value, a text in its first text node. A plain box has neither, and
  // trim removes the space that join leaves after its type.
  const kinds = objects.map(({ container: { type, value, textNodes } }) => [type, value ?? textNodes?.[0]?.text].join(' ').trim());
  expect(kinds).toEqual(['div', 'span Name', 'text Ada', 'checkbox Stay']);
  // The widget starts at 20 and its field at 40, as the label takes the room between. The
  // placeholder is no object of its own: its distance of 12 from the field's edge became padding.
  expect(objects[2]?.container).toMatchObject({ bounds: { left: 10, top: 40 }, styles: { paddingLeft: { number: 12 } } });
  expect(objects[3]?.container).toMatchObject({ isChecked: false, bounds: { left: 10, top: 100, width: 200, height: 24 } });
});

test('every widget leaves in every look, with all of its words', () => {
  for (const theme of ['outline', 'sketch', 'glass', 'android']) {
    for (const [type, { w, h }] of WIDGETS) {
      // Without props each widget is drawn with its defaults, at the size it is registered with.
      const nodes = [{ id: 'a', type, x: 0, y: 0, w, h }];
      const { paint: objects, sketchy } = readPaint(paint({ nodes }, { ...bare, theme }));
      const written = objects.flatMap(({ container: { value = '', textNodes = [] } }) => [value, ...textNodes.map(({ text }) => text)]);
      const [layer] = layers({ nodes }, { ...bare, theme }).nodes;
      const words = (layer as WidgetLayer).shapes.flatMap((note) => (note.k === 'text' ? note.text.split(/\s+/) : []));
      // Words are looked up in the joined text, so it makes no difference over how many objects
      // they are spread.
      expect(words.filter((word) => !written.join(' ').includes(word))).toEqual([]);
      // JSON writes NaN and Infinity as null, which Number.isFinite rejects too, so bounds that
      // went wrong are still found after parsing.
      expect([sketchy, objects.every(({ container: { bounds } }) => Object.values(bounds).every(Number.isFinite))]).toEqual([
        theme === 'sketch',
        true,
      ]);
    }
  }
});

const box = (id: string, x: number, y: number, w: number, h: number, rest: object = {}) => ({
  id,
  type: 'box',
  name: id,
  x,
  y,
  w,
  h,
  ...rest,
});
/**
 * Keeps the indentation and the first word of each line, so the names given to box must have no
 * spaces.
 */
const namesIn = (...nodes: ReturnType<typeof box>[]) =>
  outlineTree(layers({ nodes }, bare))
    .split('\n')
    .map((line) => line.replace(/- (\S+) .*/, '$1'));

test('the outline puts each widget into the smallest box around it, in the order of reading', () => {
  // The left edge of inside sticks out of small by 2 pixels, which the slack still allows. That of
  // beside sticks out by 3, so it falls to large.
  expect(
    namesIn(box('large', 0, 0, 300, 200), box('small', 10, 10, 100, 100), box('inside', 8, 20, 20, 20), box('beside', 7, 50, 20, 20)),
  ).toEqual(['large', '  small', '    inside', '  beside']);
  // The tops of b and a are 7 apart and count as one row, where the smaller x goes first. Those of
  // a and c are 8 apart, so there the height decides.
  expect(namesIn(box('b', 50, 107, 10, 10), box('a', 90, 100, 10, 10), box('c', 0, 108, 10, 10))).toEqual(['b', 'a', 'c']);
  // Two boxes that name each other as parent both come out at the top level; one whose parent does
  // not exist is left out.
  expect(
    namesIn(box('a', 0, 0, 10, 10, { parent: 'b' }), box('b', 0, 0, 90, 90, { parent: 'a' }), box('c', 0, 0, 5, 5, { parent: 'gone' })),
  ).toEqual(['a', 'b']);
  const tabs = { id: 't', type: 'tabs', x: 30, y: 66, w: 330, h: 40, props: { items: ['One', 'Two'], active: 1 } };
  const panel = { id: 'p', type: 'panel', x: 16, y: 16, w: 358, h: 220, props: { title: '' } };
  // The tabs name no parent and land in the panel by their place alone. Places are those of the
  // nodes, without the offset of the phone's screen, and the empty title leaves no colon after the
  // size.
  expect(outlineTree(layers({ nodes: [panel, tabs] }, { device: 'phone' }))).toBe(
    '- Panel [panel] at 16,16 size 358x220\n  - Tabs [tabs] at 30,66 size 330x40: One | Two (active "Two")',
  );
});

test('who reads only the outline knows the numbers of a chart, the rows of a table and the colours of a button', () => {
  const nodes = [
    { id: 'c', type: 'barchart', x: 0, y: 0, w: 300, h: 200, props: { labels: ['Mon', 'Tue'], values: [6, 9] } },
    { id: 'k', type: 'keyvalue', x: 0, y: 300, w: 300, h: 80, props: { rows: [['Total', '9 €']] } },
    { id: 'b', type: 'button', x: 0, y: 400, w: 300, h: 40, props: { text: 'Pay' }, style: { accent: '#c62828', size: 18 } },
  ];
  const summaries = outlineTree(layers({ nodes }, { ...bare, theme: 'hifi' })).split('\n');
  expect(summaries.map((line) => line.replace(/.*? size \S+ /, ''))).toEqual([
    'Mon: 6 | Tue: 9',
    'Total / 9 €',
    'Pay (accent #c62828, size 18)',
  ]);
});

test('a picture goes as one, with its corners', () => {
  const src = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=';
  const node = { id: 'a', type: 'image', x: 0, y: 0, w: 80, h: 40 };
  const pictures = new Map([[src, { src, width: 1, height: 1 }]]);
  // The picture is the last object painted, whatever the widget puts below it.
  const shown = (props: object) => readPaint(paint({ nodes: [{ ...node, props: { src, ...props } }] }, { ...bare, pictures })).paint.at(-1);
  expect(shown({ corners: 'circle' })).toMatchObject({
    src,
    container: { bounds: { left: 20, width: 40 }, styles: { borderTopLeftRadius: { number: 20 } } },
  });
  expect(shown({})).toMatchObject({ src, container: { styles: { borderTopLeftRadius: { number: 6 } } } });
  // A cut picture cannot go by its own address and is wrapped in an SVG.
  expect(shown({ crop: [0.5, 0, 0, 0] })?.src).toMatch(/^data:image\/svg/);
});

test('a request to build the screen names its look', () => {
  const text = prompt({ nodes: [] }, { ...bare, title: 'Join', theme: { theme: 'hifi', mode: 'dark', accent: '#00795a' } });
  expect(text.split('\n').slice(0, 6)).toEqual([
    'Build this UI screen as a clean, responsive interface.',
    expect.stringMatching(/^Match the layout.*in the look named below\.$/),
    '',
    'Screen: Join',
    'Device: No device, 400 x 300 pixels',
    expect.stringContaining('Hi-fi, dark, accent #00795a'),
  ]);
});

test('a picture that never answers holds up nothing, and one without a type gets its own', async () => {
  const there = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=';
  const bytes = Uint8Array.fromBase64(there.slice(there.indexOf(',') + 1));
  // One address gets a promise that stays open; the others get bare bytes, a response with no
  // content type.
  vi.stubGlobal('fetch', (address: string) => (address === '/never.png' ? new Promise(() => {}) : Promise.resolve(new Response(bytes))));
  onTestFinished(() => void vi.unstubAllGlobals());
  const pictures = await fetchPictures([there, '/never.png', there, '/plain'], 'wireframe', 4000);
  // The repeated address gives one entry, the open one gives none, and the bare bytes come back as
  // a GIF.
  expect([...pictures].map(([address, { src }]) => [address, src])).toEqual([
    [there, there],
    ['/plain', there],
  ]);
});
