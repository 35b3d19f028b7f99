/*
 * Draws a date field whose label and button are HTML, over an inked box and divider.
 */
import '../../forms/forms.css';
import { frame, glyph, html, inlineStyle, label, PropertiesPanel } from '../../base/kind.ts';
import { QZ_DateInput } from '../../forms/pickers/QZ_DateInput.ts';
import { boxFigure, sketch, strokes } from '../figures.ts';
import { sketchFill, twinOf } from '../twin.ts';

/** A field with a calendar button at its end. */
export class QZ_SketchDateInput extends twinOf(QZ_DateInput, { ...sketchFill(), icon: 'fa-calendar' }, ['iconColor', 'textPadding']) {
  override draw() {
    const { width, height } = this;
    // The divider and the button share this width, so they must change together. A field of 100 by
    // 30 gives 30; one of 40 by 30 gives 20, which leaves the label half.
    const buttonWidth = Math.min(height, width / 2);
    const button = html`<div class="form-step" style=${inlineStyle({ flex: `0 0 ${buttonWidth}px` })}>${glyph(this.icon)}</div>`;
    const content = frame(this, [label(this), button], { paddingLeft: 'min(12px, 10%)' });
    return sketch(this, [boxFigure(this), strokes(`M${width - buttonWidth} 0V${height}`)], content);
  }
}

export class QZ_SketchDateInputSettings extends PropertiesPanel {}
