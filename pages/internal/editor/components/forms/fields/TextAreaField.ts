/*
 * Draws the lines of a text area and a grip after them, for subclasses that add their borders.
 */
import { frame, html, lines, QZ_Component, tones, withProperties } from '../../base/kind.ts';
import '../forms.css';
import { entry, fieldPaper, sized, within } from '../field.ts';

/** A field for several lines, with a grip in its corner. */
export abstract class TextAreaField extends withProperties(QZ_Component, fieldPaper(), entry('Text area', tones.faint), sized(240, 104)) {
  override readonly hasThemes = true;

  override draw() {
    const grip = html`<svg class="form-grip" viewBox="0 0 8 8"><path d="M0 8L8 0M4 8l4 -4" /></svg>`;
    // Padding ends at 45% of the shorter side: at 240 by 104 that is 46.8px, which leaves room
    // between opposite sides.
    return frame(this, [lines(this), grip], { padding: `${within(this.textPadding, 0, Math.min(this.width, this.height) * 0.45)}px` });
  }
}
