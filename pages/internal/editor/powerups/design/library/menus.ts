/*
 * Makes the menu pieces, from a single dish to wine, offers and opening hours, as drafts whose
 * places and sizes are shares of s. Where a place depends on words above or beside it, those texts
 * are built first and measured with heightOf and lengthOf. Rows with a dotted leader come from
 * priced, which three of the pieces share. The dish and the heading give offsets from their first
 * element, which follow in placing.ts turns into places; the others give coordinates of their own.
 */
import {
  anchoredItem,
  centreAligned,
  discDraft,
  type ElementDraft,
  heightOf,
  type LibraryPiece,
  lengthOf,
  localItem,
  on,
  rule,
  shapeDraft,
  slot,
  T,
  tile,
  toRight,
} from './builders.ts';

const [INK, SOFT, RUST] = ['#1f2937', '#6b7280', '#9a3412'];
const [serif, sans] = [{ font: 'Cormorant Garamond' }, { font: 'Lato' }];

/**
 * What a caller of priced may set. A colour given here replaces those of the name, price, dots and
 * description alike, and a font replaces both the serif of the name and the sans of the
 * description.
 */
interface Look {
  readonly font?: string;
  readonly color?: string;
}

/** A dish and its price, joined by dots, and what is in it. */
function priced(
  [name, price, description]: readonly [name: string, price: string, description?: string],
  x: number,
  y: number,
  w: number,
  s: number,
  { font, color }: Look = {},
): ElementDraft[] {
  const face = { font: font ?? serif.font };
  const dish = T(name, x, y, 0.7 * w, 0.03 * s, 700, color ?? INK, face);
  const cost = T(price, x + 0.7 * w, y, 0.3 * w, 0.03 * s, 700, color ?? INK, { ...face, ...toRight });
  // The dots run between the words, not between their boxes, so the lengths of the words are
  // needed here.
  const [left, right, height] = [lengthOf(dish), lengthOf(cost), heightOf(dish)];
  // Takes off a gap of 0.012 * s at both ends of the dots. For s = 1000, w = 500 and words of 150
  // and 40 that leaves 500 - 150 - 40 - 24 = 286. The floor of 4 keeps the length positive when
  // long words leave no room.
  const length = Math.max(4, w - left - right - 0.024 * s);
  // At 0.72 of the text height the dots lie low beside the letters rather than through their
  // middle.
  const dots = rule(x + left + 0.012 * s, y + 0.72 * height, length, Math.max(1.5, 0.003 * s), color ?? '#cbd5e1', { dash: 'dotted' });
  // A missing or empty description gives three drafts instead of four, so callers can't count on a
  // fixed number per row.
  if (!description) return [dish, cost, dots];
  const words = T(description, x, y + height + 0.004 * s, 0.85 * w, 0.02 * s, 400, color ?? SOFT, { font: font ?? sans.font });
  return [dish, cost, dots, words];
}

/**
 * The name comes first in the list because the price and the description are placed against it.
 */
const dish = anchoredItem('menu-dish', 'Dish with price', (s) => {
  const w = Math.round(0.5 * s);
  const size = Math.round(0.034 * s);
  const name = T('Dish name', 0, 0, Math.round(0.75 * w), size, 700, '#1f2937', { ...serif, lh: 1.15 });
  // The offset and the width add up to w, so the right-aligned price ends where the description
  // box ends: for s = 1000 at 375 + 125 = 500.
  const price = T('$14', 0, 0, Math.round(0.25 * w), size, 700, '#1f2937', { ...serif, ...toRight, lh: 1.15, _dx: 0.75 * w });
  // The offset of 0 has to be given. Without it follow would centre this wider box on the name,
  // for s = 1000 at (375 - 500) / 2 = -62.5.
  const what = T('What is in it, in a few words', 0, 0, w, Math.round(0.022 * s), 400, '#6b7280', { ...sans, lh: 1.35, _dx: 0 });
  const height = heightOf(name);
  // _cy is the middle of an element, measured from the top of the name, so half of the
  // description's own height is added to the place where it should begin.
  return [name, { ...price, _cy: height / 2 }, { ...what, _cy: height + 0.006 * s + heightOf(what) / 2 }];
});

const heading = anchoredItem('menu-heading', 'Menu section', (s) => {
  const w = Math.round(0.5 * s);
  const name = T('STARTERS', 0, 0, w, Math.round(0.03 * s), 700, '#9a3412', { ...sans, lh: 1.2, ls: 0.16 });
  const line = { w, sw: Math.max(1, Math.round(0.002 * s)), color: '#d6c7a8' };
  return [name, { type: 'line', ...line, _dx: 0, _cy: heightOf(name) + 0.012 * s }];
});

const title = localItem('menu-title', 'Restaurant name', (s) => {
  const w = 0.7 * s;
  const name = T('The Old Mill', 0, 0, w, 0.08 * s, 600, INK, { ...serif, ...centreAligned, lh: 1.05 });
  const tagline = T('FRESH · LOCAL · SLOW', 0, heightOf(name) + 0.01 * s, w, 0.022 * s, 700, RUST, { ...sans, ...centreAligned, ls: 0.2 });
  // The diamond is centred by hand: for s = 1000 it begins at (700 - 20) / 2 = 340. Its height
  // follows from the tagline, which in turn follows from the name.
  const side = 0.02 * s;
  return [name, tagline, shapeDraft('diamond', (w - side) / 2, tagline.y + heightOf(tagline) + 0.014 * s, side, side, RUST)];
});

/**
 * The rows are a fixed 0.075 * s apart whatever their heights, so a description that wraps to more
 * lines needs a larger step.
 */
const priceList = localItem('menu-pricelist', 'Price list', (s) =>
  (
    [
      ['Tomato soup', '$7', 'With basil and warm bread'],
      ['Baked trout', '$18', 'Potatoes, lemon and dill'],
      ['Plum cake', '$6', 'Still warm, with cream'],
    ] as const
  ).flatMap((row, index) => priced(row, 0, index * 0.075 * s, 0.5 * s, s)),
);

const dishPhoto = localItem('menu-dish-photo', 'Dish with photo', (s) => {
  // The words start at 1.2 * d, which leaves a fifth of the photo's width as the gap.
  const d = 0.14 * s;
  const prompt = 'An overhead photo of a pasta dish on a plain plate';
  return [
    slot(0, 0, d, d, { mask: 'ellipse', prompt }),
    ...priced(['Fresh pasta', '$15', 'Tomatoes, basil and olive oil'], 1.2 * d, 0.18 * d, 0.38 * s, s),
  ];
});

const drinks = localItem('menu-drinks', 'Drinks by size', (s) => {
  const w = 0.5 * s;
  const c = 0.15 * w;
  // Counts the columns back from the right edge: for s = 1000 they begin at 275, 350 and 425, and
  // the last ends at w = 500. The names are 0.55 * w = 275 wide and stop where the first column
  // starts.
  const column = (index: number) => w - (3 - index) * c;
  return [
    ...['S', 'M', 'L'].map((size, index) => T(size, column(index), 0, c, 0.02 * s, 700, RUST, { ...sans, ...toRight })),
    ...[
      ['Espresso', '2.5', '3.0', '—'],
      ['Flat white', '3.5', '4.0', '4.5'],
      ['Iced tea', '3.0', '3.5', '4.0'],
      ['Lemonade', '—', '3.5', '4.0'],
    ].flatMap(([name = '', ...prices], row) => {
      const y = (0.04 + row * 0.045) * s;
      return [
        T(name, 0, y, 0.55 * w, 0.026 * s, 600, INK, sans),
        ...prices.map((price, index) => T(price, column(index), y, c, 0.026 * s, 400, INK, { ...sans, ...toRight })),
      ];
    }),
  ];
});

const special = localItem('menu-special', 'Special of the day', (s) => {
  const [w, p] = [0.5 * s, 0.03 * s];
  // Laid out at the full card width first, just to learn how long and high the words are.
  const loose = T("TODAY'S SPECIAL", 0.012 * s, 0, w, 0.018 * s, 800, '#ffffff', { ...sans, ls: 0.1 });
  const [length, high] = [lengthOf(loose), heightOf(loose)];
  // Puts the middle of the words on the top edge of the card at y = 0. The flag, from -0.9 to 0.9
  // of the same height, has its middle there too. The 2 extra units of width keep the words from
  // wrapping.
  const tag = { ...loose, y: -high / 2, w: length + 2 };
  // Begins below the full height of the tag, while the flag reaches down only 0.9 of it, so the
  // two stay apart.
  const name = T('Pumpkin risotto', p, high + 0.02 * s, w - 2 * p, 0.032 * s, 700, INK, { ...serif, lh: 1.1 });
  const what = T('With sage, roasted seeds and a glass of cider', p, name.y + heightOf(name) + 0.006 * s, 0.62 * w, 0.019 * s, 400, SOFT, {
    ...sans,
    lh: 1.35,
  });
  // The card is drawn first but sized last: its foot lies p below the description, so longer words
  // make it higher.
  const h = what.y + heightOf(what) + p;
  return [
    tile(0, 0, w, h, '#fff7ed', { radius: 0.012 * s, stroke: RUST, sw: Math.max(2, 0.003 * s), dash: 'dashed' }),
    shapeDraft('flag', 0, -0.9 * high, length + 0.06 * s, 1.8 * high, RUST),
    tag,
    name,
    what,
    T('$16', 0.66 * w, h - p - 0.05 * s, 0.3 * w, 0.045 * s, 800, RUST, { ...serif, ...toRight, lh: 1.1 }),
  ];
});

const combo = localItem('menu-combo', 'Combo deal', (s) => {
  const [w, p] = [0.56 * s, 0.03 * s];
  const parts = T('BURGER + FRIES + DRINK', p, p, 0.72 * w, 0.02 * s, 800, '#fbbf24', { ...sans, ls: 0.06 });
  const name = T('The lunch break', p, parts.y + heightOf(parts) + 0.01 * s, 0.72 * w, 0.036 * s, 800, '#ffffff', { ...sans, lh: 1.1 });
  // For s = 1000 the burst begins at 430 and is 150 wide, so it sticks out 20 beyond the card,
  // which ends at 560. The price uses the same left and side and is thereby centred on it.
  const [left, side] = [w - 0.13 * s, 0.15 * s];
  return [
    tile(0, 0, w, name.y + heightOf(name) + p, '#111827', { radius: 0.02 * s }),
    parts,
    name,
    shapeDraft('burst', left, -0.035 * s, side, side, '#ef4444'),
    T('$12', left, 0.015 * s, side, 0.04 * s, 400, '#ffffff', { ...centreAligned, font: 'Anton' }),
  ];
});

const dietary = localItem('menu-dietary', 'Dietary key', (s) => {
  const d = 0.04 * s;
  return (
    [
      ['V', 'Vegetarian', '#16a34a'],
      ['VG', 'Vegan', '#15803d'],
      ['GF', 'Gluten free', '#b45309'],
      ['N', 'Contains nuts', '#9a3412'],
    ] as const
  ).flatMap(([letters, meaning, color], index) => {
    // Fills two columns row by row: for s = 1000 the fourth entry, index 3, lies at x = 240 and y
    // = 60.
    const [x, y] = [(index % 2) * 0.24 * s, Math.floor(index / 2) * 1.5 * d];
    const ring = discDraft(x, y, d, 'none', { stroke: color, sw: Math.max(1.5, 0.06 * d) });
    return [
      ring,
      on(T(letters, x, 0, d, 0.014 * s, 800, color, { ...sans, ...centreAligned, lh: 1 }), ring),
      T(meaning, x + 1.3 * d, y + 0.18 * d, 0.17 * s, 0.02 * s, 500, INK, sans),
    ];
  });
});

const chalkboard = localItem('menu-chalkboard', 'Chalkboard', (s) => {
  const [w, h] = [0.42 * s, 0.32 * s];
  // Handed to priced as its look, so the rows are written in chalk instead of ink.
  const chalk = { font: 'Caveat', color: '#fefce8' };
  return [
    tile(0, 0, w, h, '#1f2a24', { radius: 0.012 * s, stroke: '#8b5e34', sw: Math.max(4, 0.012 * s) }),
    T('Fresh today', 0, 0.025 * s, w, 0.05 * s, 700, chalk.color, { ...centreAligned, font: chalk.font }),
    ...(
      [
        ['Carrot soup', '$6'],
        ['Mushroom pie', '$9'],
        ['Apple tart', '$5'],
      ] as const
    ).flatMap((row, index) => priced(row, 0.035 * s, (0.1 + index * 0.06) * s, w - 0.07 * s, s, chalk)),
  ];
});

/**
 * Both price columns are c wide and end at w: for s = 1000 they begin at 340 and 420, clear of the
 * names, which stop at 300.
 */
const wine = localItem('menu-wine', 'Wine list', (s) => {
  const w = 0.5 * s;
  const c = 0.16 * w;
  const head = (text: string, x: number) => T(text, x, 0, c, 0.017 * s, 700, RUST, { ...sans, ...toRight });
  const price = (text: string, x: number, y: number) => T(text, x, y, c, 0.026 * s, 600, INK, { ...serif, ...toRight });
  return [
    head('GLASS', w - 2 * c),
    head('BOTTLE', w - c),
    ...[
      ['House white', 'Dry, from the hills', '$6', '$24'],
      ['House red', 'Full, from the valley', '$7', '$28'],
      ['Sparkling rosé', 'Light, from the coast', '$8', '$32'],
    ].flatMap(([name = '', region = '', glass = '', bottle = ''], row) => {
      // The first 0.035 * s is left for the column heads. A row takes 0.07 * s, in which the
      // region starts 0.034 * s below the name.
      const y = (0.035 + row * 0.07) * s;
      return [
        T(name, 0, y, 0.6 * w, 0.028 * s, 700, INK, serif),
        T(region, 0, y + 0.034 * s, 0.6 * w, 0.018 * s, 400, SOFT, sans),
        price(glass, w - 2 * c, y),
        price(bottle, w - c, y),
      ];
    }),
  ];
});

const hours = localItem('menu-hours', 'Opening hours', (s) => {
  const w = 0.36 * s;
  return [
    T('OPENING HOURS', 0, 0, w, 0.02 * s, 800, RUST, { ...sans, ls: 0.16 }),
    ...[
      ['Tue – Thu', '12 – 10 pm'],
      ['Fri – Sat', '12 – 11 pm'],
      ['Sunday', '10 am – 4 pm'],
    ].flatMap(([days = '', time = ''], row) => {
      const y = (0.04 + row * 0.038) * s;
      return [
        T(days, 0, y, 0.5 * w, 0.024 * s, 600, INK, sans),
        T(time, 0.5 * w, y, 0.5 * w, 0.024 * s, 400, INK, { ...sans, ...toRight }),
      ];
    }),
  ];
});

export const menuPieces: readonly LibraryPiece[] = [
  dish,
  heading,
  title,
  priceList,
  dishPhoto,
  drinks,
  special,
  combo,
  dietary,
  chalkboard,
  wine,
  hours,
];
