/*
 * Builds the pieces that point at something: arrows, bubbles, steps, frames, a magnifier, a check
 * list. Most entries go through mi and use fixed coordinates, while the spotlight goes through pi,
 * whose callback also gets the scene's width and height and the function z, because it has to
 * cover the scene itself. Parts that must move as one share a motion, and parts that follow each
 * other take a start time worked out from their index.
 */
import type { LibraryPiece } from '../../design/library/builders.ts';
import { family } from './pieces.ts';
import { body, GREY, HL, I, IN, L, LOOP, MASK, NIGHT, OKD, ON, PAPER, POP, RED, S, SHADOW, setW, T, wordButton } from './words.ts';

const { mi, pi } = family(1.4);
/**
 * The const assertion keeps the type at the literal 'center'. As a plain string it would no longer
 * fit an align that allows just a few words.
 */
const centred = { align: 'center' } as const;

export const calloutPieces: readonly LibraryPiece[] = [
  mi('arrow-draw', 'Arrow', 'ca', 0, ({ acc }) => [
    wordButton('Start here', 44, PAPER, acc, 0, 0, 300, { rot: -4, ...POP(0.05) }),
    L(120, 150, 440, 14, acc, { cap2: 'arrow', style: 'curve', bend: 40, ...IN('draw', 0.25, 0.7) }),
  ]),
  mi('tooltip', 'Tooltip', 'tt', 0, ({ dk }) => {
    // The bubble takes the opposite of its scene: light with dark letters on a dark scene, dark
    // with light letters otherwise. The three colours are chosen together, since letters from one
    // set would vanish on the ground of the other.
    const [ground, letters, hint] = dk ? [PAPER, NIGHT, GREY] : [NIGHT, PAPER, '#c7d2e0'];
    const pop = POP(0.1, 0.45);
    return [
      S('speech', 0, 0, 460, 200, ground, pop),
      HL('Add a scene', 54, letters, 40, 36, 380, { ...centred, ...pop }),
      T('or press N', 36, 600, hint, 40, 100, 380, { ...centred, ...pop }),
    ];
  }),
  mi('step-badge', 'Steps', 'sb', 900, ({ ink, acc, edge }) => [
    L(70, 70, 640, 10, edge, IN('draw', 0, 1.2, 'linear')),
    ...['Record', 'Edit', 'Share'].flatMap((label, i) => {
      // The steps start at x 0, 320 and 640, at times 0.1, 0.5 and 0.9. The line above runs from
      // 70 to 710, the middles of the first and last circles, so another step or spacing changes
      // its length too.
      const [x, at] = [320 * i, 0.1 + 0.4 * i];
      // A label's box is 260 wide and begins 60 left of the circle, so both have their middle at x
      // + 70.
      return [
        S('ellipse', x, 0, 140, 140, acc, POP(at, 0.45)),
        HL(String(i + 1), 70, PAPER, x, 32, 140, { ...centred, ...POP(at, 0.45) }),
        T(label, 44, 800, ink, x - 60, 160, 260, { ...centred, ...IN('rise', at + 0.15, 0.4) }),
      ];
    }),
  ]),
  pi('call-spotlight', 'Spotlight', 'sl', ({ w, h }, z) => {
    // On a scene of 1920 × 1080 the window is 806 × 367, with its corner at 557, 357 and its far
    // edges at 1363 and 724.
    const [width, height] = [Math.round(0.42 * w), Math.round(0.34 * h)];
    const [left, top] = [Math.round((w - width) / 2), Math.round((h - height) / 2)];
    // Taken from the rounded values, not rounded anew, so that the strips and the frame agree to
    // the pixel.
    const [right, bottom] = [left + width, top + height];
    // Each reaches a pixel into the window, so that no light comes between it and the frame.
    const dim = (x0: number, y0: number, x1: number, y1: number) =>
      S('rect', x0, y0, x1 - x0, y1 - y0, 'rgba(10,14,22,0.66)', IN('fade', 0.2, 0.6));
    // Four strips leave the window open. The side strips begin and end where the upper and lower
    // ones stop, because two half-transparent strips that overlap would show a darker band. The
    // frame comes last and covers the seams around the window.
    return [
      dim(0, 0, w, top + 1),
      dim(0, bottom - 1, w, h),
      dim(0, top + 1, left + 1, bottom - 1),
      dim(right - 1, top + 1, w, bottom - 1),
      S('rect', left, top, width, height, 'none', { stroke: PAPER, sw: z(6), radius: z(16), ...IN('draw', 0.4, 0.7) }),
    ];
  }),
  mi('call-underline', 'Underline', 'cu', 1000, ({ ink }) => {
    const [words, size] = ['Read this part', 96];
    // The measured width serves both the text and the wave, so the wave stays as long as the words
    // when they change. The text box gets 20 more, which keeps the phrase from breaking into a
    // second line.
    const w = setW(words, size, 900);
    return [
      HL(words, size, ink, 0, 0, w + 20, MASK(0.05)),
      { type: 'line', x: 0, y: 1.2 * size, w, sw: 12, color: RED, style: 'wave', ...IN('draw', 0.4, 0.7) },
    ];
  }),
  mi('call-box', 'Frame', 'cx', 0, ({ acc }) => [
    S('rect', 0, 70, 640, 320, 'none', { stroke: acc, sw: 10, radius: 30, ...IN('draw', 0.1, 0.8) }),
    wordButton('New chart', 38, PAPER, acc, 0, 0, 250, POP(0.8, 0.45)),
  ]),
  mi('call-magnifier', 'Magnifier', 'cm', 0, (colors) => {
    const metal = body(colors);
    // The handle comes before the lens, so that the lens covers the end where they meet.
    return [
      S('rect', 290, 260, 170, 52, metal, { radius: 26, rot: 45, ...POP(0.15) }),
      S('ellipse', 0, 0, 340, 340, PAPER, { stroke: metal, sw: 18, ...SHADOW, ...POP(0.1) }),
      T('TOTAL', 32, 800, GREY, 0, 100, 340, { ...centred, ls: 0.1, ...POP(0.1) }),
      HL('$1,284', 72, NIGHT, 0, 140, 340, { ...centred, ...IN('count', 0.3, 0.8) }),
    ];
  }),
  mi('call-click', 'Click', 'ck', 0, ({ acc }) => {
    // Places a circle of any size around the point 150, 150: a diameter of 190 begins at 55, one
    // of 54 at 123.
    const round = (d: number, fill: string, more: object) => S('ellipse', 150 - d / 2, 150 - d / 2, d, d, fill, more);
    // The dot arrives at 0.1, the inner ring at 0.2 and the outer one at 0.35, so the click seems
    // to spread outwards.
    return [
      round(300, 'none', { stroke: acc, sw: 6, op: 0.45, ...IN('zoom', 0.35, 0.6) }),
      round(190, 'none', { stroke: acc, sw: 8, ...IN('zoom', 0.2, 0.5) }),
      round(54, acc, POP(0.1, 0.4, LOOP('pulse', 0.6))),
    ];
  }),
  mi('call-bracket', 'Bracket', 'cb', 0, ({ ink, acc }) => [
    S('brace', 0, 0, 100, 380, acc, MASK(0.05, 0.6)),
    HL('3 steps', 76, ink, 140, 150, 420, IN('slide-left', 0.4, 0.5, 'snappy')),
  ]),
  mi('call-check', 'Check list', 'cc', 830, ({ ink }) =>
    ['Pick a template', 'Add your words', 'Export the video'].flatMap((task, i) => {
      const [y, at] = [120 * i, 0.1 + 0.35 * i];
      // The words begin 0.1 after their tick, and at x 116, which is 30 past its 86.
      return [
        I('check', 0, y, 86, PAPER, { ...ON('circle', OKD), ...POP(at, 0.45) }),
        HL(task, 58, ink, 116, y + 10, 700, MASK(at + 0.1, 0.5)),
      ];
    }),
  ),
];
