import { tones, row, withProperties, dropDown } from '../../base/kind.ts';
import { QZ_HorizontalSlider, QZ_HorizontalSliderSettings } from './QZ_HorizontalSlider.ts';

const styles = { circle: 'Circle', ring: 'Ring', square: 'Square', bar: 'Bar' };

/** A slider with a choice of thumbs. */
export class QZ_HorizontalSlider2 extends withProperties(QZ_HorizontalSlider, { thumbStyle: 'ring' as keyof typeof styles }) {
  protected override get thumbShape() {
    const shapes = {
      circle: {},
      ring: { backgroundColor: tones.paper, boxShadow: `inset 0 0 0 2px ${this.btnColor}` },
      square: { borderRadius: '20%' },
      bar: { width: `${this.btnSize * 0.7}px`, borderRadius: `${this.btnSize}px` },
    };
    return shapes[this.thumbStyle] ?? shapes.circle;
  }
}

export class QZ_HorizontalSlider2Settings extends QZ_HorizontalSliderSettings<QZ_HorizontalSlider2> {
  override controls() {
    return [...super.controls(), row('Thumb style', dropDown('Thumb style', this.property('thumbStyle'), styles))];
  }
}
