/*
 * Builds the rows for hand-drawn components: a slider for the roughness, preceded by rows for the
 * fill and the outline as far as the selection has those keys. A key that is missing leaves
 * `false` in the list instead of a row. The colour boxes work through `withoutOpacity`, as the
 * opacity of the fill has a percent box of its own.
 */
import { colorBox, dropDown, numberBox, slider } from '#common/widgets/controls.ts';
import { inPercent, withoutOpacity } from '../base/rows.ts';
import { SettingsPart } from '../base/SettingsPart.ts';
import { type FillStyle, fillStyles } from '../base/twins.ts';

interface HandDrawn {
  roughness: number;
  fillType?: FillStyle;
  fillColor?: string;
  fillAlpha?: number;
  borderColor?: string;
  borderWidth?: number;
  borderRadius?: number;
}

/** The fill, the outline and the roughness of hand-drawn components, as far as they have them. */
export class QZ_SketchSettings extends SettingsPart<HandDrawn> {
  override readonly title = 'Sketch';
  override readonly icon = 'scribble';
  override readonly needs = 'roughness';
  protected override readonly kit = 'sketch';

  override controls() {
    // One kind that always has a border is enough to raise the lowest outline width from 0 to 1
    // for the whole selection.
    const min = this.kinds.some(({ alwaysHasBorder }) => alwaysHasBorder) ? 1 : 0;
    return [
      this.has('fillType') && dropDown('Fill style', this.property('fillType'), fillStyles, { width: 'wide' }),
      this.has('fillColor') && colorBox('Fill colour', withoutOpacity(this.property('fillColor'))),
      this.has('fillAlpha') &&
        numberBox('Opacity', inPercent(this.property('fillAlpha')), { icon: null, max: 100, decimals: 0, unit: '%' }),
      this.has('borderColor') && colorBox('Outline colour', withoutOpacity(this.property('borderColor'))),
      this.has('borderWidth') &&
        numberBox('Outline width', this.property('borderWidth'), { icon: 'line', unit: 'px', decimals: 0, min, max: 100 }),
      this.has('borderRadius') && numberBox('Radius', this.property('borderRadius'), { icon: 'border-radius' }),
      slider('Roughness', this.property('roughness'), { max: 5, step: 0.1, toText: (value) => value.toFixed(1) }),
    ];
  }
}
