/*
 * Draws a button whose words and icon stand together as one group, and lets it grow around its
 * middle when its text changes.
 */
import {
  alignedText,
  evenBorder,
  fill,
  frame,
  label,
  placeInRow,
  QZ_Component,
  shadow,
  textIcon,
  textPadding,
  tones,
  withIcon,
  withProperties,
} from '../../base/kind.ts';
import { fittingContent } from '../choices/fit-content.ts';
import { sized } from '../field.ts';

/** A button of older pages. */
export class QZ_Button extends withProperties(
  QZ_Component,
  fill({ fillColors: [tones.ink, tones.faint] }),
  evenBorder(tones.ink, 6),
  shadow(),
  alignedText({ text: 'Button', textAlign: 'center', fontColor: tones.paper, fontWeight: 'bold' }),
  textPadding(),
  textIcon(),
  sized(120, 40),
) {
  override readonly hasThemes = true;

  override get keepsMiddle(): boolean {
    return true;
  }

  override draw() {
    // `initial` keeps the label from growing, so that `justifyContent` can move label and icon
    // together.
    return frame(this, withIcon(this, label(this, { flex: 'initial' })), { justifyContent: placeInRow(this, 'center') });
  }

  /** Widens the button by the same amount on both sides, as its words need it. */
  override *followText({ esize, ecoordinates = this.ecoordinates }: Pick<this, 'esize'> & Partial<Pick<this, 'ecoordinates'>>) {
    yield* fittingContent(this, esize);
    // Rounding up keeps the width at or above what was measured: from 120 to a needed 133, `more`
    // is 7, the width 134 and `x` moves 7 to the left. The measured height is dropped for the
    // given one.
    const more = Math.ceil((this.width - esize.width) / 2);
    this.esize = { width: esize.width + 2 * more, height: esize.height };
    if (!this.angle && 'x' in ecoordinates) this.ecoordinates = { x: ecoordinates.x - more, y: ecoordinates.y };
  }
}
