import { TwoWayArrow } from './arrow.ts';

export { ArrowQuickSettings as QZ_Arrow3QuickSettings, ArrowSettings as QZ_Arrow3Settings } from './arrow.ts';

/** A straight arrow with hollow heads at the chosen ends. */
export class QZ_Arrow3 extends TwoWayArrow {
  protected override readonly head = 'hollowTriangle';
}
