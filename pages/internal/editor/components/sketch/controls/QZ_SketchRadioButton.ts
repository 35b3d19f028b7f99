import { frame, label, QuickToolbar, toggleButton } from '../../base/kind.ts';
import { QZ_RadioButton } from '../../forms/choices/QZ_RadioButton.ts';
import { sized } from '../../forms/field.ts';
import { oval, sketch, thicknessOf, using } from '../figures.ts';
import { sketchFill, twinOf } from '../twin.ts';

/** A circle with a label; a dot in it says that it is chosen. */
export class QZ_SketchRadioButton extends twinOf(QZ_RadioButton, { ...sketchFill(), ...sized(140, 20) }) {
  override draw() {
    const [centre, size] = [this.height / 2, Math.min(this.width, this.height)];
    const dot = using({ fill: this.borderColor, fillStyle: 'solid' }, oval(centre, centre, size / 2));
    const content = frame(this, label(this), { paddingLeft: `min(${centre + thicknessOf(this) + 15}px, 100%)` });
    return sketch(this, [oval(centre, centre, size), this.isTicked && dot], content);
  }
}

export class QZ_SketchRadioButtonQuickSettings extends QuickToolbar<QZ_SketchRadioButton> {
  override controls() {
    return [toggleButton('Checked', this.property('selected'), 'check')];
  }
}
