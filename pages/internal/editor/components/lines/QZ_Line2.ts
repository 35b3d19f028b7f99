/*
 * Draws just as its parent does, and adds a quick toolbar whose buttons stand the line upright or
 * lay it flat.
 */
import { QuickToolbar } from '../base/kind.ts';
import { straighteningButtons } from './line.ts';
import { QZ_Line } from './QZ_Line.ts';

/** A plain line. */
export class QZ_Line2 extends QZ_Line {
  override readonly alwaysHasBorder = true;
}

export class QZ_Line2QuickSettings extends QuickToolbar<QZ_Line2> {
  override controls() {
    return straighteningButtons(this);
  }
}
