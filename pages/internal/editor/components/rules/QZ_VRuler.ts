/*
 * Draws a vertical line as a stroked path at half the width of the box, so that only the height is
 * offered for resizing.
 */
import type { Resizes } from '../../model/QZ_Component.ts';
import { QZ_Component, shadow, withProperties } from '../base/kind.ts';
import { penOf, stroke, strokeAlong } from '../base/stroke.ts';

const size = { esize: { width: 10, height: 200 } };

/** A vertical rule through the middle of its box. */
export class QZ_VRuler extends withProperties(QZ_Component, shadow(), stroke({ borderWidth: 1 }), size) {
  override readonly kindTitle = 'Vertical line';
  override readonly alwaysHasBorder = true;

  override get resizes(): Resizes {
    return 'height';
  }

  override draw() {
    // A box of 10 by 200 gives "M5 0V200".
    return strokeAlong(this, `M${this.width / 2} 0V${this.height}`, penOf(this));
  }
}
