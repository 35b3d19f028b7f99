/*
 * Inks an oval that fills the box, under the base class's content.
 */
import { QZ_Ellipse2 } from '../../shapes/QZ_Ellipse2.ts';
import { oval, sketch } from '../figures.ts';
import { sketchFill, twinOf } from '../twin.ts';

/** An ellipse with a text. */
export class QZ_SketchEllipse extends twinOf(QZ_Ellipse2, sketchFill()) {
  override draw() {
    const { width, height } = this;
    // `oval` takes a centre but full diameters, so only the centre is halved.
    return sketch(this, [oval(width / 2, height / 2, width, height)], super.draw());
  }
}
