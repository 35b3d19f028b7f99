/*
 * Checks rendered pages with outside programs: random pages are drawn by the browser and by
 * rsvg-convert and compared pixel by pixel, and QR codes are read back by zbarimg. A third test
 * compares two renderings of a map in the browser alone, one of them for a tile. Sources become
 * data addresses, are drawn on a canvas of one fixed size and read from there. Icons and world
 * have to be loaded before the first page is rendered.
 */
import {
  array,
  assert,
  asyncProperty,
  boolean,
  constantFrom,
  float,
  integer,
  oneof,
  option,
  record,
  string,
  tuple,
  webUrl,
} from 'fast-check';
import pixelmatch from 'pixelmatch';
import { beforeAll, expect, test } from 'vitest';
import { commands } from 'vitest/browser';
import { cleanPage, type DesignPage } from '#contract/powerups/design.ts';
import { loadIcons } from './icons.ts';
import { render } from './page.ts';
import { SHAPE_KEYS } from './shapes.ts';
import { loadWorld } from './world.ts';

// Programs that share no line with a browser, or with us, judge what the renderer writes.

declare module 'vitest/browser' {
  // Only declares the command for the compiler. The callers here pass the file as base64 and take
  // the result as base64 too.
  interface BrowserCommands {
    filter(program: string, options: string[], file: string): Promise<string>;
  }
}

// Both loaders take a callback, so they serve directly as promise executors. Without the wait,
// icons would be drawn as the pale square that stands in for them.
beforeAll(async () => {
  await Promise.all([new Promise<void>(loadIcons), new Promise<void>(loadWorld)]);
});

/**
 * Canvases and comparisons share this size, as pixelmatch needs two images of equal dimensions.
 */
const side = 300;

async function drawn(source: string): Promise<CanvasRenderingContext2D> {
  // Decoding has to finish before drawImage, which draws nothing for a picture that is still
  // loading. It rejects for a source that is no valid picture, so malformed SVG fails the test.
  const picture = Object.assign(new Image(), { src: source });
  await picture.decode();
  const context = Object.assign(document.createElement('canvas'), { width: side, height: side }).getContext(
    '2d',
  ) as CanvasRenderingContext2D;
  context.drawImage(picture, 0, 0);
  return context;
}

const pixelsOf = async (source: string) => (await drawn(source)).getImageData(0, 0, side, side);

/**
 * Goes through UTF-8 bytes, so characters beyond Latin-1 are kept.
 */
const base64 = (text: string) => new TextEncoder().encode(text).toBase64();
const addressOf = (svg: string) => `data:image/svg+xml;base64,${base64(svg)}`;

/** How many of a hundred pixels another renderer draws in another colour. */
async function difference(page: DesignPage): Promise<number> {
  const svg = render(page, { fontLinks: false });
  // Both sides get the same SVG text, so a difference comes from how it is drawn.
  const [ours, theirs] = await Promise.all([
    pixelsOf(addressOf(svg)),
    commands.filter('rsvg-convert', [], base64(svg)).then((png) => pixelsOf(`data:image/png;base64,${png}`)),
  ]);
  return differing(ours, theirs);
}

/**
 * pixelmatch returns the number of differing pixels; the threshold is its tolerance for the colour
 * of a single pixel. Of the 90000 pixels here, 900 make 1 percent.
 */
const differing = (one: ImageData, other: ImageData) =>
  (pixelmatch(one.data, other.data, undefined, side, side, { threshold: 0.2 }) / side ** 2) * 100;

const color = tuple(integer({ min: 0, max: 255 }), integer({ min: 0, max: 255 }), integer({ min: 0, max: 255 })).map(
  (channels) => `rgb(${channels})`,
);
const share = float({ min: 0, max: 1, noNaN: true });
/**
 * Elements may stick out of the page: one at 240 with a width of 200 ends at 440, beyond the edge
 * at 300.
 */
const place = integer({ min: -20, max: 240 });
/**
 * Holds the fields of gradients and patterns at once, whatever the type. The angle has no lower
 * bound, so negative ones come up too.
 */
const fill = record({
  type: constantFrom('linear', 'radial', 'pattern'),
  kind: constantFrom('dots', 'grid', 'diagonal'),
  angle: integer({ max: 360 }),
  stops: array(color, { minLength: 2, maxLength: 4 }),
  color,
  bg: color,
});
/**
 * Values start at 1, so no chart has a sum of zero to divide by.
 */
const data = array(record({ label: constantFrom(''), value: integer({ min: 1, max: 99 }) }), { minLength: 1, maxLength: 5 });
/**
 * Some of these, such as RU and FJ, lie on both sides of the 180th meridian.
 */
const codes = ['ES', 'PT', 'RU', 'US', 'FJ', 'BR'];

/** Elements without texts, of which each takes what its type knows. */
const element = record(
  {
    x: place,
    y: place,
    w: integer({ min: 20, max: 200 }),
    h: integer({ min: 20, max: 200 }),
    rot: integer({ max: 360 }),
    op: share,
    type: constantFrom('shape', 'shape', 'image', 'line', 'icon', 'qr', 'map', 'chart', 'clip'),
    shadow: option(
      record({ x: integer({ min: -20, max: 20 }), y: integer({ min: -20, max: 20 }), blur: integer({ min: 0, max: 30 }), color }),
    ),
    shape: constantFrom(...SHAPE_KEYS),
    mask: option(constantFrom(...SHAPE_KEYS)),
    fill,
    color,
    stroke: option(color),
    sw: integer({ min: 1, max: 9 }),
    dash: option(constantFrom('dashed', 'dotted')),
    radius: integer({ min: 0, max: 40 }),
    flipX: boolean(),
    flipY: boolean(),
    style: constantFrom('straight', 'curve', 'elbow', 'wave', 'zigzag'),
    cap1: constantFrom('none', 'arrow', 'circle'),
    cap2: constantFrom('open', 'diamond', 'bar'),
    icon: constantFrom('star', 'play', 'heart'),
    data,
    values: constantFrom(false),
    labels: constantFrom(false),
    screen: constantFrom({ chrome: 'none' }),
    kind: constantFrom('bar', 'column', 'area', 'pie', 'donut', 'ring', 'progress', 'waffle', 'treemap', 'radar'),
    focus: option(array(constantFrom(...codes), { minLength: 1 })),
    regions: array(record({ id: constantFrom(...codes), value: integer() })),
  },
  { noNullPrototype: true },
);

test('another renderer draws any page without texts as the window does', async () => {
  const page = record({ bg: fill, els: array(element, { minLength: 1, maxLength: 6 }) });
  await assert(
    asyncProperty(page, async (given) => {
      // The random fields pass through cleanPage first, and the size is fixed to that of the
      // canvas. Less than 1 percent of the pixels may differ.
      expect(await difference(cleanPage({ ...given, w: side, h: side }))).toBeLessThan(1);
    }),
    { numRuns: 40 },
  );
});

test.for([undefined, ['RU'], ['SN', 'TN', 'SO', 'ZA']])('nobody sees that a map on a tile has fewer points: %s', async (focus) => {
  const page = cleanPage({ w: 2 * side, h: 2 * side, els: [{ type: 'map', w: 2 * side, h: 2 * side, focus }] });
  // Both are rendered at the same scale, so tileScale is the only thing that differs.
  const [whole, tile] = [{}, { tileScale: 0.2 }].map((more) => render(page, { scale: 0.2, fontLinks: false, ...more }));
  const [one, other] = await Promise.all([whole, tile].map((svg) => pixelsOf(addressOf(svg as string))));
  expect(differing(one as ImageData, other as ImageData)).toBeLessThan(0.1);
  // Without this, the test would also pass if tileScale had no effect at all.
  expect((tile as string).length).toBeLessThan((whole as string).length);
});

test('a scanner reads every QR code', async () => {
  // Blank texts are left out, because nothing would remain of them after the trimming that the
  // expectation below counts on.
  const text = oneof(webUrl(), string({ minLength: 1, maxLength: 200 }), constantFrom('Größe, 漢字 & "so on"')).filter(
    (each) => each.trim() !== '',
  );
  await assert(
    asyncProperty(text, integer({ min: 0, max: 3 }), async (data, quarter) => {
      // Quarter turns about the centre at 150 leave the square box where it is, with 10 units free
      // on each side.
      const page = cleanPage({
        w: side,
        h: side,
        els: [{ type: 'qr', data, x: 10, y: 10, w: 280, h: 280, rot: quarter * 90, color: '#7c2d12' }],
      });
      const { canvas } = await drawn(addressOf(render(page, { fontLinks: false })));
      // The part after the comma of a data address is the bare base64 of the PNG. With --raw,
      // zbarimg prints the text without naming the kind of code.
      const read = await commands.filter('zbarimg', ['--raw', '-q', 'png:-'], canvas.toDataURL().split(',')[1] ?? '');
      // The line break is the one that zbarimg puts after each code.
      expect(new TextDecoder().decode(Uint8Array.fromBase64(read))).toBe(`${data.trim()}\n`);
    }),
    { numRuns: 40 },
  );
});
