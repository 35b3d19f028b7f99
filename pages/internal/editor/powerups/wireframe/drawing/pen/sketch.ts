/*
 * Makes SVG path data that looks drawn by hand. A seed is hashed into the start of a number
 * stream, and a hand takes its next number from that one stream whenever it shifts a point. The
 * same calls in the same order therefore give the same strokes, while an added, dropped or
 * reordered draw changes those after it.
 */
import { clamp } from '#contract/clamp.ts';
import { r1 } from './definitions.ts';
import type { NotePoint } from './notes.ts';

/** Numbers from 0 to 1, always the same ones for a seed. */
export function rng(seed: string | number | undefined): () => number {
  let state = 2166136261;
  // An empty string, 0 and undefined all become 'x', so they share one sequence.
  const text = String(seed || 'x');
  // An FNV-1a hash over the UTF-16 units. `Math.imul` keeps the low 32 bits exact, which a plain
  // product would lose.
  for (let index = 0; index < text.length; index++) state = Math.imul(state ^ text.charCodeAt(index), 16777619);
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)) ^ mixed;
    // `>>> 0` makes the value unsigned, and dividing by 2^32 keeps it below 1.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296;
  };
}

/** The hand that draws one widget: the same lines each time, and others than its neighbour's. */
export class Hand {
  private readonly next: () => number;

  constructor(seed: string) {
    this.next = rng(seed);
  }

  /** A random way off, of at most that much. */
  readonly jit = (most: number): number => (this.next() * 2 - 1) * most;

  /** Gently bent lines from point to point. */
  poly(points: readonly NotePoint[], isClosed: boolean, sw: number): string {
    // Thicker lines stray further: a width of 1 gives 0.8 + 0.3 = 1.1 pixels, and from about 2.7
    // on the limit of 1.6 holds.
    const off = Math.min(1.6, 0.8 + 0.3 * sw);
    const at = (place: number, most: number) => r1(place + this.jit(most));
    const [first] = points as [NotePoint];
    let d = '';
    for (const [index, [x, y]] of points.entries()) {
      // Takes two numbers in each round, though only the first start is written. Taking them only
      // there would shift the sequence and redraw the later strokes.
      const start = `${at(x, off)} ${at(y, off)}`;
      if (index === 0) d = `M${start}`;
      const next = points[index + 1];
      if (!next && !isClosed) break;
      const [toX, toY] = next ?? first;
      d += `Q${at((x + toX) / 2, 1.4 * off)} ${at((y + toY) / 2, 1.4 * off)} `;
      // A closed shape ends on its exact first point, while its start has strayed a little, so the
      // two ends need not meet.
      d += next ? `${at(toX, off)} ${at(toY, off)}` : `${r1(toX)} ${r1(toY)}`;
    }
    return d;
  }

  /** Clockwise round a box with round corners. */
  round(x: number, y: number, w: number, h: number, r: number, sw: number): string {
    const off = Math.min(1.6, 0.8 + 0.3 * sw);
    const near = ([px, py]: NotePoint) => `${r1(px + this.jit(0.5 * off))} ${r1(py + this.jit(0.5 * off))}`;
    const [right, bottom] = [x + w, y + h];
    const sides: [from: NotePoint, to: NotePoint, corner: NotePoint, next: NotePoint][] = [
      [
        [x + r, y],
        [right - r, y],
        [right, y],
        [right, y + r],
      ],
      [
        [right, y + r],
        [right, bottom - r],
        [right, bottom],
        [right - r, bottom],
      ],
      [
        [right - r, bottom],
        [x + r, bottom],
        [x, bottom],
        [x, bottom - r],
      ],
      [
        [x, bottom - r],
        [x, y + r],
        [x, y],
        [x + r, y],
      ],
    ];
    let d = `M${r1(x + r + this.jit(off))} ${r1(y + this.jit(0.5 * off))}`;
    for (const [from, to, corner, next] of sides) {
      const [middleX, middleY] = [(from[0] + to[0]) / 2, (from[1] + to[1]) / 2];
      // The first curve bends along the side, the second turns the corner with the corner itself
      // as control point.
      d += `Q${r1(middleX + this.jit(1.4 * off))} ${r1(middleY + this.jit(1.4 * off))} ${near(to)}Q${near(corner)} ${near(next)}`;
    }
    return d;
  }

  /** A closed ring that is slightly uneven. */
  ring(cx: number, cy: number, rx: number, ry: number, sw: number): string {
    const off = 0.6 * Math.min(1.2, 0.5 + 0.2 * sw);
    // A radius of 30 gives 20 points; small rings keep at least 10, large ones stop at 28.
    const count = clamp(Math.round(Math.max(rx, ry) / 1.5), 10, 28);
    const start = this.next() * 2 * Math.PI;
    const points = Array.from({ length: count }, (_, index): NotePoint => {
      const angle = start + (index / count) * 2 * Math.PI;
      const out = this.jit(off);
      return [cx + (rx + out) * Math.cos(angle), cy + (ry + out) * Math.sin(angle)];
    });
    const middle = (one: NotePoint, other: NotePoint) => `${r1((one[0] + other[0]) / 2)} ${r1((one[1] + other[1]) / 2)}`;
    const last = points[count - 1] as NotePoint;
    const curves = points.map(
      (point, index) => `Q${r1(point[0])} ${r1(point[1])} ${middle(point, points[index + 1] ?? (points[0] as NotePoint))}`,
    );
    // The uneven points are only control points; the curves meet halfway between them, which keeps
    // the joints smooth. The last curve ends where the path began, so `Z` adds no visible edge.
    return `M${middle(last, points[0] as NotePoint)}${curves.join('')}Z`;
  }
}
