/*
 * Draws a slider as a full track, the part that is done and a thumb, in that order. The percentage
 * sets both the width of the done part and the `left` of the thumb, so the two move together. A
 * subclass alters the thumb through `thumbShape`, which is laid over the basic style.
 */
import {
  colorRow,
  dropDown,
  html,
  inlineStyle,
  PropertiesPanel,
  pixelRow,
  QZ_Component,
  row,
  slider,
  tones,
  withProperties,
} from '../../base/kind.ts';
import '../forms.css';
import type { StyleInfo } from 'lit/directives/style-map.js';
import { percent, sized, within } from '../field.ts';

/**
 * The keys are stored and the values are shown in the panel. A key added here also needs a shape
 * in `QZ_HorizontalSlider2`.
 */
const thumbStyles = { circle: 'Circle', ring: 'Ring', square: 'Square', bar: 'Bar' };
export type ThumbStyle = keyof typeof thumbStyles;

/** A track with a round thumb, of older pages. `btnSize` is the radius of the thumb. */
export class QZ_HorizontalSlider extends withProperties(
  QZ_Component,
  { lineThickness: 4, percentage: 60, btnSize: 9, progressColor: tones.ink, lineColor: tones.track, btnColor: tones.ink },
  sized(240, 24),
) {
  override readonly kindTitle = 'Slider';

  protected get thumbShape(): StyleInfo {
    return {};
  }

  override inkColor(): string | undefined {
    return this.btnColor;
  }

  override draw() {
    const share = `${within(this.percentage, 0, 100)}%`;
    // `btnSize` is a radius, so 9 gives a thumb of 18px; negative sizes are drawn as 0.
    const [height, size] = [`${within(this.lineThickness, 0)}px`, `${2 * within(this.btnSize, 0)}px`];
    const thumb = inlineStyle({ left: share, width: size, height: size, backgroundColor: this.btnColor }, this.thumbShape);
    return html`<div class="form-track" style=${inlineStyle({ height, width: '100%', backgroundColor: this.lineColor })}></div>
      <div class="form-track" style=${inlineStyle({ height, width: share, backgroundColor: this.progressColor })}></div>
      <div class="form-thumb" style=${thumb}></div>`;
  }
}

export class QZ_HorizontalSliderSettings extends PropertiesPanel<QZ_HorizontalSlider & { readonly defaults: { thumbStyle?: ThumbStyle } }> {
  override controls() {
    return [
      slider('Value', this.property('percentage'), percent),
      pixelRow('Track thickness', this.property('lineThickness')),
      pixelRow('Thumb radius', this.property('btnSize')),
      colorRow('Progress', this.property('progressColor')),
      colorRow('Track', this.property('lineColor')),
      colorRow('Thumb', this.property('btnColor')),
      this.has('thumbStyle') && row('Thumb style', dropDown('Thumb style', this.property('thumbStyle'), thumbStyles)),
    ];
  }
}
