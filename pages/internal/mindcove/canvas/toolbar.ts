import { getCookie, setCookie } from '../../common/utils/cookies.ts';
import { toggleButton, toolButton } from '../../common/widgets/fields/choices.ts';
import type { MenuItem } from '../../common/widgets/menu.ts';
import { isLocked, type Owner } from '../../editor/model/PropertyStore.ts';
import type { BoardController } from './BoardController.ts';

/** On a board the quick toolbar does most of the work. It can be pinned as a band across the top, and opens the full panel on request. */
export const toolbarOperations = {
  /** The choice holds for the next windows too. */
  togglePinQuickToolBarSetting(): void {
    this.pinQuickToolBar = !this.pinQuickToolBar;
    setCookie('pinquicktoolbar', String(this.pinQuickToolBar));
    this.redraw();
    this.updateQuickSettings();
  },

  get pinItem(): MenuItem {
    return { label: this.pinQuickToolBar ? 'Unpin QuickSettings' : 'Pin QuickSettings', run: () => this.togglePinQuickToolBarSetting() };
  },
} satisfies ThisType<BoardController>;

export const wasPinned = (): boolean => getCookie('pinquicktoolbar') === 'true';

/** At the end of the quick toolbar. It has the lock too, which the wireframing editor keeps in the full panel. */
export function boardTools(editor: BoardController, items: readonly Owner[]): unknown {
  const locked = items.filter(isLocked);
  const advanced = { value: editor.viewAdvancedSetting, write: () => editor.showAdvancedSettings() };
  return [
    locked.length > 0 ? toolButton('Un-Lock', 'lock-open', () => editor.editManager.setLock(locked, false)) : '',
    toggleButton('Advanced settings', advanced, 'adjustments-horizontal'),
    editor.pinQuickToolBar ? toolButton('Unpin', 'pinned-off', () => editor.togglePinQuickToolBarSetting()) : '',
  ];
}
