/*
 * Draws a date field as its text with a calendar icon at the end. The icon has a colour of its
 * own, `iconColor`, which the panel's one row edits, so it can differ from the faint text.
 */
import { colorRow, frame, glyph, label, PropertiesPanel, QZ_Component, tones, withProperties } from '../../base/kind.ts';
import { entry, fieldBorder, fieldPaper, sized } from '../field.ts';

/** A field with a small calendar at its end. */
export class QZ_DateInput extends withProperties(
  QZ_Component,
  fieldPaper(),
  fieldBorder(),
  entry('DD / MM / YYYY', tones.faint),
  { iconColor: tones.ink },
  sized(240, 40),
) {
  override readonly hasThemes = true;

  override draw() {
    return frame(this, [label(this), glyph('fa-calendar', undefined, this.iconColor)]);
  }
}

export class QZ_DateInputSettings extends PropertiesPanel<QZ_DateInput> {
  override controls() {
    return [colorRow('Icon', this.property('iconColor'))];
  }
}
