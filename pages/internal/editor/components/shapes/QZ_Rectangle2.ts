import { alignedText, box, customCSS, fill, middle, QZ_Component, shadow, sideBorder, withProperties } from '../base/kind.ts';

/** A rectangle with a border per side and a text in its middle. */
export class QZ_Rectangle2 extends withProperties(
  QZ_Component,
  fill(),
  shadow(),
  sideBorder(),
  alignedText({ textAlign: 'center' }),
  customCSS(),
) {
  override readonly hasThemes = true;

  override get growsAroundText() {
    return 'height' as const;
  }

  override draw() {
    return box(this, middle(this));
  }
}
