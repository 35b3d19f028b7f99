import { html } from 'lit';
import { fill, font, look, markup, shadow, sideBorder, wholeBox } from './base/properties.ts';
import { QZ_Component, withProperties } from './base/QZ_Component.ts';

/** A rectangle with a border per side and a text in its middle. */
export class QZ_Rectangle2 extends withProperties(
  QZ_Component,
  fill(),
  shadow(),
  sideBorder(),
  { text: '' },
  font({ textAlign: 'center' }),
) {
  override draw() {
    const style = look(wholeBox, fill.css(this), shadow.css(this), sideBorder.css(this), font.css(this), { alignContent: 'center' });
    return html`<div style=${style}>${markup(this.text)}</div>`;
  }
}
