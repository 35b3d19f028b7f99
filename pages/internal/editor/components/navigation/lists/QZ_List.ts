/*
 * Puts the lines of a text into the shared box as rows, and adds a shadow, an alignment and
 * optional wrapping to what that box offers.
 */
import { alignedText, item, itemsOf, shadow, tones, withProperties } from '../../base/kind.ts';
import { fittingLines, wrapping } from '../../forms/choices/fit-content.ts';
import { sized } from '../../forms/field.ts';
import { aligned } from '../ItemGroup.ts';
import { Rows, RowsSettings } from './Rows.ts';

/** A list in a box, with an item for each line of its text. */
export class QZ_List extends withProperties(
  Rows,
  { ...shadow(), ...alignedText({ text: 'Inbox\nDrafts\nSent\nArchive', fontColor: tones.faint }) },
  { wrapsItems: false },
  sized(220, 152),
) {
  override draw() {
    // The alignment is spread after the look of the row, so it wins where both set the same
    // property.
    const rows = itemsOf(this).map((each) => item(each, { ...this.rowLook(each), ...aligned(this) }));
    return this.boxed(rows, wrapping(this));
  }

  override followText({ esize }: Pick<this, 'esize'>) {
    return fittingLines(this, esize);
  }
}

export class QZ_ListSettings extends RowsSettings {}
