import { QZ_Dropdown } from '../../forms/choices/QZ_Dropdown.ts';
import { boxFigure, sketch, strokes } from '../figures.ts';
import { sketchFill, twinOf } from '../twin.ts';

/** A field that shows the chosen one of its items, and all of them while it is open. */
export class QZ_SketchDropdown extends twinOf(QZ_Dropdown, sketchFill()) {
  override draw() {
    return sketch(this, [boxFigure(this), this.showList && strokes(`M0 ${this.closedHeight - 2}H${this.width}`)], super.draw());
  }
}
