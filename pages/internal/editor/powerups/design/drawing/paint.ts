import type { Gradient, Pattern } from '#contract/powerups/design/colors.ts';
import type { DesignFill, DesignRect } from '#contract/powerups/design.ts';
import { type Attributes, joinMarkup, type Markup, none, path, tag } from './markup.ts';

/** The value of a `fill` or `stroke`. A gradient is defined under the id, to run over the box. */
export function paintValue(fill: Exclude<DesignFill, Pattern>, id: string, box: DesignRect, defs: Markup[]): string {
  if (typeof fill === 'string') return fill;
  defs.push(gradientOf(fill, id, box));
  return `url(#${id})`;
}

interface Painted {
  readonly fill: DesignFill;
  /** Starts the ids of what the fill needs. */
  readonly id: string;
  /** The box of the outline on the page. */
  readonly box: DesignRect;
  readonly border?: Attributes;
  /** The outline is drawn at the corner of the page, and then moved. */
  readonly isMoved?: boolean;
}

/** How often a pattern repeats from one side of a box to the other. */
const mostRepeats = 600;

/** An outline with its fill and its border. Patterns are drawn mark by mark: what SVG repeats by itself is blurred in a PDF. */
export function painted(outline: (look: Attributes) => Markup, { fill, id, box, border, isMoved }: Painted, defs: Markup[]): Markup {
  if (typeof fill === 'string' || fill.type !== 'pattern')
    return outline({ fill: paintValue(fill, id, isMoved ? { ...box, x: 0, y: 0 } : box, defs), ...border });
  // A window takes seconds for millions of marks.
  const size = Math.max(fill.size, box.w / mostRepeats, box.h / mostRepeats);
  defs.push(tag('clipPath', { id }, outline({})), tag('path', { id: `${id}-row`, ...rowOf({ ...fill, size }, box) }));
  const rows = Array.from({ length: Math.ceil(box.h / size) }, (_, row) => tag('use', { href: `#${id}-row`, y: row * size }));
  return joinMarkup([
    fill.bg === 'none' ? none : outline({ fill: fill.bg }),
    tag('g', { 'clip-path': `url(#${id})` }, ...rows),
    border ? outline({ fill: 'none', ...border }) : none,
  ]);
}

function gradientOf({ type, angle, stops }: Gradient, id: string, { x, y, w, h }: DesignRect): Markup {
  const [cx, cy, turn] = [x + w / 2, y + h / 2, (angle * Math.PI) / 180];
  const [dx, dy] = [Math.sin(turn), -Math.cos(turn)];
  const reach = (Math.abs(w * dx) + Math.abs(h * dy)) / 2;
  const common = { id, gradientUnits: 'userSpaceOnUse' };
  const content = stops.map(({ o, c }) => tag('stop', { offset: o, 'stop-color': c }));
  if (type === 'radial') return tag('radialGradient', { ...common, cx, cy, r: Math.max(w, h) / 2 }, ...content);
  const way = { x1: cx - dx * reach, y1: cy - dy * reach, x2: cx + dx * reach, y2: cy + dy * reach };
  return tag('linearGradient', { ...common, ...way }, ...content);
}

/** The marks of a pattern along the top of a box. */
function rowOf({ kind, color, size }: Pattern, { x, y, w }: DesignRect): Attributes {
  const { marks, width, cap = 'round', opacity } = motifs[kind];
  const across = Array.from({ length: Math.ceil(w / size) }, (_, column) =>
    marks.map(([left, top, dx, dy]) => path('M', x + (column + left) * size, y + top * size, 'l', dx * size, dy * size)).join(''),
  );
  return {
    d: across.join(''),
    fill: 'none',
    stroke: color,
    'stroke-width': width * size,
    'stroke-linecap': cap,
    'stroke-opacity': opacity,
  };
}

/** Strokes within one repeat, as shares of its size. */
interface Motif {
  readonly marks: readonly (readonly [left: number, top: number, dx: number, dy: number])[];
  readonly width: number;
  /** Square ends make strokes overlap that run on into the next repeat. */
  readonly cap?: 'square';
  readonly opacity?: number;
}

const motifs: Readonly<Record<Pattern['kind'], Motif>> = {
  dots: { marks: [[0.5, 0.5, 0, 0]], width: 0.24 },
  grid: {
    marks: [
      [0, 0.03, 1, 0],
      [0.03, 0, 0, 1],
    ],
    width: 0.06,
    cap: 'square',
  },
  diagonal: { marks: [[0, 1, 1, -1]], width: 0.12, cap: 'square' },
  paper: {
    marks: [
      [0.1, 0.15, 0.08, 0.03],
      [0.42, 0.08, 0.02, 0.07],
      [0.78, 0.2, 0.1, -0.04],
      [0.25, 0.45, 0.05, 0.06],
      [0.6, 0.5, 0.09, 0.01],
      [0.88, 0.62, 0.03, 0.08],
      [0.12, 0.78, 0.07, -0.05],
      [0.48, 0.86, 0.1, 0.03],
    ],
    width: 0.02,
    opacity: 0.5,
  },
};
