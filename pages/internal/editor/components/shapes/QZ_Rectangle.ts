import { box, fill, QZ_Component, shadow, sideBorder, withProperties } from '../base/kind.ts';

/** A rectangle of older pages, without a text. */
export class QZ_Rectangle extends withProperties(QZ_Component, fill(), shadow(), sideBorder()) {
  override readonly hasThemes = true;

  override draw() {
    return box(this);
  }
}
