import { Arrow } from './arrow.ts';

export { ArrowQuickSettings as QZ_ArrowQuickSettings, ArrowSettings as QZ_ArrowSettings } from './arrow.ts';

/** A straight arrow of older pages. */
export class QZ_Arrow extends Arrow {}
