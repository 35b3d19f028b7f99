import './labels.css';
import { glyph, html, QZ_Component, withProperties } from '../base/kind.ts';

/** An area that takes the clicks of a prototype. */
export class QZ_Hotspot extends withProperties(QZ_Component, { esize: { width: 160, height: 80 } }) {
  override readonly SHOW_SELECTOR_ONPREVIEW = true;

  override draw() {
    return html`<div class="kind-hotspot">${glyph('ti-click', 18)}</div>`;
  }
}
