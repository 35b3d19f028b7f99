import { frame, glyph, html, label, QZ_Component, withProperties } from '../../base/kind.ts';
import '../forms.css';
import { entry, fieldBorder, fieldPaper, sized } from '../field.ts';

/** A value with an arrow up and an arrow down. */
export class QZ_Spinner extends withProperties(QZ_Component, fieldPaper(), fieldBorder(), entry('1'), sized(120, 40)) {
  override draw() {
    return frame(this, [label(this), html`<div class="form-arrows">${glyph('fa-chevron-up')}${glyph('fa-chevron-down')}</div>`]);
  }
}
