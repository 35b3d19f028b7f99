import type { Box, Point } from '#common/utils/geometry.ts';
import type { DesignElement, DesignPage } from '#contract/powerups/design.ts';
import { middleOf, uprightBox } from '#stage/boxes.ts';
import { freePlace, placesAround } from '#stage/free-place.ts';

export const boxOfElement = ({ x, y, w, h, rot = 0 }: DesignElement): Box => uprightBox({ x, y, width: w, height: h, angle: rot });

/** What takes more than this share of the page is a ground to put things on. */
const groundShare = 0.5;

/** The middle of the free place that is nearest to a box in what shows of the page; where all is full, of the place where it covers least. */
export function freePoint({ w, h, els }: DesignPage, box: Readonly<Box>, seen: Readonly<Box> = { x: 0, y: 0, width: w, height: h }): Point {
  const isGround = (element: DesignElement) => element.w * element.h > groundShare * w * h;
  const taken = els.filter((element) => !element.hidden && !isGround(element)).map(boxOfElement);
  const gap = Math.max(4, Math.round(Math.min(w, h) / 50));
  const wide = box.width > seen.width && { x: box.x, width: box.width };
  const high = box.height > seen.height && { y: box.y, height: box.height };
  const places = placesAround(box, { ...seen, ...wide, ...high }, gap);
  const place = freePlace(places, box, taken, gap / 2) ?? leastCovering(places, box, taken) ?? box;
  return middleOf({ ...box, ...place });
}

function leastCovering(places: readonly Point[], { width, height }: Readonly<Box>, taken: readonly Box[]): Point | undefined {
  const shared = (start: number, length: number, other: number, otherLength: number) =>
    Math.max(0, Math.min(start + length, other + otherLength) - Math.max(start, other));
  const covered = ({ x, y }: Point) =>
    taken.reduce((sum, box) => sum + shared(x, width, box.x, box.width) * shared(y, height, box.y, box.height), 0);
  const least = Math.min(...places.map(covered));
  return places.find((place) => covered(place) === least);
}
