import { expect, test } from 'vitest';
import { getCorner, getRotatedSize } from './geometry.ts';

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
  });
}
