/*
 * Checks how a captured page is turned into widgets, from single readings up to whole pages. The
 * first tests build small paint objects by hand and pass them to the functions for widths,
 * colours, pictures, lines and headings. The later ones let `measureHTML` lay out real markup,
 * load its fonts and hand the objects to `fromPaint`. Expected values that hang on fonts are
 * compared loosely or against one another.
 */
import '#editor/window/editor.css';
import { expect, test } from 'vitest';
import type { PaintObject } from '#contract/paint-object.ts';
import { measureHTML } from '#editor/render/measure.ts';
import { hexOn } from './colors.ts';
import { pageGround, pageWidth, paintedElements, pictureUrl, shows } from './elements.ts';
import { loadPageFonts, namesOf } from './fonts.ts';
import { fromPaint } from './from-paint.ts';
import { labelBox } from './labels.ts';
import { headKey, joinInline, lineWords, textLines } from './lines.ts';
import { fillOf, type Styles } from './styles.ts';

/**
 * Colours are packed with the opacity in the lowest byte, so opaque black is 255, while 0 would
 * mean no colour.
 */
const black = 0x000000ff;
/**
 * Holds just the fields that the readers look at, hence the cast. `container` is spread last and
 * may replace the bounds.
 */
const object = (left: number, width: number, container: object = {}) =>
  ({ container: { type: 'div', bounds: { left, top: 0, width, height: 20 }, ...container } }) as unknown as PaintObject;
const styled = (backgroundColor: number, type = 'div') => object(0, 1280, { type, styles: { backgroundColor } });
const one = (container: object) => paintedElements([object(0, 1280, container)])[0] as ReturnType<typeof paintedElements>[number];
const gradient = (...colors: number[]): Styles => ({
  backgroundImage: [{ type: 1, angle: 90, stops: colors.map((color) => ({ color })) }],
});

// Each row gives a name, a value computed while the table is built, and what it must equal. For
// the widths: a box from 160 to 1280 has a margin below a quarter of 1280, which is repeated at
// the right to give 1440, whereas 400 is more than a quarter of 1000 and is not added. For the
// fills: 0xfa is 5 away from white and does not show, 0xf5 is 10 away and does, the limit being 6.
test.each<[string, unknown, unknown]>([
  ['the width of what spans the page', pageWidth([object(0, 1280), object(10, 1400)]), 1280],
  ['the margin is the same at both sides', pageWidth([object(160, 1120)]), 1440],
  ['a wide margin is none', pageWidth([object(400, 600)]), 1000],
  ['a page without elements', pageWidth([]), 1440],
  ['a narrow root counts like any other', pageWidth([object(0, 300)]), 300],
  ['half a red on white', hexOn(0xff000080), '#ff7f7f'],
  ['next to no red', hexOn(0xff000004), undefined],
  [
    'a fill that nobody can tell from white',
    [0xfafafaff, 0xf5f5f5ff].map((c) => shows(one({ styles: { backgroundColor: c } }))),
    [false, true],
  ],
  ['a gradient that fades away is no fill', fillOf(gradient(0xff0000ff, 0xff000000)), undefined],
  [
    'one that covers stands for its first colour',
    fillOf(gradient(0xff0000ff, 0x0000ffff)),
    expect.objectContaining({ c: 0xff0000ff, gradient: true }),
  ],
  [
    'a see-through page is white',
    pageGround([object(0, 1280, { pageBackgroundColor: 'rgba(0, 0, 0, 0)' }), styled(0xffffffff, 'body')]),
    undefined,
  ],
  ['the body lies on the page', pageGround([object(0, 9, { pageBackgroundColor: 'rgb(0, 0, 0)' }), styled(0xff000080, 'BODY')]), '#800000'],
  [
    'names of fonts',
    ['Inter Variable', 'roboto_flex-var'].map(namesOf),
    [
      ['Inter Variable', 'Inter'],
      ['roboto_flex-var', 'roboto_flex', 'roboto flex', 'Roboto Flex'],
    ],
  ],
  ['an empty drawing holds a place', pictureUrl({ src: 'data:image/svg+xml,x' }, 'https://x.org/a/'), ''],
  ['a picture within the page', pictureUrl({ src: 'data:image/png;base64,x', originalSrc: 'b.png' }), 'data:image/png;base64,x'],
  ['a picture beside the page', pictureUrl({ originalSrc: ' b.png ', src: 'blob:x' }, 'https://x.org/a/'), 'https://x.org/a/b.png'],
  [
    'the labels of buttons and chips',
    [
      ['button', 40],
      ['button', 20],
      ['chip', 20],
    ].map(([type, h]) => {
      // Measures the label once without a size and then with each candidate. The first candidate
      // of equal width is the size that was assumed, so no width in pixels has to be written down.
      const box = (size?: number) => labelBox({ type: String(type), props: { text: 'Go' } }, { x: 0, y: 0, w: 99, h: Number(h) }, size)?.w;
      return [15, 11, 12].find((size) => box() === box(size));
    }),
    [15, 11, 12],
  ],
])('%s', (_, made, expected) => expect(made).toEqual(expected));

/**
 * Makes one line of text by way of `textLines`, 30 wide unless told otherwise, so that a test has
 * only to choose where the words start.
 */
const text = (words: string, x: number, { size = 16, color = black, type = 'p', weight = 400, w = 30, y = 0, direction = 'ltr' } = {}) => {
  const bounds = { left: x, top: y, width: w, height: size };
  const styles = { direction, color, fontSize: { number: size }, fontWeight: weight };
  const el = one({ type, styles, bounds, textNodes: [{ text: words, textBounds: [{ text: words, bounds }] }] });
  return textLines(el, 1280)[0] as ReturnType<typeof textLines>[number];
};

test('words of one line are put together by their distance, size and look', () => {
  // With `look` set, only words that look the same are joined; without it, a different colour does
  // not part them.
  const joined = (look: unknown, ...lines: ReturnType<typeof text>[]) => joinInline(lines, look).map(lineWords);
  // `two` starts 4 after the end of `one`, which makes a space. `three` starts 1 after the end of
  // `two` at 64, which is too close for one.
  expect(joined(true, text('one', 0), text('two', 34), text('three', 65))).toEqual(['one twothree']);
  expect(joined(false, text('big', 0), text('small', 34, { size: 10 }))).toEqual(['big', 'small']);
  const sentence = () => [text('Read', 0), text('this', 34, { color: 0x0000ffff }), text('first', 68)];
  expect(joined(true, ...sentence())).toEqual(['Read', 'this', 'first']);
  expect(joined(false, ...sentence())).toEqual(['Read this first']);
  // The words are met from the left, as they stand on the page.
  const met = (direction: string, ...words: string[]) =>
    joined(false, ...words.map((word, index) => text(word, 34 * index, { direction })));
  // In a line from right to left the rightmost word is read first, but the two Latin words keep
  // their own order from left to right.
  expect(met('rtl', 'עולם', 'Ada', 'Byron', 'שלום')).toEqual(['שלום Ada Byron עולם']);
  // The reverse case: the line runs from left to right, and only the Hebrew words within it are
  // turned round.
  expect(met('ltr', 'Say', 'עולם', 'שלום', 'twice')).toEqual(['Say שלום עולם twice']);
});

test('headings are large and bold, or say what they are', () => {
  const levels = [text('a', 0, { size: 17, type: 'h2', weight: 700 }), text('a', 0, { size: 17, weight: 700 }), text('a', 0, { size: 30 })];
  // Bold text at size 17 counts only with a heading tag, and its key follows from the look rather
  // than the tag, `h4` for an `h2`. Size 30 without bold is not enough either.
  expect(levels.map(headKey)).toEqual(['h4', undefined, undefined]);
});

test('a form becomes fields and buttons, and what is cut off stays away', async () => {
  const html = `<!doctype html><style>* { box-sizing: border-box } body { margin: 0; font: 16px/24px Arial; color: #222; background: #123456 }
    main { width: 360px; margin: 20px; padding: 20px; background: #fff; border-radius: 12px; box-shadow: 0 2px 6px #0004 }
    input:not([type]), select { display: block; width: 100%; height: 40px; margin: 8px 0; border: 1px solid #999 }
    a { display: inline-block; padding: 8px 24px; border-radius: 6px; background: #00795a; color: #fff; text-decoration: none }
    b { padding: 2px 12px; border-radius: 14px; background: #eee; font: 12px/20px Arial; display: inline-block }
    p { height: 48px; overflow: hidden; width: 200px } h1 { font-size: 28px; border-bottom: 1px solid #ddd }</style>
    <main><h1>Join us</h1><input placeholder="Your name"><select><option>Oslo</select><label><input type="checkbox" checked> Stay</label>
    <p>These words run over so many lines that the last of them are cut off by the paragraph around them</p><a href="#">Sign up</a> <b>New</b></main>`;
  // Lays the page out 400 wide, which is what makes the device a phone further down.
  const objects = JSON.parse(await measureHTML(html, 400)) as PaintObject[];
  await loadPageFonts(objects);
  const { nodes, device, mode, accent } = fromPaint(objects, { title: 'Join' });
  // Sums up each widget as its type and the first wording it has; one without any, such as a box,
  // is left with the type alone.
  const shown = nodes.map(({ type, props = {} }) =>
    [type, props.text ?? props.placeholder ?? props.value ?? props.name ?? ''].join(' ').trim(),
  );
  expect([device, mode, accent]).toEqual(['phone', 'light', '#00795a']);
  // Captures may lack any field. Each one is taken away in turn, and the conversion must still
  // give widgets without throwing.
  for (const remove of fieldsIn(objects)) {
    const restore = remove();
    expect(fromPaint(objects).nodes.length).toBeGreaterThan(0);
    // Puts the field back, so that the next round lacks one field and not two.
    restore();
  }
  expect(shown).toEqual([
    'box',
    'box',
    'image',
    'heading Join us',
    'input Your name',
    'dropdown Oslo',
    'checkbox Stay',
    // The ends of the lines depend on the fonts of this machine.
    expect.stringMatching(/^text These words run(?!.*cut off)/),
    'button Sign up',
    'chip New',
  ]);
  // The ground of the page becomes a locked box behind everything else.
  expect(nodes[0]).toMatchObject({ locked: true, style: { surface: '#123456' } });
  // From the third widget on, everything belongs to the card, which is the second.
  expect(new Set(nodes.slice(2).map(({ parent }) => parent))).toEqual(new Set([nodes[1]?.id]));
  expect(nodes.at(-2)).toMatchObject({ props: { variant: 'primary' }, style: { accent: '#00795a', text: '#ffffff', radius: 6 } });
});

test('a page keeps the margin at its right, and its lists their signs', async () => {
  const html = `<!doctype html><style>body { margin: 40px; width: 300px; font: 16px/24px Arial }</style>
    <ul><li>Milk</li></ul><ol start="3"><li>Boil</li><li>Stir</li></ol><ul style="list-style: none"><li>Home</li></ul>`;
  const objects = JSON.parse(await measureHTML(html, 800)) as PaintObject[];
  await loadPageFonts(objects);
  // The body ends at 340, yet the width must be the 800 at which the page was laid out.
  expect(pageWidth(objects)).toBe(800);
  const words = fromPaint(objects).nodes.map(({ props }) => props?.text);
  // The signs are not in the markup's text: bullets are added, numbers count on from `start`, and
  // a list without a style gets none.
  expect(words.join(' ')).toBe('• Milk 3. Boil 4. Stir Home');
});

/** The functions that take away each field of a capture. */
const fieldsIn = (value: unknown): (() => () => void)[] =>
  Object.entries(Object(value)).flatMap(([key, inner]) => {
    // Removes the field and returns the function that restores it, so the capture can be changed
    // in place without copying it.
    const remove = () => {
      Reflect.deleteProperty(Object(value), key);
      return () => void Reflect.set(Object(value), key, inner);
    };
    // Entries of an array are not removed themselves, but the fields within them are. A null has
    // no entries and ends the descent.
    return [...(Array.isArray(value) ? [] : [remove]), ...(typeof inner === 'object' ? fieldsIn(inner) : [])];
  });
