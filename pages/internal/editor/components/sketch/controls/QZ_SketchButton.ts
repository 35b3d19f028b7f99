import { tones } from '../../base/kind.ts';
import { QZ_Button2 } from '../../forms/buttons/QZ_Button2.ts';
import { boxFigure, sketch } from '../figures.ts';
import { sketchFill, twinOf } from '../twin.ts';

/** A button with a label and, if wanted, an icon. */
export class QZ_SketchButton extends twinOf(QZ_Button2, { ...sketchFill(tones.line, 'hachure'), fontColor: tones.ink }) {
  override draw() {
    return sketch(this, [boxFigure(this)], super.draw());
  }
}
