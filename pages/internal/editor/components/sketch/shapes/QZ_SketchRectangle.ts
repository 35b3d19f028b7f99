/*
 * Inks a rectangle, plain or rounded, and centres the words over it.
 */
import { middle, words } from '../../base/kind.ts';
import { roundedRectPath } from '../../base/path-data.ts';
import { within } from '../../forms/field.ts';
import { QZ_Rectangle2 } from '../../shapes/QZ_Rectangle2.ts';
import { boxFigure, pathFigure, sketch } from '../figures.ts';
import { sketchFill, twinOf } from '../twin.ts';

/** A rectangle with a text, with round corners if wanted. */
export class QZ_SketchRectangle extends twinOf(QZ_Rectangle2, { ...sketchFill(), borderRadius: 0 }) {
  override draw() {
    const { width, height } = this;
    // Half the shorter side is the most a corner can take: at 100 by 40 a stored radius of 30 is
    // drawn as 20. A radius of 0 takes the plain box figure.
    const radius = within(this.borderRadius, 0, Math.min(width, height) / 2);
    return sketch(
      this,
      [radius > 0 ? pathFigure(roundedRectPath(0, 0, width, height, radius)) : boxFigure(this)],
      words(this, middle(this)),
    );
  }
}
