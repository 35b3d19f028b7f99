/*
 * Tests connector routes by putting rectangles and a connector on a page and reading the
 * connector's points. One test tries 4000 random layouts and checks the routes against outlines
 * from a geometry library, which shares no code with the routing. The other compares four fixed
 * layouts with their exact courses.
 */
import { Box, Polygon, point, segment } from '@flatten-js/core';
import { expect, test } from 'vitest';
import type { Point } from '#common/utils/geometry.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { QZ_Page } from '../../model/QZ_Page.ts';
import { randomNumbers } from '../../testing/random-edits.ts';
import { QZ_Rectangle } from '../shapes/QZ_Rectangle.ts';
import { attachTo, shapeSides } from './attachment.ts';
import { QZ_ConnectorPath } from './QZ_ConnectorPath.ts';

/** The shape as the library sees it, larger by `grown` on every side. */
function outlineOf({ x, y, width, height, angle }: QZ_Component, grown: number): Polygon {
  // A negative `grown` shrinks the outline, so a line that merely touches the edge does not count
  // as crossing.
  const box = new Box(x - grown, y - grown, x + width + grown, y + height + grown);
  return new Polygon(box).rotate((angle * Math.PI) / 180, box.center);
}

/**
 * With a single shape both ends attach to it, since the first is then also the last.
 */
function connected(shapes: QZ_Component[], [start = '', end = '']: string[]): QZ_ConnectorPath {
  const page = new QZ_Page();
  for (const [index, shape] of shapes.entries()) page.addComponent(Object.assign(shape, { eid: `s${index}`, cid: `s${index}` }));
  const [startComp, endComp] = [attachTo(shapes[0] as QZ_Component, start), attachTo(shapes.at(-1) as QZ_Component, end)];
  const connector = Object.assign(new QZ_ConnectorPath(), { eid: 'c', cid: 'c', startComp, endComp });
  page.addComponent(connector);
  return connector;
}

test('on random layouts a route goes at right angles from outline to outline, and crosses neither shape', () => {
  const { next, pick } = randomNumbers(7);
  const shape = () =>
    Object.assign(new QZ_Rectangle(), {
      x: next(300),
      y: next(300),
      width: 4 + next(200),
      height: 4 + next(200),
      angle: pick([0, 0, next(360)]),
    });
  const side = () => pick(shapeSides) + pick(['', `_${next(101)}%`]);
  const faults: string[] = [];
  // `tried` goes up only for layouts with room, so skipped ones do not reduce the 4000.
  for (let tried = 0; tried < 4000; ) {
    const shapes = next(10) === 0 ? [shape()] : [shape(), shape()];
    const sides = [side(), side()];
    const [one, other] = shapes.map((each) => outlineOf(each, 0.5).box);
    // Two shapes need boxes that stay apart even when grown by 0.5. On one shape the ends must be
    // on different sides, told apart by their first letter, so "left" and "left_30%" are skipped.
    const hasRoom = other ? !one?.intersect(other) : sides[0]?.[0] !== sides[1]?.[0];
    if (!hasRoom) continue;
    tried++;
    const { points } = connected(shapes, sides);
    const lines = points
      .slice(1)
      .map((to, index) => segment(point((points[index] as Point).x, (points[index] as Point).y), point(to.x, to.y)));
    const crosses = shapes.some((each) => lines.some((line) => outlineOf(each, -0.1).intersect(line).length > 0));
    const isSlanted = lines.some(({ start, end }) => start.x !== end.x && start.y !== end.y);
    const ends = [
      [shapes[0], lines[0]?.start],
      [shapes.at(-1), lines.at(-1)?.end],
    ] as const;
    // An end must lie in a band 0.1 to either side of the outline, which leaves room for rounding
    // on rotated shapes.
    const isLoose = ends.some(([each, end]) => !each || !end || !outlineOf(each, 0.1).contains(end) || outlineOf(each, -0.1).contains(end));
    if (crosses || isSlanted || isLoose)
      faults.push(JSON.stringify([shapes.map((each) => [each.x, each.y, each.esize, each.angle]), sides, points]));
  }
  expect(faults.slice(0, 3)).toEqual([]);
});

// In the third case the lane runs midway between the sides at 100 and 110, so at 105. In the last
// the route leaves both shapes by the margin of 20, at -20 and 420, and crosses midway between 100
// and 200, at 150.
test.each([
  ['in line', [300, 0], ['right', 'left'], '100 50, 300 50'],
  ['round a corner', [300, 200], ['right', 'top'], '100 50, 350 50, 350 200'],
  ['close together', [110, 30], ['right', 'left'], '100 50, 105 50, 105 80, 110 80'],
  ['back to back', [300, 200], ['left', 'right'], '0 50, -20 50, -20 150, 420 150, 420 250, 400 250'],
])('shapes %s are joined the plain way', (_, [x, y], sides, course) => {
  const { points } = connected([new QZ_Rectangle(), Object.assign(new QZ_Rectangle(), { x, y })], sides);
  expect(points.map((each) => `${each.x} ${each.y}`).join(', ')).toBe(course);
});
