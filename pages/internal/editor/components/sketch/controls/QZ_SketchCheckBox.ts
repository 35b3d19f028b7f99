/*
 * Draws the check box in ink beside an HTML label, and offers a toggle for its `selected`
 * property.
 */
import { frame, label, QuickToolbar, toggleButton } from '../../base/kind.ts';
import { QZ_CheckBox } from '../../forms/choices/QZ_CheckBox.ts';
import { rectangle, sketch, strokes, thicknessOf } from '../figures.ts';
import { sketchFill, twinOf } from '../twin.ts';

/** A box with a label; its tick reaches out of it. */
export class QZ_SketchCheckBox extends twinOf(QZ_CheckBox, sketchFill()) {
  override draw() {
    const side = this.height / 2 + 5;
    const [top, centre] = [(this.height - side) / 2, this.height / 2];
    // At height 20 the side is 15 and the top 2.5, so the tick runs (3.75, 10), (7.5, 13.75), (15,
    // -2.5) and ends above the component.
    const tick = `M${side / 4} ${centre}L${side / 2} ${centre + side / 4}L${side} ${top - 5}`;
    // Capped at 100%, or a narrow component would get more padding than width.
    const content = frame(this, label(this), { paddingLeft: `min(${side + thicknessOf(this) + 10}px, 100%)` });
    return sketch(this, [rectangle(0, top, side, side), this.isTicked && strokes(tick)], content);
  }
}

export class QZ_SketchCheckBoxQuickSettings extends QuickToolbar<QZ_SketchCheckBox> {
  override controls() {
    return [toggleButton('Checked', this.property('selected'), 'check')];
  }
}
