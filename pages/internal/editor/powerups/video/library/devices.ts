/*
 * Builds phones, a laptop, a browser window, a tablet and a watch, with something on their
 * screens. The case comes from phone or deviceCase, or is drawn from plain shapes, and goes first
 * in the list so that the screen's content lies over it. The parts of a case share one motion, or
 * at least one start, and the content follows later, so a device arrives whole before its screen
 * fills.
 */
import type { LibraryPiece } from '../../design/library/builders.ts';
import { family } from './pieces.ts';
import { deviceCase, GREY, HL, IN, LINEAR, MASK, NIGHT, OK, PAPER, POP, phone, S, SHADOW, T, wordButton } from './words.ts';

const { mi } = family(1);
const centred = { align: 'center' } as const;

/** Devices that move, each with something on its screen. */
export const devicePieces: readonly LibraryPiece[] = [
  mi('dev-phone', 'Phone', 'dp', 0, (colors) => [
    ...phone(colors, 0, 440, 900, 0.1),
    HL('Your year\nin review', 64, PAPER, 50, 570, 340, { lh: 1.05, ...MASK(0.5) }),
    S('rect', 50, 750, 340, 70, PAPER, { radius: 35, ...POP(0.7, 0.45) }),
  ]),
  mi('dev-laptop', 'Laptop', 'dl', 1200, (colors) => {
    // The whole colors object stays at hand as well, because deviceCase takes it undivided.
    const { acc, dk, edge, soft } = colors;
    // Fixes the effect, length and easing, so that parts differ in their start alone. The lid and
    // the base both start at 0.1 and therefore rise as one body.
    const rise = (at: number) => IN('rise', at, 0.7, 'snappy');
    // The content keeps 56 from the lid's edges: 286 + 658 ends at 944 of 1000, and 56 + 508 at
    // 564 of 620. The base begins at 620, where the lid ends, and sticks out by 90 on both sides.
    return [
      ...deviceCase(colors, [0, 0, 1000, 620], 30, 26, rise(0.1), { fill: dk ? '#1b2130' : '#f3f1ec', radius: 8 }),
      S('rect', 56, 56, 200, 508, soft, { radius: 14, ...rise(0.25) }),
      S('rect', 286, 56, 658, 220, acc, { radius: 18, ...rise(0.3) }),
      S('rect', 286, 306, 360, 30, edge, { radius: 15, ...rise(0.35) }),
      S('trapezoid', -90, 620, 1180, 50, '#a7a194', { flipY: true, ...rise(0.1) }),
    ];
  }),
  mi('dev-browser', 'Browser window', 'db', 1120, ({ acc }) => {
    const rise = IN('rise', 0.05, 0.6, 'snappy');
    // The three dots begin at x 32, 66 and 100. Dots and address field both have their middle at y
    // 37, half of the bar's 74. The headline waits until 0.4, after the window has begun to rise.
    return [
      S('rect', 0, 0, 1100, 680, PAPER, { radius: 22, ...SHADOW, ...rise }),
      S('rect', 0, 0, 1100, 74, '#ece9e2', { radius: 22, ...rise }),
      ...['#ff5f57', '#febc2e', '#28c840'].map((color, i) => S('ellipse', 32 + 34 * i, 26, 22, 22, color, rise)),
      S('rect', 170, 17, 760, 40, PAPER, { radius: 20, ...rise }),
      T('yourcompany.com', 24, 600, GREY, 170, 24, 760, { ...centred, ...rise }),
      HL('Make it move.', 110, NIGHT, 70, 170, 960, MASK(0.4)),
      S('rect', 70, 320, 500, 26, '#ece9e2', { radius: 13, ...IN('wipe', 0.6, 0.5) }),
      wordButton('Get started', 40, PAPER, acc, 70, 410, 300, POP(0.8)),
    ];
  }),
  mi('dev-tablet', 'Tablet', 'dt', 0, (colors) => [
    ...deviceCase(colors, [0, 0, 680, 900], 54, 30, IN('rise', 0.1, 0.7, 'snappy'), { fill: LINEAR(150, OK, colors.acc), radius: 28 }),
    HL('Plan the\nweek', 90, PAPER, 80, 570, 520, { lh: 1.05, ...MASK(0.5) }),
  ]),
  mi('dev-twophones', 'Two phones', 'd2', 0, (colors) => [
    ...phone(colors, 0, 380, 780, 0.1, 'slide-left', colors.dk ? '#1b2130' : '#2a3142'),
    ...phone(colors, 420, 380, 780, 0.25, 'slide-right'),
    S('rect', 40, 80, 300, 180, colors.acc, { radius: 24, ...POP(0.6, 0.45) }),
    S('rect', 40, 290, 240, 28, colors.dk ? '#2a3142' : '#3a4256', { radius: 14, ...IN('wipe', 0.7, 0.4) }),
  ]),
  mi('dev-watch', 'Watch', 'dw', 0, ({ acc, dk }) => {
    const [pop, count] = [POP(0.1), IN('count', 0.3, 1.3)];
    // The strap is 180 wide from x 75, so its middle is at 165, that of the 330 wide case.
    const strap = (y: number) => S('rect', 75, y, 180, 140, '#3a4256', { radius: 30, ...pop });
    // Both straps come before the case, which hides 30 of each: the upper one runs from -110 to
    // 30, the lower from 360 to 500, and the case from 0 to 390. The ring has its middle at 165,
    // 195, the middle of the case. Its 72 and the text '7,240' are set apart from each other.
    return [
      ...[-110, 360].map(strap),
      S('rect', 0, 0, 330, 390, NIGHT, { radius: 96, stroke: dk ? '#5a6478' : '#3a4256', sw: 14, ...pop }),
      {
        type: 'chart',
        kind: 'ring',
        x: 45,
        y: 75,
        w: 240,
        h: 240,
        data: [{ label: 'Steps', value: 72 }],
        colors: [acc],
        track: '#2a3142',
        values: false,
        labels: false,
        ...count,
      },
      HL('7,240', 54, PAPER, 0, 185, 330, { ...centred, ...count }),
    ];
  }),
];
