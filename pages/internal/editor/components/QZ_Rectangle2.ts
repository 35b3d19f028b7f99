import { customCSS, fill, html, markup, QZ_Component, shadow, sideBorder, text, wholeLook, withProperties } from './base/kind.ts';

/** A rectangle with a border per side and a text in its middle. */
export class QZ_Rectangle2 extends withProperties(
  QZ_Component,
  fill(),
  shadow(),
  sideBorder(),
  text({ textAlign: 'center' }),
  customCSS(),
) {
  override draw() {
    return html`<div style=${wholeLook(this, { alignContent: 'center' })}>${markup(this.text)}</div>`;
  }
}
