import { choice } from '#common/widgets/controls.ts';
import type { Icon } from '../base/properties.ts';
import { SettingsPart } from '../base/SettingsPart.ts';
import { iconBox, iconSides } from './icon-box.ts';

/** The one icon of a component, and its side. */
export class QZ_IconAssignSettings2 extends SettingsPart<Icon & { iconArray?: object }> {
  override readonly title = 'Icon';
  override readonly icon = 'icons';
  override readonly needs = 'icon';

  override controls() {
    const icon = this.property('icon');
    // Items with icons of their own have a panel that offers the side.
    const hasSide = this.has('iconPlace') && !this.has('iconArray');
    return [iconBox('Icon', icon), icon.value && hasSide && choice('Icon side', this.property('iconPlace'), iconSides)];
  }
}
