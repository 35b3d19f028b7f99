/*
 * Draws a field for a single line, with a border that can differ by side and with `withIcon`
 * joining the stored icon to the label.
 */
import { frame, label, QZ_Component, textIcon, tones, withIcon, withProperties } from '../../base/kind.ts';
import { entry, fieldPaper, fieldSides, sized } from '../field.ts';

/** A field for one line, of older pages. */
export class QZ_TextInput extends withProperties(
  QZ_Component,
  fieldPaper(),
  fieldSides(),
  entry('Text input', tones.faint),
  textIcon(),
  sized(240, 40),
) {
  override readonly hasThemes = true;

  override draw() {
    return frame(this, withIcon(this, label(this)));
  }
}
