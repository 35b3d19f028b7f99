import { expect, test } from 'vitest';
import { calculateDimensions, computePoints, getCorner, getRotatedDimensions, getRotatedSize } from './geometry.ts';

const close = (value: object) =>
  Object.fromEntries(
    Object.entries(value).map(([name, number]) => [name, typeof number === 'number' ? expect.closeTo(number, 6) : number]),
  );

test('a quarter turn stands a box on end about its centre', () => {
  expect(getRotatedSize(0, 0, 100, 50, 90)).toEqual(close({ x: 25, y: -25, width: 50, height: 100 }));
  expect(getCorner(10, 10, 20, 10, Math.PI / 2)).toEqual(close({ x: 10, y: 20 }));
});

for (const angle of [0, 30, 135, -200]) {
  test(`the box turned by ${angle} degrees bounds its turned corners`, () => {
    const corners = [0, 80].flatMap((x) => [10, 40].map((y) => getCorner(40, 25, x, y, (angle * Math.PI) / 180)));
    const [xs, ys] = [corners.map(({ x }) => x), corners.map(({ y }) => y)];
    const [x, y] = [Math.min(...xs), Math.min(...ys)];
    const bounds = close({ x, y, width: Math.max(...xs) - x, height: Math.max(...ys) - y });
    expect(getRotatedSize(0, 10, 80, 30, angle)).toEqual(bounds);
    expect(getRotatedDimensions(80, 30, 0, 10, angle)).toEqual(bounds);
  });
}

const lines = [
  { line: 'to the lower right', from: [10, 10], to: [40, 30], startType: 'topLeft', start: [5, 5], end: [35, 25] },
  { line: 'to the lower left', from: [40, 10], to: [10, 30], startType: 'topRight', start: [35, 5], end: [5, 25] },
  { line: 'to the upper right', from: [10, 30], to: [40, 10], startType: 'bottomLeft', start: [5, 25], end: [35, 5] },
  { line: 'to the upper left', from: [40, 30], to: [10, 10], startType: 'bottomRight', start: [35, 25], end: [5, 5] },
  { line: 'straight down', from: [10, 10], to: [10, 30], startType: 'topRight', start: [5, 5], end: [5, 25] },
  { line: 'straight to the right', from: [10, 10], to: [40, 10], startType: 'bottomLeft', start: [5, 5], end: [35, 5] },
] as const;

for (const { line, from, to, startType, start, end } of lines) {
  test(`a line ${line} starts at the ${startType}`, () => {
    const { x, y, width, height, ...inner } = calculateDimensions(from[0], from[1], to[0], to[1], 5);
    expect([x, y, width, height]).toEqual([10, Math.min(from[1], to[1]), Math.abs(to[0] - from[0]), Math.abs(to[1] - from[1])]);
    expect(inner).toEqual({ startType, startx: start[0], starty: start[1], endx: end[0], endy: end[1] });
    expect(computePoints(startType, x, y, width, height)).toEqual({ startx: from[0], starty: from[1], endx: to[0], endy: to[1] });
  });
}

test('an unknown corner gives no points', () => {
  expect(computePoints('middle', 0, 0, 1, 1)).toEqual({});
});
