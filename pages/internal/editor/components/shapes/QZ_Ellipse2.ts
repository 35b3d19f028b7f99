import { alignedText, withProperties } from '../base/kind.ts';
import { QZ_Ellipse } from './QZ_Ellipse.ts';

/** An ellipse with a text in its middle. */
export class QZ_Ellipse2 extends withProperties(QZ_Ellipse, alignedText({ textAlign: 'center' })) {
  override get growsAroundText() {
    return 'whole' as const;
  }
}
