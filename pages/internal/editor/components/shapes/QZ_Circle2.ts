import { alignedText, withProperties } from '../base/kind.ts';
import { QZ_Circle } from './QZ_Circle.ts';

/** A circle with a text in its middle. */
export class QZ_Circle2 extends withProperties(QZ_Circle, alignedText({ textAlign: 'center' })) {
  override get growsAroundText() {
    return 'whole' as const;
  }
}
