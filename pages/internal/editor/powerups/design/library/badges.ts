/*
 * Makes badges, buttons, ribbons and seals, with sizes as shares of `s`, the shorter side of the
 * page. Simple ones come from `badgeItem`: one shape and one text that is placed against it, so
 * the shape has to come first. The others are local items, whose parts have coordinates of their
 * own, and `on` centres their words by measured height. Parts are listed from back to front.
 */
import {
  anchoredItem,
  centreAligned,
  discDraft,
  type ElementDraft,
  iconDraft,
  type LibraryPiece,
  localItem,
  on,
  rule,
  shapeDraft,
  T,
  tile,
} from './builders.ts';

/**
 * What sets one badge apart; `badgeItem` holds the defaults, white Inter at weight 700 among them.
 */
interface Look {
  readonly font?: string;
  /** A share of the page, as the badge itself. */
  readonly size: number;
  readonly weight?: number;
  /**
   * Needed where white would not show, as on the outlined button, which has no fill.
   */
  readonly color?: string;
  /** How much of the width the words may take. */
  readonly inner?: number;
  /** The middle of the words, as a share of the height. */
  readonly middle?: number;
  /** The radius of the corners, as a share of the height. */
  readonly radius?: number;
  /**
   * The colour of the border; without it there is none.
   */
  readonly stroke?: string;
  readonly upper?: true;
  /**
   * Space between letters, as a share of the font size.
   */
  readonly ls?: number;
}

/**
 * The words get no `_dx`, which centres them across the shape, while `_cy` sets their height on
 * it.
 */
const badgeItem = (
  key: string,
  label: string,
  kind: string,
  [w, h]: readonly [w: number, h: number],
  fill: string,
  text: string,
  { font = 'Inter', size, weight = 700, color = '#ffffff', inner = 0.8, middle = 0.5, radius, stroke, upper, ls }: Look,
): LibraryPiece =>
  anchoredItem(key, label, (s) => {
    // With `s` = 1000 a `wide` badge is 260 by 80.
    const [width, height] = [Math.round(s * w), Math.round(s * h)];
    // At least 2, so a small page keeps a visible border: `s` = 400 gives 1.6, which becomes 2,
    // and 1000 gives 4.
    const border = stroke && { stroke, sw: Math.max(2, Math.round(0.004 * s)) };
    // `middle` moves words off the centre where the shape is uneven: a ribbon 100 high with 0.35
    // has them at 35.
    const words = { ...centreAligned, font, lh: 1.05, _cy: height * middle, ...(upper && { upper }), ...(ls && { ls }) };
    return [
      shapeDraft(kind, 0, 0, width, height, fill, { ...(radius && { radius: Math.round(height * radius) }), ...border }),
      T(text, 0, 0, Math.round(width * inner), Math.round(s * size), weight, color, words),
    ];
  });

const wide = [0.26, 0.08] as const;
const square = [0.2, 0.2] as const;

/**
 * The first argument is the key under which used pieces are found again and tiles are kept, so it
 * has to stay unique and stable.
 */
export const badgePieces: readonly LibraryPiece[] = [
  badgeItem('button-solid', 'Button', 'rect', wide, '#1668c7', 'Get started', { size: 0.026, radius: 0.2 }),
  badgeItem('button-round', 'Round button', 'rect', wide, '#111827', 'Learn more', { size: 0.026, radius: 0.5 }),
  badgeItem('button-outline', 'Outlined button', 'rect', wide, 'none', 'See all', {
    size: 0.026,
    radius: 0.2,
    stroke: '#1668c7',
    color: '#1668c7',
  }),
  badgeItem('badge-new', 'New', 'rect', [0.12, 0.05], '#15803d', 'New', { size: 0.022, radius: 0.5, upper: true, ls: 0.08 }),
  badgeItem('badge-sale', 'Sale', 'burst', square, '#be123c', 'Sale', { size: 0.05, font: 'Anton', weight: 400, upper: true }),
  badgeItem('badge-percent', 'Percentage', 'ellipse', square, '#facc15', '30%\nOFF', { size: 0.045, weight: 800, color: '#111111' }),
  badgeItem('badge-seal', 'Seal', 'seal', square, '#0f766e', 'Made\nby hand', { size: 0.028, weight: 800 }),
  badgeItem('badge-ribbon', 'Ribbon', 'ribbon', [0.42, 0.1], '#b91c1c', 'Grand opening', { size: 0.028, inner: 0.7, middle: 0.35 }),
  badgeItem('badge-flag', 'Flag', 'flag', [0.26, 0.07], '#c2410c', 'Limited', { size: 0.026, inner: 0.7 }),
  badgeItem('badge-tag', 'Price tag', 'tag', [0.24, 0.11], '#fde68a', '$25', { size: 0.045, weight: 800, color: '#111111', inner: 0.6 }),
  badgeItem('badge-star', 'Star', 'star8', square, '#7c3aed', 'Top\npick', { size: 0.03, weight: 800 }),
  badgeItem('badge-ticket', 'Ticket', 'ticket', [0.34, 0.12], '#1e1b4b', 'Admit one', {
    size: 0.034,
    font: 'Bangers',
    weight: 400,
    ls: 0.06,
  }),
];

/**
 * The middle of the words is at 0.62 of `w` across and 0.38 down. These add up to 1, which puts it
 * on the diagonal between the top right and bottom left corners, and the turn by 45 degrees sets
 * the words across that.
 */
const ribbon = localItem('ribbon-corner', 'Corner ribbon', (s) => {
  const w = 0.3 * s;
  const [band, around] = [shapeDraft('cornerribbon', 0, 0, w, w, '#f59e0b'), { y: 0, h: 0.76 * w }];
  return [band, on(T('SALE', 0.37 * w, 0, 0.5 * w, 0.03 * s, 800, '#111111', { ...centreAligned, ls: 0.1, lh: 1, rot: 45 }), around)];
});

/**
 * The tails mirror each other: their middles are at 0.37 and 0.63 of `d`, turned by 18 and -18
 * degrees. They end at 1.12 of `d` before turning, so they stick out below the seal.
 */
const rosette = localItem('seal-rosette', 'Rosette', (s) => {
  const d = 0.24 * s;
  const tail = (x: number, rot: number) => shapeDraft('bookmark', x * d, 0.62 * d, 0.3 * d, 0.5 * d, '#b91c1c', { rot });
  const seal = shapeDraft('seal', 0, 0, d, d, '#f59e0b');
  const words = T('BEST\nOF 2026', 0.14 * d, 0, 0.72 * d, 0.026 * s, 800, '#7c2d12', { ...centreAligned, lh: 1.05 });
  const inner = discDraft(0.14 * d, 0.14 * d, 0.72 * d, '#fbbf24', { stroke: '#ffffff', sw: Math.max(2, 0.02 * d) });
  // The tails come first so that the seal covers their upper ends; the words come last, above the
  // inner disc.
  return [tail(0.22, 18), tail(0.48, -18), seal, inner, on(words, seal)];
});

/**
 * Seal and ring have no fill, so the page shows through. The ring leaves 0.12 of `d` on both sides
 * of its 0.76.
 */
const stamp = localItem('seal-stamp', 'Stamp', (s) => {
  const [d, stroke] = [0.22 * s, '#0f766e'];
  const seal = shapeDraft('seal', 0, 0, d, d, 'none', { stroke, sw: Math.max(2, 0.025 * d) });
  const ring = discDraft(0.12 * d, 0.12 * d, 0.76 * d, 'none', { stroke, sw: Math.max(1.5, 0.012 * d), dash: 'dashed' });
  const words = T('100%\nORGANIC', 0.12 * d, 0, 0.76 * d, 0.026 * s, 800, stroke, { ...centreAligned, lh: 1.05, ls: 0.04 });
  return [seal, ring, on(words, seal)];
});

/**
 * The heart ends at 0.58 of `d`, just above the words at 0.62.
 */
const sticker = localItem('sticker', 'Sticker', (s) => {
  const d = 0.2 * s;
  const shadow = { x: 0, y: 0.04 * d, blur: 0.12 * d, color: '#000000', op: 0.25 };
  return [
    discDraft(0, 0, d, '#fde047', { stroke: '#ffffff', sw: Math.max(3, 0.06 * d), shadow }),
    iconDraft('heart', 0.29 * d, 0.16 * d, 0.42 * d, '#e11d48'),
    T('LOVE IT', 0, 0.62 * d, d, 0.022 * s, 800, '#111111', { ...centreAligned, lh: 1 }),
  ];
});

/**
 * Stars are 0.06 of `s` wide at steps of 0.07, which leaves gaps of 0.01. Four of five are filled,
 * to go with the 4.2 in the words.
 */
const rating = localItem('rating', 'Star rating', (s) => {
  const [side, pitch] = [0.06 * s, 0.07 * s];
  return [
    ...Array.from({ length: 5 }, (_, index) => shapeDraft('star', index * pitch, 0, side, side, index < 4 ? '#f59e0b' : '#e5e7eb')),
    T('4.2 from 318 reviews', 0, side + 0.016 * s, 5 * pitch, 0.022 * s, 600, '#4b5563'),
  ];
});

const coupon = localItem('coupon', 'Coupon', (s) => {
  const w = 0.5 * s;
  const h = w / 3;
  const ticket = shapeDraft('ticket', 0, 0, w, h, '#fff7ed', { stroke: '#ea580c', sw: Math.max(2, 0.003 * s) });
  // The line is laid flat and turned about its middle, so it starts half its length, 0.4 of `h`,
  // left of where it should stand: at 0.62 of `w`, between offer and code.
  const divider: ElementDraft = rule(0.62 * w - 0.4 * h, h / 2, 0.8 * h, Math.max(1.5, 0.003 * s), '#ea580c', { rot: 90, dash: 'dashed' });
  return [
    ticket,
    divider,
    on(T('20% OFF', 0.08 * w, 0, 0.5 * w, 0.05 * s, 800, '#ea580c', { lh: 1 }), ticket, 0.8),
    T('On your first order', 0.08 * w, 0.62 * h, 0.5 * w, 0.02 * s, 500, '#9a3412'),
    on(T('CODE\nHELLO20', 0.66 * w, 0, 0.3 * w, 0.022 * s, 800, '#9a3412', { ...centreAligned, lh: 1.2 }), ticket),
  ];
});

const callToAction = localItem('cta-bar', 'Call to action', (s) => {
  const [w, h] = [0.6 * s, 0.1 * s];
  const bar = tile(0, 0, w, h, '#1c7ce2', { radius: h / 2 });
  // With `h` = 100 and `w` = 600 the disc starts at 515 and is 76 wide, which leaves 9 to the
  // right end. The arrow, 40 wide, is centred in it at 533. The words end at 505, before the disc.
  const [left, d, side] = [w - 0.85 * h, 0.76 * h, 0.4 * h];
  return [
    bar,
    on(T('Book your free hour', 0.45 * h, 0, w - 1.4 * h, 0.03 * s, 700, '#ffffff', { lh: 1 }), bar),
    discDraft(left, 0.12 * h, d, '#ffffff'),
    iconDraft('arrow-right', left + (d - side) / 2, (h - side) / 2, side, '#1c7ce2'),
  ];
});

export const sealPieces: readonly LibraryPiece[] = [ribbon, rosette, stamp, sticker, rating, coupon, callToAction];
