import { isShapeCaption } from '../../../../../contract/artwork.ts';
import { html, middle, text, withProperties, words } from '../base/kind.ts';
import { QZ_Illustration } from './QZ_Illustration.ts';

/** A shape of the library with a text: in its middle, or below it as a caption. */
export class QZ_SVGShape extends withProperties(QZ_Illustration, text({ textAlign: 'center' }), { maintainSize: false }) {
  override readonly kindTitle = 'Shape';
  override readonly library = 'shapes';

  /** A caption stands on what lies beneath. */
  override inkColor(): string | undefined {
    return this.text && isShapeCaption(this.SVGUrl) ? this.fontColor : super.inkColor();
  }

  override draw() {
    const below = { top: '100%', left: '-25%', width: '150%', height: 'auto', paddingTop: '6px' };
    return html`${super.draw()}${words(this, { position: 'absolute', ...(isShapeCaption(this.SVGUrl) ? below : { ...middle, inset: 0 }) })}`;
  }
}
