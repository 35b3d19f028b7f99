import { QZ_Dimension } from './QZ_Dimension.ts';

/** A line that ends in a disc, to point at a spot. */
export class QZ_LineDisc extends QZ_Dimension {
  override draw() {
    return this.straight({ color: this.lineColor, width: this.lineWidth }, 'noArrow', 'circle');
  }
}
