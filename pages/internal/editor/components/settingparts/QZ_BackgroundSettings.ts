import { html } from 'lit';
import { colorBox, dropDown, numberBox } from '../../../common/widgets/controls.ts';
import type { Fill } from '../base/properties.ts';
import { inPercent } from '../base/Settings.ts';
import { SettingsPart } from '../base/SettingsPart.ts';

/** Also serves kinds that keep one `fillColor`. */
type AnyFill = Pick<Fill, 'fillType' | 'fillAlpha'> & { fillColors?: Fill['fillColors']; fillColor?: string };

/** A colour, a gradient of two, or none. */
export class QZ_BackgroundSettings extends SettingsPart<AnyFill> {
  override readonly title = 'Fill';
  override readonly icon = 'palette';
  override readonly needs = 'fillType';

  protected override face() {
    const color = this.value('fillType') === 'none' ? 'transparent' : this.entry(['fillColors', 'fillColor'], 0).value;
    return html`<i class="qz-swatch" style="--color: ${color}"></i>`;
  }

  override controls() {
    const type = this.value('fillType') ?? 'solid';
    const hasTwo = type !== 'solid' && type !== 'none';
    return [
      dropDown('Fill type', this.property('fillType'), fillTypes, { width: 'wide' }),
      hasTwo ? this.gradient('Gradient', 'fillColors') : colorBox('Fill colour', this.entry(['fillColors', 'fillColor'], 0)),
      numberBox('Opacity', inPercent(this.property('fillAlpha')), { ...percent, ...(hasTwo && { width: 'wide' }) }),
    ];
  }
}

const percent = { icon: null, max: 100, decimals: 0, unit: '%' };

const fillTypes = {
  solid: 'Solid',
  'linear-vertical': 'Gradient, down',
  'linear-horizontal': 'Gradient, across',
  'linear-diagonally': 'Gradient, diagonal',
  radial: 'Gradient, radial',
  none: 'None',
};
