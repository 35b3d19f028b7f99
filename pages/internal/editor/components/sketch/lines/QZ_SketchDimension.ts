import { hexToRGB } from '#common/utils/colours.ts';
import { PropertiesPanel } from '../../base/kind.ts';
import { within } from '../../forms/field.ts';
import { QZ_Dimension } from '../../lines/QZ_Dimension.ts';
import { inked, twinOf } from '../twin.ts';
import { sketchLine } from './line.ts';

/** A line with a head at each end, which marks a distance. It shows at any width. */
export class QZ_SketchDimension extends twinOf(QZ_Dimension, inked(), ['lineColor', 'lineWidth']) {
  override draw() {
    return sketchLine(this, ['arrow', 'arrow'], { stroke: hexToRGB(this.borderColor, 1), strokeWidth: within(this.borderWidth, 0) || 1 });
  }
}

export class QZ_SketchDimensionSettings extends PropertiesPanel {}
