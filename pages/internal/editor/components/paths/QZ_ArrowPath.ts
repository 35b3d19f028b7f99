/*
 * Draws an arrow whose bends the user sets by hand. Until way points are stored, its course is
 * worked out from the two end coordinates. Pulling any handle stores the full list of points, and
 * from then on that list decides the course.
 */
import type { Point } from '#common/utils/geometry.ts';
import { distance } from '#common/utils/points.ts';
import type { Handle } from '../../model/Handle.ts';
import { placeBeside } from './labels.ts';
import { attracted, Path } from './Path.ts';
import { simplifyPath } from './route.ts';

export { PathPanel as QZ_ArrowPathSettings, PathToolbar as QZ_ArrowPathQuickSettings } from './path-panels.ts';

/** An arrow through points of the user's choice. */
export class QZ_ArrowPath extends Path {
  /** The way points alone count, once it has some. It starts as a step between its ends. */
  override get points(): readonly Point[] {
    if (this.wayPointsJSON.length > 1) return this.wayPointsJSON;
    const { startX, startY, endX, endY } = this.ecoordinates;
    // Halfway between the ends: from (0, 0) to (200, 80) the step goes through (100, 0) and (100,
    // 80).
    const x = (startX + endX) / 2;
    return simplifyPath([
      { x: startX, y: startY },
      { x, y: startY },
      { x, y: endY },
      { x: endX, y: endY },
    ]);
  }

  override handles(): Handle[] {
    const { points } = this;
    // `all` stays as it was when the handles were made, so repeated calls during one pull replace
    // the same point instead of adding more. Each axis snaps separately to a neighbour within
    // reach; an end has only one.
    const pullOf = (all: readonly Point[], index: number) => (to: Point, reach: number) => {
      const neighbours = [all[index - 1], all[index + 1]];
      const inLine = (axis: keyof Point) =>
        attracted(
          to[axis],
          neighbours.map((point) => point?.[axis]),
          reach,
        );
      this.setPoints(all.with(index, { x: inLine('x'), y: inLine('y') }));
    };
    const words = this.labelBoxes();
    const middles = points.slice(1).flatMap((next, index): Handle[] => {
      const point = points[index] as Point;
      const middle = placeBeside(words, point, next);
      // The new bend exists only in this copy until the handle is pulled.
      const pull = pullOf(points.toSpliced(index + 1, 0, middle), index + 1);
      // Pieces shorter than 32 get no middle handle.
      return distance(point, next) < 32 ? [] : [{ ...middle, look: 'middle', label: 'Drag to add a bend', pull }];
    });
    const own = points.map((point, index): Handle => {
      const handle = { ...point, look: 'point', label: 'Drag to move this end', pull: pullOf(points, index) } as const;
      if (index === 0 || index === points.length - 1) return handle;
      return { ...handle, label: 'Drag to move, double-click to remove', doubleClick: () => this.setPoints(points.toSpliced(index, 1)) };
    });
    return [...middles, ...own];
  }
}
