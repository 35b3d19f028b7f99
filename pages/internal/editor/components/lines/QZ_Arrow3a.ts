import { TwoWayArrow } from './arrow.ts';

export { ArrowQuickSettings as QZ_Arrow3aQuickSettings, ArrowSettings as QZ_Arrow3aSettings } from './arrow.ts';

/** A straight arrow with diamonds at the chosen ends. */
export class QZ_Arrow3a extends TwoWayArrow {
  override readonly kindTitle = 'Arrow';
  protected override readonly head = 'diamond';
}
