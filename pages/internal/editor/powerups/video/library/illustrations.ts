/*
 * Builds small animated pictures out of icons and plain shapes. Scattered or repeated parts are
 * kept as rows of numbers or worked out from an index, then mapped to elements whose start times
 * grow with that index. The list order decides what covers what, and the start times tell the
 * story, such as a stem that grows before its flower opens. The drifting clouds use pi, because
 * they are placed by the size of the scene; the others use mi with fixed coordinates.
 */
import type { LibraryPiece } from '../../design/library/builders.ts';
import { family } from './pieces.ts';
import { HL, HOT, I, IN, L, LOOP, MASK, NIGHT, OK, PAPER, POP, S, SHADOW, SUN, VIO } from './words.ts';

const { mi, pi } = family(1.6);
/**
 * A second colour beside OK, so that neighbouring leaves and hills can be told apart.
 */
const green = '#0e9f5e';

export const illustrationPieces: readonly LibraryPiece[] = [
  mi('illus-rocket', 'Rocket', 'xr', 0, ({ dk, acc }) => {
    // Rows of x, y and width. The height follows as 0.62 of the width, so 170 gives 105.4.
    const clouds = [
      [30, 470, 170],
      [150, 500, 210],
      [300, 480, 160],
    ] as const;
    const stars = [
      [40, 60, 60],
      [420, 120, 46],
      [360, 20, 34],
    ] as const;
    // The rocket is last in the list and so flies in front, though it starts first, at 0.05. Every
    // star gets its own pulse value, 0.6, 0.75 and 0.9, so that they don't beat in step.
    return [
      ...clouds.map(([x, y, w], i) =>
        S('cloud', x, y, w, 0.62 * w, dk ? '#3a4256' : '#e2ded4', POP(0.4 + 0.1 * i, 0.45, LOOP('drift', 4))),
      ),
      ...stars.map(([x, y, side], i) => S('star4', x, y, side, side, SUN, POP(0.6 + 0.12 * i, 0.4, LOOP('pulse', 0.6 + 0.15 * i)))),
      I('rocket', 130, 120, 300, acc, IN('rise', 0.05, 0.8, 'snappy', LOOP('float', 0.5))),
    ];
  }),
  mi('illus-plant', 'Growing plant', 'xp', 0, ({ dk }) => {
    const pot = IN('rise', 0.05, 0.5, 'snappy');
    // The pot and its rim come last to hide the foot of the stem, which reaches down to 480, while
    // the rim begins at 450. In time the pot is first, then the stem from 0.3, the leaves at 1 and
    // 1.2, and the flower at 1.4.
    return [
      S('rect', 190, 150, 20, 330, OK, { radius: 10, ...MASK(0.3, 1) }),
      S('drop', 66, 250, 140, 90, OK, { rot: -60, ...POP(1, 0.45, LOOP('wiggle', 1.2)) }),
      S('drop', 194, 190, 140, 90, green, { rot: 60, ...POP(1.2, 0.45, LOOP('wiggle', 1.3)) }),
      I('flower', 110, 20, 180, HOT, POP(1.4, 0.5)),
      S('trapezoid', 70, 470, 260, 170, HOT, pot),
      S('rect', 50, 450, 300, 46, dk ? '#3a4256' : NIGHT, { radius: 12, ...pot }),
    ];
  }),
  mi('illus-sunrise', 'Sunrise', 'xs', 1060, () => [
    S('burst', 230, 40, 400, 400, SUN, { op: 0.3, ...IN('fade', 0.6, 0.8, 'smooth', LOOP('spin', 12)) }),
    S('ellipse', 310, 120, 240, 240, SUN, MASK(0.1, 1.2)),
    S('cloud', 60, 150, 220, 130, PAPER, { ...SHADOW, ...IN('slide-left', 0.6, 0.8, 'smooth', LOOP('drift', 5)) }),
    S('cloud', 600, 90, 180, 110, PAPER, { ...SHADOW, ...IN('slide-right', 0.8, 0.8, 'smooth', LOOP('drift', 6)) }),
    S('ellipse', -80, 360, 560, 260, OK, IN('rise', 0, 0.6, 'snappy')),
    S('ellipse', 330, 390, 620, 260, green, IN('rise', 0.1, 0.6, 'snappy')),
    S('rect', -80, 490, 1030, 160, green, IN('rise', 0.1, 0.6, 'snappy')),
  ]),
  mi('illus-gears', 'Gears', 'xg', 0, ({ acc, ink }) => [
    I('settings', 0, 0, 340, acc, POP(0.05, 0.5, LOOP('spin', 2))),
    I('settings', 260, 220, 220, ink, POP(0.2, 0.5, LOOP('spin', 1.3))),
    I('settings', 300, -20, 150, HOT, POP(0.35, 0.5, LOOP('spin', 1))),
  ]),
  mi('illus-idea', 'Idea', 'xi', 0, () => [
    ...Array.from({ length: 7 }, (_, i) => {
      // Runs from 180 to 360 degrees. As y grows downwards, that is the upper half of the circle,
      // so no ray stands below the bulb.
      const turn = 180 + 30 * i;
      // One formula gives x with the cosine and y with the sine, around 230, 230, the middle of
      // the bulb. For i = 3 the turn is 270, which gives 230, 20, straight above it. The cast is
      // needed because map returns a plain array, not a pair.
      const [x, y] = [Math.cos, Math.sin].map((part) => 230 + 210 * part((turn * Math.PI) / 180)) as [number, number];
      // Half the width and height are taken off to centre the ray on its point. The extra 90
      // points its long side at the bulb: the top ray gets 360 and stands upright, the first gets
      // 270 and lies flat.
      return S('rect', x - 9, y - 30, 18, 60, SUN, { radius: 9, rot: turn + 90, ...IN('zoom', 0.4 + 0.05 * i, 0.35, 'snappy') });
    }),
    I('lightbulb', 90, 90, 280, SUN, POP(0.05, 0.6, LOOP('pulse', 0.7))),
  ]),
  mi('illus-mail', 'Mail on its way', 'xm', 900, ({ acc, ink }) => [
    I('mail', 0, 120, 240, ink, POP(0.05)),
    L(240, 200, 400, 10, acc, { style: 'curve', bend: 50, ...IN('draw', 0.4, 0.7) }),
    I('send', 620, 40, 200, acc, IN('slide-left', 0.8, 0.6, 'snappy', LOOP('float', 0.6))),
  ]),
  pi(
    'illus-clouds',
    'Drifting clouds',
    'xc',
    ({ w: W, h: H }, z, { dk }) => {
      // The first two numbers are fractions of the scene's width and height, the third a width
      // that goes through z.
      const clouds = [
        [0.06, 0.12, 320],
        [0.62, 0.08, 260],
        [0.3, 0.62, 380],
        [0.8, 0.6, 220],
      ] as const;
      return clouds.map(([x, y, wide], i) => {
        const [w, fill] = [z(wide), dk ? 'rgba(255,255,255,0.14)' : 'rgba(13,16,23,0.07)'];
        const motion = IN('fade', 0.15 * i, 0.8, 'smooth', LOOP('drift', 6 + i));
        // On a scene of 1920 × 1080 the first cloud begins at 115, 130 and the third at 576, 670.
        return S('cloud', Math.round(x * W), Math.round(y * H), w, Math.round(0.6 * w), fill, { name: 'Cloud', ...motion });
      });
    },
    'back',
  ),
  mi('illus-city', 'City at night', 'xy', 1000, ({ dk, ink }) => {
    const [street, grey] = [560, dk ? '#3a4256' : '#3a3f4a'];
    // Rows of x, height and width, with the height before the width. A gap of 10 is left between
    // neighbours, as in 0 + 130 and then 140.
    const buildings = [
      [0, 260, 130],
      [140, 380, 110],
      [260, 200, 150],
      [420, 440, 120],
      [550, 300, 140],
      [700, 360, 120],
      [830, 230, 130],
    ] as const;
    // Buildings grow from the common street line, so a height of 260 begins at y 300. The two
    // windows end 100 from the left wall, which fits the narrowest building of 110. They light up
    // once their wall stands: in the last building at 1.26, after the wall is done at 1.23.
    return [
      S('crescent', 780, 0, 110, 110, SUN, POP(1.2, 0.5)),
      ...buildings.flatMap(([x, h, w], i) => [
        S('rect', x, street - h, w, h, i % 2 ? ink : grey, { radius: 6, ...MASK(0.05 + 0.08 * i, 0.7) }),
        ...[0, 1].map((k) => S('rect', x + 26 + 48 * k, street - h + 40, 26, 36, SUN, POP(0.9 + 0.06 * (i + k), 0.3))),
      ]),
    ];
  }),
  mi('illus-chat', 'Chat', 'xb', 900, ({ dk, acc, sub }) => {
    const line = (y: number, w: number, at: number) => S('rect', 70, y, w, 24, sub, { radius: 12, ...IN('wipe', at, 0.4) });
    // The answer pops up at 0.8, after both lines of the first bubble are written, and its dots
    // follow from 0.9.
    return [
      S('bubble', 0, 0, 480, 170, dk ? '#2a3142' : PAPER, { ...SHADOW, ...POP(0.05, 0.45) }),
      line(50, 300, 0.3),
      line(92, 200, 0.4),
      S('bubble', 380, 220, 480, 170, acc, { flipX: true, ...POP(0.8, 0.45) }),
      ...[480, 540, 600].map((x, j) => S('ellipse', x, 285, 34, 34, PAPER, POP(0.9 + 0.08 * j, 0.3, LOOP('bounce', 0.5)))),
    ];
  }),
  mi('illus-trophy', 'Trophy', 'xt', 0, ({ acc, ink }) => [
    ...Array.from({ length: 12 }, (_, i) => {
      // Every third piece, from the first on, is a round one; the others are strips.
      const [kind, w, h] = i % 3 ? (['rect', 18, 34] as const) : (['ellipse', 22, 22] as const);
      const motion = IN('drop', 0.5 + 0.06 * (i % 6), 0.8, 'bouncy', LOOP('spin', 1.4 + 0.3 * (i % 4)));
      const color = [acc, HOT, OK, VIO, SUN][i % 5] as string;
      // Remainders scatter the confetti without chance, so the picture is the same each time. For
      // i = 10 they give x 50, y 10 and a turn of 110 degrees. Places stay below 560 and 120,
      // whatever the index.
      return S(kind, (61 * i) % 560, (37 * i) % 120, w, h, color, { rot: (47 * i) % 180, ...motion });
    }),
    I('trophy', 150, 80, 260, SUN, POP(0.05, 0.6)),
    HL('You won!', 110, ink, 0, 370, 560, { align: 'center', ...IN('letters', 0.4, 0.8) }),
  ]),
  mi('illus-globe', 'Round the world', 'xw', 0, ({ acc, ink }) => [
    I('world', 60, 60, 380, acc, POP(0.05, 0.6)),
    S('ellipse', 0, 180, 500, 140, 'none', { stroke: ink, sw: 8, rot: -14, ...IN('draw', 0.4, 0.9) }),
    I('plane', 400, 150, 110, HOT, { rot: 20, ...IN('slide-right', 1.1, 0.6, 'snappy', LOOP('float', 0.6)) }),
  ]),
  mi('illus-coffee', 'Coffee', 'xf', 0, ({ ink, sub }) => {
    // Rows of x, y, start and the value for the floating loop.
    const puffs = [
      [110, 30, 0.4, 0.8],
      [170, 40, 0.8, 1],
      [230, 50, 0.9, 1.2],
    ] as const;
    return [
      ...puffs.map(([x, y, at, loop]) =>
        S('ellipse', x, y, 44, 44, sub, { op: 0.8, ...IN('rise', at, 0.8, 'smooth', LOOP('float', loop)) }),
      ),
      I('coffee', 30, 110, 320, ink, POP(0.05, 0.6)),
    ];
  }),
];
