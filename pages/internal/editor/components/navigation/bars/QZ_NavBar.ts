/*
 * Draws a row of links over a bottom line, with the selected link on a fill and in a font colour
 * of its own. The panel edits the gap, the line and that font colour; the fill is edited in the
 * section inherited from `SelectedFillSettings`.
 */
import { colorRow, dropDown, fillStyle, frame, item, itemsOf, namedFill, pixelRow, row, tones, withProperties } from '../../base/kind.ts';
import { sized } from '../../forms/field.ts';
import { Bar, itemFrameStyle, labelled, laidOut, pixels, SelectedFillSettings } from '../ItemGroup.ts';

/**
 * The keys go straight into a CSS border, so each must be a valid border style; the values are
 * what the panel shows.
 */
const lineStyles = { solid: 'Solid', dashed: 'Dashed', dotted: 'Dotted', none: 'None' };

/** Links above a line; the selected one lies on a fill. */
export class QZ_NavBar extends withProperties(
  Bar,
  labelled('Home, Products, Pricing, Contact'),
  namedFill('selectedFill', tones.ink, tones.faint),
  { horizontalGap: 4, selectedFontColor: tones.paper, borderColor: tones.track, borderType: 'solid' as keyof typeof lineStyles },
  sized(360, 48),
) {
  /**
   * The wide type lets a subclass set another title; without it the type would be this very text.
   */
  override readonly kindTitle: string = 'Navigation bar';

  override draw() {
    const selected = { ...fillStyle(this, 'selectedFill'), color: this.selectedFontColor };
    const links = itemsOf(this).map((each) => item(each, each.isSelected ? selected : {}));
    const line = { borderBottom: `1px ${this.borderType} ${this.borderColor}` };
    return frame(this, laidOut('is-pills', links, { gap: pixels(this.horizontalGap), ...line }), itemFrameStyle);
  }
}

export class QZ_NavBarSettings extends SelectedFillSettings<QZ_NavBar> {
  override controls() {
    return [
      pixelRow('Gap', this.property('horizontalGap')),
      colorRow('Selected font', this.property('selectedFontColor')),
      row('Line style', dropDown('Line style', this.property('borderType'), lineStyles)),
      colorRow('Line', this.property('borderColor')),
    ];
  }
}
