import { corners, withProperties } from '../../base/kind.ts';
import { QZ_RadioButton, QZ_RadioButtonSettings } from './QZ_RadioButton.ts';

/** A check box of older pages: fill and border are those of its box. */
export class QZ_CheckBox extends withProperties(QZ_RadioButton, corners({ borderRadius: 4 }), { text: 'Check box' }) {
  override readonly hiddenControls = ['shadowType'];
  override readonly isOneOfSeveral = false;

  override draw() {
    return this.drawWith('check', corners.css(this));
  }
}

/** The properties panel of check boxes, whose sections open and close apart from those of radio buttons. */
export class QZ_CheckBoxSettings extends QZ_RadioButtonSettings {}
