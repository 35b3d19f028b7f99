/*
 * Defines the backgrounds that can be put behind a scene. Each piece has a function that takes the
 * size of the scene, a sizer and the look, and returns element drafts with an entrance and mostly
 * a looping motion. Positions are shares of the scene, so that a piece fits wide and tall scenes
 * alike. Nothing is random: the scattered pieces get their places from their index and look the
 * same each time.
 */
import type { ElementDraft, LibraryPiece, PageGround } from '../../design/library/builders.ts';
import { rgbOf } from './look.ts';
import { family, type Sizer } from './pieces.ts';
import { body, HOT, IN, LOOP, OK, POP, RED, S, SUN, VIO } from './words.ts';

const { pi } = family(1);

type Build = Parameters<typeof pi>[3];
/** A piece that goes behind all that the scene has. */
const ground = (key: string, label: string, code: string, build: Build): LibraryPiece => pi(key, label, code, build, 'back');

/** A gradient that fades from its middle outwards. */
const glow = (color: string, alpha: number, end: number) => {
  // A colour that `rgbOf` can't read becomes a blue. Both stops keep the same colour and differ
  // only in opacity, so the edge fades without changing hue.
  const at = (op: number) => `rgba(${(rgbOf(color) ?? [28, 124, 226]).join()},${op})`;
  const stops = [
    { o: 0, c: at(alpha) },
    { o: end, c: at(0) },
  ];
  return { type: 'radial', angle: 0, stops } as const;
};

/** A pattern that goes on so far beyond all edges that its drifting shows none. */
const pattern = (
  scene: PageGround,
  z: Sizer,
  name: string,
  margin: number,
  kind: 'grid' | 'dots' | 'diagonal',
  size: number,
  color: string,
) => {
  // If `z` leaves 60 as it is, a scene of 1280 by 720 gets a rectangle from -60, -60 that is 1400
  // by 840.
  const [edge, fill] = [z(margin), { type: 'pattern', kind, color, bg: 'none', size: z(size) } as const];
  const motion = IN('fade', 0, 0.8, 'smooth', LOOP('drift', 6));
  return [S('rect', -edge, -edge, scene.w + 2 * edge, scene.h + 2 * edge, fill, { name, ...motion })];
};

const white = (alpha: number) => `rgba(255,255,255,${alpha})`;
const black = (alpha: number) => `rgba(17,20,24,${alpha})`;

/**
 * `map` returns a plain array. The cast keeps it a tuple of four, which can be spread into the
 * arguments of `S`.
 */
const rounded = (...lengths: [x: number, y: number, w: number, h: number]) => lengths.map(Math.round) as typeof lengths;

export const backgroundPieces: readonly LibraryPiece[] = [
  ground('bg-blobs', 'Glowing colours', '', ({ w, h }, _, { acc }) => {
    // Sizes follow the longer side, so the glows cover a tall scene as well as a wide one. At 1920
    // by 1080 the first is 1440 across and starts at -288, -384, partly outside.
    const s = Math.max(w, h);
    const blob = (x: number, y: number, side: number, color: string, alpha: number, at: number, loop: number): ElementDraft =>
      S('ellipse', ...rounded(x, y, side, side), glow(color, alpha, 0.7), {
        name: 'Glow',
        ...IN('fade', at, 1.2, 'smooth', LOOP('drift', loop)),
      });
    return [
      blob(-0.15 * s, -0.2 * s, 0.75 * s, acc, 0.6, 0, 6),
      blob(w - 0.55 * s, h - 0.5 * s, 0.7 * s, HOT, 0.5, 0.3, 8),
      blob(0.3 * w, 0.2 * h, 0.45 * s, VIO, 0.45, 0.5, 7),
    ];
  }),
  ground('bg-grid', 'Grid', '', (scene, z, { dk }) => pattern(scene, z, 'Grid', 60, 'grid', 60, dk ? white(0.12) : black(0.1))),
  ground('bg-leak', 'Light leaks', '', ({ w, h }) => {
    // Unlike the round glows above, these have a width and a height of their own.
    const s = Math.max(w, h);
    const light = (box: Parameters<typeof rounded>, color: string, alpha: number, at: number, loop: number): ElementDraft =>
      S('ellipse', ...rounded(...box), glow(color, alpha, 0.65), {
        name: 'Light',
        ...IN('fade', at, 1.4, 'smooth', LOOP('drift', loop)),
      });
    return [
      light([w - 0.45 * s, -0.3 * s, 0.8 * s, 0.7 * s], '#ffb45a', 0.6, 0, 7),
      light([-0.3 * s, h - 0.35 * s, 0.6 * s, 0.55 * s], '#ff5a36', 0.4, 0.4, 9),
    ];
  }),
  ground('bg-confetti', 'Confetti', 'cf', ({ w: W, h: H }, z, { acc }) => {
    const colors = [acc, RED, SUN, OK, VIO, HOT];
    // The pieces seem to lie anywhere, and are spread evenly.
    const share = (i: number, step: number) => (0.5 + step * i) % 1;
    // Steps of a fixed fraction, wrapped at 1, spread the pieces without clumps: the shares across
    // are 0.5, then 0.255, then 0.01.
    return Array.from({ length: 32 }, (_, i) => {
      // Each third piece, beginning with the first, is round; the others are strips.
      const [kind, w, h] = i % 3 ? (['rect', z(22), z(40)] as const) : (['ellipse', z(26), z(26)] as const);
      // Taking `z(40)` off the width leaves room for the longest side of a piece at the right
      // edge.
      const [x, y] = [share(i, 0.7548776662) * (W - z(40)), share(i, 0.569840291) * 0.85 * H];
      // The remainders stagger the pieces: they start between 0 and 0.36 s, and their spins have
      // four different lengths, from 1.2 to 2.1.
      const motion = IN('drop', (i % 7) * 0.06, 0.9, 'bouncy', LOOP('spin', 1.2 + 0.3 * (i % 4)));
      return S(kind, Math.round(x), Math.round(y), w, h, colors[i % 6] as string, { rot: (47 * i) % 180, ...motion });
    });
  }),
  ground('bg-float', 'Floating shapes', '', ({ w, h }, z, { acc }) => {
    // Each row has the kind, the centre as shares of width and height, the size before scaling,
    // and the colour.
    const shapes = [
      ['ellipse', 0.08, 0.14, 150, acc],
      ['triangle', 0.84, 0.12, 160, SUN],
      ['star4', 0.9, 0.7, 120, HOT],
      ['ring', 0.12, 0.74, 170, VIO],
      ['rect', 0.5, 0.86, 100, OK],
    ] as const;
    return shapes.map(([kind, x, y, size, color], i) => {
      const [side, radius] = [z(size), kind === 'rect' ? z(20) : 0];
      const look = { name: 'Floating shape', rot: 17 * i, radius, ...POP(0.1 * i, 0.6, LOOP('float', 1.2 + 0.2 * i)) };
      // Half the side is taken off to get from the centre to the corner. With a side of 100 in a
      // scene of 1280 by 720, the last shape lands at 590, 569.
      return S(kind, ...rounded(x * w - side / 2, y * h - side / 2, side, side), color, look);
    });
  }),
  ground('bg-blocks', 'Blocks of colour', 'bk', ({ w, h }, _, look) => {
    const name = 'Block';
    // The blocks stretch with the scene, but the ellipse takes both its sides from the height and
    // so stays a circle. The second block ends at 1.05 of the height, which puts its foot below
    // the scene.
    return [
      // The band drifts, and is wide enough to show no edge while it does.
      S('rect', ...rounded(-0.05 * w, -0.05 * h, 0.3 * w, 1.1 * h), look.acc, {
        name,
        ...IN('slide-left', 0, 0.7, 'snappy', LOOP('drift', 6)),
      }),
      S('rect', ...rounded(0.78 * w, 0.45 * h, 0.2 * w, 0.6 * h), SUN, { name, ...IN('rise', 0.15, 0.7, 'snappy') }),
      S('ellipse', ...rounded(0.72 * w, 0.12 * h, 0.18 * h, 0.18 * h), body(look), { name, ...POP(0.3, 0.5, LOOP('float', 1.6)) }),
    ];
  }),
  ground('bg-dots', 'Dots', '', (scene, z, { dk }) => pattern(scene, z, 'Dots', 60, 'dots', 44, dk ? white(0.22) : black(0.16))),
  ground('bg-stripes', 'Stripes', '', (scene, z, { dk }) =>
    pattern(scene, z, 'Stripes', 80, 'diagonal', 70, dk ? white(0.1) : black(0.08)),
  ),
];
