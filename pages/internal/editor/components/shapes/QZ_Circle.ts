import { border, box, circle, fill, QZ_Component, shadow, withProperties } from '../base/kind.ts';

/** A circle of older pages, without a text. */
export class QZ_Circle extends withProperties(QZ_Component, fill(), shadow(), border()) {
  override readonly hasThemes = true;

  override draw() {
    return box(this, circle(this));
  }
}
