/*
 * Inks a box in the component's size under the content that the base class draws.
 */
import { QZ_TextInput } from '../../forms/fields/QZ_TextInput.ts';
import { boxFigure, sketch } from '../figures.ts';
import { sketchFill, twinOf } from '../twin.ts';

/** A field for one line. */
export class QZ_SketchTextInput extends twinOf(QZ_TextInput, sketchFill()) {
  override draw() {
    return sketch(this, [boxFigure(this)], super.draw());
  }
}
