import { html, tones, colorRow, pixelRow, look, QZ_Component, withProperties, PropertiesPanel, slider } from '../../base/kind.ts';
import '../forms.css';
import type { StyleInfo } from 'lit/directives/style-map.js';
import { percent, sized, within } from '../field.ts';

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

  override draw() {
    const share = `${within(this.percentage, 0, 100)}%`;
    const [height, size] = [`${within(this.lineThickness, 0)}px`, `${2 * within(this.btnSize, 0)}px`];
    const thumb = look({ left: share, width: size, height: size, backgroundColor: this.btnColor }, this.thumbShape);
    return html`<div class="form-track" style=${look({ height, width: '100%', backgroundColor: this.lineColor })}></div>
      <div class="form-track" style=${look({ height, width: share, backgroundColor: this.progressColor })}></div>
      <div class="form-thumb" style=${thumb}></div>`;
  }
}

export class QZ_HorizontalSliderSettings<Slider extends QZ_HorizontalSlider = QZ_HorizontalSlider> extends PropertiesPanel<Slider> {
  override controls(): unknown[] {
    const panel = this as QZ_HorizontalSliderSettings<QZ_HorizontalSlider>;
    return [
      slider('Value', panel.property('percentage'), percent),
      pixelRow('Track thickness', panel.property('lineThickness')),
      pixelRow('Thumb radius', panel.property('btnSize')),
      colorRow('Progress', panel.property('progressColor')),
      colorRow('Track', panel.property('lineColor')),
      colorRow('Thumb', panel.property('btnColor')),
    ];
  }
}
