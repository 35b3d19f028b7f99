/*
 * Turns a fill into an attribute value: a plain colour as it stands, a gradient or pattern as a
 * reference to a definition pushed onto `defs`. The caller must put those definitions into the
 * same drawing, or the reference finds nothing.
 */
import type { Gradient, Pattern } from '../../../../../../../contract/powerups/design/colors.ts';
import type { Fill, Rect } from '../../../../../../../contract/powerups/design.ts';
import { type Markup, path, tag } from './markup.ts';

/** The value of a `fill` or `stroke`. What is no plain colour is defined under the id, to run over the box. */
export function paint(fill: Fill, id: string, box: Rect, defs: Markup[]): string {
  if (typeof fill === 'string') return fill;
  defs.push(fill.type === 'pattern' ? patternOf(fill, id, box) : gradientOf(fill, id, box));
  return `url(#${id})`;
}

function gradientOf({ type, angle, stops }: Gradient, id: string, { x, y, w, h }: Rect): Markup {
  const [cx, cy, turn] = [x + w / 2, y + h / 2, (angle * Math.PI) / 180];
  // Angle 0 points up and angles grow clockwise, since y grows downwards; 90 runs from left to
  // right.
  const [dx, dy] = [Math.sin(turn), -Math.cos(turn)];
  // Half the length of the box along that direction, so that the outer stops meet its edges or
  // corners. A box of 100 by 50 at angle 90 gives 50, and the line spans the whole width.
  const reach = (Math.abs(w * dx) + Math.abs(h * dy)) / 2;
  const common = { id, gradientUnits: 'userSpaceOnUse' };
  const content = stops.map(({ o, c }) => tag('stop', { offset: o, 'stop-color': c }));
  // The angle plays no part here. In a box of 100 by 50 the radius is 50, and the last colour
  // fills the corners beyond it.
  if (type === 'radial') return tag('radialGradient', { ...common, cx, cy, r: Math.max(w, h) / 2 }, ...content);
  const way = { x1: cx - dx * reach, y1: cy - dy * reach, x2: cx + dx * reach, y2: cy + dy * reach };
  return tag('linearGradient', { ...common, ...way }, ...content);
}

function patternOf({ kind, color, bg, size }: Pattern, id: string, { x, y }: Rect): Markup {
  const ground = bg === 'none' ? [] : [tag('rect', { width: size, height: size, fill: bg })];
  // The repeat starts at the corner of the box, so the pattern moves along with it.
  const place = { id, patternUnits: 'userSpaceOnUse', x, y, width: size, height: size };
  return tag('pattern', place, ...ground, ...motifs[kind](size, color));
}

const motifs: Readonly<Record<Pattern['kind'], (size: number, color: string) => Markup[]>> = {
  dots: (size, fill) => [tag('circle', { cx: size / 2, cy: size / 2, r: size * 0.12, fill })],
  // Only the top and left edges are drawn; the neighbouring repeats close the cells.
  grid: (size, fill) => [tag('path', { d: path('M', 0, 0, 'H', size, 'V', size * 0.06, 'H', size * 0.06, 'V', size, 'H', 0, 'Z'), fill })],
  // The two short strokes fill in at the corners, where the edge of the repeat cuts the long line.
  diagonal: (size, stroke) => [
    tag('path', {
      d: path(
        'M',
        -size / 4,
        size / 4,
        'L',
        size / 4,
        -size / 4,
        'M',
        0,
        size,
        'L',
        size,
        0,
        'M',
        size * 0.75,
        size * 1.25,
        'L',
        size * 1.25,
        size * 0.75,
      ),
      ...{ stroke, 'stroke-width': size * 0.12, fill: 'none' },
    }),
  ],
  paper: (size, stroke) => [
    tag('path', {
      d: fibres.map(([x, y, dx, dy]) => path('M', x * size, y * size, 'l', dx * size, dy * size)).join(' '),
      ...{ stroke, 'stroke-width': size * 0.02, 'stroke-opacity': 0.5, 'stroke-linecap': 'round', fill: 'none' },
    }),
  ],
};

/** As shares of the repeat, and none of them over its edge. */
const fibres = [
  [0.1, 0.15, 0.08, 0.03],
  [0.42, 0.08, 0.02, 0.07],
  [0.78, 0.2, 0.1, -0.04],
  [0.25, 0.45, 0.05, 0.06],
  [0.6, 0.5, 0.09, 0.01],
  [0.88, 0.62, 0.03, 0.08],
  [0.12, 0.78, 0.07, -0.05],
  [0.48, 0.86, 0.1, 0.03],
] as const;
