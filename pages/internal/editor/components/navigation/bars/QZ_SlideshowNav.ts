/*
 * Draws a dot for each item in place of its text, and keeps the component wide enough for the row.
 * The height is also the width of a dot, so both `draw` and `followText` reckon with it and with
 * the gap.
 */
import { border, fill, fillStyle, frame, html, inlineStyle, itemsOf, namedFill, pixelRow, tones, withProperties } from '../../base/kind.ts';
import { sized } from '../../forms/field.ts';
import { Bar, itemFrameStyle, laidOut, pixels, SelectedFillSettings } from '../ItemGroup.ts';

/** A dot for each item, as high as the component. */
export class QZ_SlideshowNav extends withProperties(
  Bar,
  { ...fill({ fillColors: [tones.track, tones.wash] }), ...border({ borderColor: tones.line, borderType: 'none' }) },
  namedFill('selectedFill', tones.ink, tones.faint),
  { text: '1, 2, 3, 4', horizontalGap: 8 },
  sized(80, 10),
) {
  override readonly kindTitle: string = 'Slideshow dots';

  override inkColor(): string | undefined {
    return this.selectedFillColors[0];
  }

  override draw() {
    const dots = itemsOf(this).map(({ index, isSelected }) => {
      const paint = inlineStyle(isSelected ? fillStyle(this, 'selectedFill') : fill.css(this), border.css(this), {
        width: pixels(this.height),
      });
      // The dots are not made by `item`, so the index is put on the element here.
      return html`<i data-item=${index} style=${paint}></i>`;
    });
    return frame(this, laidOut('is-dots', dots, { gap: pixels(this.horizontalGap) }), itemFrameStyle);
  }

  override followText({ esize }: Pick<this, 'esize'>): undefined {
    // Each dot takes its width and a gap, less the gap after the last: 4 * (10 + 8) - 8 = 64 fits
    // the default 80, while six dots need 100.
    const needed = itemsOf(this).length * (this.height + this.horizontalGap) - this.horizontalGap;
    // If the dots fit, the size handed in is put back, so a width that grew for a longer text does
    // not stay.
    this.esize = needed > esize.width ? { ...esize, width: needed } : esize;
  }
}

export class QZ_SlideshowNavSettings extends SelectedFillSettings<QZ_SlideshowNav> {
  override controls() {
    return [pixelRow('Gap', this.property('horizontalGap'))];
  }
}
