/*
 * Builds ready-made pages for the library as lists of element drafts, computed anew from the
 * page's width W, height H, a unit u for letters and ornaments, and a margin m. A list runs from
 * back to front: a background that fills the page comes first, and what lies on it follows. Where
 * words may wrap, the text is drafted before the list, so that its measured height can place what
 * stands below it. Some layouts also switch between a tall and a wide arrangement, with a square
 * page counted as tall.
 */
import type { DesignFill } from '#contract/powerups/design.ts';
import {
  accent,
  centreAligned,
  discDraft,
  type ElementDraft,
  heightOf,
  type LibraryPiece,
  pageItem,
  rule,
  shapeDraft,
  slot,
  T,
  tile,
  toRight,
} from './builders.ts';
import { workplaces } from './charts.ts';

/**
 * Spreads the colours evenly from 0 to 1: three of them get the offsets 0, 0.5 and 1. It needs at
 * least two, since a single colour would divide 0 by 0 and get NaN as its offset.
 */
const blend = (angle: number, ...colors: readonly string[]): DesignFill => ({
  type: 'linear',
  angle,
  stops: colors.map((c, index) => ({ o: index / (colors.length - 1), c })),
});

const event = pageItem('tpl-event', 'Event poster', (W, H, u, m) => {
  const column = W - 2 * m;
  // Drafted ahead of the list because the date line starts at the title's y plus its measured
  // height. A title that wraps onto more lines on a narrow page thus pushes the date down instead
  // of covering it.
  const title = T('RIVERSIDE SOUNDS', m, 0.2 * H, column, 0.15 * u, 400, '#fef3c7', { font: 'Anton', lh: 0.95 });
  return [
    tile(0, 0, W, H, H > W ? blend(160, '#1e1b4b', '#7c2d12') : '#1e1b4b'),
    shapeDraft('blob', 0.55 * W, -0.08 * H, 0.6 * W, 0.55 * W, '#f97316', { op: 0.85 }),
    shapeDraft('ring', -0.12 * W, 0.62 * H, 0.45 * W, 0.45 * W, '#fbbf24', { op: 0.5 }),
    T('LIVE MUSIC · 3 DAYS', m, m, column, 0.03 * u, 700, '#fbbf24', { ls: 0.2 }),
    title,
    T('12 – 14 June · River park', m, title.y + heightOf(title) + 0.04 * u, column, 0.045 * u, 600, '#ffffff'),
    tile(m, H - m - 0.11 * u, 0.42 * u, 0.11 * u, '#fbbf24', { radius: 0.055 * u }),
    T('GET TICKETS', m, H - m - 0.075 * u, 0.42 * u, 0.034 * u, 800, '#1e1b4b', { ...centreAligned, ls: 0.08 }),
  ];
});

const quote = pageItem('tpl-quote', 'Quote post', (W, H, u, m) => {
  const serif = { ...centreAligned, font: 'Playfair Display' };
  // The height of the saying is known only once it has been drafted with its width and font, so it
  // is first put at y 0 and then copied to the middle. On a page 1000 high, a text 200 high moves
  // to y 400. The quotation mark above and the source line below both take their place from the
  // moved copy.
  const loose = T('Well begun is half done.', m, 0, W - 2 * m, 0.08 * u, 700, '#ffffff', { ...serif, lh: 1.15 });
  const said = { ...loose, y: (H - heightOf(loose)) / 2 };
  return [
    tile(0, 0, W, H, blend(135, '#0f766e', '#164e63')),
    T('“', 0, said.y - 0.2 * u, W, 0.22 * u, 700, '#5eead4', { ...serif, lh: 1 }),
    said,
    T('AN OLD SAYING', m, said.y + heightOf(said) + 0.05 * u, W - 2 * m, 0.028 * u, 700, '#99f6e4', { ...centreAligned, ls: 0.2 }),
  ];
});

const sale = pageItem('tpl-sale', 'Sale promo', (W, H, u, m) => {
  // A tall page has the picture across its lower 55 %, a wide one in its right half. The words
  // keep to the part that is left, which is why the column is counted from half the width on a
  // wide page.
  const isTall = H >= W;
  const column = (isTall ? W : 0.5 * W) - 2 * m;
  const picture: [number, number, number, number] = isTall ? [0, 0.45 * H, W, 0.55 * H] : [0.5 * W, 0, 0.5 * W, H];
  // The corner of the badge. On a wide page it reaches from 0.17 u left of the picture's edge to
  // 0.13 u right of it, so it overlaps both halves. The words on it use the same x and width, and
  // must come after it in the list to stay visible.
  const [x, y] = isTall ? [W - m - 0.3 * u, 0.36 * H] : [0.5 * W - 0.17 * u, H - m - 0.3 * u];
  return [
    tile(0, 0, W, H, '#fff7ed'),
    slot(...picture, { prompt: 'A studio product photo of sneakers on a pastel orange background' }),
    T('WEEKEND ONLY', m, m, column, 0.03 * u, 800, '#ea580c', { ls: 0.2 }),
    T('The big\nshoe sale', m, m + 0.06 * u, column, 0.11 * u, 800, '#1c1917', { lh: 1 }),
    T('Every pair, while they last', m, m + 0.32 * u, column, 0.035 * u, 400, '#57534e', { lh: 1.4 }),
    shapeDraft('burst', x, y, 0.3 * u, 0.3 * u, '#e11d48'),
    T('50%\nOFF', x, y + 0.08 * u, 0.3 * u, 0.06 * u, 400, '#ffffff', { ...centreAligned, font: 'Anton', lh: 1 }),
  ];
});

const infographic = pageItem('tpl-infographic', 'Infographic', (W, H, u, m) => {
  const c = W - 2 * m;
  const figures = (
    [
      ['52%', 'work from home at least once a week'],
      ['3.4', 'days in the office on average'],
      ['8 in 10', 'want to keep it that way'],
    ] as const
  ).flatMap(([value, caption], index) => {
    // Three equal columns: with m = 50 and c = 900 they start at 50, 350 and 650. The captions are
    // 0.02 u narrower than their column, which keeps neighbours apart. Another figure would need
    // another divisor here and in the widths below.
    const x = m + (index * c) / 3;
    return [
      T(value, x, 0.26 * H, c / 3, 0.08 * u, 800, accent(index), { lh: 1 }),
      T(caption, x, 0.26 * H + 0.09 * u, c / 3 - 0.02 * u, 0.024 * u, 500, '#475569', { lh: 1.3 }),
    ];
  });
  // Starts 0.07 u below the top of its heading, which is 0.04 u in size and stands at 0.44 H. Both
  // have to move together.
  const chart: ElementDraft = {
    type: 'chart',
    kind: 'bar',
    x: m,
    y: 0.44 * H + 0.07 * u,
    w: c,
    h: 0.26 * H,
    data: workplaces,
    unit: '%',
    max: 100,
    colors: ['#0ea5e9'],
    size: 0.026 * u,
  };
  return [
    tile(0, 0, W, H, '#f8fafc'),
    tile(0, 0, W, 0.22 * H, '#0f172a'),
    T('WORK REPORT', m, 0.05 * H, c, 0.026 * u, 700, '#38bdf8', { ls: 0.2 }),
    T('How we work today', m, 0.05 * H + 0.05 * u, c, 0.066 * u, 800, '#ffffff', { lh: 1.05 }),
    ...figures,
    T('Where people work', m, 0.44 * H, c, 0.04 * u, 800, '#0f172a'),
    chart,
    T('Sample data, to be replaced by your own', m, H - m - 0.03 * u, c, 0.02 * u, 400, '#94a3b8'),
  ];
});

/**
 * The shade has to lie between the picture and the words. It covers the lower 60 % of the page and
 * goes from clear to 80 % black (cc of ff), which sets off the pale letters. The words are
 * measured from the bottom edge, so they stay in the shaded part when the page grows higher.
 */
const announcement = pageItem('tpl-announce', 'Photo announcement', (W, H, u, m) => [
  slot(0, 0, W, H, { prompt: 'A bright cafe interior without people' }),
  tile(0, 0.4 * H, W, 0.6 * H, blend(180, '#00000000', '#000000cc')),
  T('NOW OPEN', m, H - m - 0.3 * u, W - 2 * m, 0.03 * u, 800, '#fde68a', { ls: 0.24 }),
  T('Coffee on the corner', m, H - m - 0.25 * u, W - 2 * m, 0.09 * u, 800, '#ffffff', { lh: 1.02 }),
]);

const certificate = pageItem('tpl-certificate', 'Certificate', (W, H, u, m) => {
  const [column, serif] = [W - 2 * m, { ...centreAligned, font: 'Cormorant Garamond' }];
  // Draws a border inside the margin: share tells how far in it lies, as a part of m. With W =
  // 1000, m = 80 and share 0.5 it starts at 40 and is 920 wide. Shares below 1 keep it clear of
  // the text column, and having no fill lets the background show through.
  const frame = (share: number, stroke: string, sw: number) =>
    tile(share * m, share * m, W - 2 * share * m, H - 2 * share * m, 'none', { stroke, sw: sw * u });
  // A line with its caption, both 0.28 W wide around the given middle. The middles 0.28 W and 0.72
  // W make them end at 0.42 W and begin again at 0.58 W, which leaves the centre to the seal.
  const signature = (caption: string, middle: number) => [
    rule(middle - 0.14 * W, 0.8 * H, 0.28 * W, 0.002 * u, '#78350f'),
    T(caption, middle - 0.14 * W, 0.81 * H, 0.28 * W, 0.022 * u, 600, '#78350f', centreAligned),
  ];
  return [
    tile(0, 0, W, H, '#fffbeb'),
    frame(0.5, '#b45309', 0.008),
    frame(0.7, '#d97706', 0.002),
    T('CERTIFICATE OF ACHIEVEMENT', m, 0.16 * H, column, 0.04 * u, 700, '#78350f', { ...serif, ls: 0.14 }),
    T('proudly presented to', m, 0.3 * H, column, 0.03 * u, 400, '#92400e', { ...serif, italic: true }),
    T('Name Surname', m, 0.37 * H, column, 0.1 * u, 400, '#1c1917', { ...centreAligned, font: 'Pacifico' }),
    rule(0.25 * W, 0.52 * H, 0.5 * W, 0.002 * u, '#b45309'),
    T('for a year of patient and cheerful teaching', m, 0.55 * H, column, 0.028 * u, 400, '#57534e', centreAligned),
    ...signature('Signature', 0.28 * W),
    ...signature('Date', 0.72 * W),
    shapeDraft('seal', W / 2 - 0.07 * u, 0.72 * H, 0.14 * u, 0.14 * u, '#d97706'),
  ];
});

const menu = pageItem('tpl-menu', 'Menu', (W, H, u, m) => {
  const [c, serif] = [W - 2 * m, { font: 'Cormorant Garamond' }];
  // The height at which the next line goes, moved on by section as it drafts. It starts below the
  // name and the motto of the house.
  let y = m + 0.2 * u;
  // Changes y, so the sections must be called in the order in which they stand on the page. From m
  // + 0.2 u, the two starters come at 0.26 u and 0.325 u, and the next heading at 0.43 u, all
  // counted from m.
  const section = (name: string, dishes: readonly (readonly [string, string])[]) => {
    const head = T(name, m, y, c, 0.03 * u, 700, '#9a3412', { ls: 0.16 });
    y += 0.06 * u;
    const rows = dishes.flatMap(([dish, price]) => {
      // Both drafts read y before it moves on, which puts the price on the line of its dish. Their
      // widths, 0.75 and 0.25 of c, fill the column together.
      const row = [
        T(dish, m, y, 0.75 * c, 0.035 * u, 600, '#1f2937', serif),
        T(price, m + 0.75 * c, y, 0.25 * c, 0.035 * u, 700, '#1f2937', { ...serif, ...toRight }),
      ];
      y += 0.065 * u;
      return row;
    });
    y += 0.04 * u;
    return [head, ...rows];
  };
  return [
    tile(0, 0, W, H, { type: 'pattern', kind: 'paper', color: '#a8a29e', bg: '#faf7f2', size: 40 }),
    T('The Old Mill', m, m, c, 0.09 * u, 600, '#3f2d20', { ...serif, ...centreAligned }),
    T('FRESH · LOCAL · SLOW', m, m + 0.11 * u, c, 0.022 * u, 700, '#9a3412', { ...centreAligned, ls: 0.2 }),
    ...section('STARTERS', [
      ['Tomato soup with basil', '$7'],
      ['Warm goat cheese salad', '$9'],
    ]),
    ...section('MAINS', [
      ['Baked trout with lemon', '$18'],
      ['Pumpkin risotto', '$16'],
      ['Mushroom pie', '$15'],
    ]),
  ];
});

const webinar = pageItem('tpl-webinar', 'Webinar invite', (W, H, u, m) => {
  const [d, isTall] = [0.36 * u, H >= W];
  const look = isTall ? centreAligned : {};
  // On a wide page the three margins are the two outer ones and the gap before the portrait. With
  // W = 1600, m = 100 and d = 300 the words run from 100 to 1100 and the disc starts at 1200.
  const column = isTall ? W - 2 * m : W - 3 * m - d;
  const [left, top] = isTall ? [(W - d) / 2, m] : [W - m - d, (H - d) / 2];
  // Where the words begin: under the portrait on a tall page, at the top margin beside it on a
  // wide one.
  const start = isTall ? m + d + 0.06 * u : m;
  const title = T('Plan less, finish more', m, start + (isTall ? 0.05 : 0.06) * u, column, 0.08 * u, 800, '#1e1b4b', { ...look, lh: 1.05 });
  // Kept in a variable because its label takes over x. The radius is half the height, which makes
  // the ends round.
  const button = tile(isTall ? (W - 0.4 * u) / 2 : m, H - m - 0.11 * u, 0.4 * u, 0.09 * u, '#4f46e5', { radius: 0.045 * u });
  // The portrait is inset by 0.06 d on all sides (0.06 + 0.88 + 0.06 = 1), so a rim of the disc
  // stays visible around it.
  return [
    tile(0, 0, W, H, '#eef2ff'),
    discDraft(left, top, d, '#c7d2fe'),
    slot(left + 0.06 * d, top + 0.06 * d, 0.88 * d, 0.88 * d, { mask: 'ellipse', prompt: 'A friendly portrait of a speaker' }),
    T('FREE WEBINAR', m, start, column, 0.03 * u, 800, '#4f46e5', { ...look, ls: 0.2 }),
    title,
    T('Thursday, 4 pm · Name Surname', m, title.y + heightOf(title) + 0.04 * u, column, 0.032 * u, 500, '#4338ca', look),
    button,
    T('Save my seat', button.x, H - m - 0.083 * u, 0.4 * u, 0.03 * u, 700, '#ffffff', centreAligned),
  ];
});

export const pageTemplates: readonly LibraryPiece[] = [event, quote, sale, infographic, announcement, certificate, menu, webinar];
