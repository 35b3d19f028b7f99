/*
 * Draws a circle in its box. The outline takes the shorter side for both measures, so a box of 140
 * by 90 gives 90 and 90.
 */
import { border, box, circle, ellipsePath, fill, QZ_Component, shadow, withProperties } from '../base/kind.ts';

/** A circle of older pages, without a text. */
export class QZ_Circle extends withProperties(QZ_Component, fill(), shadow(), border()) {
  override readonly hasThemes = true;

  override draw() {
    return box(this, circle(this));
  }

  override outlinePath(): Path2D {
    const size = Math.min(this.width, this.height);
    return ellipsePath(this, size, size);
  }
}
