/*
 * Turns path data into a vector node whose box fits the drawn line. The path is made absolute,
 * reduced to simple segments and scaled; its extent is then measured, and the points are shifted
 * so that the box begins at 0 0.
 */
import { absolutize, normalize, parsePath } from 'path-data-parser';
import { r1 } from '#editor/powerups/wireframe/drawing/pen/definitions.ts';
import { type FigmaNode, type FigmaNodeOptions, FigmaVector } from './nodes.ts';

type Point = readonly [x: number, y: number];

/** Path data at a place and in a scale. Figma takes lines and curves from fixed points, and has the node at their top left corner. */
export function vector(d: string, x: number, y: number, scale: number, options: FigmaNodeOptions): FigmaNode {
  const segments = normalize(absolutize(parsePath(d))).map(({ key, data }) => ({ key, points: pairs(data.map((value) => value * scale)) }));
  // The control points of a curve may lie far outside it, so the curve is measured by points along
  // it, from the end of the segment before.
  const reached = segments.flatMap(({ key, points }, index) => {
    const from = segments[index - 1]?.points.at(-1);
    return key === 'C' && from ? alongCurve(from, points) : points;
  });
  const [xs, ys] = [reached.map((point) => point[0]), reached.map((point) => point[1])];
  const [left, top] = [Math.min(...xs), Math.min(...ys)];
  const shifted = (points: readonly Point[]) => points.map((point) => `${r3(point[0] - left)} ${r3(point[1] - top)}`).join(' ');
  const data = segments.map(({ key, points }) => `${key} ${shifted(points)}`.trim()).join(' ');
  const box = { x: r1(x + left), y: r1(y + top), width: Math.max(...xs) - left, height: Math.max(...ys) - top };
  // Options come after the measured box and can replace its fields.
  return FigmaVector({ ...box, ...options, vectorPaths: [{ windingRule: options.fills?.length ? 'NONZERO' : 'NONE', data }] });
}

const r3 = (value: number) => Math.round(value * 1000) / 1000;

const pairs = (data: readonly number[]): Point[] =>
  Array.from({ length: data.length / 2 }, (_, index) => [data[2 * index] as number, data[2 * index + 1] as number]);

/**
 * Both ends, 0 and 1, are included.
 */
const steps = Array.from({ length: 17 }, (_, index) => index / 16);

/**
 * From 0,0 to 10,0 with control points 0,10 and 10,10, the curve reaches a height of 7.5 at t =
 * 0.5, not 10.
 */
function alongCurve(from: Point, points: readonly Point[]): Point[] {
  const [a, b, to] = points as [Point, Point, Point];
  const at = (t: number, axis: 0 | 1) =>
    (1 - t) ** 3 * from[axis] + 3 * (1 - t) ** 2 * t * a[axis] + 3 * (1 - t) * t ** 2 * b[axis] + t ** 3 * to[axis];
  return steps.map((t) => [at(t, 0), at(t, 1)]);
}
