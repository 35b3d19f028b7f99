/*
 * Builds openings and endings: logos, a countdown, chapter and episode titles, end cards and two
 * openers that fill the scene. Entries made with mi have fixed coordinates, while the openers use
 * pi and work out their places from the scene's width and height. Their words get a size from
 * openerSize, at the end, and the buttons that ask for a click share subscribe. Grounds come
 * before words in a list, and words start after their ground.
 */
import type { LibraryPiece } from '../../design/library/builders.ts';
import { family } from './pieces.ts';
import { BAR, HL, HOT, I, IN, LINEAR, LOOP, MASK, NIGHT, ON, PAPER, POP, RED, S, setW, T, wordButton } from './words.ts';

const { mi, pi } = family(1.35);
const centred = { align: 'center' } as const;

/** A button that asks for a click. */
const subscribe = (size: number, x: number, y: number, w: number, at: number) =>
  wordButton('Subscribe', size, PAPER, RED, x, y, w, POP(at, 0.5, LOOP('pulse', 0.8)));

export const introPieces: readonly LibraryPiece[] = [
  mi('intro-logo', 'Logo', 'il', 1100, ({ ink, acc }) => [
    S('rect', 0, 0, 190, 190, acc, { radius: 52, ...IN('iris', 0.05, 0.6, 'snappy') }),
    I('layers', 45, 45, 100, PAPER, POP(0.35)),
    HL('Brightside', 150, ink, 230, 12, 820, IN('letters', 0.4, 0.9)),
  ]),
  mi('intro-countdown', 'Countdown', 'ic', 0, ({ ink, acc, edge }) => {
    // A single value of 100 fills the whole ring, so its motion runs once all the way round.
    const ring = { data: [{ label: '', value: 100 }], colors: [acc], track: edge, ...({ values: false, labels: false } as const) };
    // Ring and number take the same length of 3 and the same linear pace, so that they finish
    // together.
    const counted = { fx: 'count', at: 0, dur: 3, ease: 'linear' };
    // The text holds the last number, 1, and from gives the one where the count begins, so it runs
    // from 3 down to 1. To count from 5, change from.
    return [
      { type: 'chart', kind: 'ring', x: 0, y: 0, w: 440, h: 440, ...ring, anim: { in: counted } },
      HL('1', 230, ink, 0, 95, 440, { ...centred, lh: 1.1, anim: { in: { ...counted, from: 3 } } }),
    ];
  }),
  mi('intro-chapter', 'Chapter', 'ih', 1100, ({ dk, ink, acc }) => [
    HL('02', 440, dk ? 'rgba(255,255,255,0.22)' : 'rgba(13,16,23,0.16)', 560, -90, 620, { hollow: true, lh: 1, ...IN('fade', 0, 0.8) }),
    T('CHAPTER TWO', 34, 800, acc, 0, 0, 600, { ls: 0.2, ...MASK(0.1, 0.5) }),
    HL('A new\nstart', 140, ink, 0, 60, 800, MASK(0.25, 0.7)),
    S('rect', 0, 380, 120, 16, ink, IN('wipe', 0.7, 0.5, 'snappy')),
  ]),
  mi('intro-endcard', 'End card', 'ie', 1180, ({ ink, acc }) => {
    // Two cards and their gap are 1120 wide, which the headline and the button use to find the
    // middle.
    const [w, h, gap, y] = [540, 304, 40, 130];
    // The play sign is 100 wide, so taking 50 off the card's middle centres it: at 220, 232 for
    // the first card. It pops up 0.2 after its card starts.
    const video = (x: number, color: string, at: number) => [
      S('rect', x, y, w, h, LINEAR(135, color, NIGHT), { radius: 28, ...IN('rise', at, 0.6, 'snappy') }),
      I('play', x + w / 2 - 50, y + h / 2 - 50, 100, PAPER, { ...ON('circle', 'rgba(0,0,0,0.35)'), ...POP(at + 0.2) }),
    ];
    // The button is 380 wide and begins at 540 + 20 - 190 = 370, which puts its middle at 560,
    // that of the pair. It stands 60 below the cards, at y 494.
    return [
      HL('Watch next', 96, ink, 0, 0, 2 * w + gap, { ...centred, ...MASK(0.05) }),
      ...video(0, acc, 0.2),
      ...video(w + gap, HOT, 0.35),
      subscribe(48, w + gap / 2 - 190, y + h + 60, 380, 0.8),
    ];
  }),
  mi('intro-subscribe', 'Channel', 'is', 0, ({ ink, acc }) => [
    S('ellipse', 250, 0, 260, 260, 'none', { stroke: acc, sw: 14, ...IN('draw', 0.05, 0.8) }),
    S('ellipse', 280, 30, 200, 200, NIGHT, POP(0.15)),
    HL('B', 120, PAPER, 250, 65, 260, { ...centred, ...POP(0.3) }),
    HL('Brightside', 70, ink, 0, 290, 760, { ...centred, ...MASK(0.4) }),
    subscribe(46, 200, 410, 360, 0.7),
  ]),
  mi('intro-slate', 'Episode', 'ip', 1060, ({ acc }) => [
    S('rect', 0, 0, 1000, 280, acc, IN('slide-left', 0.05, 0.6, 'snappy')),
    S('rect', 0, 0, 20, 280, PAPER, IN('slide-left', 0.12, 0.6, 'snappy')),
    T('EPISODE 12', 34, 800, 'rgba(255,255,255,0.82)', 70, 60, 900, { ls: 0.25, ...MASK(0.35, 0.5) }),
    HL('Small steps', 120, PAPER, 70, 110, 900, MASK(0.45, 0.6)),
  ]),
  mi('intro-soon', 'Coming soon', 'io', 1300, ({ ink, acc }) => [
    HL('COMING SOON', 130, ink, 0, 0, 1300, { ...centred, ls: 0.06, ...IN('blur', 0.1, 1) }),
    wordButton('March 12', 56, PAPER, acc, 450, 190, 400, POP(0.9)),
  ]),
  pi('intro-stinger', 'Opener', 'ig', ({ w, h }, z, { dk, acc }) => {
    // The size is z(200), or less where the words would take more than 0.8 of the width. If they
    // measure 5 at size 1, a scene of 1000 allows 800 / 5 = 160. As openerSize is a const declared
    // further down, this callback must not run while the module is still loading.
    const size = openerSize('Season 2', w, z(200));
    return [
      S('rect', 0, 0, w, h, acc, { name: 'Opener', ...BAR(0, 1.1, dk ? PAPER : NIGHT) }),
      HL('Season 2', size, PAPER, 0, Math.round(h / 2 - 0.55 * size), w, { ...centred, ...IN('letters', 1, 0.9) }),
    ];
  }),
  pi('intro-iris', 'Round opener', 'ii', ({ w, h }, z, { acc }) => {
    // Half the diagonal is the distance from the middle to a corner, so the circle covers the
    // scene up to its corners: 1101 for 1920 × 1080. Half the longer side would leave the corners
    // bare.
    const [greeting, radius] = ['Hello there', Math.round(Math.hypot(w, h) / 2)];
    // The circle reaches past the edges on purpose, from -141, -561 on a scene of 1920 × 1080. The
    // greeting starts at 0.6, when much of the ground is there to carry the light letters.
    return [
      S('ellipse', w / 2 - radius, h / 2 - radius, 2 * radius, 2 * radius, acc, { name: 'Opener', ...IN('iris', 0, 1, 'snappy') }),
      HL(greeting, openerSize(greeting, w, z(180)), PAPER, 0, Math.round(h / 2 - z(100)), w, { ...centred, ...MASK(0.6, 0.7) }),
    ];
  }),
];

/** The size of the words, which take at most four fifths of the scene's width. */
const openerSize = (words: string, w: number, most: number) => Math.min(most, Math.round((0.8 * w) / setW(words, 1, 900)));
