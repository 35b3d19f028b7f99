/*
 * Draws an arrow along a quadratic curve whose control point is a corner of the box between its
 * two ends. The same corner gives the head its direction, so the tip follows the curve.
 */
import { written } from '#common/utils/points.ts';
import { drawHead, placeHead } from '../base/heads.ts';
import { choice, colorBox, numberBox, PropertiesPanel, withProperties } from '../base/kind.ts';
import { strokeAlong } from '../base/stroke.ts';
import { arrowPen, thickness } from './arrow.ts';
import { Line } from './line.ts';

const curves = { up: 'Bends up', down: 'Bends down' };
const place = { ecoordinates: { startX: 0, startY: 80, endX: 120, endY: 0 } };

/** A bow between two corners of its box, at first from the bottom left to the top right. */
export class QZ_CurvedArrow extends withProperties(Line, { curveType: 'up' as keyof typeof curves }, arrowPen(), place) {
  override draw() {
    const [start, end] = this.ends;
    const corners = [
      { x: start.x, y: end.y },
      { x: end.x, y: start.y },
    ].sort((one, other) => one.y - other.y);
    // Sorted by height, the upper corner comes first. From (0, 80) to (120, 0) `up` takes (0, 0)
    // and `down` takes (120, 80).
    const corner = corners.at(this.curveType === 'down' ? 1 : 0) ?? start;
    // On a level or upright line the corner can fall on the end itself and would give no
    // direction; the start serves instead.
    const head = placeHead('arrow', end, corner.x === end.x && corner.y === end.y ? start : corner, this.arrowWidth);
    const pen = { color: this.arrowColor, width: this.arrowWidth };
    return strokeAlong(this, `M${written(start)}Q${written(corner)} ${written(end)}`, pen, drawHead(head));
  }
}

export class QZ_CurvedArrowSettings extends PropertiesPanel<QZ_CurvedArrow> {
  override controls() {
    return [
      colorBox('Arrow colour', this.property('arrowColor')),
      numberBox('Arrow width', this.property('arrowWidth'), thickness),
      choice('Curve', this.property('curveType'), curves),
    ];
  }
}
