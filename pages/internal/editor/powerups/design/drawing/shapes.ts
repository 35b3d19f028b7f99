/*
 * Holds the shapes that a design can name, each with a function that turns a box size into SVG
 * path data. Outlines that may stretch freely are written as shares of the box and scaled by
 * inBox; the others take some lengths from the shorter side or cap them, so that heads, corners
 * and holes keep their look in long boxes. Some kinds add shades to lay over the fill, which
 * repeat measures of their outline and have to change along with it. The table is built on
 * loading, but outlines are computed when a size is known.
 */
import { path } from './markup.ts';
import { band, type PathPoint, poly, polygonPathData, rays, scallop, smooth } from './paths.ts';

/**
 * Paths start from a corner at 0, 0, so whoever draws one has to move it into place, as
 * shapeMarkup does with a translate. It also turns rule into even-odd filling and clipping.
 */
export interface ShapeKind {
  readonly label: string;
  /** The outline in a box of this size. */
  readonly path: (w: number, h: number) => string;
  /** What lies over the filled outline. */
  readonly shade?: (w: number, h: number) => readonly { d: string; c: string; op: number }[];
  /** Parts of the outline are holes. */
  readonly rule?: true;
  /** The natural width for a height of one. */
  readonly ratio?: number;
}

const { min } = Math;

/** Path data whose numbers are shares of the box: the first of each pair of its width, the second of its height. */
const inBox = (w: number, h: number, steps: string) => {
  // A letter resets this, so every command starts with a width. Only commands that take pairs fit:
  // the number of a V would be scaled by the width, and the flags of an A would be scaled too.
  let isHeight = false;
  const parts = steps.split(' ').map((step) => {
    if (Number.isNaN(Number(step))) {
      isHeight = false;
      return step;
    }
    // Turned before it is read, so true picks the width. In a box of 200 by 100, 'L 1 0.5' sets it
    // to true for 200, then to false for 50.
    isHeight = !isHeight;
    return Number(step) * (isHeight ? w : h);
  });
  return path(...parts);
};

const shares =
  (steps: string): ShapeKind['path'] =>
  (w, h) =>
    inBox(w, h, steps);

/**
 * Ends at x, y in absolute numbers. A sweep of 1 runs clockwise on the screen, which bulges
 * outward on an outline that itself runs clockwise.
 */
const arc = (rx: number, ry: number, isLarge: 0 | 1, sweep: 0 | 1, x: number, y: number) => path('A', rx, ry, 0, isLarge, sweep, x, y);

/**
 * Two halves, because SVG draws nothing for an arc that ends where it starts. Every ellipse runs
 * the same way round, so one inside another becomes a hole only under the even-odd rule.
 */
const ellipse = (cx: number, cy: number, rx: number, ry: number) =>
  [path('M', cx - rx, cy), arc(rx, ry, 1, 1, cx + rx, cy), arc(rx, ry, 1, 1, cx - rx, cy), 'Z'].join(' ');

/**
 * The radius may be at most half of the shorter side; beyond that the straight edges would run
 * backwards.
 */
const roundedBox = (w: number, h: number, r: number) =>
  path('M', r, 0, 'H', w - r, 'Q', w, 0, w, r, 'V', h - r, 'Q', w, h, w - r, h, 'H', r, 'Q', 0, h, 0, h - r, 'V', r, 'Q', 0, 0, r, 0, 'Z');

const kind = (label: string, outline: ShapeKind['path'], more: Omit<ShapeKind, 'label' | 'path'> = {}): ShapeKind => ({
  label,
  path: outline,
  ...more,
});

/** The shapes by the names that documents store, in the order in which users see them. */
export const SHAPES: Readonly<Record<string, ShapeKind>> = {
  rect: kind('Rectangle', (w, h) => path('M', 0, 0, 'H', w, 'V', h, 'H', 0, 'Z')),
  rounded: kind('Rounded rectangle', (w, h) => roundedBox(w, h, 0.2 * min(w, h))),
  ellipse: kind('Ellipse', (w, h) => ellipse(w / 2, h / 2, w / 2, h / 2)),
  triangle: kind('Triangle', shares('M 0.5 0 L 1 1 L 0 1 Z')),
  diamond: kind('Diamond', shares('M 0.5 0 L 1 0.5 L 0.5 1 L 0 0.5 Z')),
  hexagon: kind('Hexagon', shares('M 0.25 0 L 0.75 0 L 1 0.5 L 0.75 1 L 0.25 1 L 0 0.5 Z'), { ratio: 1.15 }),
  parallelogram: kind('Parallelogram', shares('M 0.25 0 L 1 0 L 0.75 1 L 0 1 Z'), { ratio: 1.5 }),
  trapezoid: kind(
    'Trapezoid',
    (w, h) => {
      // Capped at half the width, or the lower corners would cross: 100 by 200 asks for 80, gets
      // 50 and ends in a point.
      const inset = min(0.4 * h, w / 2);
      return path('M', 0, 0, 'L', w, 0, 'L', w - inset, h, 'L', inset, h, 'Z');
    },
    { ratio: 1.6 },
  ),
  star: kind('Star', (w, h) => poly(rays(5, 0.4), w, h)),
  star4: kind('Sparkle', (w, h) => poly(rays(4, 0.36), w, h)),
  star8: kind('Star with eight rays', (w, h) => poly(rays(8, 0.765), w, h)),
  burst: kind('Burst', (w, h) => poly(rays(14, 0.76), w, h)),
  seal: kind('Seal', (w, h) => scallop(18, 0.06, w, h)),
  blob: kind('Blob', (w, h) => smooth(stretched(blob, w, h))),
  drop: kind('Drop', shares('M 0.5 0 C 0.62 0.22 1 0.42 1 0.66 C 1 0.86 0.78 1 0.5 1 C 0.22 1 0 0.86 0 0.66 C 0 0.42 0.38 0.22 0.5 0 Z'), {
    ratio: 0.75,
  }),
  ring: kind('Ring', (w, h) => `${ellipse(w / 2, h / 2, w / 2, h / 2)} ${ellipse(w / 2, h / 2, 0.32 * w, 0.32 * h)}`, { rule: true }),
  crescent: kind('Crescent', (w, h) =>
    [path('M', 0.7 * w, 0.04 * h), arc(w / 2, h / 2, 1, 0, 0.7 * w, 0.96 * h), arc(0.42 * w, 0.5 * h, 0, 1, 0.7 * w, 0.04 * h), 'Z'].join(
      ' ',
    ),
  ),
  heart: kind(
    'Heart',
    shares(
      'M 0.5 0.25 C 0.5 0.1 0.3 0 0.18 0.02 C 0.02 0.06 -0.03 0.3 0.08 0.48 C 0.2 0.68 0.42 0.85 0.5 1 C 0.58 0.85 0.8 0.68 0.92 0.48 C 1.03 0.3 0.98 0.06 0.82 0.02 C 0.7 0 0.5 0.1 0.5 0.25 Z',
    ),
  ),
  cloud: kind(
    'Cloud',
    (w, h) => {
      // Radii first, then the end of the arc, as shares of the box. They run clockwise from the
      // lower left, and closing the path draws the flat base.
      const arcs = [
        [0.2, 0.22, 0.16, 0.5],
        [0.2, 0.26, 0.44, 0.24],
        [0.24, 0.3, 0.84, 0.42],
        [0.17, 0.25, 0.82, 0.92],
      ] as const;
      return [path('M', 0.2 * w, 0.92 * h), ...arcs.map(([rx, ry, x, y]) => arc(rx * w, ry * h, 0, 1, x * w, y * h)), 'Z'].join(' ');
    },
    { ratio: 1.5 },
  ),
  plus: kind('Plus', shares(`M ${thirds('1 0 2 0 2 1 3 1 3 2 2 2 2 3 1 3 1 2 0 2 0 1 1 1')} Z`)),
  arrow: kind(
    'Arrow',
    (w, h) => {
      // The smaller limit wins: in 200 by 100 the head is 60 long and the shaft ends at 140. A
      // longer box lengthens the shaft alone.
      const head = min(0.45 * w, 0.6 * h);
      return path(
        'M',
        0,
        0.28 * h,
        'L',
        w - head,
        0.28 * h,
        'L',
        w - head,
        0,
        'L',
        w,
        h / 2,
        'L',
        w - head,
        h,
        'L',
        w - head,
        0.72 * h,
        'L',
        0,
        0.72 * h,
        'Z',
      );
    },
    { ratio: 2 },
  ),
  chevron: kind(
    'Chevron',
    (w, h) => {
      // Tip and notch share this depth, so the band is equally long at every height.
      const notch = min(0.4 * w, 0.5 * h);
      return path('M', 0, 0, 'L', w - notch, 0, 'L', w, h / 2, 'L', w - notch, h, 'L', 0, h, 'L', notch, h / 2, 'Z');
    },
    { ratio: 2 },
  ),
  speech: kind(
    'Speech bubble',
    (w, h) => {
      // The body takes the upper 80 percent and leaves the rest to the tail.
      const b = 0.8 * h;
      const r = 0.18 * min(w, b);
      // Continues the lower edge from right to left. The corner radius is at most 0.18 of the
      // width, so the tail's end at 0.24 stays clear of the rounded corner.
      const tail = path('H', 0.38 * w, 'L', 0.2 * w, h, 'L', 0.24 * w, b);
      return [
        path('M', r, 0, 'H', w - r, 'Q', w, 0, w, r, 'V', b - r, 'Q', w, b, w - r, b),
        tail,
        path('H', r, 'Q', 0, b, 0, b - r, 'V', r, 'Q', 0, 0, r, 0, 'Z'),
      ].join(' ');
    },
    { ratio: 1.4 },
  ),
  bubble: kind(
    'Oval bubble',
    (w, h) => {
      // Angles grow clockwise, as y points down. The arc goes the long way from 2.45 to 2.05 and
      // leaves a gap at the lower left, where the tail goes.
      const at = (angle: number) => [w / 2 + (w / 2) * Math.cos(angle), 0.41 * h + 0.41 * h * Math.sin(angle)] as const;
      return [path('M', ...at(2.45)), arc(w / 2, 0.41 * h, 1, 1, ...at(2.05)), path('L', 0.18 * w, h, 'Z')].join(' ');
    },
    { ratio: 1.4 },
  ),
  thought: kind(
    'Thought bubble',
    (w, h) => {
      // Ten places for nine lobes: the last falls on the first, which closes the ring.
      const places = Array.from({ length: 10 }, (_, index): PathPoint => {
        const angle = -Math.PI / 2 + (index * 2 * Math.PI) / 9;
        return [w / 2 + 0.45 * w * Math.cos(angle), 0.39 * h + 0.36 * h * Math.sin(angle)];
      });
      const lobes = places.slice(1).map(([x, y], index) => {
        // The slice drops the first place, so the same index in the full list is the place before.
        const [fromX, fromY] = places[index] as PathPoint;
        // More than half the distance, so that the arc can span it; nearer to half, the lobes
        // would bulge more.
        const radius = 0.6 * Math.hypot(x - fromX, y - fromY);
        return arc(radius, radius, 0, 1, x, y);
      });
      const dot = (cx: number, cy: number, r: number) => ellipse(cx * w, cy * h, r * min(w, h), r * min(w, h));
      return [path('M', ...(places[0] as PathPoint)), ...lobes, 'Z', dot(0.26, 0.84, 0.055), dot(0.15, 0.95, 0.035)].join(' ');
    },
    { ratio: 1.3 },
  ),
  brace: kind(
    'Bracket',
    (w, h) => {
      const t = min(0.22 * w, 0.05 * h);
      // Both ends keep half a thickness from the edge, because band adds that much on either side
      // of the way.
      const [mid, ends] = [0.45 * w, [t / 2, 0.2 * h, 0.5 * h, 0.8 * h, h - t / 2] as const];
      const curves = [
        [
          [w, ends[0]],
          [mid, ends[0]],
          [mid, ends[1]],
        ],
        [
          [mid, ends[1]],
          [mid, ends[2]],
          [t / 2, ends[2]],
        ],
        [
          [t / 2, ends[2]],
          [mid, ends[2]],
          [mid, ends[3]],
        ],
        [
          [mid, ends[3]],
          [mid, ends[4]],
          [w, ends[4]],
        ],
      ] as const;
      // Where two curves meet, the place occurs twice. Band still finds a direction there, since
      // the neighbour on the other side differs.
      return band(curves.flatMap(sampled), t);
    },
    { ratio: 0.25 },
  ),
  corners: kind('Corner marks', (w, h) => {
    const [arm, t] = [0.22 * min(w, h), 0.05 * min(w, h)];
    const mark = [
      [0, 0],
      [arm, 0],
      [arm, t],
      [t, t],
      [t, arm],
      [0, arm],
    ] as const;
    // One corner mark mirrored into the other three. Two of them run the other way round, which
    // does not show because the marks never overlap.
    const turns: ((place: PathPoint) => PathPoint)[] = [
      ([x, y]) => [x, y],
      ([x, y]) => [w - x, y],
      ([x, y]) => [w - x, h - y],
      ([x, y]) => [x, h - y],
    ];
    return turns.map((turn) => polygonPathData(mark.map(turn))).join(' ');
  }),
  cylinder: kind(
    'Cylinder',
    (w, h) => {
      // Height of half the rim, limited by the width too, so that a tall narrow cylinder does not
      // get a rim higher than half its width.
      const ry = min(0.15 * h, 0.25 * w);
      return [path('M', 0, ry), arc(w / 2, ry, 0, 1, w, ry), path('V', h - ry), arc(w / 2, ry, 0, 1, 0, h - ry), 'Z'].join(' ');
    },
    {
      ratio: 0.75,
      shade: (w, h) => {
        // Has to equal the value in the outline, or the light lid and the dark side no longer meet
        // its edges.
        const ry = min(0.15 * h, 0.25 * w);
        const side = [path('M', 0.62 * w, 1.8 * ry, 'L', w, ry, 'V', h - ry), arc(w / 2, ry, 0, 1, 0.62 * w, h - 0.05 * ry), 'Z'].join(' ');
        return [
          { d: ellipse(w / 2, ry, w / 2, ry), c: '#ffffff', op: 0.3 },
          { d: side, c: '#000000', op: 0.14 },
        ];
      },
    },
  ),
  pin: kind(
    'Map pin',
    (w, h) =>
      [
        path('M', 0.5 * w, h, 'C', 0.35 * w, 0.78 * h, 0, 0.6 * h, 0, 0.37 * h),
        arc(w / 2, 0.37 * h, 0, 1, w, 0.37 * h),
        path('C', w, 0.6 * h, 0.65 * w, 0.78 * h, 0.5 * w, h, 'Z'),
        ellipse(0.5 * w, 0.37 * h, 0.17 * w, 0.13 * h),
      ].join(' '),
    { rule: true, ratio: 0.75 },
  ),
  tag: kind(
    'Tag',
    (w, h) => {
      // In 200 by 100 the point is 50 deep and the hole has a radius of 7. The hole is centred
      // where the slanted edges begin.
      const [point, r] = [min(0.3 * w, 0.5 * h), 0.07 * min(w, h)];
      return `${path('M', point, 0, 'L', w, 0, 'L', w, h, 'L', point, h, 'L', 0, h / 2, 'Z')} ${ellipse(point, h / 2, r, r)}`;
    },
    { rule: true, ratio: 2 },
  ),
  flag: kind('Flag', (w, h) => path('M', 0, 0, 'L', w, 0, 'L', w - min(0.2 * w, 0.4 * h), h / 2, 'L', w, h, 'L', 0, h, 'Z'), {
    ratio: 2.4,
  }),
  bookmark: kind('Bookmark', (w, h) => path('M', 0, 0, 'L', w, 0, 'L', w, h, 'L', w / 2, h - min(0.4 * w, 0.3 * h), 'L', 0, h, 'Z'), {
    ratio: 0.6,
  }),
  ticket: kind(
    'Ticket',
    (w, h) => {
      const r = 0.12 * min(w, h);
      // The outline runs clockwise while both arcs have a sweep of 0, so they bite into the ticket
      // instead of bulging out.
      return [
        path('M', 0, 0, 'H', w, 'V', h / 2 - r),
        arc(r, r, 0, 0, w, h / 2 + r),
        path('V', h, 'H', 0, 'V', h / 2 + r),
        arc(r, r, 0, 0, 0, h / 2 - r),
        'Z',
      ].join(' ');
    },
    { ratio: 1.8 },
  ),
  notched: kind(
    'Notched band',
    (w, h) => {
      // For a height of 100 the insets are 0, 8, 0, 8, 0, 8 at 0, 20, 40, 60, 80 and 100. They
      // follow the height, so a longer band keeps its teeth.
      const edge = Array.from({ length: 6 }, (_, index) => [index % 2 ? 0.08 * h : 0, (h * index) / 5] as const);
      // Down the right edge, then up the left one in reverse order, which keeps the outline from
      // crossing itself.
      return polygonPathData([
        ...edge.map(([inset, y]): PathPoint => [w - inset, y]),
        ...edge.toReversed().map(([inset, y]): PathPoint => [inset, y]),
      ]);
    },
    { ratio: 3 },
  ),
  ribbon: kind(
    'Ribbon banner',
    shares(
      'M 0 0.3 L 0.2 0.3 L 0.2 1 L 0 1 L 0.07 0.65 Z M 0.8 0.3 L 1 0.3 L 0.93 0.65 L 1 1 L 0.8 1 Z M 0.12 0 L 0.88 0 L 0.88 0.7 L 0.12 0.7 Z',
    ),
    {
      ratio: 4,
      // The first pair darkens just what the middle band leaves free of the tails. The second lies
      // over part of it as a small, darker triangle that looks like a fold.
      shade: (w, h) => [
        ...bothSides(
          w,
          h,
          [
            [0, 0.3],
            [0.12, 0.3],
            [0.12, 0.7],
            [0.2, 0.7],
            [0.2, 1],
            [0, 1],
            [0.07, 0.65],
          ],
          0.22,
        ),
        ...bothSides(
          w,
          h,
          [
            [0.12, 0.7],
            [0.2, 0.7],
            [0.2, 0.82],
          ],
          0.45,
        ),
      ],
    },
  ),
  cornerribbon: kind('Corner ribbon', shares('M 0.04 0 L 0.44 0 L 1 0.56 L 1 0.96 Z')),
};

/** @public */
export const SHAPE_KEYS: readonly string[] = Object.keys(SHAPES);

/**
 * Read when a blob is drawn and not while the table is built, so it can stand below it.
 */
const blob: readonly PathPoint[] = [
  [0.5, 0.02],
  [0.82, 0.1],
  [0.98, 0.42],
  [0.88, 0.8],
  [0.56, 0.98],
  [0.2, 0.9],
  [0.03, 0.58],
  [0.16, 0.2],
];
/**
 * Unlike poly, this keeps the margins that the places have: a share of 0.02 stays off the edge.
 */
const stretched = (places: readonly PathPoint[], w: number, h: number) => places.map(([x, y]): PathPoint => [x * w, y * h]);

/**
 * Has to remain a function declaration: the table above calls it while it is being built, when a
 * const down here could not be read yet.
 */
function thirds(numbers: string): string {
  return numbers
    .split(' ')
    .map((number) => Number(number) / 3)
    .join(' ');
}

/** Eleven places of a quadratic curve. */
const sampled = ([from, control, to]: readonly [PathPoint, PathPoint, PathPoint]): PathPoint[] =>
  Array.from({ length: 11 }, (_, index) => {
    // Runs from 0 to 1 with both ends included. Halfway, the control place counts for 0.5 and the
    // ends for 0.25 each.
    const t = index / 10;
    const at = (axis: 0 | 1) => (1 - t) ** 2 * from[axis] + 2 * t * (1 - t) * control[axis] + t * t * to[axis];
    return [at(0), at(1)];
  });

/**
 * Mirrored while the places are still shares, so 0.12 becomes 0.88 whatever the width.
 */
const bothSides = (w: number, h: number, places: readonly PathPoint[], op: number) =>
  [places, places.map(([x, y]): PathPoint => [1 - x, y])].map((side) => ({ d: polygonPathData(stretched(side, w, h)), c: '#000000', op }));
