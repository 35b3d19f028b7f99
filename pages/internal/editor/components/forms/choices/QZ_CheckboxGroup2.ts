/*
 * Draws the group's marks from `icon`, `iconSize` and `iconColor` instead of `checkType` and the
 * font size, while clicks work as in the parent class.
 */
import { colorRow, dropDown, pixelRow, row, type ShownListItem, tones, withProperties } from '../../base/kind.ts';
import { ChoiceGroupSettings } from './ChoiceGroup.ts';
import { QZ_CheckboxGroup } from './QZ_CheckboxGroup.ts';
import { checkStyles, tick } from './tick.ts';

/** Check boxes with a size and a colour of their own. */
export class QZ_CheckboxGroup2 extends withProperties(QZ_CheckboxGroup, { icon: 'fa-check-square', iconSize: 18, iconColor: tones.ink }) {
  override readonly hasThemes = true;
  override readonly hiddenControls = ['icon'];

  protected override tickOf({ isSelected }: ShownListItem) {
    return tick(this.icon, isSelected, this.iconSize, this.iconColor);
  }
}

/**
 * Extends the general group settings and not those of `QZ_CheckboxGroup`, whose style row would
 * edit `checkType`, which `tickOf` doesn't read here.
 */
export class QZ_CheckboxGroup2Settings extends ChoiceGroupSettings<QZ_CheckboxGroup2> {
  override readonly NAME = 'CheckboxGroupSettings';

  override sections() {
    const style = row('Style', dropDown('Style', this.property('icon'), checkStyles));
    return [this.section('Boxes', [style, pixelRow('Icon size', this.property('iconSize')), colorRow('Icon', this.property('iconColor'))])];
  }
}
