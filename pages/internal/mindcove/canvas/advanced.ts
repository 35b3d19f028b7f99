import { toggleButton, toolButton } from '../../common/widgets/choices.ts';
import type { MenuItem } from '../../common/widgets/menu.ts';
import { isLocked } from '../../editor/model/PropertyStore.ts';
import type { BoardController } from './BoardController.ts';

/** The full properties panel opens on request, and then for every selection until it is put away. */
export const advancedOperations = {
  get viewAdvancedSetting(): boolean {
    return this.opensFullPanel;
  },

  /** Shows it, or hides it when it shows. */
  showAdvancedSettings(): void {
    this.opensFullPanel = !this.opensFullPanel;
    this.openSetting(this.lastQuickSetting?.items ?? this.selectedItems);
  },

  hideAdvancedSettings(): void {
    if (this.viewAdvancedSetting) this.showAdvancedSettings();
  },

  get advancedItems(): MenuItem[] {
    return [{ label: this.viewAdvancedSetting ? 'Hide advanced settings' : 'Advanced settings', run: () => this.showAdvancedSettings() }];
  },
} satisfies ThisType<BoardController>;

/** At the end of the quick toolbar. It has the lock too, which the wireframing editor keeps in the full panel. */
export function advancedTools(editor: BoardController): unknown {
  const locked = editor.lastQuickSetting?.items.filter(isLocked) ?? [];
  const advanced = { value: editor.viewAdvancedSetting, write: () => editor.showAdvancedSettings() };
  return [
    locked.length > 0 ? toolButton('Un-Lock', 'lock-open', () => editor.editManager.setLock(locked, false)) : '',
    toggleButton('Advanced settings', advanced, 'adjustments-horizontal'),
  ];
}
