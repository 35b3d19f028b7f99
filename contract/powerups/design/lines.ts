import { clamp } from '../../clamp.ts';
import type { DesignElement, ElementOf } from './elements.ts';
import { rounded } from './fields.ts';

type Line = Pick<ElementOf<'line'>, 'w' | 'sw' | 'style' | 'bend' | 'cap1' | 'cap2'>;

/** The forms of lines, with the names that users see. */
export const LINE_STYLES = { straight: 'Straight', curve: 'Curve', elbow: 'Elbow', wave: 'Wave', zigzag: 'Zigzag' } as const;

/** How long the head of an arrow is. */
export const headLength = (sw: number): number => sw * 3 + 4;

/** How far a curve or an elbow leaves the straight way, to the right of its direction. */
export const bendOf = ({ w, bend = 30 }: Line): number => (w * bend) / 200;

/** How high the waves and teeth of a line are, from its axis. */
export const waveHeight = ({ w, sw }: Line): number => clamp(w / 24, sw * 1.5, sw * 6 + 6);

/** How far a line's bend and end caps reach across its axis. */
export function lineReach(line: Line): number {
  const caps = [line.cap1, line.cap2].map((cap) => {
    if (!cap || cap === 'round') return 0;
    return cap === 'circle' ? line.sw * 1.6 : headLength(line.sw) * (cap === 'diamond' ? 0.45 : 0.6);
  });
  const isBent = line.style === 'curve' || line.style === 'elbow';
  const way = isBent ? Math.abs(bendOf(line)) : line.style ? waveHeight(line) : 0;
  return Math.max(way, ...caps);
}

/** How high the box of a line is, so that it can be hit. */
export const lineBand = (line: Line): number => rounded(Math.max(line.sw * 3, 12, 2 * lineReach(line) + line.sw * 2));

interface Ends {
  readonly els: readonly Readonly<{ id: string; x: number; y: number; w: number; h: number }>[];
}

/** Lays a connector between its two elements; answers whether it moved. One that has lost an end becomes a plain line. */
export function routeConnector(line: ElementOf<'line'>, { els }: Ends): boolean {
  if (!line.from && !line.to) return false;
  const [from, to] = [line.from, line.to].map((id) => els.find((element) => element.id === id));
  if (!from || !to) {
    delete line.from;
    delete line.to;
    return false;
  }
  const [start, end] = [edgePoint(from, to, line.sw * 2), edgePoint(to, from, line.sw * 2)];
  const [dx, dy] = [end.x - start.x, end.y - start.y];
  const before = [line.x, line.y, line.rot ?? 0].join();
  line.w = rounded(Math.max(1, Math.hypot(dx, dy)));
  line.h = lineBand(line);
  line.x = rounded((start.x + end.x - line.w) / 2);
  line.y = rounded((start.y + end.y - line.h) / 2);
  const rot = rounded(((Math.atan2(dy, dx) * 180) / Math.PI + 360) % 360) % 360;
  if (rot) line.rot = rot;
  else delete line.rot;
  return before !== [line.x, line.y, rot].join();
}

/** Lays every connector of a page. */
export function routeConnectors(page: { readonly els: readonly DesignElement[] }): void {
  for (const element of page.els) if (element.type === 'line') routeConnector(element, page);
}

type Box = Ends['els'][number];
const centreOf = ({ x, y, w, h }: Box) => ({ x: x + w / 2, y: y + h / 2 });

/** The point at which the straight way to the other box leaves this one, and a `gap` further on. */
function edgePoint(box: Box, other: Box, gap: number): { x: number; y: number } {
  const [centre, aim] = [centreOf(box), centreOf(other)];
  const [dx, dy] = [aim.x - centre.x, aim.y - centre.y];
  const distance = Math.hypot(dx, dy);
  if (distance === 0) return centre;
  const share = Math.min(
    dx ? box.w / 2 / Math.abs(dx) : Number.POSITIVE_INFINITY,
    dy ? box.h / 2 / Math.abs(dy) : Number.POSITIVE_INFINITY,
  );
  const reach = share + gap / distance;
  return { x: centre.x + dx * reach, y: centre.y + dy * reach };
}
