import { withProperties } from '../../base/kind.ts';
import { within } from '../field.ts';
import { QZ_Spinner2 } from './QZ_Spinner2.ts';

/** A value between two rounded buttons that stand free in the field. */
export class QZ_Spinner3 extends withProperties(QZ_Spinner2, { buttonPadding: 7, buttonRadius: 4 }) {
  protected override get buttonShape() {
    return { margin: `${Math.min(4, this.height / 10)}px`, borderRadius: `${within(this.buttonRadius, 0)}px` };
  }
}
