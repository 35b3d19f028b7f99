/*
 * Holds the geometry that lines share. The two end points are kept in `ecoordinates`; `ends`
 * shifts them to the component's corner, `straight` places a head at each and strokes between the
 * necks of the heads, and `straighten` rewrites the stored points. The toolbar buttons reach
 * `straighten` through the `edit` of the settings they are given.
 */
import type { TemplateResult } from 'lit';
import type { Point } from '#common/utils/geometry.ts';
import { linesThrough } from '#common/utils/points.ts';
import { drawHead, type HeadName, placeHead } from '../base/heads.ts';
import { QZ_Component, toolButton, withProperties } from '../base/kind.ts';
import { type Pen, strokeAlong } from '../base/stroke.ts';

/** A line between two points. Only the line itself takes the pointer. */
export abstract class Line extends withProperties(QZ_Component, { ecoordinates: { startX: 0, startY: 0, endX: 160, endY: 0 } }) {
  override readonly POINTSELECT = true;

  /** Start and end from the component's corner. */
  get ends(): [Point, Point] {
    const { startX, startY, endX, endY } = this.ecoordinates;
    const { x, y } = this;
    return [
      { x: startX - x, y: startY - y },
      { x: endX - x, y: endY - y },
    ];
  }

  protected straight(pen: Pen, startHead: HeadName = 'noArrow', endHead: HeadName = 'noArrow'): TemplateResult {
    const [start, end] = this.ends;
    // Each head takes its own end first and the opposite end second. The stroke then joins the
    // necks, not the end points.
    const both = [placeHead(startHead, start, end, pen.width), placeHead(endHead, end, start, pen.width)];
    return strokeAlong(this, linesThrough(both.map(({ neck }) => neck)), pen, both.map(drawHead));
  }

  /** Stands upright or lies flat, as long as before. Its upper or left point stays; `lean` keeps an upright one off the exact vertical. */
  straighten(way: 'vertical' | 'horizontal', lean = 0): void {
    if (this.transformLock) return;
    const place = this.ecoordinates;
    const { startX, startY, endX, endY } = place;
    // Measured before an end moves: from (10, 50) to (40, 10) it is hypot(30, -40) = 50.
    const length = Math.hypot(endX - startX, endY - startY);
    if (way === 'vertical' && startX !== endX) {
      // The end with the smaller y stays: (10, 50) to (40, 10) keeps its end, and the start
      // becomes (40, 60). At equal heights the end point stays too.
      const moved = startY < endY ? { endX: startX - lean, endY: startY + length } : { startX: endX - lean, startY: endY + length };
      this.ecoordinates = { ...place, ...moved };
    } else if (way === 'horizontal' && startY !== endY) {
      // The same by x: (10, 50) to (40, 10) keeps its start, and the end becomes (60, 50).
      const moved = startX < endX ? { endX: startX + length, endY: startY } : { startX: endX + length, startY: endY };
      this.ecoordinates = { ...place, ...moved };
    }
  }
}

export const straighteningButtons = (settings: { edit(assign: (line: Line) => void): void }, lean = 0): TemplateResult[] => [
  toolButton('Make vertical', 'arrows-vertical', () => settings.edit((line) => line.straighten('vertical', lean))),
  toolButton('Make horizontal', 'arrows-horizontal', () => settings.edit((line) => line.straighten('horizontal'))),
];
