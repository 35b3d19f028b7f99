import { withProperties } from '../base/kind.ts';
import { QZ_Embed } from './QZ_Embed.ts';

/** The card of a web address, also of one that has a player. */
export class QZ_URLComp extends withProperties(QZ_Embed, { esize: { width: 320, height: 132 } }) {
  override readonly isAlwaysDrawn = false;
  override readonly kindTitle = 'Link card';
  protected override readonly hasPlayer = false;
}
