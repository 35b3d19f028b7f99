import { html } from 'lit';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { checkBox, type Property } from '#common/widgets/controls.ts';
import { confirm } from '#common/widgets/questions.ts';
import { isGroup } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Group } from '../../model/QZ_Group.ts';
import { detachSymbol } from '../../model/symbols.ts';
import { PropertiesPanel } from './PropertiesPanel.ts';

/** The full panel of one selected group. */
export class QZ_GroupSettings extends PropertiesPanel {
  override controls() {
    const primary = this.flag('primary', (group, isPrimary) => group.manager.setPrimary(isPrimary ? group : null));
    const size = this.flag('size', (group, keepsSize) => {
      group.size = keepsSize;
    });
    const [group] = this.items.filter(isGroup);
    const button = (label: string, press: (group: QZ_Group) => unknown) =>
      html`<button class="qz-btn is-wide" @click=${() => group && press(group)}>${label}</button>`;
    return [
      button('Edit group', ({ GROUPID }) => this.editor.performGroupEditing(GROUPID)),
      group?.symbolid && this.editor.hasFeature('packController') ? button('Edit symbol', this.editSymbol) : undefined,
      ...(group?.symbolid ? [button('Reset instance', this.resetInstance), button('Detach symbol', this.detachSymbol)] : []),
      checkBox('Primary group', primary, { width: 'wide' }),
      checkBox('Keeps its size', size, { width: 'wide' }),
    ];
  }

  private readonly editSymbol = async ({ symbolid }: QZ_Group): Promise<void> =>
    (await this.editor.use('packController'))?.openSymbolEditor(symbolid);

  private readonly detachSymbol = async (group: QZ_Group): Promise<void> => {
    if (!(await confirm('Detach this symbol from original instance?', { action: 'Detach' }))) return;
    QZ_ChangeManager.edit([group], detachSymbol);
    this.editor.clearSelection();
  };

  private readonly resetInstance = async (group: QZ_Group): Promise<void> => {
    if (!(await confirm('Reset instance changes to original symbol?', { action: 'Reset' }))) return;
    const isReset = await this.editor.resetInstance(group);
    if (!isReset) display_ActionIndicator('The original symbol could not be loaded. Try again');
  };

  private flag(name: 'primary' | 'size', change: (group: QZ_Group, value: boolean) => void): Property<boolean> {
    const groups = this.items.filter(isGroup);
    return {
      value: groups.some((group) => group[name]),
      write: (value) => QZ_ChangeManager.edit(groups, (group) => change(group, value)),
    };
  }
}
