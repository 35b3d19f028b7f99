import { card } from '../../base/path-data.ts';
import { within } from '../../forms/field.ts';
import { QZ_Rectangle } from '../../shapes/QZ_Rectangle.ts';
import { boxOf, shape, sketch } from '../figures.ts';
import { filled, twinOf } from '../twin.ts';

/** A rectangle, with round corners if wanted. */
export class QZ_SketchRectangle extends twinOf(QZ_Rectangle, { ...filled(), borderRadius: 0 }) {
  override draw() {
    const { width, height } = this;
    const radius = within(this.borderRadius, 0, Math.min(width, height) / 2);
    return sketch(this, [radius > 0 ? shape(card(0, 0, width, height, radius)) : boxOf(this)]);
  }
}
