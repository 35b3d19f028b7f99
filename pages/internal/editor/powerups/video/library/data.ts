/*
 * Builds charts and figures that count, grow or draw themselves in. The helper chart turns a
 * record of labels and values into a chart element, and share narrows it to a single value without
 * printed labels, for pieces that set the number as a text of their own. Such a text repeats the
 * chart's value by hand, so the two must be changed together. Colours come from the callback's
 * argument, so tracks, letters and accents follow the scene.
 */
import type { ElementDraft, FieldsOfElement, LibraryPiece } from '../../design/library/builders.ts';
import { family } from './pieces.ts';
import { HL, HOT, IN, L, MASK, NIGHT, OKD, PAPER, POP, S, SUN, T, wordButton } from './words.ts';

const { mi } = family(1.35);
const centred = { align: 'center' } as const;

/**
 * Entries become rows in the record's order: { Q1: 12, Q2: 19 } gives Q1 first, then Q2.
 * JavaScript moves keys that are whole numbers, such as '2024', to the front in rising order, and
 * a record can't hold a label twice. The fields in more are spread last, so they win over the size
 * of 30.
 */
const chart = (
  kind: string,
  w: number,
  h: number,
  values: Readonly<Record<string, number>>,
  more: FieldsOfElement<'chart'>,
): ElementDraft => ({
  type: 'chart',
  kind,
  w,
  h,
  size: 30,
  data: Object.entries(values).map(([label, value]) => ({ label, value })),
  ...more,
});

/** One share, whose number is a text that counts with it. */
const share = (kind: string, w: number, h: number, value: number, more: FieldsOfElement<'chart'>) =>
  chart(kind, w, h, { Done: value }, { x: 0, y: 0, values: false, labels: false, ...more });

export const movingDataPieces: readonly LibraryPiece[] = [
  mi('counter', 'Counter', 'nc', 1000, ({ ink, acc }) => [
    HL('12,500', 230, ink, 0, 0, 1000, { ...centred, lh: 1, ...IN('count', 0.1, 1.4) }),
    T('signups this week', 56, 800, acc, 0, 250, 1000, { ...centred, ...IN('rise', 0.9, 0.5) }),
  ]),
  mi('stat', 'Share', 'ns', 1000, ({ ink, acc, edge }) => {
    // Ring and number share this motion, so that they reach 98 at the same moment.
    const count = IN('count', 0.1, 1.3);
    return [
      share('ring', 380, 380, 98, { colors: [acc], track: edge, ...count }),
      HL('98%', 110, ink, 0, 132, 380, { ...centred, ...count }),
      HL('of customers\nstay with us', 72, ink, 430, 112, 560, { lh: 1.05, ...MASK(0.6, 0.6) }),
    ];
  }),
  mi('progress', 'Progress', 'np', 900, ({ ink, acc, edge }) => {
    const count = IN('count', 0.2, 1.2);
    // The number is aligned right in a box from 620 to 840, so it ends flush with the 840 wide
    // bar, however many digits it has.
    return [
      T('Uploading', 48, 800, ink, 0, 0, 500, MASK(0.05, 0.5)),
      HL('72%', 56, acc, 620, -4, 220, { align: 'right', ...count }),
      share('progress', 840, 64, 72, { y: 84, colors: [acc], color: ink, track: edge, ...count }),
    ];
  }),
  mi('data-bars', 'Columns', '', 860, ({ ink, acc }) => [
    chart('column', 800, 480, { Jan: 24, Feb: 38, Mar: 31, Apr: 52, May: 68 }, { colors: [acc], color: ink, ...IN('count', 0.2, 1.3) }),
  ]),
  mi('data-line', 'Growth', 'nl', 880, ({ sub, acc }) => [
    chart(
      'area',
      820,
      440,
      { Q1: 12, Q2: 19, Q3: 17, Q4: 28, Q5: 34, Q6: 46 },
      { x: 0, y: 60, colors: [acc], color: sub, ...IN('wipe', 0.2, 1.4, 'linear') },
    ),
    wordButton('+35%', 44, PAPER, OKD, 660, -40, 200, POP(1.5, 0.45)),
  ]),
  mi('data-donut', 'Donut', '', 0, ({ dk, ink, acc }) => {
    // The middle share turns light on a dark scene and dark on a light one, since one fixed colour
    // would be lost on one of them. The colours stand in the order of the data.
    const colors = [acc, dk ? PAPER : NIGHT, SUN];
    // The values add up to 100, as they are labelled with a percent sign.
    return [chart('donut', 780, 420, { Video: 50, Design: 30, Docs: 20 }, { colors, color: ink, unit: '%', ...IN('count', 0.2, 1.3) })];
  }),
  mi('data-before', 'Before and after', 'nb', 1000, ({ ink, sub, acc, edge }) => [
    T('PAGE LOAD TIME', 34, 800, sub, 0, 0, 600, { ls: 0.2, ...MASK(0.05, 0.5) }),
    ...(
      [
        ['Before', 600, edge, '4.2s', ink],
        ['After', 130, acc, '0.9s', acc],
      ] as const
    ).flatMap(([label, length, color, value, valueColor], i) => {
      // The rows lie at y 70 and 190 and start at 0.2 and 0.4.
      const [y, at] = [70 + 120 * i, 0.2 + 0.2 * i];
      // The value stands 20 past the end of its bar: at 820 after the bar of 600, at 350 after the
      // one of 130. The bar lengths are typed in, not worked out from the times, so new times need
      // new lengths.
      return [
        T(label, 40, 800, sub, 0, y + 18, 180, IN('fade', at, 0.3)),
        S('rect', 180, y, length, 86, color, { radius: 18, ...IN('wipe', at, 0.8, 'snappy') }),
        HL(value, 56, valueColor, 200 + length, y + 12, 200, IN('count', at, 0.8)),
      ];
    }),
    wordButton('-78%', 54, PAPER, OKD, 600, 190, 240, POP(1.1)),
  ]),
  mi('data-timeline', 'Milestones', 'nt', 1150, ({ ink, sub, acc }) => [
    L(0, 115, 1000, 10, ink, IN('draw', 0, 1.2, 'linear')),
    ...(
      [
        ['2021', 'Idea', 46, ink],
        ['2022', 'Beta', 46, ink],
        ['2023', 'Launch', 46, ink],
        ['2025', 'Today', 64, acc],
      ] as const
    ).flatMap(([year, label, d, color], i) => {
      // The middles lie at 60, 353.3, 646.7 and 940. The 3 is the number of gaps between four
      // milestones, so it changes with their number.
      const [middle, at] = [60 + (880 * i) / 3, 0.2 + 0.3 * i];
      // Subtracting half of d keeps the larger last dot on the same height as the others. The text
      // boxes are 260 wide around the same middle, which is less than the 293.3 between two dots,
      // so neighbours don't touch.
      return [
        S('ellipse', middle - d / 2, 115 - d / 2, d, d, color, POP(at, 0.4)),
        HL(year, 50, color, middle - 130, 10, 260, { ...centred, ...MASK(at, 0.45) }),
        T(label, 38, 700, sub, middle - 130, 160, 260, { ...centred, ...IN('rise', at + 0.1, 0.4) }),
      ];
    }),
  ]),
  mi('data-ranking', 'Ranking', '', 900, ({ dk, ink, acc }) => {
    const [rest, values] = [dk ? '#c7d2e0' : NIGHT, { Alpha: 82, Beta: 61, Gamma: 45, Delta: 37 }];
    // One colour for each entry, in the same order, so the accent belongs to Alpha. A new entry
    // needs a colour here as well.
    return [chart('bar', 800, 380, values, { colors: [acc, rest, rest, rest], color: ink, ...IN('count', 0.2, 1.2) })];
  }),
  mi('data-waffle', 'Squares', 'nw', 1000, ({ ink, acc, edge }) => {
    const count = IN('count', 0.1, 1.4);
    // The 70 of the squares and the 70 of the text are separate values that share one motion.
    return [
      share('waffle', 400, 400, 70, { colors: [acc], track: edge, ...count }),
      HL('70%', 170, acc, 450, 70, 500, { lh: 1, ...count }),
      T('of the way there', 56, 800, ink, 456, 250, 500, MASK(0.9, 0.5)),
    ];
  }),
  mi('data-pie', 'Pie', '', 0, ({ ink, acc }) => {
    const colors = [acc, HOT, SUN];
    // 58, 34 and 8 make 100, which the percent sign relies on.
    return [chart('pie', 780, 420, { Mobile: 58, Desktop: 34, Tablet: 8 }, { colors, color: ink, unit: '%', ...IN('count', 0.2, 1.3) })];
  }),
  mi('data-compare', 'Times faster', 'nx', 1040, ({ ink, sub, acc }) => [
    HL('2×', 330, acc, 0, 0, 460, { lh: 1, ...POP(0.1, 0.6) }),
    HL('faster', 130, ink, 470, 70, 560, MASK(0.4)),
    T('than before', 52, 700, sub, 476, 220, 560, IN('rise', 0.7, 0.5)),
  ]),
];
