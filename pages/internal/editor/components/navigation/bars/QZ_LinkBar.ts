import { withProperties } from '../../base/kind.ts';
import { sized } from '../../forms/field.ts';
import { Trail, TrailSettings } from './Trail.ts';

/** A row of links, as in the foot of a web page. */
export class QZ_LinkBar extends withProperties(
  Trail,
  { text: 'About, Help, Privacy, Terms', dividerType: '|', showDivider: true, horizontalGap: 24 },
  sized(280, 24),
) {
  protected override get hasDividers() {
    return this.showDivider;
  }
}

export class QZ_LinkBarSettings extends TrailSettings {}
