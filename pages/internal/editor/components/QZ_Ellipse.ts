import { border, box, ellipse, fill, QZ_Component, shadow, withProperties } from './base/kind.ts';

/** An ellipse of older pages, without a text. */
export class QZ_Ellipse extends withProperties(QZ_Component, fill(), shadow(), border()) {
  override draw() {
    return box(this, ellipse(this));
  }
}
