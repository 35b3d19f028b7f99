/*
 * Checks that reading turns arbitrary input into a usable design document, that saving and reading
 * again loses nothing, and that changes and resizing act on the page as expected. Small builders
 * make the raw elements, which pass through `cleanDoc`, `cleanPage` or `cleanEl` before a check
 * looks at them. The changes alter the document in place, so the cases apply one first and then
 * read the same document again. Tables hold the input next to what must come out, while generated
 * values cover nestings that nobody would write down.
 */
import { array, assert, constantFrom, dictionary, double, jsonValue, letrec, oneof, property, record, string } from 'fast-check';
import { expect, test } from 'vitest';
import {
  cleanDoc,
  cleanEl,
  cleanFill,
  cleanPage,
  designChanges,
  designForm,
  type ElementOf,
  hex6,
  pageOf,
  resizePage,
  saveForm,
  TYPES,
} from '../design.ts';

/**
 * Real field names make the generated dictionaries reach the readers of single fields; random keys
 * would mostly be skipped as unknown. The names from `TYPES` follow that table by themselves, but
 * those written out here have to be extended by hand when a page, a motion or a video gets a new
 * field.
 */
const names = [
  ...Object.values(TYPES).flatMap((fields) => Object.keys(fields)),
  ...'els id x y w h rot op g name shadow blur anim in emph out fx at dur from ease color look style cast description vo said words trans cam'.split(
    ' ',
  ),
  ...'bg bgImg stops o c angle kind t0 t1 s pad radius label value fps music voice vol captions capStyle preset'.split(' '),
];

/** The same fields without values: what is missing is expected as `undefined`. */
const emptied = (fields: object) => Object.fromEntries(Object.keys(fields).map((name) => [name, undefined]));
const rect = (id: string, more: object = {}) => ({ id, type: 'shape', x: 0, y: 0, w: 100, h: 100, ...more });
/**
 * Goes through `cleanDoc`, so elements already have their defaults and the changes get the kind of
 * document they expect. The first page is the one that shows, as no `page` is given.
 */
const documentOf = (...els: object[]) => cleanDoc({ pages: [{ w: 1000, h: 1000, els }] });

/** Any nesting of the names and values that designs have, so that what is wrong is not merely dropped. */
const { design } = letrec((tie) => ({
  design: oneof(
    { maxDepth: 7, withCrossShrink: true },
    oneof(
      constantFrom('', ' a ', 'a', '#abc', 'none', 'fade', 'count', 'pattern', 'x'.repeat(2100), '1e3', true, false, null),
      // As JSON has them.
      double({ noDefaultInfinity: true, noNaN: true }).map((number) => number + 0),
      string(),
    ),
    array(tie('design'), { maxLength: 4 }),
    dictionary(constantFrom(...names), tie('design'), { maxKeys: 12 }),
    record({ type: constantFrom(...Object.keys(TYPES), 'hologram'), id: constantFrom('a', 'b', ''), rest: tie('design') }).map(
      ({ rest, ...own }) => ({ ...Object(rest), ...own }),
    ),
  ),
}));

test('any value becomes a document, which is read from what is stored of it as it was', () => {
  // The detour through JSON drops fields that are `undefined`, and `toEqual` counts those as equal
  // to missing ones. A value that JSON cannot hold, such as NaN or Infinity, would come back as
  // null and be noticed here.
  const check = (value: unknown) => {
    const document = cleanDoc(value);
    expect(cleanDoc(JSON.parse(JSON.stringify(saveForm(document))))).toEqual(document);
  };
  assert(property(jsonValue(), check));
  // The same values serve as elements of the first page, as pages of their own, as the video and
  // as the page number, so each reader also meets what was meant for another. With fewer than two
  // values some of these are simply `undefined`. The default of 100 runs would rarely reach deep
  // nestings.
  assert(
    property(array(design, { maxLength: 6 }), (els) => check({ pages: [{ els }, ...els], video: els[0], page: els[1] })),
    { numRuns: 3000 },
  );
});

// An id that has to be made comes from the places of the page and the element, not from chance, so
// two readings of the same value agree. The second "a" of the first page becomes "p-0-1", and an
// "a" on the second page is taken as well, since ids are unique in the whole document. Ids that
// are given go first: "p-0-0" belongs to the later element, so the one without an id gets
// "p-0-0-".
test.each([
  ['nothing', null, []],
  ['a number', 5, []],
  ['one page of an older document', { els: [rect('a')] }, [['a']]],
  [
    'ids that are missing, taken or unsafe',
    { pages: [{ els: [rect('a'), rect('a'), { type: 'qr' }] }, { els: [rect('"'), rect('a')] }] },
    [
      ['a', 'p-0-1', 'p-0-2'],
      ['p-1-0', 'p-1-1'],
    ],
  ],
  ['an id that stands in for a missing one elsewhere', { els: [{ type: 'qr' }, rect('p-0-0')] }, [['p-0-0-', 'p-0-0']]],
])('%s is read alike in every window', (_name, value, ids) => {
  expect(cleanDoc(value).pages.map(({ els }) => els.map(({ id }) => id))).toEqual(ids);
});

test('pages with the same id are told apart', () => {
  // The place in the list names the page whose id is taken or missing, here "p-1" and "p-2".
  expect(cleanDoc({ pages: [{ id: 'a' }, { id: 'a' }, {}] }).pages.map(({ id }) => id)).toEqual(['a', 'p-1', 'p-2']);
});

test.each(['', '%', '{"pages":'])('the stored text "%s" is a design that has not begun', (text) => {
  expect(cleanDoc(designForm.read(text))).toEqual({ version: 1, page: 0, pages: [] });
});

// Marks still open at the end of a line are closed there and opened again where the text goes on:
// `**` and `*` end the first paragraph as `***` and begin the next one so. Single asterisks
// without a partner, as in "5*" and "*new", stay.
test('marks that went on in the next paragraph do so in designs from before, and what is written now stays as it is', () => {
  const text = ['**Big *and', '', 'loud* sale**', '', '==only==', '5*', '*new'].join('\n');
  const stored = { pages: [{ els: [{ type: 'text', id: 'a', text }] }, { els: [{ type: 'text', id: 'b', text: '==x\ny==' }] }] };
  const textsOf = (document: object) => cleanDoc(document).pages.flatMap(({ els }) => els.map((each) => Reflect.get(each, 'text')));
  expect(textsOf(stored)).toEqual(['**Big *and***\n\n***loud* sale**\n\n==only==\n5*\n*new', '==x==\n==y==']);
  // The second page is not among the pages read here, yet it must be stored with its marks
  // rewritten too, because the saved form is not converted again.
  const single = saveForm(cleanDoc(stored, { isSinglePage: true }));
  expect(textsOf(single)).toEqual(textsOf(stored));
  // Old texts under the other fields of a saved form are left as they are, so something beside the
  // pages tells the reader that the marks are already in their new form.
  expect(textsOf({ ...single, pages: stored.pages })).toEqual([text, '==x\ny==']);
});

test('the page that shows stays within the pages', () => {
  const pages = [{ id: 'a' }, { id: 'b' }, { id: 'c' }];
  // With two pages, 7 becomes the last index and -3 the first; a number in a string counts, and
  // "x" falls back to 0.
  expect([7, -3, '1.6', 'x'].map((page) => cleanDoc({ pages: pages.slice(1), page }).page)).toEqual([1, 0, 1, 0]);
  // Read as a single page, the document holds just the one that showed, now at index 0, and `rest`
  // keeps the others in their order. Saving must put it back at index 2, or the pages would change
  // places.
  const single = cleanDoc({ pages, page: 2 }, { isSinglePage: true });
  expect([single.page, single.pages.map(({ id }) => id), single.rest]).toEqual([0, ['c'], pages.slice(0, 2)]);
  expect(saveForm(single)).toMatchObject({ page: 2, pages });
});

test('what this version does not know is stored again where it stood', () => {
  const hologram = { type: 'hologram', depth: 3 };
  // One page and 60 more make 61, of which 50 are read. The remainder and the unknown element have
  // to survive saving, with the hologram still between "a" and "b".
  const stored = { pages: [{ els: [rect('a'), hologram, rect('b')] }, ...Array.from({ length: 60 }, (_, index) => ({ id: `n${index}` }))] };
  const document = cleanDoc(stored);
  expect([document.pages.length, pageOf(document)?.els.length]).toEqual([50, 2]);
  const { pages } = saveForm(document) as { pages: { id: string; els: unknown[] }[] };
  expect([pages.length, pages.at(-1), pages[0]?.els[1]]).toEqual([61, { id: 'n59' }, hologram]);
  // With both neighbours deleted, the unknown element has nothing left to stand between and must
  // still be stored.
  designChanges.delete(document, { ids: ['a', 'b'] });
  expect(saveForm(document)).toMatchObject({ pages: expect.arrayContaining([expect.objectContaining({ els: [hologram] })]) });
});

// A missing fill takes the initial one, while null and the empty text mean "none". The pattern for
// colours is anchored at both ends, so a colour with anything after it is refused whole, and names
// such as "red" are no colours. One usable stop makes a plain colour instead of a gradient. An
// angle of 450 becomes 90, a size of 2 is raised to 4, and "toString" is no kind because only own
// keys of `PATTERNS` count.
test.each([
  [undefined, 'white'],
  [{}, 'white'],
  [null, 'none'],
  ['', 'none'],
  [' #ABC ', '#ABC'],
  ['rgb(1, 2, 3)', 'rgb(1, 2, 3)'],
  ['rgba(0,0,0,.125)', 'rgba(0,0,0,.125)'],
  ['rgb(10% 20% 30% / 0.5)', 'rgb(10% 20% 30% / 0.5)'],
  ['rgb(0,0,0)"/><image href="x', 'white'],
  ['url(#other)', 'white'],
  [{ stops: ['#000'] }, '#000'],
  [{ stops: ['#000', 'red'], angle: 20 }, '#000'],
  [
    { stops: ['#000', '#fff'], angle: 450 },
    {
      type: 'linear',
      angle: 90,
      stops: [
        { o: 0, c: '#000' },
        { o: 1, c: '#fff' },
      ],
    },
  ],
  [
    { type: 'pattern', kind: 'toString', size: 2, bg: 'none' },
    { type: 'pattern', kind: 'dots', color: '#111111', bg: 'none', size: 4 },
  ],
])('the ground %j is %j', (bg, fill) => {
  // `white` is itself no colour to `isColor`, so it can only come out as the initial value, which
  // is passed on unchecked.
  expect(cleanFill(bg, 'white')).toEqual(fill);
});

test('eight stops without places keep the first six where they were among all', () => {
  // Places are spread over all eight before the list is cut: the sixth lies at 5/7, rounded to
  // 0.71, and not at 1. A negative angle keeps its sign.
  const fill = cleanFill({ type: 'radial', angle: -90, stops: Array(8).fill('#000') });
  expect(fill).toMatchObject({ type: 'radial', angle: -90, stops: [0, 0.14, 0.29, 0.43, 0.57, 0.71].map((o) => ({ o })) });
});

test('a colour has six digits in every notation', () => {
  // Short notation doubles each digit and eight digits lose their alpha. Channels are cut to whole
  // numbers and then clamped: 300 gives ff, 2.9 gives 02, and 50% is 127.5, hence 7f.
  expect(['#AbC', '#11223344', 'rgba(300, 2.9, 16, 0.5)', 'rgb(100% 0% 50% / 1)', 'red'].map(hex6)).toEqual([
    ...['#aabbcc', '#112233', '#ff0210', '#ff007f'],
    '',
  ]);
});

test.each([
  [
    { w: 'abc', h: 500.4 },
    { w: 1080, h: 500 },
  ],
  [
    { w: 1e9, dur: '' },
    { w: 10_000, dur: 0.5 },
  ],
  [{ dur: 'long' }, { dur: undefined }],
  [{ vo: { text: ' ' } }, { vo: undefined }],
  [
    { vo: { text: 'hi', src: '/a.mp3', said: 'ho', words: [[5, 3, 'x'], [1]] } },
    { vo: { text: 'hi', at: 0.3, src: '/a.mp3', dur: 0, words: [[5, 5, 'x']] } },
  ],
  [{ vo: { text: 'hi', src: '//evil.example/a.mp3' } }, { vo: { text: 'hi', at: 0.3 } }],
  [{ trans: { fx: 'blocks', color: 'rgb(' } }, { trans: { fx: 'blocks', dur: 0.5 } }],
  [{ trans: { fx: 'implode' } }, { trans: undefined }],
])('of the page %j', (given, read) => {
  expect({ ...emptied(read), ...cleanPage(given) }).toMatchObject(read);
});

// The id comes from the name in lower case, so "ANN" is the same as "Ann" and "!" leaves nothing
// to make one from. Those two do not count towards the four, which is why "Di" still gets in and
// "Ed" does not.
test('a look keeps the first four who can be told apart', () => {
  const cast = ['Ann', 'ANN', 'Bo', 'Cy', '!', 'Di', 'Ed'].map((name) => ({ name, description: `${name} `, ref: 'ftp://x' }));
  expect(cleanPage({ look: { cast } }).look?.cast).toEqual(
    ['Ann', 'Bo', 'Cy', 'Di'].map((name) => ({ id: name.toLowerCase(), description: name })),
  );
});

test.each([
  [{ fps: '25' }, { fps: 25 }],
  [{ fps: 29.97, capStyle: 'band' }, { fps: 30 }],
  [
    { capStyle: 'pop', captions: 'yes', music: { src: 'x.mp3' } },
    { fps: 30, capStyle: 'pop' },
  ],
  [
    { music: { src: 'https://a.example/b.mp3' }, voice: { id: 'nobody' } },
    { fps: 30, music: { src: 'https://a.example/b.mp3', dur: 0, vol: 0.6, duck: true }, voice: { id: 'anna', vol: 1 } },
  ],
])('the video %j', (video, read) => {
  expect(cleanDoc({ video }).video).toEqual(read);
});

// Times are clamped, 200 to 120 and a length of 0 to 0.1. An effect must suit its slot: "fade" is
// fine on the way out but is dropped as emphasis. When no motion is left, `anim` itself goes.
test.each([
  [{ in: { fx: 'count', at: 200, dur: 0, ease: 'smooth', from: '' } }, { in: { fx: 'count', at: 120, dur: 0.1 } }],
  [
    { in: { fx: 'bar', color: 'x' }, emph: { fx: 'fade' }, out: { fx: 'fade', ease: 'snappy' } },
    { in: { fx: 'bar', at: 0, dur: 0.6 }, out: { fx: 'fade', dur: 0.6, ease: 'snappy' } },
  ],
  [{ in: { fx: 'toString' } }, undefined],
])('the motion %j', (anim, read) => {
  expect(cleanEl(rect('a', { anim }))?.anim).toEqual(read);
});

// An unsuitable name is replaced as a whole rather than stripped of single characters.
test.each([
  ["Ada's hand (1).woff2", "Ada's hand (1).woff2"],
  ['x"; } * { color: red', 'Inter'],
])('a text in the font %s is written in %s', (font, name) => {
  expect(cleanEl({ type: 'text', font })).toMatchObject({ font: name });
});

test('a group of one is none', () => {
  const groups = documentOf(rect('a', { g: 'one' }), rect('b', { g: 'two' }), rect('c', { g: 'two' })).pages[0]?.els.map(({ g }) => g);
  expect(groups).toEqual([undefined, 'two', 'two']);
});

test('a QR code is encoded with its new text, and one for another text is dropped', () => {
  // 441 modules are 21 rows of 21, so the code is well formed and is dropped only because `mfor`
  // names another text than `data`.
  const document = documentOf({ id: 'q', type: 'qr', data: 'new', m: '1'.repeat(441), n: 21, mfor: 'old' });
  const only = () => document.pages[0]?.els[0] as ElementOf<'qr'>;
  // A change puts a new element in place of the old one, so `before` keeps what was read at first
  // and `only` has to look it up again.
  const before = only();
  designChanges.applyProp(document, { ids: ['q'], key: 'data', value: ' https://quazel.example ' });
  expect([before, only().mfor, only().m?.length]).toEqual([
    expect.not.objectContaining({ m: expect.anything() }),
    'https://quazel.example',
    625,
  ]);
});

// Values that follow from others are worked out from the element: a border on 500 by 400 gets 2%
// of the shorter side, which is 8, and an outline gets 4% of a letter size of 100, which is 4. A
// plain colour given as the fill of a text is stored as its `color`, and the gradient is deleted,
// as it would otherwise still cover it.
test.each([
  ['a shape, whose colour fills it', { type: 'shape' }, 'color', '#123456', { fill: '#123456' }],
  ['a border, which needs a width', { type: 'shape', w: 500, h: 400 }, 'stroke', '#123456', { stroke: '#123456', sw: 8 }],
  ['a width, which needs a colour', { type: 'image' }, 'sw', 3, { stroke: '#ffffff', sw: 3 }],
  [
    'a text, whose new colour ends its gradient',
    { type: 'text', fill: { stops: ['#000', '#fff'] } },
    'fill',
    '#123456',
    { color: '#123456', fill: undefined },
  ],
  [
    'hollow letters, which need an outline',
    { type: 'text', size: 100, color: '#123456' },
    'hollow',
    true,
    { stroke: { color: '#123456', w: 4 } },
  ],
  ['a locked element, which stays', { type: 'shape', lock: true, fill: '#000' }, 'fill', '#fff', { fill: '#000' }],
  ['its lock, which opens', { type: 'shape', lock: true }, 'lock', null, { lock: undefined }],
  ['a type, which nothing changes', { type: 'shape' }, 'type', 'text', { type: 'shape' }],
])('changing %s', (_name, element, key, value, after) => {
  const document = documentOf({ id: 'a', ...element });
  designChanges.applyProp(document, { ids: ['a'], key, value });
  expect({ ...emptied(after), ...document.pages[0]?.els[0] }).toMatchObject(after);
});

test('the box of a line grows with it, and the line stays where it is', () => {
  const document = documentOf({ id: 'a', type: 'line', x: 0, y: 94, w: 100, h: 12 });
  // The middle stays at 100: before it was 94 + 6, now it is 70 + 30.
  designChanges.applyProp(document, { ids: ['a'], key: 'sw', value: 20 });
  expect(document.pages[0]?.els).toMatchObject([{ y: 70, h: 60 }]);
});

test('a connector that loses an end stays where it last was', () => {
  // The line has no place of its own; routing puts it in the gap between 100 and 200, 4 away from
  // each box, and around their common middle at 50. Deleting "b" also frees the end at "a", so
  // later moves of "a" no longer pull the line.
  const document = documentOf(rect('a'), rect('b', { x: 200 }), { id: 'l', type: 'line', from: 'a', to: 'b', sw: 2 });
  designChanges.delete(document, { ids: ['b'] });
  expect(document.pages[0]?.els[1]).toMatchObject({ x: 104, y: 44, w: 92, h: 12 });
  expect(document.pages[0]?.els[1]).not.toHaveProperty('from');
});

test('a page of another size shows the same in its middle, and what lies at an edge or fills the page from there on still does', () => {
  const page = cleanPage({
    w: 1000,
    h: 1000,
    els: [
      rect('ground', { w: 1000, h: 1000 }),
      rect('a', { x: 450, y: 450, sw: 4, stroke: '#000' }),
      rect('left half', { x: -10, w: 510, h: 1000 }),
      rect('stripe', { w: 20, h: 1000 }),
      rect('on it', { x: 5, y: 100, w: 10 }),
      rect('disc', { shape: 'ellipse', x: 700, y: 700, w: 400, h: 400 }),
    ],
  });
  // The scale is the smaller ratio, 0.5, which leaves 250 on either side: "a" goes to 450 × 0.5 +
  // 250 = 475. "left half" keeps its overhang of 5 at the left while its right edge moves to the
  // middle, so it gets wider. "on it" follows the stripe below it instead of the middle. The disc
  // stays round and still reaches 50 beyond the right and lower edges.
  resizePage(page, 1000, 500);
  expect(page.els).toMatchObject([
    { x: 0, y: 0, w: 1000, h: 500 },
    { x: 475, y: 225, w: 50, h: 50, sw: 2 },
    { x: -5, y: 0, w: 505, h: 500 },
    { x: 0, y: 0, w: 10, h: 500 },
    { x: 2.5, y: 50, w: 5, h: 50 },
    { x: 850, y: 350, w: 200, h: 200 },
  ]);
});

const sizes = { poster: [1800, 2400], square: [1080, 1080], story: [1080, 1920], banner: [1500, 500] } as const;

function resizeTo(page: ReturnType<typeof cleanPage>, name: keyof typeof sizes): void {
  const [w, h] = sizes[name];
  resizePage(page, w, h);
}

test('a page that comes back to its size after others is what it was, with what was changed meanwhile', () => {
  // Odd sizes and halves are used on purpose of precision: places scaled there and back with
  // rounding would hardly meet them again, so the first layout has to be remembered.
  const page = cleanPage({
    w: 1800,
    h: 2400,
    els: [
      rect('ground', { w: 1800, h: 2400 }),
      rect('bar', { w: 1800, h: 90 }),
      { id: 'title', type: 'text', text: 'Fair', x: 117, y: 13, w: 733.5, h: 62.5, size: 50, bg: { pad: 7, radius: 3 } },
      rect('card', { x: 333, y: 801, w: 777, h: 1111, radius: 17, sw: 3, shadow: { x: 0, y: 11, blur: 31 } }),
      { id: 'photo', type: 'image', x: 900, y: 1600, w: 900, h: 800 },
    ],
  });
  const before = structuredClone(page);
  // Reading the page anew after each step shows that what is remembered for other sizes survives
  // `cleanPage`. The square comes up twice, so a size already visited is covered as well.
  for (const name of ['square', 'story', 'banner', 'square', 'poster'] as const) {
    resizeTo(page, name);
    Object.assign(page, cleanPage(structuredClone(page)));
  }
  expect(page).toEqual(before);

  resizeTo(page, 'square');
  // The edit touches only the text, so the title returns to its old box with the new word in it.
  Object.assign(page.els[2] ?? {}, { text: 'Market' });
  resizeTo(page, 'poster');
  expect(page.els[2]).toEqual({ ...before.els[2], text: 'Market' });
});

test('what was laid out anew in another size stays on the page', () => {
  const page = cleanPage({ w: 1800, h: 2400, els: [rect('a', { x: 850, y: 1150 })] });
  resizeTo(page, 'banner');
  // "a" keeps its id but has another place, and "b" was never on the poster. The remembered poster
  // layout therefore no longer fits, and the banner is scaled by 1800 / 1500 = 1.2 instead: 50
  // becomes 60 and 1350 becomes 1620, rather than "a" going back to 850.
  page.els = cleanPage({ els: [rect('a', { x: 50, y: 200 }), rect('b', { x: 1350, y: 200 })] }).els;
  const laidOut = structuredClone(page.els);
  resizeTo(page, 'poster');
  expect(page.els).toMatchObject([{ x: 60, w: 120 }, { x: 1620 }]);
  resizeTo(page, 'banner');
  expect(page.els).toEqual(laidOut);
});
