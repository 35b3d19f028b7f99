import { QZ_VRuler } from '../../rules/QZ_VRuler.ts';
import { sketch, strokes } from '../figures.ts';
import { sketchFill, twinOf } from '../twin.ts';
import { unfilled } from './line.ts';

/** A vertical rule through the middle of its box. */
export class QZ_SketchVRuler extends twinOf(QZ_VRuler, sketchFill()) {
  override readonly hiddenControls = unfilled;

  override draw() {
    return sketch(this, [strokes(`M${this.width / 2} 0V${this.height}`)]);
  }
}
