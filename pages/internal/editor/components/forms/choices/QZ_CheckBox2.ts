import { tones, withProperties } from '../../base/kind.ts';
import { QZ_RadioButton2 } from './QZ_RadioButton2.ts';
import { checkStyles } from './tick.ts';

/** A check box with a colour of its own. */
export class QZ_CheckBox2 extends withProperties(QZ_RadioButton2, { icon: 'fa-check-square', iconColor: tones.ink, text: 'Check box' }) {
  override readonly styles = checkStyles;
}
