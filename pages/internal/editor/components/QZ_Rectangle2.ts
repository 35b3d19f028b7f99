import {
  customCSS,
  fill,
  font,
  html,
  look,
  markup,
  part,
  propertiesPanel,
  QZ_Component,
  quickToolbar,
  shadow,
  sideBorder,
  wholeBox,
  withProperties,
} from './base/kind.ts';

/** A rectangle with a border per side and a text in its middle. */
export class QZ_Rectangle2 extends withProperties(
  QZ_Component,
  fill(),
  shadow(),
  sideBorder(),
  { text: '' },
  font({ textAlign: 'center' }),
  customCSS(),
) {
  readonly cssClasses = ['rectangle_css'];

  override draw() {
    const own = [fill.css(this), shadow.css(this), sideBorder.css(this), font.css(this), customCSS.css(this, 'rectangle_css')];
    return html`<div style=${look(wholeBox, { alignContent: 'center' }, ...own)}>${markup(this.text)}</div>`;
  }
}

export class QZ_Rectangle2Settings extends propertiesPanel<QZ_Rectangle2>(part.fill, part.border, part.shadow, part.font, part.css) {}

export class QZ_Rectangle2QuickSettings extends quickToolbar<QZ_Rectangle2>(part.fill, part.border, part.font) {}
