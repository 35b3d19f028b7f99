import { middle, words } from '../../base/kind.ts';
import { card } from '../../base/path-data.ts';
import { within } from '../../forms/field.ts';
import { QZ_Rectangle2 } from '../../shapes/QZ_Rectangle2.ts';
import { boxOf, shape, sketch } from '../figures.ts';
import { filled, twinOf } from '../twin.ts';

/** A rectangle with a text, with round corners if wanted. */
export class QZ_SketchRectangle extends twinOf(QZ_Rectangle2, { ...filled(), borderRadius: 0 }) {
  override draw() {
    const { width, height } = this;
    const radius = within(this.borderRadius, 0, Math.min(width, height) / 2);
    return sketch(this, [radius > 0 ? shape(card(0, 0, width, height, radius)) : boxOf(this)], words(this, middle));
  }
}
