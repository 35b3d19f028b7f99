/*
 * Draws a frame with a heading whose look comes from the stored properties, overlaid by what the
 * theme derives for the page at that moment. The layout decides whether the title stands above the
 * body or within it, which changes the heading height, the guideline box and the title's
 * background. The icon file loads on its own and has the section drawn again once it is there.
 */
import type { Box } from '#common/utils/geometry.ts';
import { customLook, fill, font, html, inlineStyle, placeInRow, shadow, sideBorder, withProperties } from '../base/kind.ts';
import { svgAddress } from '../base/svg-file.ts';
import { Vector } from '../pictures/Vector.ts';
import { Themed } from './Themed.ts';
import { blendColor, getSimpleLuminance } from './themes.ts';

export { QZ_SectionQuickSettings, QZ_SectionSettings } from './section-settings.ts';

/** A titled frame in the colours of a theme. */
export class QZ_Section extends withProperties(Themed, { titleIcon: '', esize: { width: 640, height: 420 } }) {
  override readonly hasThemes = true;
  private iconFile: Vector | undefined;

  get iconLoaded(): boolean {
    // Also false for a section without an icon address.
    return this.iconSource(this.fontColor) !== '';
  }

  get headingHeight(): number {
    // With a font size of 16 this is 21 + 23 = 44, or 21 + 15 = 36 with the title above. The
    // children are cut off above this height, so it moves their upper limit too.
    return Math.round(this.fontSize * 1.3) + (this.isTitleAbove ? 15 : 23);
  }

  override getGuidelineObject(): Box {
    // With the title above, guidelines follow the body alone: a section 420 high with a heading of
    // 36 starts 36 lower and counts as 384 high.
    const { x, y, width, height } = this.isTitleAbove ? this.getClipRect() : this;
    return { x, y, width, height };
  }

  private get isTitleAbove(): boolean {
    return this.layoutType === 'minimal' || this.layoutType === 'tab';
  }

  protected draw() {
    // Any other layout name is drawn as a card.
    const layout = ['minimal', 'tab', 'appear'].includes(this.layoutType) ? this.layoutType : 'card';
    // Derived values come last and so win over stored ones, without being written to the
    // component.
    const shown = { ...(this.e2xml.settings.properties as unknown as QZ_Section), ...this.derived() };
    const body = inlineStyle(fill.css(shown), sideBorder.css(shown), shadow.css(shown), customLook(this));
    // Only a section without a theme skin falls back to its own band, as ?? lets an empty band of
    // a skin stand.
    const band = layout === 'card' && (this.getThemeSkin()?.band ?? this.ownBand);
    const chip = { ...font.css(shown), background: layout === 'tab' ? this.getTitleBackdropColor() : undefined };
    const isDarkOnPage = layout === 'minimal' && getSimpleLuminance(shown.fontColor) < 0.5;
    return html`<div class="section is-${layout}" style="--heading: ${this.headingHeight}px">
      <div class="section-body" style=${body}>${band ? html`<div class="section-band" style=${inlineStyle({ background: band })}></div>` : ''}</div>
      <div class="section-heading" style=${inlineStyle({ justifyContent: placeInRow(this) })}>
        ${this.renderFrameLabel(this, this.iconSource(shown.fontColor), chip, isDarkOnPage ? 'is-dark-on-page' : '')}
      </div>
    </div>`;
  }

  /** A black icon takes the colour of the title. Empty until its file is there. */
  private iconSource(ink: string): string {
    const address = svgAddress(this.titleIcon);
    if (!address) return '';
    // The file is kept until the address changes, so repeated drawing does not load it again.
    if (this.iconFile?.address !== address) {
      this.iconFile = new Vector(address, () => {
        this.render();
        globalThis.qz_main?.editorController?.checkLoaded();
      });
    }
    const [color, second] = Object.keys(this.iconFile.colorsBy(''));
    // Only an icon of one single dark colour is recoloured; with a second colour it keeps its own.
    const isBlack = color && !second && getSimpleLuminance(color) < 0.25;
    return this.iconFile.sourceBy(isBlack ? JSON.stringify({ [color]: ink }) : '');
  }

  /** The colour of the title band without a theme: a shade of the fill. */
  private get ownBand(): string {
    const [color] = this.fillColors;
    if (!this.isFilled() || this.fillType !== 'solid') return '';
    // Light fills are blended towards black and dark ones towards white, so the band stands out on
    // both.
    return blendColor(color, getSimpleLuminance(color) > 0.5 ? '#000000' : '#ffffff', 0.05);
  }
}
