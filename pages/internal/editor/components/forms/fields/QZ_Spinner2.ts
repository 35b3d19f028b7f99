/*
 * Draws a value between two step buttons, with a panel for the icons, colours and padding of those
 * buttons. `draw` makes one style for both from the stored properties and lays `buttonShape` over
 * it. A subclass can thus reshape the buttons without drawing them anew.
 */
import type { StyleInfo } from 'lit/directives/style-map.js';
import {
  colorRow,
  customCSS,
  frame,
  glyph,
  html,
  iconBox,
  inlineStyle,
  label,
  PropertiesPanel,
  pixelRow,
  textPadding,
  tones,
  withProperties,
} from '../../base/kind.ts';
import { within } from '../field.ts';
import { QZ_Spinner } from './QZ_Spinner.ts';

/** A value between two buttons. */
export class QZ_Spinner2 extends withProperties(
  QZ_Spinner,
  { textAlign: 'center', textPadding: 4 } as Pick<QZ_Spinner, 'textAlign' | 'textPadding'>,
  { buttonColor: tones.ink, buttonBackground: tones.wash, beforeIcon: 'fa-minus', afterIcon: 'fa-plus', buttonPadding: 10 },
  customCSS(),
) {
  override readonly hasThemes = true;
  protected get buttonShape(): StyleInfo {
    return {};
  }

  override draw() {
    // The padding ends at a sixth of the width: at 120 wide, a stored 50 becomes 20, so the four
    // paddings of both buttons together take at most two thirds.
    const style = {
      color: this.buttonColor,
      backgroundColor: this.buttonBackground,
      paddingInline: `${within(this.buttonPadding, 0, this.width / 6)}px`,
    };
    const button = (icon: string) => html`<div class="form-step" style=${inlineStyle(style, this.buttonShape)}>${glyph(icon)}</div>`;
    return frame(this, [button(this.beforeIcon), label(this, textPadding.css(this)), button(this.afterIcon)], { padding: 0, gap: 0 });
  }
}

/**
 * `buttonRadius` is optional in `defaults`, so that one panel can serve kinds with and without it;
 * `has` decides whether its row is there.
 */
export class QZ_Spinner2Settings extends PropertiesPanel<QZ_Spinner2 & { readonly defaults: { buttonRadius?: number } }> {
  override sections() {
    return [
      this.section('Buttons', [
        iconBox('Icon before', this.property('beforeIcon')),
        iconBox('Icon after', this.property('afterIcon')),
        colorRow('Icon', this.property('buttonColor')),
        colorRow('Background', this.property('buttonBackground')),
        pixelRow('Button padding', this.property('buttonPadding')),
        this.has('buttonRadius') && pixelRow('Button radius', this.property('buttonRadius')),
      ]),
    ];
  }
}
