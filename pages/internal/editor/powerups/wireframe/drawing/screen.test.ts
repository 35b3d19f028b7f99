/*
 * Wireframes are written as SVG text by `nodesSvg`, `render` and `tile`, and most tests here parse
 * that text in a real browser or match it with patterns. Small nodes built by `node` go in, and
 * what is checked is clipping, hiding, escaping, ids and placement. The looks, device keys, corner
 * shapes and stored form that the drawing relies on are tested directly. The last test renders
 * whole screens and compares the browser's pixels with those of a command line program.
 */
import pixelmatch from 'pixelmatch';
import { beforeAll, expect, test } from 'vitest';
import { commands } from 'vitest/browser';
import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import { clipShape } from './chrome.ts';
import { device, deviceKey } from './devices.ts';
import { lookSpec } from './looks/themes.ts';
import { nodesSvg, render } from './screen.ts';
import { storedForm } from './stored.ts';
import { tile } from './tile.ts';
import { loadFont } from './words/fonts.ts';

const node = (id: string, type: string, rest: Partial<WireframeNode> = {}): WireframeNode => ({
  id,
  type,
  x: 10,
  y: 10,
  w: 200,
  h: 60,
  ...rest,
});
/**
 * Both boxes cut what they hold, so the button `a` lies inside two clips. Tests pass changed
 * copies and leave this list as it is, since they share it.
 */
const clipping = { props: { clip: true } };
const nest = [
  node('outer', 'box', clipping),
  node('inner', 'box', { ...clipping, parent: 'outer', x: 20 }),
  node('a', 'button', { parent: 'inner' }),
];

/**
 * Setting `innerHTML` on an SVG element makes the browser parse the text as SVG, so the tests
 * query real elements instead of searching a string.
 */
function drawn(nodes: WireframeNode[], options: Parameters<typeof nodesSvg>[2] = {}): SVGSVGElement {
  const picture = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
  picture.innerHTML = nodesSvg({ nodes }, 'outline', options);
  return picture;
}

/**
 * Counting begins at the parent of the widget's group, because the clips of containers are wrapped
 * around that group. An id that is not drawn gives 0 as well, so a 0 alone does not prove that the
 * widget is there.
 */
const clipsOf = (picture: Element, id: string): number => {
  let count = 0;
  for (let above = picture.querySelector(`[data-id="${id}"]`)?.parentElement; above; above = above.parentElement) {
    if (above.hasAttribute('clip-path')) count++;
  }
  return count;
};

// A moving widget skips the clip of each container that is not moving too. With `a` alone in the
// set both clips go, and with `inner` beside it only the clip of `outer` goes, which leaves 1. A
// second button in `inner` adds no `clipPath`, as equal clips share one definition.
test('a container cuts what it holds, but not what is dragged out of it', () => {
  expect(clipsOf(drawn(nest), 'a')).toBe(2);
  expect(clipsOf(drawn(nest, { moving: new Set(['a']) }), 'a')).toBe(0);
  expect(clipsOf(drawn(nest, { moving: new Set(['a', 'inner']) }), 'a')).toBe(1);
  expect(drawn([...nest, node('b', 'button', { parent: 'inner' })]).querySelectorAll('clipPath')).toHaveLength(2);
});

// Only `inner` is marked as hidden, yet the button goes with it because its parent is not shown.
test('what is hidden is not drawn, nor what it holds', () => {
  const [outer, inner, button] = nest as [WireframeNode, WireframeNode, WireframeNode];
  const ids = Array.from(drawn([outer, { ...inner, hidden: true }, button]).querySelectorAll('.wf-node'), (each) =>
    each.getAttribute('data-id'),
  );
  expect(ids).toEqual(['outer']);
});

test('an unknown widget is a dashed box; words from a document stay words', () => {
  expect(
    drawn([node('x', 'nothing')])
      .querySelector('rect')
      ?.getAttribute('stroke-dasharray'),
  ).toBe('5 4');
  // The id would close its attribute and open a script if it were written as it stands, and the
  // text would become an image element. Both have to come back as plain characters.
  const picture = drawn([node('"><script>', 'text', { props: { text: '<image href="x"/> & "more"' } })]);
  expect(picture.textContent).toBe('<image href="x"/> & "more"');
  expect(picture.querySelector('script, image')).toBeNull();
});

test('pictures on one page share no ids, and a title makes room for itself', () => {
  // The space before `id` keeps `data-id` out of the matches, since widgets rightly have the same
  // `data-id` in both pictures.
  const ids = (svg: string) => Array.from(svg.matchAll(/ id="([^"]+)"/g), ([, id]) => id);
  const [one, other] = [render({ nodes: nest }), render({ nodes: nest }, { title: 'Start <1>' })] as const;
  // The screen's own clip and those of the two containers make at least three ids, so the
  // comparison below cannot pass on empty lists.
  expect(ids(one).length).toBeGreaterThan(2);
  expect(ids(one).filter((id) => ids(other).includes(id))).toEqual([]);
  // The title adds its band of 28 to the height, 600 + 28 = 628, and the screen itself keeps its
  // size.
  expect([one, other].map((svg) => /height="(\d+)"/.exec(svg)?.[1])).toEqual(['600', '628']);
  expect(render({ nodes: nest }, { id: 'same' })).toBe(render({ nodes: nest }, { id: 'same' }));
});

// The id of a widget seeds its strokes, so drawing it again must not make its lines jump.
test('a hand draws one widget alike each time, and its neighbour otherwise', () => {
  const path = (id: string) => /<path d="([^"]+)"/.exec(nodesSvg({ nodes: [node(id, 'box')] }, 'sketch'))?.[1];
  expect(path('a')).toBe(path('a'));
  expect(path('a')).not.toBe(path('b'));
});

test('a tile shows a widget in its middle, and a large one made smaller', () => {
  const placeOf = (...given: Parameters<typeof tile>) => /translate\(\S+ \S+\)scale\(\S+\)/.exec(tile(...given))?.[0];
  // The height decides here: 84 less 6 at top and bottom leaves 72, and the width comes to 86.4,
  // which is centred at (120 - 86.4) / 2 = 16.8.
  expect(placeOf('sidebar', 'outline', 120, 84, {})).toBe('translate(16.8 6)scale(0.3600)');
  // The width decides here: 108 / 200 = 0.54, and the height of 40 × 0.54 = 21.6 is centred at (84
  // - 21.6) / 2 = 31.2.
  expect(placeOf('box', 'outline', 120, 84, { w: 200, h: 40 })).toBe('translate(6 31.2)scale(0.5400)');
  expect(tile('nothing', 'outline')).toBe('');
});

// Each row holds a stored look and what is made of it. Unknown themes fall back to `outline`, and
// `toString` must not be found as an inherited member of an object. Accents and fonts are trimmed,
// and those that cannot be used become empty.
test.each([
  ['nothing', { theme: 'outline', mode: 'light', accent: '', font: '' }],
  [
    { theme: 'poster', mode: 'dark' },
    { theme: 'poster', mode: 'light', accent: '', font: '' },
  ],
  [
    { theme: 'hifi', mode: 'dark', accent: ' #FF00aa ', font: ' Open Sans ' },
    { theme: 'hifi', mode: 'dark', accent: '#ff00aa', font: 'Open Sans' },
  ],
  [
    { theme: 'toString', accent: 'red', font: "x'; }" },
    { theme: 'outline', mode: 'light', accent: '', font: '' },
  ],
])('the look of %j', (spec, expected) => expect(lookSpec(spec)).toEqual(expected));

test('devices of any size have a key that says it', () => {
  expect(device('Kiosk-800x1280')).toMatchObject({ label: 'Kiosk', w: 800, h: 1280, r: 0, fluid: true, plain: true });
  // `toBe` asks for the same object, so a key that was read once must not build a second device.
  expect(device('Kiosk-800x1280')).toBe(device('Kiosk-800x1280'));
  // Sizes out of bounds, names that every object inherits and values that are not strings all give
  // no device.
  for (const key of ['Tiny-100x200', 'Huge-4001x800', 'constructor', 7]) expect(device(key)).toBeUndefined();
  expect(deviceKey({ name: 'My Phone!', width: 375.4, height: 812 })).toBe('My-Phone-375x812');
  // Without a size of its own, the device takes the one given as the second argument.
  expect(deviceKey({ name: 'Wall', r: 12.3 }, { w: 900, h: 700 })).toBe('Wall-900x700-r12');
  expect(device('Wall-900x700-r12')?.r).toBe(0);
  expect(deviceKey('TABLET')).toBe('tablet');
  expect(deviceKey({ name: ' ' })).toBeUndefined();
});

test('corners are at most half as large as their box', () => {
  // A radius of 100 in a box of 40 by 40 is brought down to 20, where the corners meet.
  expect(clipShape(0, 0, 40, 40, [100, 100, 100, 100])).toMatchObject({ r: 20 });
  expect(clipShape(0, 0, 40, 40, [0, 0, 0, 0]).d).toBe('M0 0L40 0L40 40L0 40L0 0Z');
});

// The button's text equals its default and goes, while `later`, which the widget does not know, is
// kept. Unknown style and frame fields are dropped, and numbers are put in range. The name is
// trimmed before it is cut, as otherwise its leading space would leave 119 letters instead of 120.
test('a screen is stored without what its widgets have by default', () => {
  const props = { text: 'Button', variant: 'ghost', later: { kept: 1 } };
  const style = { radius: 300, lineW: 1.3, unknown: 1 };
  const stored = storedForm({
    nodes: [
      node('a', 'button', { props, style, name: ` ${'n'.repeat(130)}`, hidden: 'true' as never, fillW: true }),
      node('b', 'list', { x: 9.999999999999998, name: ' ', props: { items: ['x'] } }),
    ],
    frame: { w: 390, h: 844, more: 1 } as never,
    layouts: [7],
  });
  // Comparing the JSON text also fixes the order of the keys, which `toEqual` would ignore.
  expect(JSON.stringify(stored)).toBe(
    JSON.stringify({
      version: 1,
      nodes: [
        {
          id: 'a',
          type: 'button',
          x: 10,
          y: 10,
          w: 200,
          h: 60,
          fillW: true,
          name: 'n'.repeat(120),
          style: { radius: 100, lineW: 1.5 },
          props: { variant: 'ghost', later: { kept: 1 } },
        },
        { id: 'b', type: 'list', x: 10, y: 10, w: 200, h: 60, props: { items: ['x'] } },
      ],
      frame: { w: 390, h: 844 },
      layouts: [7],
    }),
  );
});

// Vitest runs this before the first test of the file, although it stands below most of them.
beforeAll(() => loadFont('Inter Variable'));

/**
 * The picture must be decoded before its size is read and it is drawn. The canvas takes that size,
 * so no scaling blurs the comparison.
 */
async function pixelsOf(source: string): Promise<ImageData> {
  const picture = Object.assign(new Image(), { src: source });
  await picture.decode();
  const canvas = Object.assign(document.createElement('canvas'), { width: picture.width, height: picture.height });
  const context = canvas.getContext('2d') as CanvasRenderingContext2D;
  context.drawImage(picture, 0, 0);
  return context.getImageData(0, 0, canvas.width, canvas.height);
}

test.each(['outline', 'hifi', 'sketch', 'poster', 'glass'])('a program that is no browser draws %s alike', async (theme) => {
  // An SVG shown as an image loads nothing from outside, so the photo has to carry its data in its
  // address.
  const picture = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="30" height="20"><rect width="30" height="20" fill="#f2b880"/></svg>')}`;
  // The photo begins 30 above the card and ends 60 past its right side, so the rounded clip has
  // something to cut.
  const nodes = [
    node('card', 'box', { ...clipping, w: 340, h: 100, style: { radius: 20 } }),
    node('photo', 'image', { parent: 'card', y: -20, w: 400, h: 110, props: { src: picture } }),
    node('words', 'text', { y: 120, w: 340, props: { text: 'Free for **thirty days**, and *no card* needed.' } }),
    node('name', 'input', { y: 180, w: 340, h: 64, props: { icon: 'user' } }),
    node('go', 'button', { y: 260, h: 44, props: { shadow: 'raised' }, style: { accent: 'linear-gradient(100deg, #6d28d9, #db2777)' } }),
    node('chart', 'piechart', { y: 330, w: 320, h: 180 }),
    node('more', 'card', { y: 530, w: 340, h: 200, props: { shadow: 'soft' } }),
  ];
  // `btoa` throws on characters above 255, so the text is first turned into its UTF-8 bytes, one
  // character for each.
  const svg = btoa(unescape(encodeURIComponent(render({ nodes }, { theme, device: 'phone' }))));
  const [ours, theirs] = await Promise.all([
    pixelsOf(`data:image/svg+xml;base64,${svg}`),
    commands.filter('rsvg-convert', [], svg).then((png) => pixelsOf(`data:image/png;base64,${png}`)),
  ]);
  // `pixelmatch` throws when the two pictures differ in size, so this also checks that both
  // programs agree on it.
  const { width, height } = ours;
  // The threshold is how far the colours of one pixel may differ. The count of pixels beyond it,
  // divided by the area, must stay below one in a hundred, which leaves room for the edges of
  // letters.
  const share = pixelmatch(ours.data, theirs.data, undefined, width, height, { threshold: 0.2 }) / (width * height);
  expect(share).toBeLessThan(0.01);
});
