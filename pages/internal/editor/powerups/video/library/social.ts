/*
 * Builds pieces in the style of social apps: subscribe and follow buttons, comments, a poll, story
 * bars, notifications and reactions. Most describe themselves in their own lengths and leave
 * scaling to `mi`; the story bars span the scene and so compute pixels through `pi`. Parts that
 * belong together are given the same motion, and repeated parts get later starts from their index.
 * All names, numbers and texts are sample content.
 */
import type { LibraryPiece } from '../../design/library/builders.ts';
import { family } from './pieces.ts';
import {
  GREY,
  HL,
  HOT,
  I,
  IN,
  LINEAR,
  LOOP,
  MASK,
  NIGHT,
  OK,
  OKD,
  ON,
  PAPER,
  POP,
  RED,
  S,
  SHADOW,
  SUN,
  setW,
  T,
  VIO,
  wordButton,
} from './words.ts';

/**
 * Scale 1.08 at 1920 by 1080, so up to 1000 units fit the shorter side without an extent.
 */
const { mi, pi } = family(1.2);
const centred = { align: 'center' } as const;
/**
 * A fixed blue, equal to the accent on light grounds. The comments and reactions use it without
 * asking for the scene's colours, so it stays the same on dark ones.
 */
const blue = '#1c7ce2';

export const socialPieces: readonly LibraryPiece[] = [
  mi('soc-subscribe', 'Subscribe', 'ss', 0, ({ ink }) => [
    wordButton('Subscribe', 58, PAPER, RED, 0, 0, 420, POP(0.1)),
    I('bell', 500, -10, 120, ink, POP(0.4, 0.5, LOOP('wiggle', 0.6))),
  ]),
  mi('soc-like', 'Like', 'sk', 0, ({ ink }) => {
    // Eight short bars in a circle around the heart, whose centre is 200, 200 (90 + 220 / 2).
    const rays = Array.from({ length: 8 }, (_, i) => {
      const angle = (i * Math.PI) / 4;
      // The centre of a ray, 175 from the heart's. Ray 0 is at 375, 200 and ray 2 at 200, 375,
      // since y grows downwards. Fractions may stay, as the scaling rounds them.
      const [x, y] = [200 + 175 * Math.cos(angle), 200 + 175 * Math.sin(angle)];
      // Half the width and height are taken off to get from centre to corner. The bar stands
      // upright by itself, so 90 degrees are added to point it outwards: ray 0 lies flat.
      return S('rect', x - 8, y - 23, 16, 46, i % 2 ? SUN : RED, {
        radius: 8,
        rot: 45 * i + 90,
        ...IN('zoom', 0.3 + 0.02 * i, 0.35, 'snappy'),
      });
    });
    return [
      I('heart', 90, 90, 220, RED, IN('pop', 0.1, 0.6, 'bouncy')),
      ...rays,
      HL('12.4K', 76, ink, 0, 410, 400, { ...centred, ...IN('count', 0.5, 0.9) }),
    ];
  }),
  mi('soc-follow', 'Follow', 'sf', 0, ({ dk, sub, acc }) => [
    S('rect', 0, 0, 760, 180, dk ? '#1b2130' : PAPER, { radius: 44, ...SHADOW, ...IN('rise', 0.05, 0.5, 'snappy') }),
    S('ellipse', 30, 30, 120, 120, LINEAR(135, acc, HOT), POP(0.15, 0.4)),
    HL('Maya Lind', 48, dk ? PAPER : NIGHT, 176, 40, 330, MASK(0.2, 0.5)),
    T('@mayamakes', 34, 600, sub, 176, 100, 330, MASK(0.28, 0.5)),
    wordButton('Follow', 38, PAPER, acc, 540, 60, 180, POP(0.5)),
  ]),
  mi('soc-comment', 'Comments', 'sc', 0, () =>
    (
      [
        ['A', HOT, 'Love this!'],
        ['B', blue, 'So helpful, thank you'],
        ['C', OKD, 'More of these, please'],
      ] as const
    ).flatMap(([initial, color, comment], i) => {
      // The bubble's width follows from its text, so 40 and 700 have to match the size and weight
      // given to the comment below. The step of 122 leaves 22 between bubbles 100 high, and they
      // start at 0.1, 0.5 and 0.9.
      const [y, w, pop] = [122 * i, 140 + setW(comment, 40, 700), POP(0.1 + 0.4 * i, 0.45)];
      return [
        S('rect', 0, y, w, 100, PAPER, { radius: 50, ...SHADOW, ...pop }),
        S('ellipse', 14, y + 14, 72, 72, color, pop),
        HL(initial, 40, PAPER, 14, y + 28, 72, { ...centred, ...pop }),
        T(comment, 40, 700, NIGHT, 104, y + 26, w - 100, pop),
      ];
    }),
  ),
  mi('soc-poll', 'Poll', 'sp', 820, ({ dk, ink, soft, acc }) => {
    // The second answer's bar contrasts with the ground, and its letters with the bar.
    const [fill, letters] = dk ? [PAPER, NIGHT] : [NIGHT, PAPER];
    // `share` is a percentage from 0 to 100: 72 fills 547.2 of the 760 units. `nameColor` is
    // chosen against the bar and not the track, so the bar has to be long enough to lie behind the
    // name; 28 gives 212.8.
    const option = (i: number, name: string, share: number, color: string, nameColor: string) => {
      const [y, at] = [110 + 106 * i, 0.3 + 0.15 * i];
      // The track comes 0.1 before the bar, while the number counts for exactly as long as the bar
      // grows.
      return [
        S('rect', 0, y, 760, 86, soft, { radius: 22, ...IN('fade', at - 0.1, 0.3) }),
        S('rect', 0, y, (760 * share) / 100, 86, color, { radius: 22, ...IN('wipe', at, 0.8, 'snappy') }),
        T(name, 38, 800, nameColor, 26, y + 20, 300, IN('fade', at + 0.2, 0.3)),
        HL(`${share}%`, 42, ink, 560, y + 19, 176, { align: 'right', ...IN('count', at, 0.8) }),
      ];
    };
    return [
      HL('Tea or coffee?', 70, ink, 0, 0, 760, MASK(0.05)),
      ...option(0, 'Coffee', 72, acc, PAPER),
      ...option(1, 'Tea', 28, fill, letters),
    ];
  }),
  pi('soc-story', 'Story bars', 'st', ({ w }, z, { ink }) => {
    // Already pixels of the scene: 39, 15 and 11 at 1080 by 1920.
    const [margin, gap, height] = [z(36), z(14), z(10)];
    // Three bars, two gaps and two margins fill the width: (1080 - 78 - 30) / 3 = 324, so the last
    // bar ends at 1041, a margin short of the edge.
    const width = Math.round((w - 2 * margin - 2 * gap) / 3);
    const part = (i: number, op: number, motion = IN('fade', 0, 0.3)) =>
      S('rect', margin + i * (width + gap), z(40), width, height, ink, { radius: Math.round(height / 2), op, ...motion });
    // The middle bar is there twice, in the same place: first faint as a track, then in full,
    // filling over 4. The bar before it counts as seen and the one after it as still to come.
    return [part(0, 1), part(1, 0.3), part(1, 1, IN('wipe', 0.2, 4, 'linear')), part(2, 0.3)];
  }),
  mi('soc-swipe', 'Swipe up', 'sw', 0, ({ ink, acc }) => [
    ...[0, 1, 2].map((i) =>
      S('chevron', 180, 10 + 76 * (2 - i), 60, 120, acc, {
        rot: -90,
        op: 1 - 0.25 * i,
        ...IN('rise', 0.1 + 0.12 * i, 0.5, 'snappy', LOOP('float', 0.6)),
      }),
    ),
    HL('Swipe up', 64, ink, 0, 300, 420, { ...centred, ...MASK(0.5) }),
  ]),
  mi('soc-notify', 'Notifications', 'sn', 0, ({ acc }) => {
    const card = (y: number, at: number, icon: string, color: string, source: string, news: string) => {
      // One motion for all four elements, so that the card falls as a whole and its text doesn't
      // lag behind.
      const drop = IN('drop', at, 0.6, 'bouncy');
      return [
        S('rect', 0, y, 820, 170, PAPER, { radius: 40, ...SHADOW, ...drop }),
        I(icon, 34, y + 36, 98, PAPER, { ...ON('rounded', color), ...drop }),
        T(source, 28, 800, GREY, 160, y + 38, 630, { ls: 0.06, ...drop }),
        HL(news, 44, NIGHT, 160, y + 80, 630, drop),
      ];
    };
    // The second card starts at 196, which leaves 26 below the first, 170 high.
    return [
      ...card(0, 0.05, 'layers', acc, 'QUAZEL · NOW', 'Your export is ready'),
      ...card(196, 0.4, 'gift', OK, 'PAYMENTS · 1 MIN', 'You received $240'),
    ];
  }),
  mi('soc-reactions', 'Reactions', 'sr', 0, () =>
    (
      [
        ['heart', RED, 0],
        ['star', SUN, 70],
        ['thumbs-up', blue, 10],
        ['heart', '#ff5a9e', 90],
        ['sparkles', VIO, 30],
        ['heart', RED, 80],
      ] as const
    ).map(([icon, color, x], i) =>
      I(icon, x, 560 - 100 * i, i % 2 ? 90 : 110, color, IN('rise', 0.1 + 0.25 * i, 0.6, 'bouncy', LOOP('float', 0.9 + 0.2 * (i % 3)))),
    ),
  ),
];
