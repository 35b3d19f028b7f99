/*
 * Draws a horizontal line as a stroked path at half the height of the box, so that only the width
 * is offered for resizing.
 */
import type { Resizes } from '../../model/QZ_Component.ts';
import { QZ_Component, shadow, withProperties } from '../base/kind.ts';
import { penOf, stroke, strokeAlong } from '../base/stroke.ts';

const size = { esize: { width: 200, height: 10 } };

/** A horizontal rule through the middle of its box. */
export class QZ_HRuler extends withProperties(QZ_Component, shadow(), stroke({ borderWidth: 1 }), size) {
  override readonly kindTitle = 'Horizontal line';
  override readonly alwaysHasBorder = true;

  override get resizes(): Resizes {
    return 'width';
  }

  override draw() {
    // A box of 200 by 10 gives "M0 5H200".
    return strokeAlong(this, `M0 ${this.height / 2}H${this.width}`, penOf(this));
  }
}
