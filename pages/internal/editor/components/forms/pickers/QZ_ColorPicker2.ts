/*
 * Extends the swatch with the colour's code, an icon and a radius of its own. `draw` leaves out
 * what is switched off, and the panel switches code and icon through `widening`, which also sees
 * to the width.
 */
import {
  checkBox,
  colorRow,
  customCSS,
  font,
  frame,
  glyph,
  html,
  inlineStyle,
  PropertiesPanel,
  pixelRow,
  tones,
  withProperties,
} from '../../base/kind.ts';
import { sized, within } from '../field.ts';
import { QZ_ColorPicker } from './QZ_ColorPicker.ts';

/** A swatch that can show its code and a pipette. */
export class QZ_ColorPicker2 extends withProperties(
  QZ_ColorPicker,
  { showHexCode: true, showIcon: true, colorBorderRadius: 3, textAlign: 'left' },
  font({ fontColor: tones.ink }),
  customCSS(),
  sized(140, 40),
) {
  override readonly hasThemes = true;
  override readonly kindTitle = 'Colour picker';

  override draw() {
    const { selectedColor, showHexCode, showIcon } = this;
    // Beside a code the swatch starts at the height less 10, so 30px at a height of 40, and may
    // shrink but not grow.
    const shape = showHexCode ? { flex: `0 1 ${within(this.height - 10, 0)}px` } : {};
    const swatch = inlineStyle({ backgroundColor: selectedColor, borderRadius: `${within(this.colorBorderRadius, 0)}px` }, shape);
    const content = [
      html`<div class="form-swatch" style=${swatch}></div>`,
      showHexCode ? html`<span class="kind-label" style="flex-shrink: 0">${selectedColor.toUpperCase()}</span>` : '',
      glyph(showIcon ? 'ti-color-picker' : ''),
    ];
    return frame(this, content, { padding: `4px ${showIcon || showHexCode ? 7 : 4}px 4px 4px`, gap: 'min(0.55em, 5%)' });
  }
}

export class QZ_ColorPicker2Settings extends PropertiesPanel<QZ_ColorPicker2> {
  override controls() {
    return [
      colorRow('Swatch', this.property('selectedColor')),
      pixelRow('Swatch radius', this.property('colorBorderRadius')),
      this.widening('Hex code', 'showHexCode'),
      this.widening('Icon', 'showIcon'),
    ];
  }

  /** What is switched on gets the room that it needs, in the same step. */
  private widening(name: string, property: 'showHexCode' | 'showIcon') {
    const write = (shows: boolean) =>
      this.edit((picker) => {
        // The flag comes first because the least width depends on it: with the code shown it is
        // 100, with the icon alone 45. A wider picker keeps its width, and switching off never
        // narrows it.
        picker[property] = shows;
        if (shows) picker.width = Math.max(picker.width, picker.showHexCode ? 100 : 45);
      });
    return checkBox(name, { value: this.value(property), write });
  }
}
