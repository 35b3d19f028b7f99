/*
 * Draws a straight line with a bar at both ends, leaving the geometry to `straight` of `Line`; the
 * properties here add only its shadow, colour and width.
 */
import { colorBox, numberBox, PropertiesPanel, shadow, withProperties } from '../base/kind.ts';
import { thickness } from './arrow.ts';
import { Line } from './line.ts';

/** A line between two bars, which marks a distance. */
export class QZ_Dimension extends withProperties(Line, shadow(), { lineColor: '#333333', lineWidth: 1 }) {
  override draw() {
    return this.straight({ color: this.lineColor, width: this.lineWidth }, 'bar', 'bar');
  }
}

export class QZ_DimensionSettings extends PropertiesPanel<QZ_Dimension> {
  override controls() {
    return [colorBox('Line colour', this.property('lineColor')), numberBox('Line width', this.property('lineWidth'), thickness)];
  }
}
