import { border, fill, polygon, QZ_Component, shadow, withProperties } from '../base/kind.ts';

/** A rhombus with its corners in the middle of the box's sides. */
export class QZ_Rhombus extends withProperties(QZ_Component, fill(), border(), shadow()) {
  override readonly hasThemes = true;

  override draw() {
    return polygon(this, '50 0, 100 50, 50 100, 0 50');
  }
}
