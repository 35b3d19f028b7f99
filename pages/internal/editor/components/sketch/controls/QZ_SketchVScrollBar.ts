/*
 * Draws the whole scroll bar in ink, without the base class's content, and offers controls for the
 * thumb.
 */
import { hexToRGB } from '#common/utils/colours.ts';
import { colorRow, PropertiesPanel, pixelRow, slider } from '../../base/kind.ts';
import { percent, within } from '../../forms/field.ts';
import { QZ_VScrollBar } from '../../forms/values/QZ_VScrollBar.ts';
import { boxFigure, fillOnly, rectangle, sketch, thicknessOf } from '../figures.ts';
import { sketchFill, twinOf } from '../twin.ts';

/** A scroll bar. */
export class QZ_SketchVScrollBar extends twinOf(QZ_VScrollBar, sketchFill(), ['bgColor', 'lineColor']) {
  override draw() {
    const { width, height } = this;
    // With the inset at most half the width, the thumb's width cannot fall below 0.
    const [inset, length] = [Math.min(thicknessOf(this), width / 2), within(this.thumbSize, 0, height)];
    // `position` is a percentage of the full height, held back by the thumb's length: at height
    // 200 with a thumb of 50, position 90 gives 180, limited to 150. Positions from 75 up
    // therefore look alike.
    const top = within((this.position * height) / 100, 0, height - length);
    const thumb = fillOnly(rectangle(inset, top, width - 2 * inset, length), { fill: hexToRGB(this.thumbColor, 1) });
    return sketch(this, [boxFigure(this), thumb]);
  }
}

export class QZ_SketchVScrollBarSettings extends PropertiesPanel<QZ_SketchVScrollBar> {
  override controls() {
    return [
      slider('Position', this.property('position'), percent),
      pixelRow('Thumb length', this.property('thumbSize'), 9999),
      colorRow('Thumb', this.property('thumbColor')),
    ];
  }
}
