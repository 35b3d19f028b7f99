/*
 * Builds the ready-made pieces for showing and selling a product, from cards with a place for a
 * picture to price tags, comparisons and a launch date. Each is a function of the scene's colours
 * that returns elements in the piece's own lengths; `mi` scales and groups them. Small local
 * functions make the repeated parts, taking a position and a start time, so that rows and callouts
 * appear one after another.
 */
import type { LibraryPiece } from '../../design/library/builders.ts';
import { slot } from '../../design/library/builders.ts';
import { family } from './pieces.ts';
import { GREY, HL, HOT, I, IN, L, LOOP, MASK, NIGHT, OK, ON, PAPER, POP, RED, S, SHADOW, SUN, T, wordButton } from './words.ts';

/**
 * At 1920 by 1080 the factor gives a scale of 1.35, so pieces with an extent of 0 have to stay
 * below 800 units to fit the shorter side.
 */
const { mi } = family(1.5);
const centred = { align: 'center' } as const;
const picture = { name: 'Product picture' };

/**
 * The card is limited by its height instead of its width: 780 in a scene 1080 high gives 0.9 *
 * 1080 / 780, about 1.246, which is less than 1.35, and so 972 pixels.
 */
export const productPieces: readonly LibraryPiece[] = [
  mi('prod-card', 'Product card', 'pc', [0, 780], ({ acc }) => [
    S('rect', 0, 0, 580, 760, PAPER, { radius: 44, ...SHADOW, ...IN('rise', 0.05, 0.6, 'snappy') }),
    slot(36, 36, 508, 380, { radius: 28, ...picture, ...IN('iris', 0.25, 0.7, 'snappy') }),
    HL('Steel bottle', 64, NIGHT, 44, 450, 508, MASK(0.45, 0.5)),
    T('Keeps cold for 24 hours', 34, 600, GREY, 44, 530, 508, MASK(0.55, 0.5)),
    HL('$39', 72, acc, 44, 612, 200, POP(0.75)),
    wordButton('Shop now', 36, PAPER, NIGHT, 324, 626, 220, POP(0.85)),
  ]),
  mi('prod-callouts', 'Features of a picture', 'pf', 1360, ({ acc }) => {
    // `x` and `y` are the point on the picture. The line runs 170 to one side of it, and the
    // label, 316 wide, follows after a gap of 14. That is why the left side subtracts 330 (316 +
    // 14): for x = 430 the label spans -70 to 246 and the line starts at 260.
    const callout = (x: number, y: number, isLeft: boolean, label: string, at: number) => [
      S('ellipse', x - 16, y - 16, 32, 32, acc, { stroke: PAPER, sw: 6, ...POP(at, 0.4) }),
      L(isLeft ? x - 170 : x, y, 170, 6, acc, IN('draw', at + 0.1, 0.4)),
      wordButton(label, 38, PAPER, NIGHT, isLeft ? x - 170 - 330 : x + 170 + 14, y - 34, 316, IN('rise', at + 0.3, 0.45, 'snappy')),
    ];
    // The points lie within the disc, whose centre is 600, 230. The labels reach from -70 to 1270,
    // so 1340 in all, which the extent of 1360 covers. Move a point outwards and the extent has to
    // grow too.
    return [
      slot(370, 0, 460, 460, { mask: 'ellipse', ...picture, ...IN('iris', 0.05, 0.7, 'snappy') }),
      ...callout(430, 110, true, 'All-day battery', 0.6),
      ...callout(770, 230, false, 'Waterproof', 0.9),
      ...callout(460, 380, true, 'Recycled shell', 1.2),
    ];
  }),
  mi('prod-price', 'Price tag', 'pt', 0, () => {
    // One angle for the tag and its texts, so that they stay parallel. Angles aren't among the
    // lengths that get scaled.
    const rot = -6;
    return [
      S('tag', 0, 0, 520, 240, HOT, { flipX: true, rot, ...POP(0.05, 0.55) }),
      HL('$29', 130, PAPER, 80, 30, 400, { rot, ...POP(0.2) }),
      T('was $49', 44, 800, 'rgba(255,255,255,0.85)', 90, 172, 400, { rot, deco: 'strike', ...IN('fade', 0.5, 0.4) }),
    ];
  }),
  mi('prod-offer', 'Discount', 'po', 0, () => [
    S('seal', 0, 0, 380, 380, SUN, POP(0.05, 0.55, LOOP('spin', 8))),
    HL('50%\nOFF', 110, NIGHT, 0, 78, 380, { ...centred, lh: 0.95, rot: -8, ...POP(0.25) }),
  ]),
  mi('prod-rating', 'Rating', 'pr', 900, ({ ink, sub }) => [
    ...[0, 1, 2, 3, 4].map((i) => S('star', 110 * i, 0, 96, 96, SUN, POP(0.05 + 0.1 * i, 0.4))),
    HL('4.9', 150, ink, 580, -30, 260, { lh: 1, ...IN('count', 0.2, 1) }),
    T('Rated 4.9 out of 5', 46, 700, sub, 0, 130, 700, MASK(0.8, 0.5)),
  ]),
  mi('prod-specs', 'Three facts', 'ps', 900, ({ acc, ink, sub }) => {
    // The label starts 0.3 after the icon, just as the next row's icon begins, since the rows are
    // 0.3 apart.
    const row = (icon: string, value: string, label: string, y: number, at: number) => [
      I(icon, 0, y, 110, PAPER, { ...ON('rounded', acc), ...POP(at, 0.45) }),
      HL(value, 70, ink, 140, y + 2, 340, { lh: 1.5, ...MASK(at + 0.1, 0.5) }),
      T(label, 40, 700, sub, 480, y + 26, 360, { lh: 1.45, ...IN('fade', at + 0.3, 0.4) }),
    ];
    return [
      ...row('battery', '24 h', 'battery', 0, 0.1),
      ...row('wifi', 'Wi-Fi 7', 'connection', 140, 0.4),
      ...row('shield-check', '2 years', 'warranty', 280, 0.7),
    ];
  }),
  mi('prod-new', 'New', 'pn', 0, () => [
    S('star8', 0, 0, 340, 340, HOT, POP(0.05, 0.5, LOOP('spin', 10))),
    HL('NEW', 100, PAPER, 0, 116, 340, { ...centred, ls: -0.04, rot: -10, ...POP(0.2) }),
  ]),
  mi('prod-compare', 'Us and them', 'pu', 970, ({ acc, ink, soft }) => {
    // Both marks have the same signature, so that a row can be handed either of them.
    const yes = (x: number, y: number, at: number) => I('check', x, y, 72, PAPER, { ...ON('circle', OK), ...POP(at, 0.4) });
    const no = (x: number, y: number, at: number) => I('x', x, y, 72, PAPER, { ...ON('circle', RED), ...POP(at, 0.4) });
    // The marks, 72 wide, are centred under the headings, 250 wide: 489 + 36 = 400 + 125 = 525,
    // and 809 + 36 = 720 + 125 = 845. Moving a heading means moving its marks.
    const row = (feature: string, theirs: typeof yes, y: number, at: number) => [
      T(feature, 42, 800, ink, 0, y + 10, 380, MASK(at, 0.45)),
      yes(489, y, at + 0.1),
      theirs(809, y, at + 0.2),
    ];
    // The second heading ends at 720 + 250 = 970, which is the extent. The last row passes `yes`
    // for the other side too, so not every row is a difference.
    return [
      wordButton('Us', 44, PAPER, acc, 400, 0, 250, POP(0.05)),
      wordButton('Them', 44, ink, soft, 720, 0, 250, POP(0.15)),
      ...row('Unlimited boards', no, 120, 0.4),
      ...row('Real-time video', no, 230, 0.65),
      ...row('Free plan', yes, 340, 0.9),
    ];
  }),
  mi('prod-cart', 'Add to cart', 'pk', 0, ({ dk }) => [
    S('rect', 0, 0, 520, 130, NIGHT, { radius: 65, ...(dk && { stroke: '#475467', sw: 2 }), ...POP(0.05, 0.5) }),
    I('shopping-cart', 50, 33, 64, PAPER, POP(0.15, 0.4)),
    HL('Add to cart', 54, PAPER, 140, 35, 350, MASK(0.2, 0.5)),
    S('ellipse', 470, -30, 80, 80, RED, POP(0.9, 0.45)),
    HL('1', 48, PAPER, 470, -16, 80, { ...centred, ...POP(0.9, 0.45) }),
  ]),
  mi('prod-launch', 'Launch date', 'pl', 1000, ({ acc, ink }) => [
    T('AVAILABLE', 36, 800, acc, 0, 0, 600, { ls: 0.3, ...MASK(0.05, 0.5) }),
    HL('June 12', 190, ink, 0, 54, 1000, { lh: 1, ...IN('letters', 0.2, 0.9) }),
    wordButton('Pre-order now', 44, PAPER, acc, 0, 270, 380, POP(1)),
  ]),
];
