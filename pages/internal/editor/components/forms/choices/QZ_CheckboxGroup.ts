/*
 * Adds check marks to the choice group: a click works out the new set of ticked items, and the
 * marks grow with the letters.
 */
import { dropDown, itemsOf, row, type ShownListItem, selectedItems, withProperties } from '../../base/kind.ts';
import { itemAt } from '../../base/played.ts';
import { ChoiceGroup, ChoiceGroupSettings } from './ChoiceGroup.ts';
import { checkStyles, tick } from './tick.ts';

/** Check boxes of older pages, as large as their letters and of their colour. */
export class QZ_CheckboxGroup extends withProperties(ChoiceGroup, { checkType: 'fa-check-square-o' }, selectedItems()) {
  protected override readonly role = 'checkbox';

  override playClick(event: MouseEvent) {
    const chosen = Number(itemAt(this, event));
    // Keeps the other ticked items and flips the clicked one: with 0 and 2 ticked, a click on 2
    // gives [0] and one on 1 gives [0, 1, 2]. A click beside the items gives NaN, which matches
    // none, so nothing changes.
    const items = itemsOf(this).flatMap(({ index, isSelected }) => (isSelected === (index === chosen) ? [] : [index]));
    return { items };
  }

  protected override tickOf({ isSelected }: ShownListItem) {
    return tick(this.checkType, isSelected, Math.round(this.fontSize * 1.28));
  }
}

export class QZ_CheckboxGroupSettings extends ChoiceGroupSettings<QZ_CheckboxGroup> {
  override controls() {
    return [...super.controls(), row('Style', dropDown('Style', this.property('checkType'), checkStyles))];
  }
}
