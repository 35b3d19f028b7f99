import type { Box } from '#common/utils/geometry.ts';
import type { SnapAxis } from './Snapping.ts';

/** Free room between two neighbours, in page units: along the axis, and where its mark goes across it. */
export interface Gap {
  readonly from: number;
  readonly to: number;
  readonly cross: number;
}

/** The most things with which distances are compared: in a crowded view everything would have an equal distance to something. */
const spacingMaxShapes = 200;

/** Finds where a box has the same distance to its neighbours as they have to each other or to theirs. */
export class EvenSpacing {
  private readonly references: readonly Readonly<Box>[];

  constructor(references: readonly Readonly<Box>[]) {
    this.references = references.length > spacingMaxShapes ? [] : references;
  }

  /** How far the box would have to move along the axis to each place with equal gaps around it. */
  offsets(box: Readonly<Box>, axis: SnapAxis): number[] {
    const [beforeThat, before, after, afterThat] = this.gapsAround(box, axis).map((gap) => (gap ? gap.to - gap.from : null));
    const offsets = [];
    if (before != null && after != null) offsets.push((after - before) / 2);
    if (before != null && beforeThat != null) offsets.push(beforeThat - before);
    if (after != null && afterThat != null) offsets.push(after - afterThat);
    return offsets;
  }

  /** The gaps around the box that equal the one beside them. */
  equalGaps(box: Readonly<Box>, axis: SnapAxis): Gap[] {
    const gaps = this.gapsAround(box, axis);
    const isEqual = (one?: Gap | null, other?: Gap | null) => one && other && Math.abs(one.to - one.from - other.to + other.from) < 0.6;
    return gaps.filter((gap, index) => isEqual(gap, gaps[index - 1]) || isEqual(gap, gaps[index + 1])) as Gap[];
  }

  /** The gaps along the axis: before the neighbour, before the box, after it, and after the next neighbour. */
  private gapsAround(box: Readonly<Box>, axis: SnapAxis): (Gap | null)[] {
    const { start, length, crossStart, crossLength } = axis;
    const end = (each: Readonly<Box>) => each[start] + each[length];
    const isBeside = (each: Readonly<Box>) =>
      each[crossStart] < box[crossStart] + box[crossLength] && each[crossStart] + each[crossLength] > box[crossStart];
    const row = this.references.filter(isBeside);
    const lastBefore = (place: number) => nearest(row, (each) => place - end(each));
    const firstAfter = (place: number) => nearest(row, (each) => each[start] - place);
    const before = lastBefore(box[start]);
    const after = firstAfter(end(box));
    const gap = (one?: Readonly<Box> | null, other?: Readonly<Box> | null): Gap | null => {
      if (!one || !other) return null;
      const top = Math.max(one[crossStart], other[crossStart]);
      const bottom = Math.min(one[crossStart] + one[crossLength], other[crossStart] + other[crossLength]);
      return { from: end(one), to: other[start], cross: (top + bottom) / 2 };
    };
    return [
      gap(before && lastBefore(before[start]), before),
      gap(before, box),
      gap(box, after),
      gap(after, after && firstAfter(end(after))),
    ];
  }
}

/** The box at the smallest distance that is not negative. */
function nearest(boxes: readonly Readonly<Box>[], distanceTo: (box: Readonly<Box>) => number): Readonly<Box> | null {
  let [best, least]: [Readonly<Box> | null, number] = [null, Number.POSITIVE_INFINITY];
  for (const box of boxes) {
    const distance = distanceTo(box);
    if (distance >= 0 && distance < least) [best, least] = [box, distance];
  }
  return best;
}
