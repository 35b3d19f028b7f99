/*
 * Checks page geometry against boxes and a path whose answers can be worked out by hand. The
 * environment has to lay elements out and measure SVG paths.
 */
import { expect, test } from 'vitest';
import { getClosestPoint, globalToLocalPoint2, localToGlobal, localToGlobalPoint, rotate } from './coordinates.ts';

test('points go into an element and back', () => {
  document.body.innerHTML = `<div style="position: absolute; left: 30.5px; top: 20px">
    <div id="inner" style="position: absolute; left: 10px; top: 5px; width: 50px; height: 40px"></div></div>`;
  // The inner origin is (40.5, 25), so 9.5 is floored to 9, and on the way back 50.5 to 50.
  expect(globalToLocalPoint2(50, 30, 'inner')).toEqual({ x: 9, y: 5 });
  expect(localToGlobalPoint(10, 5, 'inner')).toEqual({ x: 50, y: 30 });
  expect(globalToLocalPoint2(50, 30, 'missing')).toEqual({ x: 0, y: 0 });
  expect(localToGlobalPoint(50, 30, 'missing')).toEqual({ x: 0, y: 0 });
  const inner = document.getElementById('inner') as HTMLElement;
  // Offsets are whole pixels: 30.5 counts as 31 here, so left is 41.
  expect(localToGlobal(inner)).toEqual({ left: 41, top: 25, right: 91, bottom: 65 });
  // Turned last, since a turned element has another bounding box.
  rotate('inner', 30);
  expect(inner.style.transform).toBe('rotate(30deg)');
});

test('the closest point of a path', () => {
  const path = document.createElementNS('http://www.w3.org/2000/svg', 'path');
  path.setAttribute('d', 'M0 0H100V100');
  // The last point lies before the start of the path, 30 and 40 away, hence 50.
  const cases = [
    { point: [50, -3], closest: [50, 0], distance: 3 },
    { point: [104, 61], closest: [100, 61], distance: 4 },
    { point: [-30, -40], closest: [0, 0], distance: 50 },
  ] as const;
  for (const { point, closest, distance } of cases) {
    const [x, y] = getClosestPoint(path, point);
    expect(Math.hypot(x - closest[0], y - closest[1])).toBeLessThanOrEqual(0.5);
    expect(getClosestPoint(path, point).distance).toBeCloseTo(distance, 1);
  }
});
