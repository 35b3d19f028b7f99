import { QZ_HRuler } from '../../rules/QZ_HRuler.ts';
import { sketch, strokes } from '../figures.ts';
import { sketchFill, twinOf } from '../twin.ts';
import { unfilled } from './line.ts';

/** A horizontal rule through the middle of its box. */
export class QZ_SketchHRuler extends twinOf(QZ_HRuler, sketchFill()) {
  override readonly hiddenControls = unfilled;

  override draw() {
    return sketch(this, [strokes(`M0 ${this.height / 2}H${this.width}`)]);
  }
}
