/*
 * Draws a card whose title lies in a band without a colour or line of its own, as high as its
 * content.
 */
import { border, shadow, withProperties } from '../base/kind.ts';
import { within } from '../forms/field.ts';
import { Titled } from './Titled.ts';

/** A card with a title. */
export class QZ_TitleBox extends withProperties(Titled, shadow(), { text: 'Title', fontSize: 16, textPadding: 16 }) {
  override readonly hasThemes = true;
  override readonly alwaysHasBorder = true;

  override draw() {
    const { borderColor, borderWidth, borderType } = this;
    // A border type of "none" becomes solid, so the card keeps its outline.
    const line = border.css({ borderColor, borderWidth, borderType: borderType === 'none' ? 'solid' : borderType, borderShow: true });
    return this.banded(this.heading(), { height: 'auto', paddingTop: `${within(this.textPadding, 0)}px` }, line);
  }
}
