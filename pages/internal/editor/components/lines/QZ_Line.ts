import { shadow, withProperties } from '../base/kind.ts';
import { penOf, stroke } from '../base/stroke.ts';
import { Line } from './line.ts';

/** A plain line of older pages. */
export class QZ_Line extends withProperties(Line, shadow(), stroke()) {
  override draw() {
    return this.straight(penOf(this));
  }
}
