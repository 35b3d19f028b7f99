import { QZ_VerticalBracket } from '../../rules/QZ_VerticalBracket.ts';
import { sketch, strokes } from '../figures.ts';
import { inked, twinOf } from '../twin.ts';

/** A curly bracket over the height of its box. */
export class QZ_SketchVerticalBracket extends twinOf(QZ_VerticalBracket, inked(2)) {
  override draw() {
    return sketch(this, [strokes(this.path)]);
  }
}
