/*
 * Builds animated titles: lines that rise, marked or outlined words, quotes, stamps and discs.
 * Most lay out their lines by hand in a box 1000 wide, and `mi` then scales the whole to the
 * scene, so positions, sizes and widths are tied to each other and have to be changed together.
 * Staggered start times bring the parts in one by one. Where two elements must look like one, they
 * share their geometry or their motion.
 */
import type { LibraryPiece } from '../../design/library/builders.ts';
import { family } from './pieces.ts';
import { BAR, HL, IN, L, MASK, NIGHT, PAPER, POP, RED, S, SUN, setW, T } from './words.ts';

/**
 * At 1920 by 1080 the scale is 0.9 * 1.45 = 1.305, so a title 1000 wide takes 1305 pixels. At 1080
 * by 1920 that would overflow; there the extent of 1000 holds it to 0.972, and so to 972 pixels.
 */
const { mi } = family(1.45);
const centred = { align: 'center' } as const;

export const titlePieces: readonly LibraryPiece[] = [
  mi('title-rise', 'Rising lines', 'tr', 1000, ({ ink, acc }) => {
    // The text sits at 12, 12, as far in as its band's padding, so that the band begins at the
    // corner of the piece.
    const [label, band] = ['THIS IS WEEK 24', { color: acc, pad: 12, radius: 8 }];
    // The label's width is estimated from its letters, at 0.68 of the size each: 15 * 30 * 0.68 =
    // 306. A longer label widens by itself.
    return [
      T(label, 30, 800, PAPER, 12, 12, label.length * 30 * 0.68, { ls: 0.12, bg: band, ...MASK(0.05, 0.5) }),
      HL('Make room', 150, ink, 0, 80, 900, MASK(0.2, 0.7)),
      HL('for ==ideas==', 150, ink, 0, 235, 900, { accent: acc, ...MASK(0.35, 0.7) }),
    ];
  }),
  mi('title-wipe', 'Behind a colour bar', 'tw', 1000, ({ ink, acc }) => [
    HL('Big news', 130, ink, 0, 0, 1000, BAR(0.1, 1, ink)),
    HL('from our team', 130, acc, 0, 140, 1000, BAR(0.3, 1, acc)),
  ]),
  mi('title-marker', 'Marked word', 'tm', 1000, ({ ink, dk }) => {
    // Size and word are named once because the mark is derived from both.
    const [s, word] = [104, 'fun'];
    // The mark covers the lower part of the second line, which starts at 1.02 * 104, about 106: it
    // runs from 156 to about 204. The 24 extra units give it 12 on either side, which is why it
    // starts at -12.
    const mark = { y: 1.5 * s, w: 0.86 * setW(word, s, 900) + 24, h: 0.46 * s };
    // The mark precedes its word in the list, like other grounds here, but moves in later: at 0.6,
    // when the word has already begun at 0.25.
    return [
      HL('Work can be', s, ink, 0, 0, 1000, MASK(0.1)),
      S('rect', -12, mark.y, mark.w, mark.h, dk ? '#a37b00' : SUN, IN('wipe', 0.6, 0.5, 'snappy')),
      HL(word, s, ink, 0, 1.02 * s, 1000, MASK(0.25)),
    ];
  }),
  mi('title-bigsmall', 'Small and big', 'tb', 1000, ({ ink, sub, acc }) => [
    T('the', 44, 800, sub, 0, 0, 1000, { ...centred, ls: 0.4, ...IN('rise', 0.05, 0.5) }),
    HL('FUTURE', 230, ink, 0, 60, 1000, { ...centred, lh: 1, ...IN('track', 0.15, 1, 'snappy') }),
    T('starts right here', 60, 800, acc, 0, 310, 1000, { ...centred, ...IN('rise', 0.8, 0.6) }),
  ]),
  mi('title-mask', 'Two lines', 'tk', 1000, ({ ink, acc }) => [
    HL('Less noise,', 160, ink, 0, 0, 1000, { ...centred, ...MASK(0.1, 0.7) }),
    HL('more work', 160, acc, 0, 165, 1000, { ...centred, ...MASK(0.25, 0.7) }),
  ]),
  mi('title-split', 'From both sides', 'tp', 1000, ({ ink, acc }) => [
    HL('Before', 150, ink, 0, 0, 1000, { ...centred, ...IN('slide-left', 0.1, 0.6, 'snappy') }),
    S('rect', 380, 172, 240, 16, acc, { radius: 8, ...IN('wipe', 0.2, 0.5, 'snappy') }),
    HL('After', 150, acc, 0, 205, 1000, { ...centred, ...IN('slide-right', 0.25, 0.6, 'snappy') }),
  ]),
  mi('title-quote', 'Quote', 'tq', 1000, ({ ink, sub, acc }) => [
    T('“', 340, 900, acc, 0, -70, 220, { lh: 1, ...POP(0.05) }),
    HL('Start small,\nbut do start.', 88, ink, 30, 170, 940, { lh: 1.08, ...MASK(0.25, 0.7) }),
    L(30, 400, 70, 8, acc, IN('draw', 0.8, 0.4)),
    T('Name, Company', 40, 700, sub, 130, 376, 600, IN('rise', 0.9, 0.5)),
  ]),
  mi('title-outline', 'Outline that fills', 'to', 1000, ({ ink }) => {
    // Both copies get the same size and box, so that they coincide. The filled one has no `hollow`
    // key at all, since spreading undefined adds nothing.
    const words = (motion: ReturnType<typeof IN>, hollow?: true) =>
      HL('AIM HIGH', 170, ink, 0, 0, 1000, { ...centred, lh: 1, ...(hollow && { hollow }), ...motion });
    // The outline fades in first, and from 0.5 the filled copy wipes across it until 1.4.
    return [words(IN('fade', 0.05, 0.4), true), words(IN('wipe', 0.5, 0.9, 'snappy'))];
  }),
  mi('title-track', 'Letters that close up', 'tt', 1000, ({ ink, sub }) => [
    HL('FOCUS', 200, ink, 0, 0, 1000, { ...centred, lh: 1, ...IN('track', 0.1, 1.2, 'snappy') }),
    T('One thing at a time', 52, 700, sub, 0, 230, 1000, { ...centred, ...IN('rise', 0.9, 0.5) }),
  ]),
  mi('title-type', 'Typed', 'ty', 1000, ({ ink, acc }) => [
    T('Typing this for you…', 80, 800, ink, 0, 0, 1000, { ls: -0.02, ...IN('type', 0.2, 1.4, 'linear') }),
    L(0, 118, 260, 10, acc, IN('draw', 1.5, 0.5)),
  ]),
  mi('title-pop', 'Burst', 'tp', 0, () => [
    S('burst', 0, 0, 420, 420, SUN, { rot: -8, ...POP(0.05, 0.5) }),
    HL('Wow!', 100, NIGHT, 0, 146, 420, { ...centred, lh: 1.28, rot: -8, ...POP(0.2, 0.5) }),
  ]),
  mi('title-stamp', 'Stamp', 'ts', 0, () => {
    // Shared by frame and word, so that they tilt and land together like a single stamp.
    const [rot, zoom] = [-8, IN('zoom', 0.1, 0.3, 'snappy')];
    return [
      S('rect', 0, 0, 600, 180, 'none', { stroke: RED, sw: 12, radius: 20, rot, ...zoom }),
      HL('SOLVED', 100, RED, 0, 36, 600, { ...centred, ls: 0.04, rot, ...zoom }),
    ];
  }),
  mi('title-iris', 'Greeting on a disc', 'ti', 0, ({ acc }) => [
    S('ellipse', 0, 0, 520, 520, acc, IN('iris', 0.05, 0.7, 'snappy')),
    HL('Hello', 150, PAPER, 0, 180, 520, { ...centred, ...MASK(0.4) }),
  ]),
  mi('title-stack', 'Headline and line', 'tl', 1000, ({ ink, sub, acc }) => [
    HL('What is new', 110, ink, 0, 0, 1000, MASK(0.1, 0.7)),
    L(0, 150, 180, 12, acc, IN('draw', 0.6, 0.5)),
    T('Three things that save you time', 46, 600, sub, 0, 190, 1000, IN('rise', 0.8, 0.6)),
  ]),
];
