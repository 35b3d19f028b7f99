import { bendOf, headLength, waveHeight } from '#contract/powerups/design/lines.ts';
import type { ElementOf } from '#contract/powerups/design.ts';
import { capSvg, shortening } from './caps.ts';
import { joinMarkup, type Markup, path, tag } from './markup.ts';
import type { PathPoint } from './paths.ts';

type Line = ElementOf<'line'>;

/** Draws a line from the left edge of its box to the right one, along the middle. */
export function lineElementSvg(line: Line): Markup {
  const { x, w, color, sw, dash, cap1, cap2 } = line;
  const y = line.y + line.h / 2;
  const [start, end, head]: [PathPoint, PathPoint, number] = [[x, y], [x + w, y], headLength(sw)];
  const { aims, between } = wayOf(line, start, end);
  const [into, out] = [angleOf(aims[0], start), angleOf(aims[1], end)];
  const [from, to] = [back(start, into, shortening(cap1, sw, head)), back(end, out, shortening(cap2, sw, head))];
  const isRound = dash === 'dotted' || cap1 === 'round' || cap2 === 'round';
  return joinMarkup([
    tag('path', {
      d: path('M', ...from, ...between, ...to),
      fill: 'none',
      stroke: color,
      'stroke-width': sw,
      'stroke-linejoin': 'round',
      'stroke-linecap': isRound && 'round',
      'stroke-dasharray': lineDashes(dash, sw),
    }),
    capSvg(cap1, ...start, into, sw, head, color),
    capSvg(cap2, ...end, out, sw, head, color),
  ]);
}

/** The dash pattern of a line. Dots are round ends of strokes without length. */
export const lineDashes = (dash: string | undefined, sw: number): string | undefined =>
  dash && path(...(dash === 'dotted' ? [0, sw * 2] : [sw * 3, sw * 2]));

/** The places that the line comes from and goes to next to its ends, and the path data between these ends. */
function wayOf(line: Line, start: PathPoint, end: PathPoint): { aims: [PathPoint, PathPoint]; between: (string | number)[] } {
  const { w, style } = line;
  const [x, y] = start;
  if (style === 'curve' || style === 'elbow') {
    const corner: PathPoint = [x + w / 2, y + bendOf(line) * (style === 'curve' ? 2 : 1)];
    return { aims: [corner, corner], between: style === 'curve' ? ['Q', ...corner] : ['L', ...corner, 'L'] };
  }
  if (!style) return { aims: [end, start], between: ['L'] };
  // A straight piece gives a cap its direction.
  const straight = (cap: Line['cap1']) => (cap && cap !== 'round' ? Math.min(w / 4, headLength(line.sw) * 1.3) : 0);
  const aims: [PathPoint, PathPoint] = [
    [x + straight(line.cap1), y],
    [end[0] - straight(line.cap2), y],
  ];
  const [height, length] = [waveHeight(line), aims[1][0] - aims[0][0]];
  const count = Math.max(2, Math.round(length / height / 2));
  const step = length / count;
  const bows = Array.from({ length: count }, (_, index) => {
    const [from, side] = [aims[0][0] + index * step, index % 2 ? height : -height];
    return style === 'wave' ? ['Q', from + step / 2, y + 2 * side, from + step, y] : ['L', from + step / 2, y + side];
  });
  return { aims, between: ['L', ...aims[0], ...bows.flat(), 'L', ...aims[1], 'L'] };
}

const angleOf = (from: PathPoint, to: PathPoint) => Math.atan2(to[1] - from[1], to[0] - from[0]);
const back = ([x, y]: PathPoint, angle: number, distance: number): PathPoint => [
  x - Math.cos(angle) * distance,
  y - Math.sin(angle) * distance,
];
