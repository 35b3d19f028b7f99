import { TwoWayArrow } from './arrow.ts';

export { ArrowQuickSettings as QZ_Arrow2aQuickSettings, ArrowSettings as QZ_Arrow2aSettings } from './arrow.ts';

/** A straight arrow with open heads at the chosen ends. */
export class QZ_Arrow2a extends TwoWayArrow {
  override readonly kindTitle = 'Arrow';
  protected override readonly head = 'arrow';
}
