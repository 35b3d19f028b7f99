/*
 * Checks the Figma export from its smallest parts up to the clipboard. The first table compares
 * the results of the paint, text and node builders, and the second converts single components made
 * in a test editor. The last two tests open whole pages, press the buttons of the export dialog
 * and read what reaches the clipboard, once as JSON and once as SVG. They replace clipboard
 * methods with spies, which have to be restored before another test runs.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page as screen } from 'vitest/browser';
import { encodeDocument } from '#contract/powerups/document.ts';
import { createComponent, loadKinds } from '#editor/model/saved/load-page.ts';
import { parseMarkup } from '#editor/model/saved/markup.ts';
import { openTestEditor } from '#editor/testing/openTestEditor.ts';
import { convert } from './converters.ts';
import { FigmaFrame, FigmaLine, FigmaRectangle, FigmaText } from './nodes.ts';
import { componentFills, componentStrokes, parseCSSBoxShadow, parseCSSColor, solidFill } from './paints.ts';
import { QZ_FigmaExporter } from './QZ_FigmaExporter.ts';
import { fontStyleToFigma, resolveFontFamily, stripHTML } from './texts.ts';

/**
 * Figma channels run from 0 to 1, not to 255.
 */
const red = { r: 1, g: 0, b: 0 };
const black = { r: 0, g: 0, b: 0 };

// The built values are computed while the file loads, so a builder that throws there fails the
// whole file and not one row. `toEqual` passes over undefined properties and key order, which is
// why two rows compare joined keys or JSON text instead. The hex ending 33 is 51 of 255, an
// opacity of 0.2 in `solidFill`, while `parseCSSColor` gives the same text an alpha of 1. Colours
// it cannot read, 'rgb(255 0 0)' without commas among them, become opaque black.
test.each<[unknown, unknown]>([
  [solidFill('#f00', 'abc'), [{ type: 'SOLID', color: red, opacity: 1, visible: true, blendMode: 'NORMAL' }]],
  [solidFill('#ff000033')[0]?.opacity, 0.2],
  [
    componentFills('linear-vertical', ['#ff0000'], 0.5)[0]?.gradientStops,
    [0, 1].map((position) => ({ position, color: { ...red, a: 0.5 } })),
  ],
  [componentFills('none', ['#ff0000'], 1), []],
  [
    ['rgba(255, 0, 0, 0.5)', 'rgb(255 0 0)', 'TRANSPARENT', '#ff000033', 'Red', 'nocolour'].map(parseCSSColor),
    [
      { ...red, a: 0.5 },
      { ...black, a: 1 },
      { ...black, a: 0 },
      { ...red, a: 1 },
      { ...red, a: 1 },
      { ...black, a: 1 },
    ],
  ],
  [
    parseCSSBoxShadow('inset 2px 4px 10px 1px rgba(0, 0, 0, 0.3)'),
    expect.objectContaining({ type: 'INNER_SHADOW', offset: { x: 2, y: 4 }, radius: 10, spread: 1, color: { ...black, a: 0.3 } }),
  ],
  [parseCSSBoxShadow('2px 4px #f00'), expect.objectContaining({ type: 'DROP_SHADOW', radius: 0, spread: 0, color: { ...red, a: 0.25 } })],
  [
    ['a<BR/>b', '&amp;lt;b&amp;gt;word&lt;/b&gt;', ' \t', '<p>1 &lt; 2</p><p> </p><p>3 &gt; 2</p>'].map(stripHTML),
    ['a\nb', 'word', '', '1 < 2\n\n3 > 2'],
  ],
  [
    [fontStyleToFigma('bolder', ''), fontStyleToFigma(650, ''), fontStyleToFigma('300', 'Italic'), fontStyleToFigma('normal', 'italic')],
    ['Regular', 'Bold', 'Light Italic', 'Italic'],
  ],
  [['Open_Sans', 'times', '"Odd"', ''].map((id) => resolveFontFamily(id)), ['Open Sans', 'Times New Roman', 'Odd', 'Inter']],
  [
    componentStrokes({ borderColors: ['#f00'], borderWidth: [1, 0, 0, 3, 0], borderType: ['dashed'] }),
    expect.objectContaining({ strokeWeight: 3, strokeTopWeight: 0, dashPattern: [6, 4] }),
  ],
  [componentStrokes({ borderColor: '#f00', borderShow: false, borderRadius: 4 }), { strokes: [], cornerRadius: 4 }],
  [[1, 0.4, 0, 'x'].map((opacity) => FigmaFrame({ opacity }).opacity), [undefined, 0.4, 0, undefined]],
  [
    Object.keys(FigmaRectangle({ rectangleCornerRadii: [1], cornerRadius: 2, strokeWeight: 2 })).join(),
    'type,name,x,y,width,height,fills,topLeftRadius,topRightRadius,bottomRightRadius,bottomLeftRadius',
  ],
  [
    JSON.stringify(FigmaText({ rotation: 5, textDecoration: 'NONE', fills: [] })),
    '{"type":"TEXT","name":"Text","x":0,"y":0,"width":1,"height":20,"characters":"","fontName":{"family":"Inter","style":"Regular"},"fontSize":12,"fills":[],"textAutoResize":"NONE"}',
  ],
  [FigmaLine({}), expect.objectContaining({ width: 100, height: 0, strokeAlign: 'INSIDE' })],
])('builders %#', (built, expected) => expect(built).toEqual(expected));

/**
 * The stars expected for a rating of 100 by 20: slots of 20 and a side of 0.8 * 20 = 16, with the
 * remaining 4 split into 2 before and 2 after.
 */
const stars = (signs: string) => [...signs].map((characters, index) => ({ characters, x: 2 + 20 * index, width: 16 }));
/**
 * A row's size goes in as `esize`, which replaces the one that the new component came with.
 */
const size = (width: number, height: number) => ({ esize: { width, height } });

// Rows name just the properties that matter, as `toMatchObject` ignores the others. Lists of
// children must still have the right length, so an empty object holds the place of a child that is
// not checked. Several rows pin the treatment of 0: a text padding of 0 gives way to the usual 5
// or 10, but a percentage or rating of 0 is kept. The progress bar then has a width of 1, the
// least a node gets here, while the slider's thumb sits at -10.
test.each<[string, object, object]>([
  [
    'Button',
    { text: '', textPadding: 0 },
    { type: 'FRAME', clipsContent: true, children: [{ name: 'Label', characters: 'Button', x: 0 }] },
  ],
  ['Button2', { text: '', eangle: 30 }, { name: 'Button', rotation: 30, children: [{ characters: '' }] }],
  ['TextInput', { textPadding: 0, ...size(100, 30) }, { children: [{ x: 5, width: 90, textAlignHorizontal: 'LEFT' }] }],
  ['TextArea2', { textPadding: 8, ...size(100, 50) }, { children: [{ x: 8, y: 8, width: 92, height: 42 }] }],
  ['Note', { textPadding: 0 }, { children: [{ x: 10, y: 10 }] }],
  ['Text', { lineHeight: 1.5, charSpace: 2 }, { lineHeight: { value: 150, unit: 'PERCENT' }, letterSpacing: { value: 2, unit: 'PIXELS' } }],
  ['Breadcrumb', { text: 'a, ,b,c', dividerType: '&gt;' }, { children: [{ characters: 'a > b > c' }] }],
  ['ProgressBar2', { percentage: 0 }, { children: [{ width: 1 }] }],
  ['HorizontalSlider', { percentage: 0, btnSize: 10 }, { children: [{}, { width: 1 }, { x: -10 }] }],
  ['Rating', { rating: 0, ...size(100, 20) }, { children: stars('☆☆☆☆☆') }],
  ['Rating', { rating: 3, ...size(100, 20) }, { children: stars('★★★☆☆') }],
  ['ToggleButton', { selected: true, borderWidth: 1, ...size(60, 30) }, { children: [{ cornerRadius: 15 }, { x: 31, y: 2, width: 26 }] }],
  ['ToggleButton', { selected: false, borderWidth: 1, ...size(60, 30) }, { children: [{}, { x: 3 }] }],
  ['CheckBox2', { icon: 'fa-circle-o', iconSize: 16 }, { type: 'GROUP', children: [{ characters: '○', width: 20 }, { x: 21 }] }],
  ['Line2', { ecoordinates: { startX: 100, startY: 100, endX: 200, endY: 0 } }, { x: 100, width: expect.closeTo(141.42), rotation: 45 }],
  ['VRuler2', { x: 10, y: 20, ...size(4, 100) }, { x: 12, y: 120, width: 100, rotation: 90 }],
  ['Circle2', {}, { type: 'ELLIPSE', name: 'Circle' }],
  ['Ellipse2', { eangle: 10 }, { type: 'ELLIPSE', rotation: 10 }],
  ['iPhone14', {}, { name: 'iPhone14NAME' }],
  ['Hotspot', {}, { type: 'RECTANGLE', name: 'Hotspot', fills: solidFill('#F0F0F0') }],
])('%s %j', async (type, values, node) => {
  await openTestEditor({ first: '' });
  const root = parseMarkup(`<component type="QZ_${type}"></component>`);
  // The kinds named in the markup are loaded first, because `createComponent` returns at once and
  // cannot wait for them.
  await loadKinds(root);
  // The row's values are assigned straight to the component, so they skip the reading of saved
  // properties.
  expect(convert(Object.assign(createComponent(root.firstElementChild as Element), values))).toMatchObject(node);
});

test('the page goes to the clipboard in one frame, and to the user when that refuses', async () => {
  // The two boxes end at 99.2 and 190 and are 10 high; the size of the exported frame below
  // follows from this.
  const box = (x: number, w: number) =>
    `<component type="QZ_Rectangle" eid="r${x}" cid="r${x}" x="${x}" y="0" w="${w}" h="10"></component>`;
  const { editor } = await openTestEditor({
    first: `<component type="Page"><children>${box(0, 99.2)}${box(150, 40)}</children></component>`,
  });
  // Both ways of copying are made to fail, the clipboard call and the older command, which leaves
  // the text area as the last resort.
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValue(new Error('Refused'));
  vi.spyOn(document, 'execCommand').mockReturnValue(false);
  // Registered before the export starts, so the spies and the open dialog are cleared away even
  // when an expectation fails.
  onTestFinished(() => {
    vi.restoreAllMocks();
    document.querySelector('dialog')?.close();
  });
  new QZ_FigmaExporter(editor).exportPageToFigma();
  await screen.getByRole('button', { name: 'Copy for Figma' }).click();
  // The text area appears only after the refused copy has been handled, some time after the click,
  // so the test polls for it.
  await expect.poll(() => document.querySelector('textarea.export-json')).not.toBeNull();
  const { value } = document.querySelector('textarea.export-json') as HTMLTextAreaElement;
  // The user must be offered the very text that the clipboard refused.
  expect(write).toHaveBeenCalledWith(value);
  // The frame is 20 larger than the farthest edges: 190 + 20 = 210 and 10 + 20 = 30. The boxes
  // keep their x of 0 and 150.
  expect(JSON.parse(value)).toMatchObject({
    name: 'Quazel Export',
    width: 210,
    height: 30,
    clipsContent: false,
    children: [{ x: 0 }, { x: 150 }],
  });
});

test('as SVG a page brings its labelled boxes with their words and shadows, its designs, and what stands on its master', async () => {
  const property = (name: string, value: string) => `<property name="${name}" type="String">${value}</property>`;
  // The boxes share one place and size, so the checks below tell them apart by their words and not
  // by position.
  const box = (type: string, eid: string, ...values: string[]) =>
    `<component type="QZ_${type}" eid="${eid}" cid="${eid}" x="20" y="10" w="200" h="60"><settings>${values.join('')}</settings></component>`;
  const pageOf = (...boxes: string[]) => `<component type="Page"><children>${boxes.join('')}</children></component>`;
  // A picture held in its own address needs no network.
  const dot = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///ywAAAAAAQABAAACAUwAOw==';
  const designData = encodeDocument({
    pages: [
      {
        w: 200,
        h: 32,
        els: [
          { type: 'text', text: 'Fair' },
          { type: 'image', src: dot, w: 9, h: 9 },
        ],
      },
    ],
  });
  // The ampersand is escaped twice: reading the markup undoes one layer and the export the other,
  // which leaves 'Pay & go'.
  const button = box('Rectangle2', 'r', property('text', 'Pay &amp;amp; go'), property('shadowType', 'bottom'));
  // The text stands only on page m, which the entry of the first page names as its master. Finding
  // it in the drawing shows that the master was included.
  const pages = {
    first: pageOf(button, box('Design_ID', 'd', property('designData', designData))),
    m: pageOf(box('Text', 't', property('text', 'Our shop'))),
  };
  const entries = '<page eid="first" pageName="First" masterPage="m"></page><page eid="m" pageName="m"></page>';
  const { editor } = await openTestEditor(pages, `<qzproject>${entries}</qzproject>`);
  // This time copying succeeds, so the drawing is read from the spy's first call.
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  onTestFinished(() => void vi.restoreAllMocks());
  new QZ_FigmaExporter(editor).exportPageToFigma();
  await screen.getByRole('button', { name: 'Copy as SVG' }).click();
  await expect.poll(() => write.mock.calls.length).toBe(1);
  const drawing = new DOMParser().parseFromString(String(write.mock.calls[0]?.[0]), 'image/svg+xml');
  expect(drawing.documentElement.localName).toBe('svg');
  // The order counts too, since SVG paints later elements over earlier ones: the master lies at
  // the bottom, then the box's words, then the design.
  expect([...drawing.querySelectorAll('text')].map(({ textContent }) => textContent)).toEqual(['Our shop', 'Pay & go', 'Fair']);
  // The link sits in the xlink namespace, so it is read with that. It must begin with data, as an
  // outside address would leave the drawing dependent on another file.
  expect(drawing.querySelector('image')?.getAttributeNS('http://www.w3.org/1999/xlink', 'href')).toMatch(/^data:/);
  // Cuts the id out of the reference: 'url(#a)' loses its first five characters and the closing
  // bracket and leaves 'a'. The next line then proves that a filter with this id exists and blurs.
  const shadow = drawing.querySelector('[filter]')?.getAttribute('filter')?.slice(5, -1);
  expect(drawing.querySelector(`filter[id="${shadow}"] feGaussianBlur`)).not.toBeNull();
});
