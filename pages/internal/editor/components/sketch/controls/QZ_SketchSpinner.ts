import { within } from '../../forms/field.ts';
import { QZ_Spinner } from '../../forms/fields/QZ_Spinner.ts';
import { boxOf, sketch, strokes } from '../figures.ts';
import { filled, twinOf } from '../twin.ts';

/** A value with an arrow up and an arrow down. */
export class QZ_SketchSpinner extends twinOf(QZ_Spinner, filled()) {
  override draw() {
    const divider = within(this.width - 2 * this.textPadding - this.fontSize, 0, this.width);
    return sketch(this, [boxOf(this), strokes(`M${divider} 0V${this.height}`)], super.draw());
  }
}
