/*
 * Adds radio marks to the choice group and keeps a single chosen item.
 */
import { dropDown, row, type ShownListItem, selectedItem, withProperties } from '../../base/kind.ts';
import { itemAt } from '../../base/played.ts';
import { ChoiceGroup, ChoiceGroupSettings } from './ChoiceGroup.ts';
import { radioStyles, tick } from './tick.ts';

/** Radio buttons, of which one is chosen. */
export class QZ_RadioGroup extends withProperties(ChoiceGroup, { radioType: 'fa-dot-circle-o' }, selectedItem()) {
  protected override readonly role = 'radio';

  override playClick(event: MouseEvent) {
    const item = itemAt(this, event);
    // A click beside the items returns nothing, so it doesn't clear the choice.
    return item === undefined ? undefined : { item: Number(item) };
  }

  protected override tickOf({ isSelected }: ShownListItem) {
    // A stored type without "circle" in its name is drawn as the default one. Letters of 14 give a
    // mark of 18.
    return tick(this.radioType.includes('circle') ? this.radioType : 'fa-dot-circle-o', isSelected, Math.round(this.fontSize * 1.28));
  }
}

export class QZ_RadioGroupSettings extends ChoiceGroupSettings<QZ_RadioGroup> {
  override controls() {
    return [...super.controls(), row('Style', dropDown('Style', this.property('radioType'), radioStyles))];
  }
}
