/*
 * Draws the rows of the accordion apart from each other, by passing the inherited fold a complete
 * card style in place of a dividing line. The settings are taken over unchanged.
 */
import { border, corners, fill, frame, itemsOf, namedFill, tones, withProperties } from '../../base/kind.ts';
import { itemFrameStyle, laidOut } from '../ItemGroup.ts';
import { QZ_Accordion, QZ_AccordionSettings } from './QZ_Accordion.ts';

/** An accordion whose rows are cards of their own. */
export class QZ_Accordion2 extends withProperties(
  QZ_Accordion,
  namedFill('selectedFill', tones.wash, tones.track),
  namedFill('buttonFill', tones.paper, tones.wash),
) {
  override readonly kindTitle = 'Accordion cards';

  override draw() {
    const card = { ...fill.css(this), ...border.css(this), ...corners.css(this) };
    // One style serves the first row too, since a gap parts the cards and not a border.
    const folds = itemsOf(this).map((each) => this.fold(each, each.isSelected ? 'ti ti-minus' : 'ti ti-plus', card));
    return frame(this, laidOut('is-column', folds, { gap: '8px' }), itemFrameStyle);
  }
}

export class QZ_Accordion2Settings extends QZ_AccordionSettings {}
