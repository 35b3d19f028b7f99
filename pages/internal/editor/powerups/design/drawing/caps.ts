import type { ElementOf } from '#contract/powerups/design.ts';
import { type Markup, none, path, tag } from './markup.ts';

export type Cap = NonNullable<ElementOf<'line'>['cap1']>;

/** The end of a line at a point. `dir` leads out of the line, in radians; a round end is the stroke's own. */
export function capSvg(kind: string | undefined, x: number, y: number, dir: number, sw: number, head: number, color: string): Markup {
  const [cos, sin] = [Math.cos(dir), Math.sin(dir)];
  /** The point that lies so far back along the line and so far across it. */
  const at = (back: number, across: number) => [x - cos * back - sin * across, y - sin * back + cos * across] as const;
  const stroke = { fill: 'none', stroke: color, 'stroke-width': sw, 'stroke-linecap': 'round', 'stroke-linejoin': 'round' };
  switch (kind) {
    case 'arrow':
      return tag('path', { d: path('M', x, y, 'L', ...at(head, 0.6 * head), 'L', ...at(head, -0.6 * head), 'Z'), fill: color });
    case 'open':
      return tag('path', { d: path('M', ...at(head, 0.6 * head), 'L', x, y, 'L', ...at(head, -0.6 * head)), ...stroke });
    case 'diamond': {
      const sides = ['L', ...at(0.6 * head, 0.45 * head), 'L', ...at(1.2 * head, 0), 'L', ...at(0.6 * head, -0.45 * head)];
      return tag('path', { d: path('M', x, y, ...sides, 'Z'), fill: color });
    }
    case 'bar':
      return tag('path', { d: path('M', ...at(0, 0.6 * head), 'L', ...at(0, -0.6 * head)), ...stroke });
    case 'circle': {
      const [cx, cy] = at(1.6 * sw, 0);
      return tag('circle', { cx, cy, r: 1.6 * sw, fill: color });
    }
    default:
      return none;
  }
}

/** How far the line itself ends before its point, so that it does not show beside the tip of its cap. */
export const shortening = (kind: Cap | undefined, sw: number, head: number): number => {
  if (kind === 'arrow') return head * 0.9;
  if (kind === 'diamond') return head;
  return kind === 'circle' ? sw : 0;
};
