import { item, itemsOf, shadow, text, tones, withProperties } from '../../base/kind.ts';
import { sized } from '../../forms/field.ts';
import { aligned } from '../ItemGroup.ts';
import { Rows, RowsSettings } from './Rows.ts';

/** One item for each line of the text. */
export class QZ_List extends withProperties(
  Rows,
  { ...shadow(), ...text({ text: 'Inbox\nDrafts\nSent\nArchive', fontColor: tones.faint }) },
  sized(220, 152),
) {
  override draw() {
    return this.boxed(itemsOf(this).map((each) => item(each, { ...this.rowLook(each), ...aligned(this) })));
  }
}

export class QZ_ListSettings extends RowsSettings {}
