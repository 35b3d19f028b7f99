/*
 * Edits the fill of the selected components through the inherited fill controls and shows the
 * present colour as a swatch.
 */
import { html } from 'lit';
import type { Fill } from '../base/properties.ts';
import { SettingsPart } from '../base/SettingsPart.ts';

/** Kinds keep several `fillColors`, or one `fillColor`. */
type AnyFill = Pick<Fill, 'fillType' | 'fillAlpha'> & { fillColors?: Fill['fillColors']; fillColor?: string };

/** A colour, a gradient of two, or none. */
export class QZ_BackgroundSettings extends SettingsPart<AnyFill> {
  override readonly title = 'Fill';
  override readonly icon = 'palette';
  override readonly needs = 'fillType';
  protected override readonly kit = 'wire';

  protected override face() {
    // Index 0 picks the first colour of a gradient. With the type `none` a colour may still be
    // stored, so the type is checked first.
    const color = this.value('fillType') === 'none' ? 'transparent' : this.entry(['fillColors', 'fillColor'], 0).value;
    return html`<i class="qz-swatch" style="--color: ${color ?? 'transparent'}"></i>`;
  }

  override controls() {
    return this.fillControls('Fill', 'fill');
  }
}
