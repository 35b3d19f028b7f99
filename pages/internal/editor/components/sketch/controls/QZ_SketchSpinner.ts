/*
 * Inks a box and a divider under the base class's own content.
 */
import { within } from '../../forms/field.ts';
import { QZ_Spinner } from '../../forms/fields/QZ_Spinner.ts';
import { boxFigure, sketch, strokes } from '../figures.ts';
import { sketchFill, twinOf } from '../twin.ts';

/** A value with an arrow up and an arrow down. */
export class QZ_SketchSpinner extends twinOf(QZ_Spinner, sketchFill()) {
  override draw() {
    // Width 100, padding 5 and font size 14 put the divider at 76; the limits keep it inside a
    // narrow field.
    const divider = within(this.width - 2 * this.textPadding - this.fontSize, 0, this.width);
    return sketch(this, [boxFigure(this), strokes(`M${divider} 0V${this.height}`)], super.draw());
  }
}
