/*
 * Turns lists of points into SVG path data for closed outlines. Polygons, whether stretched to a
 * box, laid around a way or set at its end as an arrow head, are written by polygonPathData, while
 * the curved outlines write their own commands. Numbers pass through path, which rounds them, and
 * nothing is kept between calls.
 */
import { path } from './markup.ts';

export type PathPoint = readonly [x: number, y: number];

/** A closed polygon, stretched so that it fills the box. */
export function poly(places: readonly PathPoint[], w: number, h: number): string {
  // Least and extent are measured first, so the outline touches all four sides. Five rays span
  // about 1.9 across but 1.81 down, and without this would leave gaps.
  const [left, width] = spanOf(places.map(([x]) => x));
  const [top, height] = spanOf(places.map(([, y]) => y));
  return polygonPathData(places.map(([x, y]) => [((x - left) * w) / width, ((y - top) * h) / height]));
}

export const polygonPathData = (places: readonly PathPoint[]): string =>
  places.length > 0 ? `${places.map(([x, y], index) => path(index ? 'L' : 'M', x, y)).join(' ')} Z` : '';

/** The outline of a way that is so thick. */
export function band(places: readonly PathPoint[], thickness: number): string {
  const sides = places.map(([x, y], index) => {
    const [[fromX, fromY], [toX, toY]] = [places[index - 1] ?? [x, y], places[index + 1] ?? [x, y]];
    // Where both neighbours coincide the length is 0; dividing by 1 instead gives no offset rather
    // than NaN.
    const length = Math.hypot(toX - fromX, toY - fromY) || 1;
    // The direction turned by a quarter: for a way to the right and a thickness of 4, the offset
    // is 0 across and 2 down.
    const [dx, dy] = [((fromY - toY) / length) * (thickness / 2), ((toX - fromX) / length) * (thickness / 2)];
    return { left: [x + dx, y + dy] as const, right: [x - dx, y - dy] as const };
  });
  // One side runs forward and the other back, or the outline would cross itself.
  return polygonPathData([...sides.map(({ left }) => left), ...sides.map(({ right }) => right).reverse()]);
}

/** The head of an arrow at the end of a way that is so thick. */
export function headAt(places: readonly PathPoint[], thickness: number, factor: number): string {
  const [[endX, endY], [fromX, fromY]] = [places.at(-1) ?? [0, 0], places.at(-2) ?? [0, 0]];
  const length = Math.hypot(endX - fromX, endY - fromY) || 1;
  const [ux, uy] = [(endX - fromX) / length, (endY - fromY) / length];
  // The base sits at the end of the way and the tip lies beyond it: thickness 4 and factor 3 reach
  // 10.8 further.
  const [half, reach] = [(thickness * factor) / 2, 0.9 * thickness * factor];
  return polygonPathData([
    [endX - uy * half, endY + ux * half],
    [endX + ux * reach, endY + uy * reach],
    [endX + uy * half, endY - ux * half],
  ]);
}

/** A closed curve through the places. */
export function smooth(places: readonly PathPoint[]): string {
  const at = (index: number) => places.at(index % places.length) ?? [0, 0];
  const curves = places.map((place, index) => {
    const [before, next, after] = [at(index + places.length - 1), at(index + 1), at(index + 2)];
    // Handles run parallel to the line between a place's neighbours, on both its sides, so curves
    // meet without a kink.
    const leaving = [place[0] + (next[0] - before[0]) / 6, place[1] + (next[1] - before[1]) / 6];
    const arriving = [next[0] - (after[0] - place[0]) / 6, next[1] - (after[1] - place[1]) / 6];
    return path('C', ...leaving, ...arriving, ...next);
  });
  return `${path('M', ...at(0))} ${curves.join(' ')} Z`;
}

/** An ellipse with so many lobes. */
export function scallop(count: number, depth: number, w: number, h: number): string {
  const at = (index: number, reach: number) => {
    const angle = -Math.PI / 2 + (index * 2 * Math.PI) / count;
    return [w / 2 + (w / 2) * reach * Math.cos(angle), h / 2 + (h / 2) * reach * Math.sin(angle)];
  };
  const lobes = Array.from({ length: count }, (_, index) => path('Q', ...at(index + 0.5, 1 + 0.9 * depth), ...at(index + 1, 1 - depth)));
  return `${path('M', ...at(0, 1 - depth))} ${lobes.join(' ')} Z`;
}

/** The points of a star with so many rays, for `poly`. */
export const rays = (count: number, inner: number): PathPoint[] =>
  Array.from({ length: count * 2 }, (_, index) => {
    const [reach, angle] = [index % 2 ? inner : 1, (index * Math.PI) / count - Math.PI / 2];
    return [reach * Math.cos(angle), reach * Math.sin(angle)];
  });

function spanOf(values: readonly number[]): [least: number, extent: number] {
  const least = Math.min(...values);
  // A flat list gets the extent 1, as poly divides by it.
  return [least, Math.max(...values) - least || 1];
}
