/*
 * Builds decorative moving shapes: outlines, bursts, rings, dots and the like, some with a short
 * text. The builders compute positions and start times from an index or a diameter where a shape
 * repeats, and return elements in the piece's own lengths for `mi` to scale and group. Colours are
 * partly the scene's and partly fixed ones.
 */
import type { LibraryPiece } from '../../design/library/builders.ts';
import type { PieceColors } from './look.ts';
import { family } from './pieces.ts';
import { HL, HOT, I, IN, L, LINEAR, LOOP, MASK, NIGHT, OKD, ON, PAPER, POP, S, SUN } from './words.ts';

/**
 * Gives a scale of 1.26 at 1920 by 1080, unless an extent asks for less: 1110 in a scene 1080 wide
 * gives about 0.876.
 */
const { mi } = family(1.4);
const centred = { align: 'center' } as const;
/**
 * Takes the whole set of colours because the choice hangs on `dk`: a light ground gets a fixed
 * gold instead of `SUN`.
 */
const gold = ({ dk }: PieceColors) => (dk ? SUN : '#f0ad00');

export const movingShapePieces: readonly LibraryPiece[] = [
  mi('shape-draw', 'Drawn outlines', 'hd', 1000, (colors) => {
    // Shared by the three outlines, so only colour and start differ. The stroke width `sw` is
    // scaled along with the shape.
    const look = (stroke: string, at: number) => ({ stroke, sw: 22, ...IN('draw', at, 0.8) });
    return [
      S('ellipse', 0, 0, 260, 260, 'none', look(colors.acc, 0.05)),
      S('rect', 330, 0, 260, 260, 'none', { radius: 40, ...look(gold(colors), 0.2) }),
      S('triangle', 660, 0, 260, 260, 'none', look(HOT, 0.35)),
    ];
  }),
  mi('shape-orbit', 'Orbit', 'ho', 0, ({ acc, ink }) => [
    S('ellipse', 0, 0, 460, 460, 'none', { stroke: acc, sw: 14, dash: 'dashed', ...IN('zoom', 0.05, 0.6, 'snappy', LOOP('spin', 2.4)) }),
    S('ellipse', 110, 110, 240, 240, 'none', { stroke: HOT, sw: 14, dash: 'dotted', ...IN('zoom', 0.15, 0.6, 'snappy') }),
    S('ellipse', 180, 180, 100, 100, ink, POP(0.3)),
  ]),
  mi('shape-burst', 'Burst', 'hb', 0, () => [
    S('burst', 0, 0, 460, 460, SUN, POP(0.05, 0.5, LOOP('pulse', 0.7))),
    HL('NEW!', 120, NIGHT, 0, 166, 460, { ...centred, rot: -6, ...POP(0.2) }),
  ]),
  mi('shape-blob', 'Blob', 'hl', 0, ({ acc }) => [
    S('blob', 0, 0, 460, 460, LINEAR(135, acc, HOT), POP(0.05, 0.6, LOOP('wiggle', 1.4))),
    HL('Fresh look', 80, PAPER, 0, 186, 460, { ...centred, ls: -0.03, ...MASK(0.4) }),
  ]),
  mi('shape-stripes', 'Stripes', 'hs', 920, ({ acc }) => {
    // `size` here and `pad` below count as lengths in nested objects too, so both are in the
    // piece's own units. `as const` keeps 'pattern' and 'diagonal' as literal types.
    const stripes = { type: 'pattern', kind: 'diagonal', color: acc, bg: NIGHT, size: 60 } as const;
    const band = { bg: { color: NIGHT, pad: 18, radius: 0 } };
    return [
      S('rect', 0, 0, 900, 200, stripes, IN('wipe', 0.05, 0.6, 'snappy', LOOP('drift', 4))),
      HL('UNDER CONSTRUCTION', 60, PAPER, 60, 68, 780, { ...centred, ...band, ...MASK(0.5, 0.5) }),
    ];
  }),
  mi('shape-wave', 'Wave of dots', 'hw', 900, ({ acc }) =>
    Array.from({ length: 40 }, (_, i) => {
      // Ten dots to a row, in four rows: dot 23 is in row 2, column 3.
      const [row, column] = [Math.floor(i / 10), i % 10];
      // Dots on one diagonal share this sum, and with it their start and colour. Dot 23 has 5, so
      // it starts at 0.15 and is `HOT`, like those with 0 and 10. The last dot has 12 and starts
      // at 0.36.
      const diagonal = row + column;
      return S('ellipse', 84 * column, 84 * row, 40, 40, diagonal % 5 ? acc : HOT, POP(0.03 * diagonal, 0.4, LOOP('float', 0.6)));
    }),
  ),
  mi('shape-check', 'Confirmation', 'hc', 1110, ({ ink }) => [
    I('check', 0, 0, 260, PAPER, { ...ON('circle', OKD), ...IN('iris', 0.05, 0.5, 'snappy') }),
    HL('Payment sent', 110, ink, 310, 72, 800, MASK(0.4)),
  ]),
  mi('shape-squiggle', 'Squiggles', 'hq', 900, (colors) => [
    L(0, 40, 820, 22, colors.acc, { style: 'wave', ...IN('draw', 0.05, 0.9) }),
    L(60, 170, 700, 16, gold(colors), { style: 'zigzag', ...IN('draw', 0.3, 0.9) }),
  ]),
  mi('shape-sparkles', 'Sparkles', 'hk', 0, (colors) =>
    (
      [
        [0, 120, 150, gold(colors)],
        [200, 0, 90, colors.acc],
        [260, 210, 120, HOT],
        [430, 80, 70, gold(colors)],
      ] as const
    ).map(([x, y, side, color], i) => S('star4', x, y, side, side, color, POP(0.05 + 0.12 * i, 0.45, LOOP('pulse', 0.5 + 0.1 * i)))),
  ),
  mi('shape-rings', 'Rings', 'hr', 0, ({ acc }) => {
    // Subtracting half the diameter keeps every ring centred on 220, 220: one of 200 starts at
    // 120, one of 440 at 0.
    const ring = (d: number, op: number, at: number) =>
      S('ellipse', 220 - d / 2, 220 - d / 2, d, d, 'none', { stroke: acc, sw: 10, op, ...IN('zoom', at, 0.6, 'snappy') });
    // The start times run against the list: the smallest ring comes first and the faint, largest
    // one last, so the rings spread outwards from the dot.
    return [
      ring(440, 0.35, 0.3),
      ring(320, 0.65, 0.18),
      ring(200, 0.95, 0.06),
      S('ellipse', 180, 180, 80, 80, acc, POP(0.05, 0.4, LOOP('pulse', 0.6))),
    ];
  }),
];
