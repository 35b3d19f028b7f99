import type { Box } from '#common/utils/geometry.ts';
import { EvenSpacing, type Gap } from './spacing.ts';

/** An axis of the page, with the names that a box has for it. */
export interface SnapAxis {
  readonly start: 'x' | 'y';
  readonly length: 'width' | 'height';
  readonly crossStart: 'x' | 'y';
  readonly crossLength: 'width' | 'height';
}
export const across: SnapAxis = { start: 'x', length: 'width', crossStart: 'y', crossLength: 'height' };
export const down: SnapAxis = { start: 'y', length: 'height', crossStart: 'x', crossLength: 'width' };

/** The position of a snapping line within a box: its start, its middle or its end. */
export type Part = 0 | 0.5 | 1;
export const allParts: readonly Part[] = [0, 0.5, 1];

/** A line through an edge or the middle of several boxes, in page units. */
export interface Guide {
  readonly at: number;
  readonly from: number;
  readonly to: number;
}

/** The match of a box with others on one axis. */
export interface Match {
  /** How far the box must move to be there; null when nothing is near. */
  readonly offset: number | null;
  readonly guides: readonly Guide[];
  readonly gaps: readonly Gap[];
}

/** The gap to the upright box around something turned is none that one sees. */
export type Reference = Readonly<Box> & { readonly isTurned?: boolean };

/** The boxes that a moving one can line up with. They are sorted once; each step then looks at its neighbours only. */
export class Snapping {
  private readonly lines: { readonly [Start in 'x' | 'y']: readonly Line[] };
  private readonly spacing: EvenSpacing;

  /** Whatever lies nearer than `reach` page units attracts, and so do equal gaps between those that are `spaced`. */
  constructor(
    references: readonly Reference[],
    private readonly reach: number,
    spaced = references,
  ) {
    this.lines = { x: linesOf(references, across), y: linesOf(references, down) };
    this.spacing = new EvenSpacing(spaced.filter(({ isTurned }) => !isTurned));
  }

  /** Only these parts of the box move, so only they can line up. Equal gaps count for a box that moves as a whole. */
  match(box: Readonly<Box>, axis: SnapAxis, parts: readonly Part[]): Match {
    const isWhole = parts.length === allParts.length;
    const places = parts.map((part) => lineOf(box, axis, part));
    const nearest = smallest(places.map((place) => this.nearestTo(place, axis)));
    const spaced = isWhole ? this.spacing.offsets(box, axis) : [];
    const offset = smallest([...(nearest === null ? [] : this.firstAsNear(places, axis, Math.abs(nearest))), ...spaced]);
    if (offset === null || Math.abs(offset) > this.reach) return { offset: null, guides: [], gaps: [] };
    const there = { ...box, [axis.start]: box[axis.start] + offset };
    const guides = parts.flatMap((part) => this.guideAt(there, axis, part) ?? []);
    return { offset, guides, gaps: isWhole ? this.spacing.equalGaps(there, axis) : [] };
  }

  private nearestTo(place: number, axis: SnapAxis): number {
    const lines = this.lines[axis.start];
    const index = firstFrom(lines, place);
    const distances = [lines[index - 1], lines[index]].map((line) => (line ? line.at - place : Number.POSITIVE_INFINITY));
    return smallest(distances) ?? Number.POSITIVE_INFINITY;
  }

  /** The offset to the nearest line. Of several that are equally near, that of the first reference counts, whatever lies behind it. */
  private firstAsNear(places: readonly number[], axis: SnapAxis, distance: number): number[] {
    const lines = this.lines[axis.start];
    for (const place of places) {
      let first: Line | undefined;
      for (let index = firstFrom(lines, place - distance - same); index < lines.length; index++) {
        const line = lines[index] as Line;
        if (line.at > place + distance + same) break;
        if (!first || line.order < first.order) first = line;
      }
      if (first) return [first.at - place];
    }
    return [];
  }

  /** The guide on which the box lies, as long as it takes to reach all that it goes through. */
  private guideAt(box: Readonly<Box>, axis: SnapAxis, part: Part): Guide | null {
    const at = lineOf(box, axis, part);
    const lines = this.lines[axis.start];
    let [from, to] = [box[axis.crossStart], box[axis.crossStart] + box[axis.crossLength]];
    const first = firstFrom(lines, at - same);
    if (!isSame(lines[first]?.at, at)) return null;
    for (let index = first; isSame(lines[index]?.at, at); index++) {
      from = Math.min(from, (lines[index] as Line).from);
      to = Math.max(to, (lines[index] as Line).to);
    }
    return { at, from, to };
  }
}

interface Line extends Guide {
  /** The place of its box among the references. */
  readonly order: number;
}

const same = 0.01;
const isSame = (one: number | undefined, other: number) => one !== undefined && Math.abs(one - other) <= same;

const lineOf = (box: Readonly<Box>, { start, length }: SnapAxis, part: Part) => box[start] + box[length] * part;

function linesOf(boxes: readonly Readonly<Box>[], axis: SnapAxis): Line[] {
  const { crossStart, crossLength } = axis;
  const lines = boxes.flatMap((box, order) =>
    allParts.map((part) => ({ at: lineOf(box, axis, part), from: box[crossStart], to: box[crossStart] + box[crossLength], order })),
  );
  return lines.sort((one, other) => one.at - other.at);
}

/** The index of the first line at this place or after it. */
function firstFrom(lines: readonly Line[], place: number): number {
  let [low, high] = [0, lines.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((lines[middle] as Line).at < place) low = middle + 1;
    else high = middle;
  }
  return low;
}

/** The one nearest to zero. */
function smallest(offsets: readonly number[]): number | null {
  return offsets.reduce<number | null>((best, offset) => (best === null || Math.abs(offset) < Math.abs(best) ? offset : best), null);
}
