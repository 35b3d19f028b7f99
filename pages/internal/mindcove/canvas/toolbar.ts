import { render } from 'lit';
import { getCookie, setCookie } from '#common/utils/cookies.ts';
import { toggleButton, toolButton } from '#common/widgets/fields/choices.ts';
import type { MenuItem } from '#common/widgets/menu.ts';
import { closePopover, openPopover, popoverElement } from '#common/widgets/popover.ts';
import { promptRow } from '#editor/components/base/prompt-row.ts';
import { isGroup, isLocked, type Owner } from '#editor/model/PropertyStore.ts';
import type { BoardController } from './BoardController.ts';

/**
 * The quick toolbar of a board, which does most of the work there. It can be pinned as a band across the top, and opens the full panel on
 * request.
 */
export const toolbarOperations = {
  /** The choice holds for the next windows too. */
  togglePinQuickToolBarSetting(): void {
    this.pinQuickToolBar = !this.pinQuickToolBar;
    setCookie('pinquicktoolbar', String(this.pinQuickToolBar));
    this.redraw();
    this.updateQuickSettings();
  },

  get pinItem(): MenuItem {
    const [label, icon] = this.pinQuickToolBar ? (['Unpin QuickSettings', 'pinned-off'] as const) : (['Pin QuickSettings', 'pin'] as const);
    return { label, icon, run: () => this.togglePinQuickToolBarSetting() };
  },
} satisfies ThisType<BoardController>;

export const wasPinned = (): boolean => getCookie('pinquicktoolbar') === 'true';

/** Several components, or a group that no symbol keeps as it is. One component has an AI menu of its own. */
export const selectionAllowsAI = (items: readonly Owner[]): boolean =>
  items.length > 1 || items.some((item) => isGroup(item) && !item.manager.isGroupSymbol(item.GROUPID));

/** The button that sends words to Veka, with what is selected. */
function selectionPrompt(editor: BoardController): unknown {
  const ask = ({ currentTarget }: Event) => {
    const anchor = currentTarget as HTMLElement;
    const element = popoverElement('Ask AI about this selection', 'board-selection-prompt');
    const close = () => closePopover(anchor);
    const send = () => {
      const words = element.querySelector('input')?.value.trim();
      if (!words) return;
      close();
      void editor.use('hvoController').then((assistant) => assistant?.openAndSendMessage(words, { isSettled: true }));
    };
    render(promptRow('What do you want to do with the selected components?', send, close), element);
    element.querySelector('input')?.setAttribute('autofocus', '');
    openPopover(anchor, element);
  };
  return editor.hasFeature('hvoController') ? toolButton('Ask AI about this selection', 'sparkles', ask) : '';
}

/** The tools at the end of a board's quick toolbar. They include the lock, which the wireframing editor keeps in the full panel. */
export function boardTools(editor: BoardController, items: readonly Owner[]): unknown {
  const locked = items.filter(isLocked);
  const advanced = { value: editor.viewAdvancedSetting, write: () => editor.showAdvancedSettings() };
  return [
    selectionAllowsAI(items) ? selectionPrompt(editor) : '',
    locked.length > 0 ? toolButton('Un-Lock', 'lock-open', () => editor.editManager.setLock(locked, false)) : '',
    toggleButton('Advanced settings', advanced, 'adjustments-horizontal'),
    editor.pinQuickToolBar ? toolButton('Unpin', 'pinned-off', () => editor.togglePinQuickToolBarSetting()) : '',
  ];
}
