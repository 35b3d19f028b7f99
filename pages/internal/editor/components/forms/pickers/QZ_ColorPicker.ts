/*
 * Draws the chosen colour as a swatch with an arrow after it, and gives the panel one row for that
 * colour. `selectedColor` is separate from the fill, so changing the swatch leaves the field
 * around it as it is.
 */
import { colorRow, fill, frame, glyph, html, inlineStyle, PropertiesPanel, QZ_Component, tones, withProperties } from '../../base/kind.ts';
import '../forms.css';
import { fieldBorder, sized } from '../field.ts';

/** A swatch with an arrow, of older pages. */
export class QZ_ColorPicker extends withProperties(QZ_Component, fill(), { selectedColor: '#2F7D62' }, fieldBorder(), sized(72, 40)) {
  override draw() {
    const swatch = html`<div class="form-swatch" style=${inlineStyle({ backgroundColor: this.selectedColor, borderRadius: '3px' })}></div>`;
    return frame(this, [swatch, glyph('fa-chevron-down', 14, tones.ink)], { padding: 'min(4px, 3%)', gap: '5px' });
  }
}

export class QZ_ColorPickerSettings extends PropertiesPanel<QZ_ColorPicker> {
  override controls() {
    return [colorRow('Swatch', this.property('selectedColor'))];
  }
}
