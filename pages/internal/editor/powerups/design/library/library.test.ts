/*
 * Checks the library as a whole, in a real browser because pictures are painted and fonts
 * measured. Most tests place pieces on blank pages and look at the resulting elements: their keys
 * and sizes, their colours after a card, and their contrast with the ground. Icons and fonts are
 * loaded once for all tests. Sizes and cards are picked by a seeded generator, so a failure comes
 * back in the next run.
 */
import { beforeAll, expect, test } from 'vitest';
import { cleanEl, contrast, type DesignElement, type DesignPage, type ElementOf, inkOn } from '#contract/powerups/design.ts';
import { getIcons } from '../drawing/icons.ts';
import { render } from '../drawing/page.ts';
import { fontSpecs, whenFonts } from '../drawing/text/fonts.ts';
import { textHeight } from '../drawing/text/layout.ts';
import { neededContrast } from '../themes/reading.ts';
import { COLOR_CARDS, recolored } from '../themes/recoloring.ts';
import { withoutCard } from '../themes/without-card.ts';
import type { LibraryPiece } from './builders.ts';
import { LIBRARY, libraryItem } from './catalogue.ts';
import { libraryEls, libraryTile, pieceElements } from './placing.ts';

const blank = (w: number, h: number, bg = '#ffffff'): DesignPage => ({ id: 'page', w, h, bg, els: [] });
/**
 * The icon group is left out of the broad tests; one icon is tried in the last test.
 */
const pieces = LIBRARY.flatMap(({ id, items }) => (id === 'icons' ? [] : items));
const middle = ({ w, h }: DesignPage) => ({ x: w / 2, y: h / 2 });
const onPage = (piece: LibraryPiece, page: DesignPage): DesignPage => ({ ...page, els: pieceElements(piece, page, middle(page)) });

beforeAll(async () => {
  await getIcons();
  // The pieces are placed once just to learn which fonts they use. Without these fonts the
  // measured text heights would be those of a fallback.
  await whenFonts(fontSpecs({ els: pieces.flatMap((piece) => onPage(piece, blank(400, 300)).els) }), 10_000);
});

/** Numbers that are the same in each run. */
function random(seed: number) {
  // Each step depends on the last state alone, and the products stay small enough to be exact. A
  // seed of 0 would stay 0. With seed 7 the first state is 337897, so a call for 16 to 4000 gives
  // 16 + 337897 % 3985 = 3173; both ends can occur.
  let state = seed;
  return (least: number, most: number) => {
    state = (state * 48_271) % 2_147_483_647;
    return least + (state % (most - least + 1));
  };
}

test('a piece has its own key and a tile, and the reader of documents leaves it as it is on a page of any size', () => {
  expect(new Set(pieces.map(({ key }) => key)).size).toBe(pieces.length);
  const number = random(7);
  for (const piece of pieces) {
    expect.soft(libraryTile(piece.key, 120, 90), piece.key).toMatch(/^<svg .*<\/svg>$/s);
    const page = blank(number(16, 4000), number(16, 4000));
    // `cleanEl` must change nothing, so a piece that leaves out a field it fills in, or breaks a
    // limit, fails here. Sizes down to 16 try the least lengths, and the soft check goes on to the
    // other pieces.
    for (const element of onPage(piece, page).els) expect.soft(cleanEl(element), piece.key).toEqual(element);
  }
  // An unknown key gives an empty tile and no elements instead of an error.
  expect([libraryTile('none', 120, 90), libraryEls('none', blank(9, 9), { x: 0, y: 0 })]).toEqual(['', []]);
});

/** What is painted in the middle of each text, and around it as far as its letters go, where that is one colour. */
async function groundsOf(page: DesignPage, texts: readonly ElementOf<'text'>[]): Promise<(string | undefined)[]> {
  // Texts and icons are not painted, so that the pixels read later are those of the ground alone.
  const skip = new Set(page.els.flatMap(({ type, id }) => (type === 'text' || type === 'icon' ? id : [])));
  const svg = String(render(page, { skip, fontLinks: false, placeholders: false }));
  // The SVG is encoded because a `#` in a colour would otherwise end the data URL.
  const picture = Object.assign(new Image(), { src: `data:image/svg+xml,${encodeURIComponent(svg)}` });
  await picture.decode();
  const canvas = Object.assign(document.createElement('canvas'), { width: page.w, height: page.h });
  const context = canvas.getContext('2d', { willReadFrequently: true }) as CanvasRenderingContext2D;
  context.drawImage(picture, 0, 0);
  return texts.map(({ x, y, w, h, size }) => {
    // Looks at a square about half the text size wide: a size of 24 gives a reach of 6, so 12 by
    // 12 pixels with four bytes each.
    const reach = Math.max(1, Math.round(size / 4));
    const { data } = context.getImageData(Math.round(x + w / 2 - reach), Math.round(y + h / 2 - reach), 2 * reach, 2 * reach);
    const colors = new Set(Array.from({ length: data.length / 4 }, (_, at) => `rgb(${data.slice(4 * at, 4 * at + 3).join()})`));
    // More than one colour in the square, as on a gradient or an edge, gives undefined, and the
    // caller passes over that text.
    return colors.size === 1 ? [...colors][0] : undefined;
  });
}

test('in the colours of any card every word of a piece can be read on what is painted behind it', async () => {
  const number = random(11);
  let measured = 0;
  for (const piece of pieces) {
    let page = onPage(piece, blank(number(300, 1600), number(300, 1600)));
    // From card to card nothing may be lost either.
    for (let round = 0; round < 2; round++) page = recolored(page, COLOR_CARDS[number(0, COLOR_CARDS.length - 1)] as never);
    // A text with a `bg` is left out, since its plate is skipped along with it and would be
    // missing from the picture.
    const texts = page.els.filter((element): element is ElementOf<'text'> => element.type === 'text' && !element.bg);
    for (const [index, ground] of (await groundsOf(page, texts)).entries()) {
      const text = texts[index] as ElementOf<'text'>;
      if (!ground) continue;
      measured++;
      // On some grounds even the best ink stays below the wanted contrast, and then that ink is
      // the measure. If 4.5 is needed but 4 is the best, more than 3.9 is enough.
      const best = contrast(inkOn(ground), ground);
      expect.soft(contrast(text.color, ground), `${piece.key}: ${text.text}`).toBeGreaterThan(Math.min(neededContrast(text), best) - 0.1);
    }
  }
  // Guards against a pass without work, as texts on mixed grounds are not counted.
  expect(measured).toBeGreaterThan(300);
});

test('a card gives a page the same colours whichever cards came before, and what was changed since stays', () => {
  const [first, second] = COLOR_CARDS as [(typeof COLOR_CARDS)[0], (typeof COLOR_CARDS)[0]];
  const before = onPage(libraryItem('tpl-event') as LibraryPiece, blank(1080, 1350));
  const after = recolored(before, first);
  // Relies on the order of elements in this template: the ground first, a shape second and the
  // title fifth.
  const [ground, blob, , , title] = after.els as [DesignElement, ElementOf<'shape'>, DesignElement, DesignElement, ElementOf<'text'>];
  const added = [
    { ...blob, id: 'shape', w: 40, h: 40 },
    { ...title, id: 'words', y: 900 },
  ];
  // Plays a user who recolours the ground and adds two elements at the end, both after the first
  // card.
  const edited = { ...after, els: [...after.els.with(0, { ...ground, fill: '#123456' } as DesignElement), ...added] };
  const again = withoutCard(edited, { before, after });
  // Leaves out the first element and the last two, which were changed or added; the rest must be
  // back to the colours before the card.
  expect(again.els.slice(1, -2)).toEqual(before.els.slice(1));
  expect(again.els[0]).toMatchObject({ fill: '#123456' });
  // New things in colours of the first card get those of the second that their models get.
  const { els } = recolored(again, second) as { els: readonly DesignElement[] };
  expect(els.slice(-2)).toMatchObject([{ fill: Reflect.get(els[1] as object, 'fill') }, { color: Reflect.get(els[4] as object, 'color') }]);
  // A card that was undone does not count.
  expect(withoutCard(before, { before, after })).toBe(before);
});

test('what is locked keeps its colours, but for words that could not be read any more', () => {
  const box = { type: 'shape', x: 0, y: 0, w: 200, h: 100, fill: '#fde047', lock: true };
  const words = { type: 'text', text: 'Words', x: 0, w: 200, h: 20, size: 20, color: '#111111', lock: true };
  // The words at y = 40 lie on the box, which ends at 100, and those at y = 300 on the bare page.
  const els = [box, { ...words, y: 40 }, { ...words, y: 300 }].flatMap((each) => cleanEl(each) ?? []);
  const night = COLOR_CARDS.find(({ name }) => name === 'Night') as (typeof COLOR_CARDS)[0];
  const [plate, onPlate, below] = recolored({ ...blank(400, 400), els }, night).els as ElementOf<'text'>[];
  // The box keeps its fill, so the words on it stay readable and unchanged. The page below turns
  // to the colour of the card, and there the lock gives way.
  expect([plate, onPlate]).toEqual(els.slice(0, 2));
  expect(contrast(below?.color ?? '', night.bg)).toBeGreaterThan(4.5);
});

const boxes = (key: string, page: DesignPage) =>
  libraryEls(key, page, middle(page)).map(({ x, y, w, h }) => [x, y, w, h].map((length) => Math.round(length)));

test('a piece lies about its point, in the proportions that it has to the shorter side of the page', () => {
  // The three pages share a shorter side of 1080, so the sizes must agree and just the place
  // moves, by (1920 - 1080) / 2 = 420 along the longer side.
  const [post, story, slide] = [blank(1080, 1080), blank(1080, 1920), blank(1920, 1080)].map((page) => boxes('info-timeline', page));
  expect(story).toEqual(post?.map(([x = 0, y = 0, ...size]) => [x, y + 420, ...size]));
  expect(slide).toEqual(post?.map(([x = 0, y = 0, ...size]) => [x + 420, y, ...size]));
  // A share of 0.34 gives 340 on this page, and (1000 - 340) / 2 = 330 centres it.
  expect(boxes('frame-circle', blank(1000, 1000))).toEqual([[330, 330, 340, 340]]);
  expect(boxes('shape:arrow', blank(1000, 1000))[0]?.[2]).toBe(420);
});

const text = (key: string, words: string) =>
  libraryEls(key, blank(1000, 1000), { x: 500, y: 500 }).find(
    (element) => element.type === 'text' && element.text === words,
  ) as ElementOf<'text'>;

test('what stands below a text follows its lines', () => {
  const [title, body] = [text('step-1', 'Step title'), text('step-1', 'A short line about this step.')];
  // A precision of 0 allows a difference of less than 0.5 around the gap of 8.
  expect(body.y - title.y - textHeight(title)).toBeCloseTo(8, 0);
  const quote = libraryEls('info-quote', blank(1000, 1000), { x: 500, y: 500 });
  const [bar, , who] = quote as [DesignElement, DesignElement, DesignElement];
  expect(bar.y + bar.h).toBeCloseTo(who.y + who.h, 0);
});

test('the calendar has this month, from Monday on', () => {
  const now = new Date();
  const first = text('calendar', '1');
  // The first text is the month's title, as the last check shows; its left edge serves as that of
  // the Monday column.
  const monday = libraryEls('calendar', blank(1000, 1000), { x: 500, y: 500 }).find(({ type }) => type === 'text') as ElementOf<'text'>;
  const column = Math.round((first.x - monday.x) / 70);
  // `getDay` counts from Sunday as 0, so adding 6 modulo 7 makes Monday 0 and Sunday 6. The 70
  // above is the width of a column on this page.
  expect(column).toBe((new Date(now.getFullYear(), now.getMonth(), 1).getDay() + 6) % 7);
  expect(monday.text).toBe(now.toLocaleDateString('en', { month: 'long', year: 'numeric' }));
});

test('on a page of another colour a piece is read as well as on a white one', () => {
  const [dark] = libraryEls('text-heading', blank(800, 800, '#111827'), { x: 0, y: 0 });
  expect(dark).toMatchObject({ color: '#ffffff' });
  // For each key the type of element to look at and the least contrast it must have with the page.
  const needs = {
    'menu-pricelist': ['text', 4.5],
    'icon:heart': ['icon', 3],
    'line-arrow': ['line', 3],
    'chart-pie': ['chart', 4.5],
  } as const;
  for (const bg of ['#111827', '#64748b', '#f97316'])
    for (const [key, [type, need]] of Object.entries(needs)) {
      const els = onPage(libraryItem(key) as LibraryPiece, blank(700, 700, bg)).els.filter((element) => element.type === type);
      // Without this a piece that lacks the type would pass, as the loop below would have nothing
      // to check.
      expect(els).not.toHaveLength(0);
      for (const { color } of els as ElementOf<'icon'>[]) expect.soft(contrast(color, bg), key).toBeGreaterThanOrEqual(need);
    }
});
