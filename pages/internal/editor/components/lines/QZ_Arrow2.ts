/*
 * Gives the two-way arrow heads at both ends to begin with, and puts a row of straightening
 * buttons below the settings that it shares with the other arrows.
 */
import { html, withProperties } from '../base/kind.ts';
import { ArrowSettings, TwoWayArrow } from './arrow.ts';
import { straighteningButtons } from './line.ts';

export { ArrowQuickSettings as QZ_Arrow2QuickSettings } from './arrow.ts';

/** A straight arrow with heads at the chosen ends. */
export class QZ_Arrow2 extends withProperties(TwoWayArrow, { arrowDirection: 'both' as TwoWayArrow['arrowDirection'] }) {
  override readonly kindTitle = 'Two-way arrow';
}

export class QZ_Arrow2Settings extends ArrowSettings {
  override controls() {
    return [...super.controls(), html`<div class="qz-line">${straighteningButtons(this, 0.0001)}</div>`];
  }
}
