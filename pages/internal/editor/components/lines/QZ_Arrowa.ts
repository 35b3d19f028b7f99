import { Arrow } from './arrow.ts';

export { ArrowQuickSettings as QZ_ArrowaQuickSettings, ArrowSettings as QZ_ArrowaSettings } from './arrow.ts';

/** A straight arrow with an open head. */
export class QZ_Arrowa extends Arrow {
  override readonly kindTitle = 'Arrow';
  protected override readonly head = 'arrow';
}
