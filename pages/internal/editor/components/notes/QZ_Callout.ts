/*
 * Draws a centred text in a box whose ends are fully rounded, and offers a few ready colours for
 * it. The settings write to the same fill that the box is drawn with.
 */
import {
  border,
  box,
  checkBox,
  customCSS,
  fill,
  font,
  middle,
  PropertiesPanel,
  QZ_Component,
  shadow,
  swatches,
  withProperties,
} from '../base/kind.ts';

const colors = ['#FFE976', '#FFC98A', '#FFAFAF', '#DFAEFF', '#A9C4FF', '#8FE0EF', '#BCEE8E', '#FFFFFF'];
const own = { maintainSize: false, text: '1', esize: { width: 40, height: 40 } };

/** A round marker with a number or a few words. */
export class QZ_Callout extends withProperties(
  QZ_Component,
  fill({ fillColors: ['#FFE976', '#FFE976'] }),
  shadow(),
  border(),
  own,
  font({ fontSize: 16, fontWeight: 'bold' }),
  customCSS(),
) {
  override readonly hasThemes = true;
  override readonly plainText = 'text';

  override draw() {
    // Half the shorter side makes a circle of 40 by 40, and of 120 by 40 a pill with round ends.
    return box(this, {
      ...middle(this),
      borderRadius: `${Math.min(this.width, this.height) / 2}px`,
      textAlign: 'center',
      whiteSpace: 'pre-wrap',
    });
  }
}

export class QZ_CalloutSettings extends PropertiesPanel<QZ_Callout> {
  override controls() {
    // The swatch is bound to the first fill colour alone.
    return [
      swatches('Callout colour', this.entry('fillColors', 0), colors),
      checkBox('Keep proportions', this.property('maintainSize'), { width: 'wide' }),
    ];
  }
}
