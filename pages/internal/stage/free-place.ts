import { areOverlapping, type Box, type Point } from '#common/utils/geometry.ts';

/** The places for a box in an area, in steps of `gap`, from its own place outwards. */
export function placesAround(box: Readonly<Box>, area: Readonly<Box>, gap: number): readonly Point[] {
  const across = steps(box.x, area.x, area.x + area.width - box.width, gap);
  const down = steps(box.y, area.y, area.y + area.height - box.height, gap);
  const distance = ({ x, y }: Point) => Math.hypot(x - box.x, y - box.y);
  return across.flatMap((x) => down.map((y) => ({ x, y }))).sort((one, other) => distance(one) - distance(other));
}

/**
 * The nearest of those places where the box covers nothing, with `air` around it. Each thing strikes out the places that it is in the way of:
 * to look at all of thousands for each place would take long.
 */
export function nearestFreePlace(
  box: Readonly<Box>,
  area: Readonly<Box>,
  gap: number,
  taken: readonly Readonly<Box>[],
  air = 0,
): Point | undefined {
  const across = steps(box.x, area.x, area.x + area.width - box.width, gap);
  const down = steps(box.y, area.y, area.y + area.height - box.height, gap);
  const covered = across.map(() => new Uint8Array(down.length));
  for (const { x, y, width, height } of taken) {
    const rows = between(down, y - box.height - air, y + height + air);
    for (const column of covered.slice(...between(across, x - box.width - air, x + width + air))) column.fill(1, ...rows);
  }
  let [nearest, least]: [Point | undefined, number] = [undefined, Number.POSITIVE_INFINITY];
  for (const [column, x] of across.entries()) {
    for (const [row, y] of down.entries()) {
      const distance = Math.hypot(x - box.x, y - box.y);
      if (!covered[column]?.[row] && distance < least) [nearest, least] = [{ x, y }, distance];
    }
  }
  return nearest;
}

/** The first of these places where a box of this size covers nothing, with `air` around it. */
export const freePlace = (
  places: readonly Point[],
  { width, height }: Pick<Box, 'width' | 'height'>,
  taken: readonly Readonly<Box>[],
  air = 0,
): Point | undefined =>
  places.find(({ x, y }) => {
    const clear = { x: x - air, y: y - air, width: width + 2 * air, height: height + 2 * air };
    return !taken.some((other) => areOverlapping(other, clear));
  });

/** A free place in line with the nearest edges that are no further than `reach`, as long as it stays free there. */
export function inLine(place: Point, size: Pick<Box, 'width' | 'height'>, taken: readonly Readonly<Box>[], reach: number, air = 0): Point {
  const nearest = (at: number, edges: readonly number[]) => {
    const way = Math.min(...edges.map((edge) => Math.abs(edge - at)));
    return way <= reach ? (edges.find((edge) => Math.abs(edge - at) === way) ?? at) : at;
  };
  const x = nearest(
    place.x,
    taken.map((box) => box.x),
  );
  const y = nearest(
    place.y,
    taken.map((box) => box.y),
  );
  return (
    freePlace(
      [
        { x, y },
        { ...place, y },
        { ...place, x },
      ],
      size,
      taken,
      air,
    ) ?? place
  );
}

/** Places at equal distances from `start`, or from the allowed one that is nearest to it, from the first to the last one allowed. */
function steps(start: number, first: number, last: number, gap: number): number[] {
  if (last < first) return [];
  const nearest = Math.min(last, Math.max(first, start));
  const begin = nearest - Math.floor((nearest - first) / gap) * gap;
  return Array.from({ length: Math.floor((last - begin) / gap) + 1 }, (_, index) => Math.round(begin + index * gap));
}

/** Which of these rising places lie between the two: the first one, and the one after the last. */
function between(places: readonly number[], from: number, to: number): [first: number, end: number] {
  const first = places.findIndex((place) => place > from);
  const end = places.findIndex((place) => place >= to);
  return [first < 0 ? places.length : first, end < 0 ? places.length : end];
}
