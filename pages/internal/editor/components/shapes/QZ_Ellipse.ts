/*
 * Draws an ellipse in its box, which is 140 by 90 by default. The outline follows the whole box,
 * not just its shorter side.
 */
import { border, box, ellipse, ellipsePath, fill, QZ_Component, shadow, withProperties } from '../base/kind.ts';

const size = { esize: { width: 140, height: 90 } };

/** An ellipse of older pages, without a text. */
export class QZ_Ellipse extends withProperties(QZ_Component, fill(), shadow(), border(), size) {
  override readonly hasThemes = true;

  override draw() {
    return box(this, ellipse(this));
  }

  override outlinePath(): Path2D {
    return ellipsePath(this);
  }
}
