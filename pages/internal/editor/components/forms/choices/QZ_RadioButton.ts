import { html, frame, label, tones, border, fill, font, look, shadow, QZ_Component, withProperties, PropertiesPanel, checkBox } from '../../base/kind.ts';
import '../forms.css';
import type { StyleInfo } from 'lit/directives/style-map.js';
import { paper, sized } from '../field.ts';
import { bare, marks } from './tick.ts';

/** A radio button of older pages: fill, border and shadow are those of its circle. */
export class QZ_RadioButton extends withProperties(
  QZ_Component,
  paper(),
  { selected: true },
  border({ borderColor: tones.faint }),
  { text: 'Radio button' },
  font({ fontColor: tones.ink }),
  sized(140, 24),
) {
  override draw() {
    return this.drawWith('dot', { borderRadius: '50%' });
  }

  protected drawWith(mark: keyof typeof marks, shape: StyleInfo) {
    const style = look(fill.css(this), border.css(this), shadow.css(this), shape, { fontSize: '1.3em', boxSizing: 'border-box' });
    const holder = html`<svg class="kind-glyph form-tick" viewBox="0 0 24 24" style=${style}>
      <path d=${this.selected ? marks[mark] : ''} fill=${mark === 'dot' ? 'currentColor' : 'none'} stroke-width="2.6" />
    </svg>`;
    return frame(this, [holder, label(this)], bare);
  }
}

export class QZ_RadioButtonSettings extends PropertiesPanel<QZ_RadioButton> {
  override controls() {
    return [checkBox('Checked', this.property('selected'), { width: 'wide' })];
  }
}
