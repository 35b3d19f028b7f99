import { QZ_TextInput } from '../../forms/fields/QZ_TextInput.ts';
import { boxOf, sketch } from '../figures.ts';
import { filled, twinOf } from '../twin.ts';

/** A field for one line. */
export class QZ_SketchTextInput extends twinOf(QZ_TextInput, filled()) {
  override draw() {
    return sketch(this, [boxOf(this)], super.draw());
  }
}
