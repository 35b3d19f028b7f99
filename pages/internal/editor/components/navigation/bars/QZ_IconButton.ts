/*
 * Draws one icon and one label as a centred column in a frame, with a panel control for the icon's
 * size.
 */
import { font, frame, glyph, label, PropertiesPanel, pixelRow, QZ_Component, tones, withProperties } from '../../base/kind.ts';
import { fieldBorder, fieldPaper, sized, within } from '../../forms/field.ts';

/** An icon with its label below it. */
export class QZ_IconButton extends withProperties(
  QZ_Component,
  { ...fieldPaper(), ...fieldBorder(), borderRadius: 12 },
  font({ fontSize: 12, fontColor: tones.ink }),
  { text: 'Share', icon: 'ti ti-share', iconSize: 24 },
  sized(72, 72),
) {
  override readonly hasThemes = true;

  override draw() {
    // `flex: none` keeps the column from squeezing the label, and `maxWidth` holds a long one to
    // the frame.
    const name = label(this, { flex: 'none', maxWidth: '100%' });
    // Without text the gap must be 0, or the space before the empty label would push the icon off
    // centre.
    const column = { flexDirection: 'column', justifyContent: 'center', gap: this.text ? '0.35em' : 0 };
    return frame(this, [glyph(this.icon, within(this.iconSize, 0)), name], column);
  }
}

export class QZ_IconButtonSettings extends PropertiesPanel<QZ_IconButton> {
  override controls() {
    return [pixelRow('Icon size', this.property('iconSize'))];
  }
}
