import { QZ_Circle2 } from '../../shapes/QZ_Circle2.ts';
import { oval, sketch } from '../figures.ts';
import { sketchFill, twinOf } from '../twin.ts';

/** The largest circle in the middle of its box, with a text. */
export class QZ_SketchCircle extends twinOf(QZ_Circle2, sketchFill()) {
  override draw() {
    const { width, height } = this;
    return sketch(this, [oval(width / 2, height / 2, Math.min(width, height))], super.draw());
  }
}
