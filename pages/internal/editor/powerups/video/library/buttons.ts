/*
 * Builds buttons, keys, badges and a search field that animate into a scene. An entry gives mi a
 * callback, which takes the colours where it needs them and returns elements in the piece's own
 * fixed coordinates. Later elements in a list lie over earlier ones, so a ground comes before its
 * icon and words, and the start times decide which part arrives first.
 */
import type { LibraryPiece } from '../../design/library/builders.ts';
import { family } from './pieces.ts';
import { GREY, HL, I, IN, key3, LOOP, MASK, NIGHT, OK, ON, PAPER, POP, S, SHADOW, T } from './words.ts';

const { mi } = family(1.5);

export const buttonPieces: readonly LibraryPiece[] = [
  mi('cta', 'Call to action', 'ct', 0, ({ acc }) => [
    S('rect', 0, 0, 520, 130, acc, { radius: 65, ...POP(0.2, 0.5, LOOP('pulse', 0.8)) }),
    HL('Try it free', 56, PAPER, 60, 35, 360, MASK(0.35, 0.5)),
    I('arrow-right', 410, 33, 64, PAPER, IN('slide-left', 0.5, 0.4, 'snappy')),
  ]),
  mi('btn-combo', 'Key combination', 'kc', 0, (colors) => {
    const plus = (x: number, at: number) => HL('+', 56, colors.sub, x, 22, 60, { align: 'center', ...IN('fade', at, 0.3) });
    // Keys and signs stand 10 apart: 0 to 130, 140 to 200, 210 to 430, 440 to 500, 510 to 640.
    // These places are written by hand, so a wider key means moving all that stands to its right.
    return [
      ...key3(colors, 0, 130, '⌘', 0.1),
      plus(140, 0.2),
      ...key3(colors, 210, 220, 'Shift', 0.25),
      plus(440, 0.35),
      ...key3(colors, 510, 130, 'P', 0.4),
    ];
  }),
  mi('btn-toggle', 'Switch', 'bt', 0, ({ edge }) => [
    S('rect', 0, 0, 260, 140, edge, { radius: 70, ...IN('fade', 0, 0.3) }),
    S('rect', 0, 0, 260, 140, OK, { radius: 70, ...IN('fade', 0.35, 0.3) }),
    S('ellipse', 134, 14, 112, 112, PAPER, { ...SHADOW, ...IN('slide-left', 0.3, 0.4, 'snappy') }),
  ]),
  mi('btn-stores', 'Download badges', 'bs', 840, () => {
    const badge = (x: number, icon: string, small: string, large: string, at: number) => {
      // One motion for all four parts, so that the icon and words never slide against their
      // ground.
      const rise = IN('rise', at, 0.5, 'snappy');
      return [
        S('rect', x, 0, 380, 120, NIGHT, { radius: 22, stroke: '#475467', sw: 2, ...rise }),
        I(icon, x + 30, 28, 64, PAPER, rise),
        T(small, 22, 500, '#c7d2e0', x + 112, 22, 250, rise),
        T(large, 40, 800, PAPER, x + 112, 50, 250, rise),
      ];
    };
    // The second badge starts at 410, which leaves 30 after the first one's 380, and comes in 0.15
    // later.
    return [...badge(0, 'download', 'Download the', 'Mobile app', 0.1), ...badge(410, 'smartphone', 'Open it on', 'Your phone', 0.25)];
  }),
  mi('btn-play', 'Play', 'bp', 0, ({ acc }) => [
    S('ellipse', 0, 0, 260, 260, 'none', { stroke: acc, sw: 10, op: 0.4, ...IN('zoom', 0.3, 0.6) }),
    I('play', 30, 30, 200, PAPER, { ...ON('circle', acc), ...POP(0.05, 0.5, LOOP('pulse', 0.8)) }),
  ]),
  mi('btn-search', 'Search', 'bq', 820, () => [
    S('rect', 0, 0, 800, 124, PAPER, { radius: 62, ...SHADOW, ...POP(0.05, 0.5) }),
    I('search', 44, 32, 60, GREY, IN('fade', 0.2, 0.4)),
    T('wireframe kit', 50, 700, NIGHT, 130, 32, 620, IN('type', 0.4, 1.2, 'linear')),
  ]),
];
