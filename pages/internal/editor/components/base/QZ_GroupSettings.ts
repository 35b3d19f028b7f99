import { checkBox, type Property } from '../../../common/widgets/controls.ts';
import { isGroup } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Group } from '../../model/QZ_Group.ts';
import { PropertiesPanel } from './PropertiesPanel.ts';

/** The full panel of one selected group. */
export class QZ_GroupSettings extends PropertiesPanel {
  protected override controls() {
    const primary = this.flag('primary', (group, isPrimary) => group.manager.setPrimary(isPrimary ? group : null));
    const size = this.flag('size', (group, keepsSize) => {
      group.size = keepsSize;
    });
    return [checkBox('Primary group', primary, { width: 'wide' }), checkBox('Keeps its size', size, { width: 'wide' })];
  }

  private flag(name: 'primary' | 'size', change: (group: QZ_Group, value: boolean) => void): Property<boolean> {
    const groups = this.items.filter(isGroup);
    return {
      value: groups.some((group) => group[name]),
      write: (value) => QZ_ChangeManager.edit(groups, (group) => change(group, value)),
    };
  }
}
