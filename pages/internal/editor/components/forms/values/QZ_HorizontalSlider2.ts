/*
 * Adds thumb styles to the slider by overriding `thumbShape`; with a radius of 9, a bar keeps its
 * height of 18px but is 6.3px wide.
 */
import { tones, withProperties } from '../../base/kind.ts';
import { QZ_HorizontalSlider, type ThumbStyle } from './QZ_HorizontalSlider.ts';

/** A slider with a choice of thumbs. */
export class QZ_HorizontalSlider2 extends withProperties(QZ_HorizontalSlider, { thumbStyle: 'ring' as ThumbStyle }) {
  override readonly hasThemes = true;
  protected override get thumbShape() {
    const shapes = {
      circle: {},
      ring: { backgroundColor: tones.paper, boxShadow: `inset 0 0 0 2px ${this.btnColor}` },
      square: { borderRadius: '20%' },
      bar: { width: `${this.btnSize * 0.7}px`, borderRadius: `${this.btnSize}px` },
    };
    // A stored style without a shape here is drawn as a circle.
    return shapes[this.thumbStyle] ?? shapes.circle;
  }
}
